#include "DeviceModel/VirtualMemory.h"

#include <stdexcept>

#include "DeviceModel/IParameters.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/UIEvents.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

namespace {

constexpr const OLECHAR* ACCESS_VIOLATION = u"Access violation!";

void LogParameter(ICommonServices& services, ModelLogSeverity severity, const OLECHAR* title,
                  const OLECHAR* textKey, std::uint32_t id) {
    services.GetDeviceModelLogger().Log(severity, title, FormatText(Translate(textKey), {id}));
}

}  // namespace

thread_local bool CAppliedValues::s_isRead = false;

CVirtualMemory::CVirtualMemory(ICommonServices& services, const _bstr_t& name, bool isOnline)
    : m_services(services), m_name(name), m_isOnline(isOnline) {}

CVirtualMemory::~CVirtualMemory() = default;

void CVirtualMemory::AddParameter(std::unique_ptr<CParameterBase> parameter) {
    const std::uint32_t id = parameter->GetId();
    std::unique_ptr<CParameterBase>& place = m_parameters[id];
    if (place != nullptr) {
        if (id == PARAMETER_WITHOUT_ADDRESS)
            LogParameter(m_services, MODEL_LOG_WARNING,
                         u"Parameter with unknwon address used. Is this is a local varisble in a method?",
                         u"PARAMETER_ID_DUPLICATE", id);
        else
            LogParameter(m_services, MODEL_LOG_ERROR, ACCESS_VIOLATION, u"PARAMETER_ID_DUPLICATE", id);
        m_replaced.push_back(std::move(place));
    }
    place = std::move(parameter);
    m_ids.push_back(id);
}

CParameterBase* CVirtualMemory::FindParameter(std::uint32_t id) const {
    const auto entry = m_parameters.find(id);
    return entry != m_parameters.end() ? entry->second.get() : nullptr;
}

CParameterBase* CVirtualMemory::GetParameter(std::uint32_t id) {
    CParameterBase* const parameter = FindParameter(id);
    if (parameter == nullptr)
        LogParameter(m_services, MODEL_LOG_ERROR, ACCESS_VIOLATION, u"PARAMETER_ID_NOT_FOUND", id);
    return parameter;
}

CPrimitiveParameter& CVirtualMemory::GetPrimitiveParameter(std::uint32_t id) {
    CParameterBase& parameter = RequireParameter(*this, id);
    if (const auto primitive = dynamic_cast<CPrimitiveParameter*>(&parameter))
        return *primitive;
    LogParameter(m_services, MODEL_LOG_ERROR, u"Type violation!", u"PARAMETER_ID_NOT_FOUND", id);
    throw std::runtime_error("Parameter is not of type primitive");
}

CPrimitiveParameter& CVirtualMemory::GetNumericParameter(std::uint32_t id) {
    const auto parameter = dynamic_cast<CPrimitiveParameter*>(GetParameter(id));
    if (parameter == nullptr || !parameter->GetValueWrapper().IsNumeric())
        throw std::exception();
    return *parameter;
}

CParameterBase& RequireParameter(IVirtualMemory& memory, std::uint32_t id) {
    if (CParameterBase* const parameter = memory.GetParameter(id))
        return *parameter;
    throw std::runtime_error("Parameter is unknown");
}

CRITICAL_SECTION& CVirtualMemory::GetLock() {
    return m_owner != nullptr ? m_owner->GetLock() : m_ownLock;
}

CLockedBuffer CVirtualMemory::GetBuffer(BufferKind which) {
    CAutoLock lock(&GetLock());
    const bool isEdited = which == WORKING_COPY && m_workingCopy && !CAppliedValues::AreRead();
    return {GetLock(), isEdited ? *m_workingCopy : m_values};
}

