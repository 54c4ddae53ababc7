// The communication channel that the frame lends to the DTM: from its set-up until nothing uses it any more.
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "fdt/ProgressTicker.h"
#include "foundation/Decouplers.h"
#include "foundation/LanguageSupport.h"

bool CDTMCoreImpl::Callback_SetCommunication() {
    const CLocation here("CDTMCoreImpl::Callback_SetCommunication");
    m_actuator->preparation.ForgetDevice();
    m_actuator->preparation.ForgetFailure();
    m_isBusInformationBuilt = false;
    m_release = nullptr;
    m_closure.reset();
    const bool isSet = LogFailure(here, GetTag(), false, [&] {
        m_actuator->provider.SetDispatchMessageOnWait(m_settings.dispatchMessageOnWait);
        m_actuator->provider.Initialize();
        m_actuator->access.SetClosing(false);
        SetDeviceAddress();
        if (COnlineConsistencyService* const consistency = m_actuator->model.GetOnlineConsistencyService())
            consistency->ClearStaleAbort();
        return m_worker.Start();
    });
    if (!isSet)
        LogFailure(here, GetTag(), [&] { m_actuator->provider.Shutdown(); });
    return isSet;
}

void CDTMCoreImpl::SetDeviceAddress() {
    // No device at all is better than the previous one.
    m_actuator->access.SetDeviceNodeId(0);
    m_actuator->access.SetDeviceNodeId(m_actuator->busInformation.GetThisNode());
}

// From the frame's request to the notice that it may take the channel away.
struct CDTMCoreImpl::Release {
    const HandleOwner isClosed{CreateEventW(true, false)};  // nothing uses the channel any more
    const HandleOwner isOver{CreateEventW(true, false)};
    std::atomic<bool> isNoticeDue = true;
    CAwaitedThreads notice;
};

class CDTMCoreImpl::CReleaseThread : public IDecoupledFunctionObject {
public:
    CReleaseThread(CDTMCoreImpl& dtm, std::shared_ptr<Release> release)
        : m_dtm(dtm), m_release(std::move(release)), m_activity(dtm.GetActivities()) {}
    void Execute() override { m_dtm.ReleaseCommunication(*m_release); }

private:
    CDTMCoreImpl& m_dtm;
    const std::shared_ptr<Release> m_release;
    const CActivities::Activity m_activity;
};

void CDTMCoreImpl::RequireWait(const CLocation& here) {
    if (!GetAwaitedThreads().CanWait())
        RefuseAsBusy(here);
}

// The frame may repeat the call.
void CDTMCoreImpl::RefuseAsBusy(const CLocation& here) {
    const CBaseException error(here, ERROR_DTM_BUSY);
    SignalError(error.GetMessage());
    throw error;
}

bool CDTMCoreImpl::IsReleasing() const {
    return m_release && WaitForSingleObject(m_release->isClosed.Get(), 0) != WAIT_OBJECT_0;
}

bool CDTMCoreImpl::Callback_PrepareToReleaseCommunication(bool& signalsLater) {
    IOperations* const operations = m_actuator->model.GetOperations();
    if (operations != nullptr && operations->IsMethodRunning() && !operations->CanCancelMethod()) {
        SignalError(Translate(u"METHOD_CANNOT_CANCEL"));
        return false;
    }
    signalsLater = true;
    if (IsReleasing())  // its end is reported once, for both requests
        return true;
    // Before the thread begins to end the worker's work, which a new request would start again.
    const CDeviceWorker::CClosure closure(m_worker);
    auto release = std::make_shared<Release>();
    auto thread = std::make_unique<CReleaseThread>(*this, release);
    if (!CInvokeDecoupler().Invoke(thread.get()))
        return false;
    thread.release();
    m_release = std::move(release);
    CloseWorker();
    return true;
}

// What it would take now would use a dying channel.
void CDTMCoreImpl::CloseWorker() {
    if (!m_closure)
        m_closure.emplace(m_worker);
}

// On a thread of its own. Whatever fails, the frame hears of the end.
void CDTMCoreImpl::ReleaseCommunication(Release& release) {
    const CLocation here("CDTMCoreImpl::ReleaseCommunication");
    {
        const CAwaitedThreads::Work work(GetAwaitedThreads());
        std::unique_ptr<CProgressTicker> ticker;
        GiveBack(here, [&] {
            ticker = CreateProgressTicker();
            ticker->Initialize(this, {}, true);
            ticker->RunCyclicProgress(500, 10, Translate(u"DTMCOREIMPL_SHUTDOWN_THREAD"));
        });
        GiveBack(here, [&] { CloseDevice(); });
        GiveBack(here, [&] {
            if (ticker)
                ticker->StopProgress(true);
            ticker = nullptr;
        });
    }
    SetEvent(release.isClosed.Get());
    {
        const CAwaitedThreads::Work notice(release.notice);
        if (release.isNoticeDue.exchange(false))
            GiveBack(here, [&] { SignalPreparedToReleaseCommunication(); });
    }
    SetEvent(release.isOver.Get());
}

void CDTMCoreImpl::CloseDevice() {
    const CLocation here("CDTMCoreImpl::CloseDevice");
    GiveBack(here, [&] { m_worker.Finish([this] { StopDeviceWork(); }); });
    // Whoever still reads is ended with it.
    GiveBack(here, [&] { m_actuator->preparation.CloseConnection(0); });
    GiveBack(here, [&] { m_actuator->provider.Shutdown(); });
}

// Ends what would take minutes. A download goes on to its end: half of it would leave the device in a state
// that nobody wants.
void CDTMCoreImpl::StopDeviceWork() {
    LogFailure("CDTMCoreImpl::StopDeviceWork", GetTag(), [&] {
        m_actuator->transfers.StopWaiting();
        m_actuator->access.SetClosing(true);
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
    RequireWait("CDTMCoreImpl::Callback_ReleaseCommunication");
    if (const std::shared_ptr<Release> release = m_release) {
        Threading::WaitForHandle(release->isClosed.Get(), INFINITE);
        // A notice that came later would be taken for one about the next connection.
        release->isNoticeDue = false;
        if (release->notice.CanWait())
            Threading::WaitForHandle(release->isOver.Get(), INFINITE);
    }
    CloseWorker();
    CloseDevice();
    return true;
}

bool CDTMCoreImpl::Callback_PrepareToRelease() {
    RequireWait("CDTMCoreImpl::Callback_PrepareToRelease");
    CloseWorker();
    m_worker.Finish([this] { StopDeviceWork(); });
    return true;
}

void CDTMCoreImpl::OnStateChanged(DTMState previous, DTMState current, const _bstr_t&) {
    LogFailure("CDTMCoreImpl::OnStateChanged", GetTag(), [&] {
        if (previous == DTMState::CommunicationSet && current == DTMState::Configured)
            m_actuator->busInformation.SetPdTag(UNKNOWN_PD_TAG);
        SignalFunctionChanged();
    });
}
