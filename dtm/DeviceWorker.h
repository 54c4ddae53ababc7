// The thread that does all device work of one DTM, one request after the other.
#pragma once

#include <chrono>

#include "dtm/CommandRequest.h"
#include "foundation/WorkerQueue.h"

class CDeviceWorker {
public:
    using Queue = Threading::CWorkerQueue<CommandRequest>;

    explicit CDeviceWorker(Queue::Handler handler) : m_handler(std::move(handler)) {}
    ~CDeviceWorker() { Close(true); }
    CDeviceWorker(const CDeviceWorker&) = delete;
    CDeviceWorker& operator=(const CDeviceWorker&) = delete;

    // Begins to take requests, without one yet; throws when there can be no thread. False when the worker is
    // closed.
    bool Start() {
        const std::scoped_lock guard(m_lock);
        if (m_closings != 0)
            return false;
        m_queue.Start(m_handler);
        return true;
    }

    // Starts the thread when there is none. False when the worker is closed; the request is then gone.
    bool Post(CommandRequest request) {
        const std::scoped_lock guard(m_lock);
        if (m_closings != 0)
            return false;
        m_queue.Start(m_handler);
        auto posted = std::make_unique<CommandRequest>(std::move(request));
        return posted->place == QueuePlace::Front ? m_queue.PostFront(std::move(posted))
                                                  : m_queue.Post(std::move(posted));
    }

    template <class Predicate>
    std::size_t Drop(Predicate matches) {
        return m_queue.Flush(matches);
    }
    std::size_t GetCount() const { return m_queue.GetCount(); }

    // Takes no more requests, drops those that wait, and returns when the thread has finished its present
    // one, which `hurry` may shorten. Must not be called on that thread. Each Close needs an Open of its own
    // before work goes on.
    void Close(bool pumpMessages, const std::function<void()>& hurry = {}) {
        {
            const std::scoped_lock guard(m_lock);
            ++m_closings;
        }
        m_closed.notify_all();
        m_queue.Flush([](const CommandRequest&) { return true; });
        m_queue.Stop(pumpMessages, hurry);
    }
    // On that thread: lets the time pass, or less when somebody closes the worker.
    void Rest(std::uint32_t milliseconds) {
        std::unique_lock guard(m_lock);
        m_closed.wait_for(guard, std::chrono::milliseconds(milliseconds), [this] { return m_closings != 0; });
    }
    void Open() {
        const std::scoped_lock guard(m_lock);
        --m_closings;
    }

    // Keeps the thread from its next request for one scope, as far as it gets there within a second. False
    // when it does not, or when there is no thread. Serves window messages meanwhile.
    class CPause {
    public:
        explicit CPause(CDeviceWorker& worker);
        ~CPause() { m_queue.Resume(); }
        CPause(const CPause&) = delete;
        CPause& operator=(const CPause&) = delete;
        explicit operator bool() const { return m_isReached; }

    private:
        Queue& m_queue;
        bool m_isReached = false;
    };

private:
    const Queue::Handler m_handler;
    std::mutex m_lock;  // from the question whether the worker is closed to the post
    std::condition_variable m_closed;
    int m_closings = 0;
    Queue m_queue;
};