void CVirtualMemory::ValueChanged(std::uint32_t id) {
    const auto parameter = dynamic_cast<CPrimitiveParameter*>(GetParameter(id));
    if (parameter != nullptr && parameter->OnValueChanged() && !parameter->IsMutual())
        NotifyParameterChanged(UI_EVENT_PARAMETER_MODIFIED, id);
}

void CVirtualMemory::AttributeChanged(std::uint32_t id) {
    CAutoLock lock(&GetLock());
    const bool hasStarted = m_workingCopy.has_value();
    lock.Unlock();
    if (hasStarted)
        NotifyParameterChanged(UI_EVENT_PARAMETER_PRESENTATION_CHANGED, id);
}

void CVirtualMemory::StoreRawValue(std::uint32_t id, std::span<const std::uint8_t> bytes) {
    CPrimitiveParameter& parameter = GetPrimitiveParameter(id);
    const std::vector<std::uint8_t> former = parameter.GetRawValue();
    const bool changed = !std::ranges::equal(former, bytes.first(std::min(bytes.size(), former.size())));
    parameter.SetRawValue(bytes);
    parameter.NotifyStored();
    if (!changed)
        return;
    // They were read in the former unit.
    for (CPrimitiveParameter* dependent : parameter.GetRelatedParameters())
        dependent->Forget();
}

template <class Accept>
std::vector<CPrimitiveParameter*> CVirtualMemory::SelectPrimitiveParameters(Accept accept) const {
    std::vector<CPrimitiveParameter*> result;
    for (const auto& [id, parameter] : m_parameters) {
        const auto primitive = dynamic_cast<CPrimitiveParameter*>(parameter.get());
        if (primitive != nullptr && accept(*primitive))
            result.push_back(primitive);
    }
    return result;
}

std::vector<CPrimitiveParameter*> CVirtualMemory::GetParametersWithUpdaters() const {
    return SelectPrimitiveParameters([](auto& parameter) { return !parameter.GetUpdaters().empty(); });
}

void CVirtualMemory::ForgetValues() {
    const std::vector<CPrimitiveParameter*> known = SelectPrimitiveParameters(
        [](auto& parameter) { return parameter.IsDeviceParameter() && parameter.IsKnown(); });
    ++m_connection;
    for (CPrimitiveParameter* parameter : known)
        parameter->NotifyStored();
}

namespace {

std::vector<std::uint32_t> GetIds(const std::vector<CPrimitiveParameter*>& parameters) {
    std::vector<std::uint32_t> ids;
    for (const CPrimitiveParameter* parameter : parameters)
        ids.push_back(parameter->GetId());
    return ids;
}

}  // namespace

std::vector<std::uint32_t> CVirtualMemory::GetDifferingParameters(IVirtualMemory& other) {
    CAutoLock lock(&GetLock());
    return GetIds(SelectPrimitiveParameters([&other](auto& parameter) {
        const auto twin = dynamic_cast<CPrimitiveParameter*>(other.FindParameter(parameter.GetId()));
        return twin != nullptr && !parameter.GetValueWrapper().Equals(twin->GetValueWrapper());
    }));
}

std::vector<std::uint32_t> CVirtualMemory::GetModifiedParameters() {
    CAutoLock lock(&GetLock());
    return GetIds(SelectPrimitiveParameters(
        [](auto& parameter) { return !parameter.GetValueWrapper().EqualsWorkingCopy(); }));
}

std::vector<std::uint32_t> CVirtualMemory::GetReadableParameters() {
    return GetIds(SelectPrimitiveParameters([](auto& parameter) { return parameter.IsReadable(); }));
}

std::vector<std::uint32_t> CVirtualMemory::GetUpdatedParameters() {
    std::vector<CPrimitiveParameter*> parameters = GetParametersWithUpdaters();
    std::ranges::stable_sort(parameters, {}, &CPrimitiveParameter::GetUpdateOrder);
    return GetIds(parameters);
}

