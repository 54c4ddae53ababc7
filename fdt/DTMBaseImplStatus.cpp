// The status of a DTM, and who hears of its changes.
#include "fdt/DTMBaseImpl.h"
#include "foundation/CatchLadder.h"
#include "foundation/FdtEnumerations.h"

namespace {

_bstr_t FlagText(bool flag) {
    return flag ? u"1" : u"0";
}

}  // namespace

// The frame hears of it here.
void CDTMBaseImpl::SetState(DTMState state, bool force, const _bstr_t& reason) {
    const CAwaitedThreads::Work work(m_awaitedThreads);
    WithLocation(CLocation("CDTMBaseImpl::SetState"), [&] {
        if (m_stateMachine.EnterState(state, force, reason))
            NotifyLibrary(LibraryNotification::StateChanged);
    });
}

void CDTMBaseImpl::RecordState(DTMState state, const _bstr_t& reason) {
    WithLocation(CLocation("CDTMBaseImpl::RecordState"), [&] { m_stateMachine.RecordState(state, reason); });
}

// Perhaps on a thread for which no release would wait otherwise.
void CDTMBaseImpl::TellStates() {
    const CActivities::Activity activity(m_activities);
    const CAwaitedThreads::Work work(m_awaitedThreads);
    if (m_stateMachine.TellObservers())
        NotifyLibrary(LibraryNotification::StateChanged);
}

void CDTMBaseImpl::SetDataSetState(DataSetState state) {
    WithLocation(CLocation("CDTMBaseImpl::SetDataSetState"), [&] {
        if (m_dataSetState.exchange(state) == state)
            return;
        m_persistenceAdapter.SetModified();
        AnnounceStatus(u"dataSetState",
                       FdtDataSetStateToString(static_cast<std::int32_t>(m_dataSetState.load())));
    });
}

void CDTMBaseImpl::SetIsModifiedInDevice(bool modified) {
    WithLocation(CLocation("CDTMBaseImpl::SetIsModifiedInDevice"), [&] {
        if (m_isModifiedInDevice.exchange(modified) == modified)
            return;
        m_persistenceAdapter.SetModified();
        AnnounceStatus(u"modifiedInDevice", FlagText(modified));
    });
}

void CDTMBaseImpl::SetIsCommunicating(bool communicating) {
    WithLocation(CLocation("CDTMBaseImpl::SetIsCommunicating"), [&] {
        if (m_isCommunicating.exchange(communicating) != communicating)
            AnnounceStatus(u"isCommunicating", FlagText(communicating));
    });
}

void CDTMBaseImpl::CanOpenPrivateDialog(bool enabled) {
    WithLocation(CLocation("CDTMBaseImpl::CanOpenPrivateDialog"), [&] {
        if (m_isPrivateDialogEnabled.exchange(enabled) == enabled)
            return;
        AnnounceStatus(u"isPrivateDialogEnabled", FlagText(enabled));
        SignalFunctionChanged();
    });
}

void CDTMBaseImpl::AnnounceStatus(const _bstr_t& attribute, const _bstr_t& value) {
    m_uiManager.NotifyAll(UI_EVENT_STATUS, u"<DTMInfo " + attribute + u"='" + value + u"' />");
}

void CDTMBaseImpl::VerifyCondition(DTMCondition condition) {
    if (!m_stateMachine.IsConditionFulfilled(condition))
        throw CBaseException(CLocation("CDTMBaseImpl::VerifyCondition"), ERROR_REJECTED_BY_STATE_MACHINE,
                             CDTMStateMachine::GetConditionName(condition) + u" [State:" +
                                 CDTMStateMachine::GetStateName(GetState()) + u"]");
}

void CDTMBaseImpl::VerifyCondition(FdtFrameMethod method) {
    if (!m_versionExtender->IsFrameMethodSupported(method))
        throw CBaseException(CLocation("CDTMBaseImpl::VerifyCondition (outgoing)"),
                             ERROR_REJECTED_BY_STATE_MACHINE,
                             CFdtVersionExtenderBase::GetFrameMethodName(method) + u" [State:" +
                                 CDTMStateMachine::GetStateName(GetState()) + u"]");
}

// For the log: nothing may fail for want of it.
_bstr_t CDTMBaseImpl::GetTag() {
    _bstr_t tag;
    GiveBack("CDTMBaseImpl::GetTag", [&] { tag = m_callback.Callback_GetTag(); });
    return tag;
}

_bstr_t CDTMBaseImpl::GetSystemTag() {
    const std::scoped_lock guard(m_textLock);
    return m_systemTag;
}

_bstr_t CDTMBaseImpl::GetAuxiliaryText() {
    const std::scoped_lock guard(m_textLock);
    return m_auxiliaryText;
}

void CDTMBaseImpl::SetAuxiliaryText(const _bstr_t& text) {
    {
        const std::scoped_lock guard(m_textLock);
        m_auxiliaryText = text;
    }
    NotifyLibrary(LibraryNotification::AuxiliaryTextSet);
}
