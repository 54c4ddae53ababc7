#include "fdt/Functions.h"

#include <algorithm>

#include "fdt/DTMStateMachine.h"
#include "fdt/UIManager.h"
#include "foundation/LanguageSupport.h"

namespace {

_bstr_t TranslateIfKey(const _bstr_t& text) {
    CLanguageSupport& language = GetLanguageSupport();
    return language.HasText(text) ? language.GetText(text) : text;
}

}  // namespace

void CFunctionBase::SetLabel(const _bstr_t& label) {
    m_label = label;
    m_hasLabel = true;
}

bool CFunctionBase::IsAvailable(std::int32_t operationPhase) const {
    if (!m_isEnabled)
        return false;
    if (operationPhase != 0 && !m_allowedPhases.empty() &&
        std::ranges::find(m_allowedPhases, operationPhase) == m_allowedPhases.end())
        return false;
    switch (m_availability) {
        case AVAILABLE_WITH_COMMUNICATION:
            return CDTMStateMachine::IsCommunicationSetState(m_status.GetState());
        case AVAILABLE_WITHOUT_COMMUNICATION:
            return !CDTMStateMachine::IsCommunicationSetState(m_status.GetState());
        default:
            return true;
    }
}

_bstr_t CFunctionBase::GetLabel() const {
    return TranslateIfKey(m_label);
}

_bstr_t CFunctionBase::GetName() const {
    return TranslateIfKey(m_name);
}

bool CFunctionActiveX::IsAvailable(std::int32_t operationPhase) const {
    return CFunctionBase::IsAvailable(operationPhase) && !m_uiManager.IsControlOpen(m_progId, GetId());
}

void CFunctionActiveX::Execute(const _bstr_t& invokeId, IDTMNotification* notification) {
    const bool isOpened = m_uiManager.OpenUserInterface(*this);
    if (notification != nullptr)
        notification->SignalFunctionFinished(invokeId, isOpened);
}