void CVirtualMemory::SetUpdaterContext(IMenuBuilder* context) {
    for (const CPrimitiveParameter* parameter : GetParametersWithUpdaters()) {
        for (const auto& updater : parameter->GetUpdaters()) {
            updater->SetContext(context);
            updater->UpdateOnChange();
        }
    }
}

void CVirtualMemory::RunAllUpdaters(UpdaterPass pass) {
    const std::vector<CPrimitiveParameter*> parameters = GetParametersWithUpdaters();
    for (const CPrimitiveParameter* parameter : parameters) {
        for (const auto& updater : parameter->GetUpdaters())
            updater->OnValuesReplaced();
    }
    for (const CPrimitiveParameter* parameter : parameters) {
        for (const auto& updater : parameter->GetUpdaters())
            pass == UPDATERS_ON_CHANGE ? updater->UpdateOnChange() : updater->UpdateOnReceive();
    }
}

void CVirtualMemory::NotifyParameterChanged(std::int32_t code, std::uint32_t id) {
    if (m_sink == nullptr)
        return;
    const _bstr_t text = CConversions::to_string(id);
    for (const _bstr_t& userInterface : m_userInterfaces) {
        if (!m_filter || m_filter(id, userInterface))
            m_sink->NotifyControl(userInterface, code, text);
    }
}

void CVirtualMemory::NotifyParameterChanged(std::int32_t code, const _bstr_t& id) {
    NotifyParameterChanged(code, CConversions::to_ulong(id));
}

void CVirtualMemory::CreateWorkingCopy() {
    CAutoLock lock(&GetLock());
    m_workingCopy = m_values;
}

bool CVirtualMemory::DiscardWorkingCopy() {
    {
        CAutoLock lock(&GetLock());
        if (!m_workingCopy)
            return false;
        m_workingCopy = m_values;
    }
    RunAllUpdaters(UPDATERS_ON_CHANGE);
    return true;
}

bool CVirtualMemory::HasUnappliedChanges() {
    CAutoLock lock(&GetLock());
    return m_workingCopy && *m_workingCopy != m_values;
}

bool CVirtualMemory::ApplyWorkingCopy() {
    CAutoLock lock(&GetLock());
    if (!HasUnappliedChanges())
        return false;
    m_isModified = true;
    m_values = *m_workingCopy;
    return true;
}

bool CVirtualMemory::ApplyParameters(std::span<const std::uint32_t> ids) {
    CAutoLock lock(&GetLock());
    bool hasChanged = false;
    for (const std::uint32_t id : ids) {
        CValueWrapper& value = GetPrimitiveParameter(id).GetValueWrapper();
        if (value.EqualsWorkingCopy())
            continue;
        value.CopyWorkingCopyToValues();
        m_isModified = hasChanged = true;
    }
    return hasChanged;
}

void CVirtualMemory::RequireSameLength(const CBinaryBuffer& values) const {
    // Every value lies at a fixed place.
    if (values.GetLength() != m_values.GetLength())
        throw std::length_error("The values do not fit the data set");
}

void CVirtualMemory::SetBuffer(const CBinaryBuffer& values) {
    CAutoLock lock(&GetLock());
    RequireSameLength(values);
    m_values = values;
}

void CVirtualMemory::CopyValuesFrom(const CBinaryBuffer& values) {
    CAutoLock lock(&GetLock());
    RequireSameLength(values);
    *GetBuffer(WORKING_COPY) = values;
}

CBinaryBuffer& CVirtualMemory::CopyValuesTo(CBinaryBuffer& target) {
    return target = *GetBuffer(WORKING_COPY);
}

void CVirtualMemory::ReplaceBuffers(const CBinaryBuffer& values, const CBinaryBuffer& workingCopy) {
    CAutoLock lock(&GetLock());
    RequireSameLength(values);
    RequireSameLength(workingCopy);
    m_values = values;
    m_workingCopy = workingCopy;
    ++m_connection;  // no device has sent these
}
