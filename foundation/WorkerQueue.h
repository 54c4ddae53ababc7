// One thread that handles requests one after the other.
#pragma once

#include <algorithm>
#include <functional>
#include <list>
#include <memory>
#include <mutex>

#include "foundation/CatchLadder.h"
#include "foundation/Threading.h"
#include "platform/Apartment.h"
#include "platform/Clock.h"
#include "platform/ThreadSupport.h"

namespace Threading {

template <class TRequest>
class CWorkerQueue {
public:
    using Request = std::unique_ptr<TRequest>;
    using Handler = std::function<void(TRequest&)>;

    CWorkerQueue() = default;
    CWorkerQueue(const CWorkerQueue&) = delete;
    CWorkerQueue& operator=(const CWorkerQueue&) = delete;

    // Does nothing while the thread exists. The thread keeps the handler, with all that it holds, to its end.
    void Start(Handler handler) {
        const std::scoped_lock guard(m_lock);
        if (m_thread != nullptr)
            return;
        // The owner of the handle comes first: nothing may fail any more once the thread runs.
        const auto thread = std::make_shared<Thread>();
        thread->handle =
            BeginThread("CWorkerQueue::Run", [this, handler = std::move(handler)] { Run(handler); });
        if (!thread->handle.IsValid())
            throw CTextException(u"CWorkerQueue: Thread creation failed!");
        m_thread = thread;
        m_restsUntil = 0;
    }

    // Takes no more requests, lets the thread finish those that it has, and waits for its end while window
    // messages are served. Flush first to drop them. Several threads may stop the queue at once; the queue's
    // own thread must not. With `hurry` the request that still runs is urged to end, again and again: the
    // first time it may only just have begun.
    void Stop(const std::function<void()>& hurry = {}) {
        std::shared_ptr<Thread> thread;
        {
            const std::scoped_lock guard(m_lock);
            if (m_thread == nullptr)
                return;
            thread = m_thread;
            m_isStopping = true;
            EndPause();
        }
        SetEvent(m_changed.Get());
        const DWORD milliseconds = hurry ? 500 : INFINITE;
        do {
            if (hurry)
                hurry();
        } while (!WaitForHandle(thread->handle.GetHandle(), milliseconds));

        const std::scoped_lock guard(m_lock);
        if (m_thread == thread) {
            m_thread = nullptr;
            m_isStopping = false;
        }
    }

    // False when no thread takes the request; it is dropped then.
    bool Post(Request request) {
        return PostBefore(std::move(request), [](const TRequest&) { return false; });
    }
    // In front of the first waiting request that can wait longer.
    template <class Predicate>
    bool PostBefore(Request request, Predicate canWait) {
        {
            const std::scoped_lock guard(m_lock);
            if (m_thread == nullptr || m_isStopping)
                return false;
            const auto next = std::ranges::find_if(
                m_requests, [&](const Request& waiting) { return canWait(std::as_const(*waiting)); });
            m_requests.insert(next, std::move(request));
        }
        SetEvent(m_changed.Get());
        return true;
    }

    // Takes the waiting requests that match away. The caller destroys them.
    template <class Predicate>
    std::list<Request> Flush(Predicate matches) {
        std::list<Request> dropped;
        const std::scoped_lock guard(m_lock);
        for (auto next = m_requests.begin(); next != m_requests.end();) {
            const auto request = next++;
            if (matches(std::as_const(**request)))
                dropped.splice(dropped.end(), m_requests, request);
        }
        return dropped;
    }

    // In the order in which they will be handled. Posts wait meanwhile.
    template <class Visit>
    void ForEachWaiting(Visit visit) const {
        const std::scoped_lock guard(m_lock);
        for (const Request& request : m_requests)
            visit(std::as_const(*request));
    }

    std::size_t GetCount() const {
        const std::scoped_lock guard(m_lock);
        return m_requests.size();
    }

