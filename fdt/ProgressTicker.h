// Keeps the frame's progress display moving while work runs that cannot report its own progress.
#pragma once

#include <functional>
#include <memory>

#include "fdt/IDTMNotification.h"
#include "foundation/Threading.h"

class CProgressTicker {
public:
    enum State : std::int32_t { TimedRun, CyclicRun, Uninitialized, Idle };

    virtual ~CProgressTicker() = default;
    // The completion is called when a timed run has reached its total time. The sink stays the caller's.
    virtual bool Initialize(IDTMNotification* sink, std::function<void()> completion, bool show) = 0;
    virtual void Terminate() = 0;
    // Grows by the step up to 100 % and starts again, until it is stopped. False while a run is in progress.
    virtual bool RunCyclicProgress(DWORD interval, DWORD percentStep, const _bstr_t& title) = 0;
    // Shows the share of the total time that has passed.
    virtual bool RunTimedProgress(DWORD interval, DWORD totalTime, const _bstr_t& title) = 0;
    virtual State StopProgress(bool pumpMessages) = 0;
    virtual State GetState() = 0;
};

class CProgressTickerImpl : public CProgressTicker {
public:
    ~CProgressTickerImpl() override;
    bool Initialize(IDTMNotification* sink, std::function<void()> completion, bool show) override;
    void Terminate() override;
    bool RunCyclicProgress(DWORD interval, DWORD percentStep, const _bstr_t& title) override;
    bool RunTimedProgress(DWORD interval, DWORD totalTime, const _bstr_t& title) override;
    State StopProgress(bool pumpMessages) override;
    State GetState() override;

private:
    struct Run {
        State kind = Idle;
        DWORD interval = 0;
        DWORD percentStep = 0;
        DWORD totalTime = INFINITE;
        _bstr_t title;
    };
    struct Sink {
        IDTMNotification* notification = nullptr;
        std::function<void()> completion;
        bool show = true;
    };

    bool CreateEvents();
    void CloseEvents();
    bool Start(const Run& run);
    void SetIdle();
    Sink GetSink();
    bool PauseRun(DWORD milliseconds);
    void Send(std::int32_t percentage);
    void ThreadProc();
    void RunOnce();
    void RunCyclic();
    void RunTimed();

    // Guards the sink and the state. The run is only written while none is in progress.
    CRITICAL_SECTION m_section;
    Sink m_sink;
    State m_state = Uninitialized;
    Run m_run;
    Threading::CEvent m_start;
    Threading::CEvent m_runStop;
    Threading::CEvent m_terminate;
    Threading::CEvent m_idle;  // set while no run is in progress
    Threading::CThreadHandle m_thread;
};

std::unique_ptr<CProgressTicker> CreateProgressTicker();
