// The thread that does all device work of one DTM, one request after the other.
#pragma once

#include <optional>

#include "dtm/CommandRequest.h"
#include "foundation/AwaitedThreads.h"
#include "foundation/WorkerQueue.h"

class CDeviceWorker {
public:
    using Queue = Threading::CWorkerQueue<CommandRequest>;

    CDeviceWorker(CAwaitedThreads& threads, Queue::Handler handler);
    ~CDeviceWorker();
    CDeviceWorker(const CDeviceWorker&) = delete;
    CDeviceWorker& operator=(const CDeviceWorker&) = delete;

    // Begins to take requests, without one yet; throws when there can be no thread. False when the worker is
    // closed.
    bool Start();
    // Starts the thread when there is none. False when the worker is closed; the request is then gone.
    bool Post(CommandRequest request);
    // Returns what the worker writes as the answer; empty when the request was dropped. None, at once, when
    // the worker is closed, or when it may need the caller first.
    std::optional<_bstr_t> Ask(CommandRequest request);
    // On the worker: it takes its next request after that time.
    void Rest(DWORD milliseconds) { m_queue.Rest(milliseconds); }
    // Only for the device's sake: who needs no device need not wait.
    bool IsResting() const { return m_queue.IsResting(); }

    // The caller destroys the requests; those who hear of their end may call back.
    template <class Predicate>
    std::list<Queue::Request> Drop(Predicate matches) {
        return m_queue.Flush(matches);
    }
    template <class Visit>
    void ForEachWaiting(Visit visit) const {
        m_queue.ForEachWaiting(visit);
    }
    std::size_t GetCount() const { return m_queue.GetCount(); }

    // The worker takes no requests while one lives.
    class CClosure {
    public:
        explicit CClosure(CDeviceWorker& worker);
        ~CClosure();
        CClosure(const CClosure&) = delete;
        CClosure& operator=(const CClosure&) = delete;

    private:
        CDeviceWorker& m_worker;
    };
    // Drops the requests that wait, and returns when the thread has finished its present one, which `hurry`
    // may shorten. Only for who may wait, see CAwaitedThreads.
    void Finish(const std::function<void()>& hurry = {});

    // Keeps the thread from its next request for one scope, as far as it gets there in time. False when it
    // does not, when it may need the caller first, or when there is no thread. Serves window messages
    // meanwhile.
    class CPause {
    public:
        explicit CPause(CDeviceWorker& worker, DWORD milliseconds = 1000);
        ~CPause();
        CPause(const CPause&) = delete;
        CPause& operator=(const CPause&) = delete;
        explicit operator bool() const { return m_isReached; }
        // From now on the next request ends it: the frame may wait for what its user begins meanwhile.
        void Yield() { m_queue.YieldPause(); }

    private:
        Queue& m_queue;
        const bool m_isReached;
        std::optional<CAwaitedThreads::Claim> m_claim;
    };

private:
    CAwaitedThreads& m_threads;
    const Queue::Handler m_handler;
    std::mutex m_lock;  // from the question whether the worker is closed to the post
    int m_closures = 0;
    Queue m_queue;
};
