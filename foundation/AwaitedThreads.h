// Who waits for whom: whether a call may wait for the threads of the object that it has entered. Such a
// thread may have called the frame, and the frame may enter the object before it answers: that call must not
// wait for the thread, or both would wait for ever.
#pragma once

#include <mutex>

#include "platform/Apartment.h"

class CAwaitedThreads {
    enum class Kind { Work, Claim };

    class Entry {
    public:
        Entry(CAwaitedThreads& owner, Kind kind) : m_owner(owner), m_kind(kind) {
            const std::scoped_lock guard(m_owner.m_lock);
            m_next = m_owner.m_first;
            m_owner.m_first = this;
        }
        ~Entry() {
            const std::scoped_lock guard(m_owner.m_lock);
            Entry** link = &m_owner.m_first;
            while (*link != this)
                link = &(*link)->m_next;
            *link = m_next;
        }
        Entry(const Entry&) = delete;
        Entry& operator=(const Entry&) = delete;

    private:
        friend class CAwaitedThreads;

        CAwaitedThreads& m_owner;
        const Kind m_kind;
        const DWORD m_threadId = GetCurrentThreadId();
        Entry* m_next;
    };

public:
    // While it lives, others may wait for what the thread does that has made it.
    struct Work : Entry {
        explicit Work(CAwaitedThreads& owner) : Entry(owner, Kind::Work) {}
    };
    // While it lives, the thread that has made it keeps something that the object's threads may need before
    // they can go on: their pause, or the frame's attention for a question.
    struct Claim : Entry {
        explicit Claim(CAwaitedThreads& owner) : Entry(owner, Kind::Claim) {}
    };

    CAwaitedThreads() = default;
    CAwaitedThreads(const CAwaitedThreads&) = delete;
    CAwaitedThreads& operator=(const CAwaitedThreads&) = delete;

    // For who ends the threads' work. The answer holds for the whole call: whatever the threads begin later
    // is served while it waits.
    bool CanWait() {
        return !Any([](const Entry& entry) {
            return entry.m_kind == Kind::Work && IsWaitingForThisCall(entry.m_threadId);
        });
    }
    // For who needs the result of their work: not for a call that came while this very stack has a claim.
    bool CanWaitForResult() {
        return !Any([](const Entry& entry) {
            return IsWaitingForThisCall(entry.m_threadId) ||
                   (entry.m_kind == Kind::Claim && entry.m_threadId == GetCurrentThreadId());
        });
    }

private:
    template <class Test>
    bool Any(Test test) {
        const std::scoped_lock guard(m_lock);
        for (const Entry* entry = m_first; entry != nullptr; entry = entry->m_next) {
            if (test(*entry))
                return true;
        }
        return false;
    }

    std::mutex m_lock;
    Entry* m_first = nullptr;
};
