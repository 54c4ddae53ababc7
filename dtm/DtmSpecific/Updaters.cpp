#include "dtm/DtmSpecific/Updaters.h"

#include <algorithm>

#include "DeviceModel/AutoFlag.h"
#include "DeviceModel/ImageParameter.h"
#include "DeviceModel/NumericParameter.h"
#include "dtm/DtmSpecific/ParameterIds.h"
#include "dtm/DtmSpecific/ParameterTable.h"
#include "foundation/CatchLadder.h"

// ---- Discrete inputs --------------------------------------------------------------------------------------

namespace {

// The state is the place, from 1 on, of the first mask that is set in the byte.
struct DiscreteState {
    std::uint32_t sourceId;
    std::uint32_t targetId;
    std::uint8_t masks[3];
};

constexpr DiscreteState discreteStates[] = {
    {TB_PRIMARY_VALUE_DI1_VALUE, CUSTOM_VALVE_CLOSED, {0x80}},
    {TB_PRIMARY_VALUE_DI1_VALUE, CUSTOM_VALVE_OPEN, {0x40}},
    {TB_PRIMARY_VALUE_DI1_VALUE, CUSTOM_ACTUATOR_OPERATION, {0x10, 0x08}},
    {TB_PRIMARY_VALUE_DI1_VALUE, CUSTOM_SELECTOR_STATE, {0x04, 0x02, 0x01}},
    {TB_PRIMARY_VALUE_DI2_VALUE, CUSTOM_FAULT_SIGNALING, {0x04}},
    {TB_PRIMARY_VALUE_DI2_VALUE, CUSTOM_ESD_COMMAND, {0x02}},
    {TB_PRIMARY_VALUE_DI2_VALUE, CUSTOM_JAMMED_VALVE, {0x01}},
    {TB_PRIMARY_VALUE_DI3_VALUE, CUSTOM_TORQUE_LIMIT_OPEN, {0x10}},
    {TB_PRIMARY_VALUE_DI3_VALUE, CUSTOM_TORQUE_LIMIT_CLOSE, {0x08}},
    {TB_PRIMARY_VALUE_DI4_VALUE, CUSTOM_BATTERY_LOW, {0x02}},
    {TB_PRIMARY_VALUE_DI4_VALUE, CUSTOM_HANDWHEEL_ACTION, {0x01}},
};

std::uint8_t GetState(const DiscreteState& state, std::uint8_t inputs) {
    const auto set = std::ranges::find_if(state.masks, [&](std::uint8_t mask) { return inputs & mask; });
    return set == std::end(state.masks) ? 0 : static_cast<std::uint8_t>(set - state.masks + 1);
}

}  // namespace

void CDiscreteInputUpdater::Update() {
    LogFailure("CDiscreteInputUpdater::Update", {}, [&] {
        CAutoLock lock(&m_memory.GetLock());
        const std::uint8_t inputs = m_memory.GetPrimitiveParameter(m_sourceId).GetRawValue().front();
        for (const DiscreteState& state : discreteStates) {
            if (state.sourceId != m_sourceId)
                continue;
            CPrimitiveParameter& target = m_memory.GetPrimitiveParameter(state.targetId);
            target.GetValueWrapper().SetUInt8(GetState(state, inputs));
            target.GetValueWrapper().CopyWorkingCopyToValues();
        }
    });
}

// ---- Device status ----------------------------------------------------------------------------------------

namespace {

struct StatusCategory {
    std::uint32_t parameterId;
    const OLECHAR* pictureKey;
};

// The most severe first.
constexpr StatusCategory statusCategories[] = {
    {RB_FD_FAIL_ACTIVE, u"FAIL_IMAGE_PATH"},
    {RB_FD_OFFSPEC_ACTIVE, u"OFFSPEC_IMAGE_PATH"},
    {RB_FD_MAINT_ACTIVE, u"MAINT_IMAGE_PATH"},
    {RB_FD_CHECK_ACTIVE, u"CHECK_IMAGE_PATH"},
};

const OLECHAR* GetStatusPicture(IVirtualMemory& memory) {
    bool areAllCurrent = true;
    for (const StatusCategory& category : statusCategories) {
        const auto conditions = dynamic_cast<CPrimitiveParameter*>(memory.GetParameter(category.parameterId));
        const bool isCurrent = conditions != nullptr && conditions->IsCurrent();
        if (isCurrent && conditions->GetValueWrapper().GetUInt32() != 0)
            return category.pictureKey;
        areAllCurrent &= isCurrent;
    }
    return areAllCurrent ? u"NO_ALERTS_IMAGE_PATH" : UNKNOWN_STATUS_PICTURE;
}

}  // namespace

