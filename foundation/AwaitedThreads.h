// Whether a call may wait for the threads of the object that it has entered. Such a thread may have called
// the frame, and the frame may enter the object before it answers: that call must not wait for the thread, or
// both would wait for ever.
#pragma once

#include <mutex>

#include "platform/Apartment.h"

class CAwaitedThreads {
public:
    // While it lives, others may wait for what the thread does that has made it.
    class Work {
    public:
        explicit Work(CAwaitedThreads& owner) : m_owner(owner) {
            const std::scoped_lock guard(m_owner.m_lock);
            m_next = m_owner.m_first;
            m_owner.m_first = this;
        }
        ~Work() {
            const std::scoped_lock guard(m_owner.m_lock);
            Work** link = &m_owner.m_first;
            while (*link != this)
                link = &(*link)->m_next;
            *link = m_next;
        }
        Work(const Work&) = delete;
        Work& operator=(const Work&) = delete;

    private:
        friend class CAwaitedThreads;

        CAwaitedThreads& m_owner;
        const DWORD m_threadId = GetCurrentThreadId();
        Work* m_next;
    };

    CAwaitedThreads() = default;
    CAwaitedThreads(const CAwaitedThreads&) = delete;
    CAwaitedThreads& operator=(const CAwaitedThreads&) = delete;

    // The answer holds for the whole call: whatever the threads begin later is served while it waits.
    bool CanWait() {
        const std::scoped_lock guard(m_lock);
        for (const Work* work = m_first; work != nullptr; work = work->m_next) {
            if (IsWaitingForThisCall(work->m_threadId))
                return false;
        }
        return true;
    }

private:
    std::mutex m_lock;
    Work* m_first = nullptr;
};
