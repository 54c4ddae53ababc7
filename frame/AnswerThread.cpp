/*
 * Runs posted actions one by one, in order of posting, on a thread that holds a COM scope; Post
 * queues under the lock and sets the wake event, and the loop waits only once it finds the queue
 * empty.
 */
#include "frame/AnswerThread.h"

#include "platform/Apartment.h"

namespace {

void Await(HANDLE handle) {
    DWORD index = 0;
    CoWaitForMultipleHandles(0, INFINITE, {&handle, 1}, &index);
}

}  // namespace

CAnswerThread::~CAnswerThread() {
    // Set by a posted action, so the flag stays on its own thread and all earlier actions still
    // run.
    Post([this] { m_isEnding = true; });
    Await(m_thread.Get());
}

void CAnswerThread::Post(std::function<void()> action) {
    {
        const std::scoped_lock guard(m_lock);
        m_actions.push_back(std::move(action));
    }
    SetEvent(m_wake.Get());
}

void CAnswerThread::Run(const std::function<void()>& action) {
    const HandleOwner done(CreateEventW(true, false));
    Post([&] {
        action();
        SetEvent(done.Get());
    });
    Await(done.Get());
}

std::function<void()> CAnswerThread::TakeAction() {
    const std::scoped_lock guard(m_lock);
    if (m_actions.empty())
        return {};
    std::function<void()> action = std::move(m_actions.front());
    m_actions.pop_front();
    return action;
}

DWORD CAnswerThread::Run() {
    const ComScope com;
    while (!m_isEnding) {
        if (const std::function<void()> action = TakeAction())
            action();
        else
            Await(m_wake.Get());
    }
    return 0;
}