void CUpdater_NE_107::Update() {
    CAutoLock lock(&m_memory.GetLock());
    if (const auto picture = dynamic_cast<CImageParameter*>(m_memory.FindParameter(NE107_IMAGE)))
        picture->ChooseAgain();
}

// ---- Breakout torque --------------------------------------------------------------------------------------

namespace {

CUInt8Parameter& GetBreakoutTorque(IVirtualMemory& memory) {
    return dynamic_cast<CUInt8Parameter&>(memory.GetPrimitiveParameter(TB_BREAKOUT_TORQUE_SETTING));
}

CValueWrapper& GetCheckbox(IVirtualMemory& memory) {
    return memory.GetPrimitiveParameter(NO_LIMIT_CHECKBOX).GetValueWrapper();
}

void RestoreTorque(CUInt8Parameter& torque) {
    if (torque.GetPreviousValue() == NO_LIMIT)
        return torque.ApplyDefaultValue();
    CValueWrapper& value = torque.GetValueWrapper();
    value.SetUInt8(torque.GetPreviousValue());
    // One that was never set up may stay in the device, but is not to be written there.
    _bstr_t ignored;
    if (!value.EqualsWorkingCopy() && !torque.CheckValue(ignored))
        torque.ApplyDefaultValue();
}

}  // namespace

void CUpdater_No_Limit_Checkbox::ApplyCheckbox(bool restoresTorque) {
    CAutoLock lock(&m_memory.GetLock());
    if (m_isBusy)
        return;
    const CAutoFlag busy(m_isBusy);
    CUInt8Parameter& torque = GetBreakoutTorque(m_memory);
    const bool hasNoLimit = GetCheckbox(m_memory).GetUInt32() != 0;
    torque.SetHandling(hasNoLimit ? HANDLING_READ : HANDLING_READ_WRITE);
    if (hasNoLimit)
        torque.GetValueWrapper().SetUInt8(NO_LIMIT);
    else if (restoresTorque)
        RestoreTorque(torque);
}

void CUpdater_Open_Breakout_Setting::UpdateOnReceive() {
    CAutoLock lock(&m_memory.GetLock());
    OnValuesReplaced();
    CUInt8Parameter& torque = GetBreakoutTorque(m_memory);
    torque.SetPreviousValue(torque.GetRawValue().front());  // not the edit that may stand before it
}

void CUpdater_Open_Breakout_Setting::OnValuesReplaced() {
    CAutoLock lock(&m_memory.GetLock());
    CUInt8Parameter& torque = GetBreakoutTorque(m_memory);
    torque.SetPreviousValue(torque.GetValueWrapper().GetUInt8());
    Update();
    // Only what differs from the stored torque is an edit.
    const std::uint8_t hasNoLimit = torque.GetRawValue().front() == NO_LIMIT;
    GetCheckbox(m_memory).ReplaceValues({&hasNoLimit, 1});
}

void CUpdater_Open_Breakout_Setting::Update() {
    CAutoLock lock(&m_memory.GetLock());
    if (m_isBusy)
        return;
    const CAutoFlag busy(m_isBusy);
    CUInt8Parameter& torque = GetBreakoutTorque(m_memory);
    const std::uint8_t value = torque.GetValueWrapper().GetUInt8();
    CValueWrapper& checkbox = GetCheckbox(m_memory);
    // Clearing the checkbox puts the kept torque back, which must be the new one.
    if (checkbox.GetUInt32() != 0)
        torque.SetPreviousValue(value);
    checkbox.SetUInt8(value == NO_LIMIT);
}

// ---- Sources ----------------------------------------------------------------------------------------------

void LinkDerivedValues(IVirtualMemory& memory) {
    const auto link = [&](std::uint32_t id, std::uint32_t sourceId) {
        RequireParameter(memory, id).AddSource(memory.GetPrimitiveParameter(sourceId));
    };
    for (const DiscreteState& state : discreteStates)
        link(state.targetId, state.sourceId);
    for (const StatusCategory& category : statusCategories)
        link(NE107_IMAGE, category.parameterId);
    link(NO_LIMIT_CHECKBOX, TB_BREAKOUT_TORQUE_SETTING);
    dynamic_cast<CImageParameter&>(RequireParameter(memory, NE107_IMAGE)).SetChoice([&memory] {
        return _bstr_t(GetStatusPicture(memory));
    });
}
