/*
 * Decides when a function is available and supplies its label. Availability depends on the
 * communication state and, for a user control, also on whether that control is already open; the
 * operation phase has no influence.
 */
#include "fdt/Functions.h"

#include "fdt/DTMStateMachine.h"
#include "fdt/UIManager.h"
#include "foundation/LanguageSupport.h"

namespace {

// A text that is no key comes back unchanged, so plain labels work too.
_bstr_t TranslateIfKey(const _bstr_t& text) {
    CLanguageSupport& language = GetLanguageSupport();
    return language.HasText(text) ? language.GetText(text) : text;
}

}  // namespace

void CFunctionBase::SetLabel(const _bstr_t& label) {
    m_label = label;
    m_hasLabel = true;
}

bool CFunctionBase::IsAvailable(std::int32_t) const {
    switch (m_availability) {
        case AVAILABLE_WITH_COMMUNICATION:
            return CDTMStateMachine::IsCommunicationSetState(m_status.GetState());
        case AVAILABLE_WITHOUT_COMMUNICATION:
            return !CDTMStateMachine::IsCommunicationSetState(m_status.GetState());
        default:
            return true;
    }
}

// Translated at each call, so a change of language needs no new label.
_bstr_t CFunctionBase::GetLabel() const {
    return TranslateIfKey(m_label);
}

bool CFunctionActiveX::IsAvailable(std::int32_t operationPhase) const {
    return CFunctionBase::IsAvailable(operationPhase) && !m_uiManager.IsControlOpen(m_progId, GetId());
}

void CFunctionActiveX::Execute(const _bstr_t& invokeId, IDTMNotification* notification) {
    const bool isOpened = m_uiManager.OpenUserInterface(*this);
    // The invocation ends for the frame once the control is open, not when the user closes it.
    if (notification != nullptr)
        notification->SignalFunctionFinished(invokeId, isOpened);
}
