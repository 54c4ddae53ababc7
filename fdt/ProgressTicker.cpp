/*
 * Sends progress percentages to a notification sink from a thread of its own, one run at a time.
 * Initialize starts that thread, Start hands it a run through m_run and the start event, and
 * ThreadProc carries the run out until its time is over, it fails, or the stop or terminate event
 * is set. SetIdle then brings back the Idle state and the idle event together, and StopProgress
 * waits for that event.
 */
#include "fdt/ProgressTicker.h"

#include <algorithm>

#include "foundation/CatchLadder.h"

CProgressTickerImpl::~CProgressTickerImpl() {
    GiveBack("CProgressTickerImpl::~CProgressTickerImpl", [this] { CProgressTickerImpl::Terminate(); });
}

bool CProgressTickerImpl::Initialize(IDTMNotification* sink, std::function<void()> completion, bool show) {
    const CAutoLock guard(&m_section);
    // Replaced on a repeated call too. A run in progress uses the new sink from its next signal
    // on, since Send fetches it each time.
    m_sink = {sink, std::move(completion), show};
    if (m_state != Uninitialized)
        return true;
    if (CreateEvents())
        m_thread = Threading::BeginThread("CProgressTickerImpl::ThreadProc", [this] { ThreadProc(); });
    if (!m_thread.IsValid()) {
        CloseEvents();
        return false;
    }
    m_state = Idle;
    return true;
}

bool CProgressTickerImpl::CreateEvents() {
    return m_start.Create(false, false) && m_runStop.Create(false, false) &&
           m_terminate.Create(true, false) && m_idle.Create(true, true);
}

void CProgressTickerImpl::CloseEvents() {
    for (Threading::CEvent* event : {&m_start, &m_runStop, &m_terminate, &m_idle})
        event->Close();
}

void CProgressTickerImpl::Terminate() {
    if (GetState() == Uninitialized)
        return;
    m_terminate.Set();
    // Waited for without m_section, because the thread still takes it in GetSink and SetIdle
    // before it ends. The call must not come from the completion, which runs on the very thread
    // that is waited for.
    Threading::WaitForHandle(m_thread.GetHandle(), INFINITE);
    m_thread.Close();
    const CAutoLock guard(&m_section);
    CloseEvents();
    m_state = Uninitialized;
}

bool CProgressTickerImpl::RunCyclicProgress(DWORD interval, DWORD percentStep, const _bstr_t& title) {
    const CLocation here("CProgressTickerImpl::RunProgress");
    if (GetState() == Uninitialized)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    if (percentStep > 100) {
        const _bstr_t step = _bstr_t::FromUtf8(std::to_string(percentStep));
        throw CBaseException(here, ERROR_INVALID_FUNCTION_ARGUMENT, u"dwPercentStep=" + step);
    }
    return Start({CyclicRun, interval, percentStep, INFINITE, title});
}

bool CProgressTickerImpl::RunTimedProgress(DWORD interval, DWORD totalTime, const _bstr_t& title) {
    if (GetState() == Uninitialized)
        throw CBaseException(CLocation("CProgressTickerImpl::RunProgress"), ERROR_NOT_INITIALIZED);
    return totalTime != INFINITE && Start({TimedRun, interval, 0, totalTime, title});
}

bool CProgressTickerImpl::Start(const Run& run) {
    const CAutoLock guard(&m_section);
    if (m_state != Idle)
        return false;
    m_runStop.Reset();  // a stop that came too late for the run before
    m_run = run;
    m_state = run.kind;
    m_idle.Reset();  // what can fail came before: whoever waits for the end gets it
    m_start.Set();
    return true;
}

void CProgressTickerImpl::SetIdle() {
    const CAutoLock guard(&m_section);
    m_state = Idle;
    m_idle.Set();
}

CProgressTicker::State CProgressTickerImpl::StopProgress(bool pumpMessages) {
    if (GetState() == Uninitialized)
        return Uninitialized;
    m_runStop.Set();
    if (pumpMessages)
        Threading::WaitForHandle(m_idle.GetHandle(), INFINITE);
    else
        WaitForSingleObject(m_idle.GetHandle(), INFINITE);
    return GetState();
}

CProgressTicker::State CProgressTickerImpl::GetState() {
    const CAutoLock guard(&m_section);
    return m_state;
}

CProgressTickerImpl::Sink CProgressTickerImpl::GetSink() {
    const CAutoLock guard(&m_section);
    return m_sink;
}

void CProgressTickerImpl::Send(std::int32_t percentage) {
    const Sink sink = GetSink();
    sink.notification->SignalProgress(m_run.title, percentage, sink.show);
}

void CProgressTickerImpl::ThreadProc() {
    const HANDLE events[] = {m_terminate.GetHandle(), m_start.GetHandle()};
    // With both events set, the wait reports the lower index, so terminating wins over a run that
    // was just started.
    while (WaitForMultipleObjects(events, false, INFINITE) == WAIT_OBJECT_0 + 1) {
        LogFailure(CLocation("CProgressTickerImpl::ThreadProc"), {}, [this] { RunOnce(); });
        SetIdle();
    }
    // Frees a caller of StopProgress whose run was started but not taken up because of the
    // termination.
    SetIdle();
}

void CProgressTickerImpl::RunOnce() {
    // Caught here and not only in ThreadProc, so that the closing signal below also follows a
    // failed run.
    LogFailure("CProgressTickerImpl::RunOnce", {}, [this] {
        Send(0);
        if (m_run.kind == CyclicRun)
            RunCyclic();
        else
            RunTimed();
    });
    // Ends the frame's display.
    GetSink().notification->SignalProgress(m_run.title, 100, false);
}

// False when the run has to end.
bool CProgressTickerImpl::PauseRun(DWORD milliseconds) {
    const HANDLE events[] = {m_terminate.GetHandle(), m_runStop.GetHandle()};
    return WaitForMultipleObjects(events, false, milliseconds) == WAIT_TIMEOUT;
}

void CProgressTickerImpl::RunCyclic() {
    // With a step of 30 the sink gets 0 from RunOnce, then 30, 60, 90, 100 and 30 again.
    std::int32_t percentage = 0;
    while (PauseRun(m_run.interval)) {
        percentage = std::min(percentage + static_cast<std::int32_t>(m_run.percentStep), 100);
        Send(percentage);
        if (percentage == 100)
            percentage = 0;
    }
}

void CProgressTickerImpl::RunTimed() {
    const DWORD start = GetTickCount();
    DWORD elapsed = 0;
    // The last pause is cut to the time that is left: with an interval of 300 and a total of 1000
    // the pauses are about 300, 300, 300 and 100, and about 30, 60 and 90 are sent between them.
    // Elapsed is below the total whenever the loop comes back here, so the difference does not
    // wrap.
    while (PauseRun(std::min(m_run.interval, m_run.totalTime - elapsed))) {
        // The unsigned difference stays right when the tick count wraps to 0 during the run.
        elapsed = GetTickCount() - start;
        if (elapsed >= m_run.totalTime) {
            // The state is still TimedRun here, so a run started from the completion is refused.
            if (const auto completion = GetSink().completion)
                completion();
            return;
        }
        Send(static_cast<std::int32_t>(static_cast<double>(elapsed) / m_run.totalTime * 100 + 0.5));
    }
}

std::unique_ptr<CProgressTicker> CreateProgressTicker() {
    return std::make_unique<CProgressTickerImpl>();
}
