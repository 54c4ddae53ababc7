// The communication channel that the frame lends to the DTM: from its set-up until nothing uses it any more.
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "fdt/ProgressTicker.h"
#include "foundation/Decouplers.h"
#include "foundation/LanguageSupport.h"

bool CDTMCoreImpl::Callback_SetCommunication() {
    const CLocation here("CDTMCoreImpl::Callback_SetCommunication");
    m_actuator->preparation.ForgetDevice();
    m_isBusInformationBuilt = false;
    const bool isSet = LogFailure(here, GetTag(), false, [&] {
        m_actuator->provider.SetDispatchMessageOnWait(m_settings.dispatchMessageOnWait);
        m_actuator->provider.Initialize();
        SetDeviceAddress();
        m_actuator->ForgetReadParameters();
        if (COnlineConsistencyService* const consistency = m_actuator->model.GetOnlineConsistencyService())
            consistency->ClearStaleAbort();
        return m_worker.Start();
    });
    if (!isSet)
        LogFailure(here, GetTag(), [&] { m_actuator->provider.Shutdown(); });
    return isSet;
}

void CDTMCoreImpl::SetDeviceAddress() {
    const std::uint16_t address = m_actuator->busInformation.GetThisNode();
    const CBaseException refusal =
        CatchFailure("CDTMCoreImpl::SetDeviceAddress", [&] { m_actuator->access.SetDeviceNodeId(address); });
    if (!refusal.IsSet())
        return;
    // No device at all is better than the previous one.
    m_actuator->access.SetDeviceNodeId(0);
    LogException(refusal, GetTag());
}

class CDTMCoreImpl::CReleaseThread : public IDecoupledFunctionObject {
public:
    explicit CReleaseThread(CDTMCoreImpl& dtm) : m_dtm(dtm), m_activity(dtm.GetActivities()) {}
    void Execute() override { m_dtm.ReleaseCommunication(); }

private:
    CDTMCoreImpl& m_dtm;
    const CActivities::Activity m_activity;
};

bool CDTMCoreImpl::Callback_PrepareToReleaseCommunication(bool& signalsLater) {
    IOperations* const operations = m_actuator->model.GetOperations();
    if (operations != nullptr && operations->IsMethodRunning() && !operations->CanCancelMethod()) {
        SignalError(Translate(u"METHOD_CANNOT_CANCEL"));
        return false;
    }
    signalsLater = true;
    const bool isReleasing = WaitForSingleObject(m_noRelease.GetHandle(), 0) != WAIT_OBJECT_0;
    if (isReleasing)  // its end is reported once, for both requests
        return true;
    m_noRelease.Reset();
    auto thread = std::make_unique<CReleaseThread>(*this);
    if (!CInvokeDecoupler().Invoke(thread.get())) {
        m_noRelease.Set();
        return false;
    }
    thread.release();
    return true;
}

// On a thread of its own. Whatever fails, the frame hears of the end.
void CDTMCoreImpl::ReleaseCommunication() {
    const CLocation here("CDTMCoreImpl::ReleaseCommunication");
    const std::unique_ptr<CProgressTicker> ticker = CreateProgressTicker();
    LogFailure(here, GetTag(), [&] {
        ticker->Initialize(this, {}, true);
        ticker->RunCyclicProgress(500, 10, Translate(u"DTMCOREIMPL_SHUTDOWN_THREAD"));
    });
    CloseDevice(false);
    LogFailure(here, GetTag(), [&] {
        ticker->StopProgress(true);
        ticker->Terminate();
    });
    m_noRelease.Set();
    LogFailure(here, GetTag(), [&] { SignalPreparedToReleaseCommunication(); });
}

// The worker takes no requests meanwhile: they would use a dying channel.
void CDTMCoreImpl::CloseDevice(bool pumpMessages) {
    const CLocation here("CDTMCoreImpl::CloseDevice");
    m_worker.Close(pumpMessages, [this] { StopDeviceWork(); });
    LogFailure(here, GetTag(), [&] { m_actuator->preparation.CloseConnection(); });
    LogFailure(here, GetTag(), [&] { m_actuator->provider.Shutdown(); });
    m_worker.Open();
}

// Ends what would take minutes. A download goes on to its end: half of it would leave the device in a state
// that nobody wants.
void CDTMCoreImpl::StopDeviceWork() {
    LogFailure("CDTMCoreImpl::StopDeviceWork", GetTag(), [&] {
        if (COnlineConsistencyService* const consistency = m_actuator->model.GetOnlineConsistencyService())
            consistency->RequestAbort();
        if (CUploadService* const upload = m_actuator->model.GetUploadService())
            upload->Cancel();
        IOperations* const operations = m_actuator->model.GetOperations();
        if (operations != nullptr && operations->IsMethodRunning())
            operations->CancelMethod();
    });
}

// A frame may come without having asked, or before it was told that it can.
bool CDTMCoreImpl::Callback_ReleaseCommunication() {
    Threading::WaitForHandle(m_noRelease.GetHandle(), INFINITE);
    CloseDevice(true);
    return true;
}

bool CDTMCoreImpl::Callback_PrepareToRelease() {
    m_worker.Close(true, [this] { StopDeviceWork(); });
    return true;
}

void CDTMCoreImpl::OnStateChanged(DTMState previous, DTMState current, const _bstr_t& reason) {
    LogFailure("CDTMCoreImpl::OnStateChanged", GetTag(), [&] {
        if (previous == DTMState::Online) {
            // Behind a connection that was lost there may be another valve the next time.
            if (!reason.empty())
                m_actuator->preparation.ForgetDevice();
            return;
        }
        if (previous == DTMState::CommunicationSet && current == DTMState::Configured)
            m_actuator->busInformation.SetPdTag(u"Unknown PD Tag");
        SignalFunctionChanged();
    });
}
