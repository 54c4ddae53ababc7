// The data set "OnlineParameters", "OfflineParameters" or another one of the same making.
#pragma once

#include <atomic>
#include <map>
#include <optional>
#include <utility>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IVirtualMemory.h"

// For its scope the calling thread reads what is applied in place of edits. It must not enter any meanwhile.
class CAppliedValues {
public:
    CAppliedValues() : m_outer(std::exchange(s_isRead, true)) {}
    ~CAppliedValues() { s_isRead = m_outer; }
    CAppliedValues(const CAppliedValues&) = delete;
    CAppliedValues& operator=(const CAppliedValues&) = delete;

    static bool AreRead() { return s_isRead; }

private:
    static thread_local bool s_isRead;
    const bool m_outer;
};

class CVirtualMemory : public IVirtualMemory, public IParameterBufferAdministration {
public:
    CVirtualMemory(ICommonServices& services, const _bstr_t& name, bool isOnline);
    ~CVirtualMemory() override;

    void AddParameter(std::unique_ptr<CParameterBase> parameter) override;
    bool ContainsParameter(std::uint32_t id) const override { return m_parameters.contains(id); }
    CParameterBase* GetParameter(std::uint32_t id) override;
    CParameterBase* FindParameter(std::uint32_t id) const override;
    CPrimitiveParameter& GetPrimitiveParameter(std::uint32_t id) override;
    CPrimitiveParameter& GetNumericParameter(std::uint32_t id) override;
    std::uint32_t GetParameterCount() const override { return static_cast<std::uint32_t>(m_ids.size()); }
    std::vector<std::uint32_t> GetParameterIds() const override { return m_ids; }

    CLockedBuffer GetBuffer(BufferKind which) override;
    void SetBuffer(const CBinaryBuffer& values) override;
    IParameterBufferAdministration& GetBufferAdministration() override { return *this; }
    CRITICAL_SECTION& GetLock() override;
    void SetOwner(IParameters* owner) override { m_owner = owner; }

    void ValueChanged(std::uint32_t id) override;
    void AttributeChanged(std::uint32_t id) override;
    void StoreRawValue(std::uint32_t id, std::span<const std::uint8_t> bytes) override;

    std::uint32_t GetConnection() const override { return m_connection; }
    void ForgetValues() override;
    std::uint32_t GetValueAgeLimit() const override { return m_valueAgeLimit; }
    void SetValueAgeLimit(std::uint32_t seconds) override { m_valueAgeLimit = seconds; }

    std::vector<std::uint32_t> GetDifferingParameters(IVirtualMemory& other) override;
    std::vector<std::uint32_t> GetModifiedParameters() override;
    std::vector<std::uint32_t> GetReadableParameters() override;
    std::vector<std::uint32_t> GetUpdatedParameters() override;
    void SetUpdaterContext(IMenuBuilder* context) override;
    void RunAllUpdaters(UpdaterPass pass) override;

    void SetNotificationSink(IUINotification* sink) override { m_sink = sink; }
    IUINotification* GetNotificationSink() const override { return m_sink; }
    void AddUserInterfaceName(const _bstr_t& progId) override { m_userInterfaces.push_back(progId); }
    const std::vector<_bstr_t>& GetUserInterfaceNames() const override { return m_userInterfaces; }
    void SetNotificationFilter(NotificationFilter filter) override { m_filter = std::move(filter); }
    void NotifyParameterChanged(std::int32_t code, std::uint32_t id) override;
    void NotifyParameterChanged(std::int32_t code, const _bstr_t& id) override;

    const _bstr_t& GetName() const override { return m_name; }
    bool IsOnline() const override { return m_isOnline; }
    void SetDataSetKind(std::int32_t kind) override { m_kind = kind; }
    std::int32_t GetDataSetKind() const override { return m_kind; }

    void CreateWorkingCopy() override;
    bool DiscardWorkingCopy() override;
    bool ApplyWorkingCopy() override;
    bool HasUnappliedChanges() override;
    bool ApplyParameters(std::span<const std::uint32_t> ids) override;
    void CopyValuesFrom(const CBinaryBuffer& values) override;
    CBinaryBuffer& CopyValuesTo(CBinaryBuffer& target) override;
    void ReplaceBuffers(const CBinaryBuffer& values, const CBinaryBuffer& workingCopy) override;
    bool IsModified() const override { return m_isModified; }
    void ResetModified() override { m_isModified = false; }

private:
    // In ascending order of the identifiers.
    template <class Accept>
    std::vector<CPrimitiveParameter*> SelectPrimitiveParameters(Accept accept) const;
    std::vector<CPrimitiveParameter*> GetParametersWithUpdaters() const;
    void RequireSameLength(const CBinaryBuffer& values) const;

    ICommonServices& m_services;
    const _bstr_t m_name;
    const bool m_isOnline;
    std::int32_t m_kind = 0;
    IParameters* m_owner = nullptr;  // its lock is used once it is known
    CRITICAL_SECTION m_ownLock;      // until then, and for a data set that stands alone
    CBinaryBuffer m_values;
    std::optional<CBinaryBuffer> m_workingCopy;
    std::atomic<bool> m_isModified = false;
    std::atomic<std::uint32_t> m_connection = 1;
    std::atomic<std::uint32_t> m_valueAgeLimit = DEFAULT_VALUE_AGE_LIMIT;
    std::map<std::uint32_t, std::unique_ptr<CParameterBase>> m_parameters;
    // Updaters and dependent parameters may still point to a parameter whose identifier was taken over.
    std::vector<std::unique_ptr<CParameterBase>> m_replaced;
    std::vector<std::uint32_t> m_ids;
    IUINotification* m_sink = nullptr;
    std::vector<_bstr_t> m_userInterfaces;
    NotificationFilter m_filter;
};
