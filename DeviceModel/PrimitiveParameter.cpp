#include "DeviceModel/PrimitiveParameter.h"

#include <algorithm>
#include <stdexcept>

#include "DeviceModel/EnumParameter.h"
#include "DeviceModel/IOperations.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Logger.h"
#include "platform/Clock.h"

namespace {

// The device method learns which user interface it runs for.
_bstr_t GetActionContext(IVirtualMemory& memory) {
    const std::vector<_bstr_t>& names = memory.GetUserInterfaceNames();
    return names.empty() ? _bstr_t() : names.front();
}

bool RunAction(const CLocation& here, IOperations& executor, std::int32_t methodId, const _bstr_t& context) {
    bool succeeded = false;
    const CBaseException failure =
        CatchFailure(here, [&] { succeeded = executor.StartMethod(methodId, context); });
    if (failure.IsSet())
        LogException(failure);
    return succeeded;
}

}  // namespace

void CPrimitiveParameter::SetRawValue(std::span<const std::uint8_t> bytes) {
    if (bytes.size() < GetRawSize())
        throw std::runtime_error("Invalid index at CBinaryBuffer::Read");
    const auto received = bytes.first(GetRawSize());

    m_receivedAt = ClockNow();
    // An unchanged value is news when nobody knew that it is the device's.
    const std::uint32_t connection = m_memory.GetConnection();
    const bool wasKnown = m_connection.exchange(connection) == connection;
    if (!std::ranges::equal(received, GetRawValue())) {
        m_wrapper->SetRawData(received);
        if (OnValueReceived())
            m_memory.NotifyParameterChanged(UI_EVENT_PARAMETER_MODIFIED, GetId());
    } else if (!wasKnown) {
        OnValueReceived();
    }
}

bool CPrimitiveParameter::IsKnown(std::uint32_t ageLimit) const {
    if (!IsDeviceParameter())
        return std::ranges::all_of(GetSources(), [&](auto* source) { return source->IsKnown(ageLimit); });
    return m_connection == m_memory.GetConnection() &&
           ClockNow() <= m_receivedAt + std::uint64_t{ageLimit} * 1000;
}

void CPrimitiveParameter::Forget() {
    m_connection = 0;
    NotifyStored();
}

void CPrimitiveParameter::NotifyStored() {
    m_memory.NotifyParameterChanged(UI_EVENT_PARAMETER_STORED, GetId());
    for (const CParameterBase* derived : m_derived)
        m_memory.NotifyParameterChanged(UI_EVENT_PARAMETER_STORED, derived->GetId());
}

bool CPrimitiveParameter::Validate(_bstr_t& message) {
    return m_validator == nullptr || m_validator->Validate(*this, message);
}

void CPrimitiveParameter::LogValidation() {
    _bstr_t message;
    if (!Validate(message))
        GetLogger().Write(message);
}

bool CPrimitiveParameter::RunChangeHooks() {
    for (const auto& updater : m_updaters)
        updater->UpdateOnChange();
    bool hasEffect = !m_updaters.empty();
    for (CPrimitiveParameter* related : m_relatedParameters) {
        if (!related->IsDeviceParameter())
            continue;
        related->Forget();
        hasEffect = true;
    }
    return hasEffect;
}

bool CPrimitiveParameter::OnValueChanged() {
    const bool hasEffect = RunChangeHooks();
    _bstr_t ignored;
    Validate(ignored);
    return hasEffect;
}

bool CPrimitiveParameter::OnValueReceived() {
    for (const auto& updater : m_updaters)
        updater->UpdateOnReceive();
    LogValidation();
    return !m_updaters.empty();
}

_bstr_t CPrimitiveParameter::GetUnitText() {
    if (!m_unit.empty())
        return Translate(m_unit);
    if (m_unitParameter == nullptr)
        return {};
    if (const auto* choice = dynamic_cast<const CEnumParameter*>(m_unitParameter))
        return choice->IsValueDefined(choice->GetValueWrapper().GetUInt32())
                   ? Translate(choice->GetCurrentLabel())
                   : _bstr_t();
    return m_unitParameter->GetEngineeringValue();
}

void CPrimitiveParameter::SetPreEditAction(std::int32_t methodId, IOperations* executor) {
    m_preEditAction = methodId;
    m_actionExecutor = executor;
}

void CPrimitiveParameter::AddPostEditAction(std::int32_t methodId, IOperations* executor) {
    m_postEditActions.push_back({methodId, executor});
    m_actionExecutor = executor;
}

std::int32_t CPrimitiveParameter::GetPostEditActionId() const {
    return m_postEditActions.empty() ? 0 : m_postEditActions.back().methodId;
}

bool CPrimitiveParameter::ExecutePreEditAction() {
    if (m_actionExecutor == nullptr || m_preEditAction == 0)
        return true;
    return RunAction({"CPrimitiveParameter::ExecutePreEditAction", __FILE__, 581}, *m_actionExecutor,
                     m_preEditAction, GetActionContext(m_memory));
}

bool CPrimitiveParameter::ExecutePostEditAction() {
    const _bstr_t context = GetActionContext(m_memory);
    bool succeeded = true;
    for (const auto& [methodId, executor] : m_postEditActions) {
        if (methodId != 0 && executor != nullptr)
            succeeded &= RunAction({"CPrimitiveParameter::ExecutePostEditAction", __FILE__, 631}, *executor,
                                   methodId, context);
    }
    return succeeded;
}
