// One thread that handles requests one after the other.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

#include "foundation/CatchLadder.h"
#include "foundation/Threading.h"
#include "platform/Apartment.h"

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
        DWORD id = 0;
        const HANDLE thread =
            CreateThread([this, handler = std::move(handler)] { return Run(handler); }, &id);
        if (thread == nullptr)
            throw CTextException(u"CWorkerQueue: Thread creation failed!");
        m_thread = std::shared_ptr<KernelObject>(thread, &CloseHandle);
    }

    // Takes no more requests, lets the thread finish those that it has, and waits for its end. Flush first to
    // drop them. Several threads may stop the queue at once; the queue's own thread must not. With `hurry`
    // the request that still runs is urged to end, again and again: the first time it may only just have
    // begun.
    void Stop(bool pumpMessages, const std::function<void()>& hurry = {}) {
        std::shared_ptr<KernelObject> thread;
        {
            const std::scoped_lock guard(m_lock);
            if (m_thread == nullptr)
                return;
            thread = m_thread;
            m_isStopping = true;
            m_isPauseWanted = false;
        }
        m_changed.notify_all();
        const DWORD milliseconds = hurry ? 500 : INFINITE;
        bool hasEnded = false;
        while (!hasEnded) {
            if (hurry)
                hurry();
            hasEnded = pumpMessages ? WaitForHandle(thread.get(), milliseconds)
                                    : WaitForSingleObject(thread.get(), milliseconds) == WAIT_OBJECT_0;
        }

        const std::scoped_lock guard(m_lock);
        if (m_thread == thread) {
            m_thread = nullptr;
            m_isStopping = false;
        }
    }

    // Both answer false, and drop the request, when no thread takes it.
    bool Post(Request request) { return Insert(std::move(request), false); }
    bool PostFront(Request request) { return Insert(std::move(request), true); }

    // Drops the waiting requests that match, and returns their number.
    template <class Predicate>
    std::size_t Flush(Predicate matches) {
        std::deque<Request> kept;
        std::deque<Request> dropped;  // destroyed without the lock
        const std::scoped_lock guard(m_lock);
        for (Request& request : m_requests)
            (matches(std::as_const(*request)) ? dropped : kept).push_back(std::move(request));
        m_requests = std::move(kept);
        return dropped.size();
    }

    std::size_t GetCount() const {
        const std::scoped_lock guard(m_lock);
        return m_requests.size();
    }
    bool IsRunning() const {
        const std::scoped_lock guard(m_lock);
        return m_thread != nullptr;
    }

    // The thread pauses before its next request; IsPaused tells when it has got there. A request that meets
    // an empty queue ends the pause.
    void Pause() { SetPauseWanted(true); }
    void Resume() { SetPauseWanted(false); }
    bool IsPaused() const {
        const std::scoped_lock guard(m_lock);
        return m_isPaused;
    }

private:
    bool Insert(Request request, bool atFront) {
        {
            const std::scoped_lock guard(m_lock);
            if (m_thread == nullptr || m_isStopping)
                return false;
            if (m_requests.empty())
                m_isPauseWanted = false;
            m_requests.insert(atFront ? m_requests.begin() : m_requests.end(), std::move(request));
        }
        m_changed.notify_all();
        return true;
    }

    void SetPauseWanted(bool wanted) {
        {
            const std::scoped_lock guard(m_lock);
            m_isPauseWanted = wanted;
        }
        m_changed.notify_all();
    }

    DWORD Run(const Handler& handler) {
        const ComScope com;
        while (const Request request = TakeNext())
            LogFailure("CWorkerQueue::Run", {}, [&] { handler(*request); });
        return 0;
    }

    // Null when the thread is to end.
    Request TakeNext() {
        std::unique_lock guard(m_lock);
        for (;;) {
            m_isPaused = m_isPauseWanted;
            if (!m_isPaused && !m_requests.empty()) {
                Request next = std::move(m_requests.front());
                m_requests.pop_front();
                return next;
            }
            if (!m_isPaused && m_isStopping)
                return nullptr;
            m_changed.wait(guard);
        }
    }

    mutable std::mutex m_lock;
    std::condition_variable m_changed;
    std::deque<Request> m_requests;
    std::shared_ptr<KernelObject> m_thread;
    bool m_isStopping = false;
    bool m_isPauseWanted = false;
    bool m_isPaused = false;
};

}  // namespace Threading
