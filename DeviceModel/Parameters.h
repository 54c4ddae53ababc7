#pragma once

#include <map>

#include "DeviceModel/IParameters.h"

// Is also the current data set of the calling thread: whatever is asked of it goes there.
class CParameters : public IParameters, public IVirtualMemory {
public:
    bool AddVirtualMemory(IVirtualMemory& memory, std::int32_t kind) override;
    bool RemoveVirtualMemory(std::int32_t kind) override { return m_memories.erase(kind) != 0; }
    IVirtualMemory& GetVirtualMemory(std::int32_t kind) override;
    void SelectVirtualMemory(std::int32_t kind) override { m_selected = &GetVirtualMemory(kind); }
    void SelectVirtualMemoryByName(const IVirtualMemory& memory) override;
    IVirtualMemory& GetCurrentVirtualMemory() override { return GetCurrent(); }
    std::int32_t GetCurrentKind() override { return FindByName(GetCurrent().GetName()).first; }
    bool IsVirtualMemoryModified(std::int32_t kind) override;
    CRITICAL_SECTION& GetLock() override { return m_lock; }

    void AddParameter(std::unique_ptr<CParameterBase> parameter) override;
    bool ContainsParameter(std::uint32_t id) const override { return GetCurrent().ContainsParameter(id); }
    CParameterBase* GetParameter(std::uint32_t id) override { return GetCurrent().GetParameter(id); }
    // Logs an unknown identifier, other than a data set.
    CParameterBase* FindParameter(std::uint32_t id) const override { return GetCurrent().GetParameter(id); }
    CPrimitiveParameter& GetPrimitiveParameter(std::uint32_t id) override {
        return GetCurrent().GetPrimitiveParameter(id);
    }
    CPrimitiveParameter& GetNumericParameter(std::uint32_t id) override {
        return GetCurrent().GetNumericParameter(id);
    }
    std::uint32_t GetParameterCount() const override { return GetCurrent().GetParameterCount(); }
    std::vector<std::uint32_t> GetParameterIds() const override { return GetCurrent().GetParameterIds(); }
    CLockedBuffer GetBuffer(BufferKind which) override { return GetCurrent().GetBuffer(which); }
    void SetBuffer(const CBinaryBuffer& values) override { GetCurrent().SetBuffer(values); }
    IParameterBufferAdministration& GetBufferAdministration() override {
        return GetCurrent().GetBufferAdministration();
    }
    void SetOwner(IParameters*) override {}
    void ValueChanged(std::uint32_t id) override { GetCurrent().ValueChanged(id); }
    void AttributeChanged(std::uint32_t id) override { GetCurrent().AttributeChanged(id); }
    void StoreRawValue(std::uint32_t id, std::span<const std::uint8_t> bytes) override {
        GetCurrent().StoreRawValue(id, bytes);
    }
    std::vector<std::uint32_t> GetDifferingParameters(IVirtualMemory& other) override {
        return GetCurrent().GetDifferingParameters(other);
    }
    std::vector<std::uint32_t> GetModifiedParameters() override {
        return GetCurrent().GetModifiedParameters();
    }
    std::vector<std::uint32_t> GetReadableParameters() override {
        return GetCurrent().GetReadableParameters();
    }
    std::vector<std::uint32_t> GetUpdatedParameters() override { return GetCurrent().GetUpdatedParameters(); }
    void SetUpdaterContext(IMenuBuilder* context) override { GetCurrent().SetUpdaterContext(context); }
    void RunAllUpdaters(UpdaterPass pass) override { GetCurrent().RunAllUpdaters(pass); }
    void SetNotificationSink(IUINotification* sink) override { GetCurrent().SetNotificationSink(sink); }
    IUINotification* GetNotificationSink() const override { return GetCurrent().GetNotificationSink(); }
    void AddUserInterfaceName(const _bstr_t& progId) override { GetCurrent().AddUserInterfaceName(progId); }
    const std::vector<_bstr_t>& GetUserInterfaceNames() const override {
        return GetCurrent().GetUserInterfaceNames();
    }
    void SetNotificationFilter(NotificationFilter filter) override {
        GetCurrent().SetNotificationFilter(std::move(filter));
    }
    void NotifyParameterChanged(std::int32_t code, std::uint32_t id) override {
        GetCurrent().NotifyParameterChanged(code, id);
    }
    void NotifyParameterChanged(std::int32_t code, const _bstr_t& id) override {
        GetCurrent().NotifyParameterChanged(code, id);
    }
    const _bstr_t& GetName() const override { return GetCurrent().GetName(); }
    bool IsOnline() const override { return GetCurrent().IsOnline(); }
    void SetDataSetKind(std::int32_t kind) override { GetCurrent().SetDataSetKind(kind); }
    std::int32_t GetDataSetKind() const override { return GetCurrent().GetDataSetKind(); }

private:
    using Memories = std::map<std::int32_t, IVirtualMemory*>;

    IVirtualMemory& GetCurrent() const;
    const Memories::value_type& FindByName(const _bstr_t& name) const;

    Memories m_memories;
    IVirtualMemory* m_selected = nullptr;
    CRITICAL_SECTION m_lock;
};