    // Keeps the thread from its next request until Resume. False when it does not get there in time, when
    // there is no thread, or when somebody else has paused it. Serves window messages meanwhile; what they
    // begin may need the thread first.
    bool Pause(DWORD milliseconds) {
        const std::uint64_t start = ClockNow();
        std::uint64_t elapsed = 0;
        while (WantPause()) {
            const DWORD remaining =
                milliseconds == INFINITE ? INFINITE : static_cast<DWORD>(milliseconds - elapsed);
            const bool isOffered = WaitForHandle(m_isPauseOffered.Get(), remaining);
            elapsed = ClockNow() - start;
            if (TakePause(isOffered))
                return true;
            if (!isOffered || elapsed >= milliseconds)
                return false;
        }
        return false;
    }
    // Whoever has paused the thread lets it go on as soon as it has a request.
    void YieldPause() {
        {
            const std::scoped_lock guard(m_lock);
            if (m_pause == PauseState::Held)
                m_pause = PauseState::Yielding;
        }
        SetEvent(m_changed.Get());
    }
    void Resume() {
        {
            const std::scoped_lock guard(m_lock);
            EndPause();
        }
        SetEvent(m_changed.Get());
    }

    // On the queue's own thread: it takes its next request only after that time. It may be paused or stopped
    // meanwhile.
    void Rest(DWORD milliseconds) {
        const std::scoped_lock guard(m_lock);
        m_restsUntil = ClockNow() + milliseconds;
    }
    bool IsResting() const {
        const std::scoped_lock guard(m_lock);
        return m_restsUntil > ClockNow();
    }

private:
    struct Thread {
        ~Thread() { handle.Close(); }
        CThreadHandle handle;
    };

    void Run(const Handler& handler) {
        while (const Request request = TakeNext())
            LogFailure("CWorkerQueue::Run", {}, [&] { handler(*request); });
    }

    enum class PauseState { None, Wanted, Held, Yielding };

    bool WantPause() {
        {
            const std::scoped_lock guard(m_lock);
            if (m_thread == nullptr || m_isStopping || m_pause != PauseState::None)
                return false;
            m_pause = PauseState::Wanted;
            m_offerEnds = 0;
            ResetEvent(m_isPauseOffered.Get());
        }
        SetEvent(m_changed.Get());
        return true;
    }
    // False when the thread did not wait so long.
    bool TakePause(bool isOffered) {
        const std::scoped_lock guard(m_lock);
        const bool isTaken = isOffered && m_pause == PauseState::Wanted;
        if (isTaken)
            m_pause = PauseState::Held;
        else if (m_pause == PauseState::Wanted)
            EndPause();
        return isTaken;
    }
    // Who still waits for the pause looks again.
    void EndPause() {
        m_pause = PauseState::None;
        SetEvent(m_isPauseOffered.Get());
    }
    // Whoever wants the pause may be serving a call or a window that only ends with a waiting request.
    bool AdvancePause(std::uint64_t now, DWORD& milliseconds) {
        constexpr std::uint64_t OFFER_TIME = 200;
        if (m_pause == PauseState::Wanted && m_offerEnds == 0) {
            m_offerEnds = now + OFFER_TIME;
            SetEvent(m_isPauseOffered.Get());
        }
        if (m_pause == PauseState::None || m_pause == PauseState::Held || m_requests.empty())
            return m_pause != PauseState::None;
        if (m_pause == PauseState::Wanted && now < m_offerEnds) {
            milliseconds = static_cast<DWORD>(m_offerEnds - now);
            return true;
        }
        m_pause = PauseState::None;
        return false;
    }

    // Null when the thread is to end.
    Request TakeNext() {
        for (;;) {
            DWORD milliseconds = INFINITE;
            {
                const std::scoped_lock guard(m_lock);
                const std::uint64_t now = ClockNow();
                if (AdvancePause(now, milliseconds)) {
                    // until somebody wakes it
                } else if (m_restsUntil > now && !m_isStopping) {
                    milliseconds = static_cast<DWORD>(m_restsUntil - now);
                } else if (!m_requests.empty()) {
                    Request next = std::move(m_requests.front());
                    m_requests.pop_front();
                    return next;
                } else if (m_isStopping) {
                    return nullptr;
                }
            }
            WaitForSingleObject(m_changed.Get(), milliseconds);
        }
    }

    mutable std::mutex m_lock;
    const HandleOwner m_changed{CreateEventW(false, false)};
    const HandleOwner m_isPauseOffered{CreateEventW(true, false)};
    std::list<Request> m_requests;
    std::shared_ptr<Thread> m_thread;
    std::uint64_t m_restsUntil = 0;
    bool m_isStopping = false;
    PauseState m_pause = PauseState::None;
    std::uint64_t m_offerEnds = 0;  // 0: the thread has not got there yet
};

}  // namespace Threading
