// The base of every parameter that has a value.
#pragma once

#include <array>
#include <atomic>

#include "DeviceModel/ParameterBase.h"
#include "DeviceModel/UpdaterBase.h"
#include "DeviceModel/ValueWrapper.h"

class CPrimitiveParameter : public CParameterBase, public IParameterAction {
public:
    DataType GetTypeCode() const { return m_type; }
    CValueWrapper& GetValueWrapper() const override { return *m_wrapper; }
    virtual void ApplyDefaultValue() = 0;

    // Documents and the log show a password so; when they come back, this is no value.
    static constexpr const OLECHAR* HIDDEN_PASSWORD = u"***";
    _bstr_t GetPublicValue() {
        return IsUserPasswordParameter() ? _bstr_t(HIDDEN_PASSWORD) : GetEngineeringValue();
    }

    void SetRawValue(std::span<const std::uint8_t> bytes) override;
    std::uint32_t GetRawSize() const override { return m_wrapper->GetSize(); }
    std::vector<std::uint8_t> GetRawValue() const override { return m_wrapper->GetRawData(); }
    // Whether the device sends the value's bytes in the order in which they are stored.
    bool KeepsByteOrder() const { return m_keepsByteOrder; }

    void AddUpdater(std::unique_ptr<CUpdaterBase> updater) { m_updaters.push_back(std::move(updater)); }
    const std::vector<std::unique_ptr<CUpdaterBase>>& GetUpdaters() const { return m_updaters; }
    void SetValidator(std::unique_ptr<CValidatorBase> validator) { m_validator = std::move(validator); }
    // True without a validator.
    bool Validate(_bstr_t& message);
    // What follows from a new value; true when derived values may have changed.
    virtual bool OnValueChanged();
    bool OnValueReceived();

    // It and another parameter set each other: telling pages of it would make them ask for both without end.
    bool IsMutual() const { return m_isMutual; }
    void SetMutual(bool mutual) { m_isMutual = mutual; }

    std::int32_t GetHandling() const { return m_handling; }
    bool IsReadable() const { return m_handling == HANDLING_READ || m_handling == HANDLING_READ_WRITE; }
    bool IsWritable() const {
        return m_handling == HANDLING_WRITE || m_handling == HANDLING_READ_WRITE || m_hasOpenBreakoutSetting;
    }
    void SetHandling(std::int32_t handling) { ChangeAttribute(m_handling, handling); }
    bool IsVisible() const { return m_isVisible; }
    void SetVisible(bool visible) { ChangeAttribute(m_isVisible, visible); }
    bool IsRefreshing() const { return m_isRefreshing; }
    void SetRefreshing(bool refreshing) { ChangeAttribute(m_isRefreshing, refreshing); }
    // The communication service writes such a parameter even when its handling is read.
    bool HasOpenBreakoutSetting() const { return m_hasOpenBreakoutSetting; }
    void SetOpenBreakoutSetting(bool value) { m_hasOpenBreakoutSetting = value; }

    _bstr_t GetUnit() const { return m_unit; }  // the text key
    void SetUnit(const _bstr_t& key) { ChangeAttribute(m_unit, key); }
    _bstr_t GetUnitText() override;
    // The parameter whose value names this one's unit; not owned.
    CPrimitiveParameter* GetUnitParameter() const { return m_unitParameter; }
    void SetUnitParameter(CPrimitiveParameter* parameter) { ChangeAttribute(m_unitParameter, parameter); }
    // The parameters whose unit this one names; not owned.
    const std::vector<CPrimitiveParameter*>& GetRelatedParameters() const { return m_relatedParameters; }
    void AddRelatedParameter(CPrimitiveParameter& parameter) { m_relatedParameters.push_back(&parameter); }

    static constexpr std::uint32_t ANY_AGE = UINT32_MAX;
    // Whether the connected device is known to hold the value: it has sent or accepted it since the data set
    // last forgot its values, and within so many seconds. A value that is derived from others is as known,
    // and as old, as they are; others of the DTM itself always are known.
    bool IsKnown(std::uint32_t ageLimit = ANY_AGE) const;
    // The same, and not too old for pages.
    bool IsCurrent() const { return IsKnown(m_memory.GetValueAgeLimit()); }
    // Whether the user has entered the whole value, so that it can be written without being known.
    virtual bool IsEntered() const { return !m_wrapper->EqualsWorkingCopy(); }
    // User controls are told.
    void Forget();
    // User controls are told that the device has sent the value, or that it is no longer known.
    void NotifyStored();
    void AddDerived(const CParameterBase& parameter) { m_derived.push_back(&parameter); }
    std::uint32_t GetUpdateOrder() const { return m_updateOrder; }
    void SetUpdateOrder(std::uint32_t order) { m_updateOrder = order; }

    void SetPreEditAction(std::int32_t methodId, IOperations* executor) override;
    std::int32_t GetPreEditActionId() const override { return m_preEditAction; }
    void AddPostEditAction(std::int32_t methodId, IOperations* executor) override;
    std::int32_t GetPostEditActionId() const override;
    void SetTransferActionId(TransferAction action, std::int32_t methodId) override {
        m_transferActions[action] = methodId;
    }
    std::int32_t GetTransferActionId(TransferAction action) const override {
        return m_transferActions[action];
    }
    // Both run device methods, so no lock may be held. They never throw; failures are logged.
    bool ExecutePreEditAction();
    bool ExecutePostEditAction();

protected:
    CPrimitiveParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name, DataType type,
                        std::unique_ptr<CValueWrapper> wrapper, bool keepsByteOrder = true)
        : CParameterBase(KIND_PRIMITIVE, memory, id, name),
          m_type(type),
          m_wrapper(std::move(wrapper)),
          m_keepsByteOrder(keepsByteOrder) {}

    // Updaters and related parameters after a change; true when there are any.
    bool RunChangeHooks();
    // Writes what the validator objects to into the log.
    void LogValidation();

private:
    struct PostEditAction {
        std::int32_t methodId;
        IOperations* executor;
    };

    const DataType m_type;
    const std::unique_ptr<CValueWrapper> m_wrapper;
    const bool m_keepsByteOrder;
    std::vector<std::unique_ptr<CUpdaterBase>> m_updaters;
    std::unique_ptr<CValidatorBase> m_validator;

    std::atomic<std::int32_t> m_handling = HANDLING_READ_WRITE;
    std::atomic<bool> m_isVisible = true;
    std::atomic<bool> m_isRefreshing = false;
    std::atomic<std::uint32_t> m_connection = 0;  // on which the value was received
    std::atomic<std::uint64_t> m_receivedAt = 0;
    std::vector<const CParameterBase*> m_derived;
    bool m_hasOpenBreakoutSetting = false;
    bool m_isMutual = false;
    _bstr_t m_unit;
    CPrimitiveParameter* m_unitParameter = nullptr;
    std::vector<CPrimitiveParameter*> m_relatedParameters;
    std::uint32_t m_updateOrder = 0;

    std::int32_t m_preEditAction = 0;
    std::array<std::int32_t, 4> m_transferActions{};
    std::vector<PostEditAction> m_postEditActions;
    IOperations* m_actionExecutor = nullptr;
};
