// The thread of a communication component, on which all the devices behind it answer.
#pragma once

#include <deque>
#include <functional>
#include <mutex>

#include "platform/ThreadSupport.h"

class CAnswerThread {
public:
    CAnswerThread() : m_thread(CreateThread([this] { return Run(); }, nullptr)) {}
    ~CAnswerThread();
    CAnswerThread(const CAnswerThread&) = delete;
    CAnswerThread& operator=(const CAnswerThread&) = delete;

    void Post(std::function<void()> action);
    // Returns after the action has run, and with it all that was posted before. Serves the answers that are
    // on their way to the calling thread.
    void Run(const std::function<void()>& action);

private:
    std::function<void()> TakeAction();
    DWORD Run();

    const HandleOwner m_wake{CreateEventW(false, false)};
    std::mutex m_lock;
    std::deque<std::function<void()>> m_actions;
    bool m_isEnding = false;     // only for the thread itself
    const HandleOwner m_thread;  // last: it uses all of the above
};
