/*
 * Runs functions on other threads and carries posted messages to them. A thread's queue is made at
 * its first use, found by others through a shared map and taken out when the thread ends. A call
 * goes through Run and RunLater into the target's list; the target takes it in ServeCalls and sets
 * its event. The caller meanwhile waits in WaitServingCalls, which serves its own queue too, so
 * two threads that call each other do not block.
 */
#include "platform/ThreadQueue.h"

#include <map>

#include "platform/Clock.h"

namespace {

struct Queues {
    std::mutex lock;
    // Ownership is shared with those who asked OfThread, so they may still use a queue whose
    // thread has ended; they find its endpoints closed.
    std::map<DWORD, std::shared_ptr<ThreadQueue>> byThread;
};

Queues& AllQueues() {
    // Never deleted, so threads that end while static objects are being destroyed still find the
    // map and its lock.
    static auto* queues = new Queues;
    return *queues;
}

thread_local ThreadQueue* t_queue = nullptr;

// The threads that wait for a call.
using Callers = std::set<DWORD>;

// The calls that the thread is running, one inside the other. A call that has arrived needs no memory to
// begin: it may bring an answer for which others wait.
class CallersScope {
public:
    // Keeps a reference, so the set must outlive the scope. In Run it lives in the frame of the
    // caller, which waits for the call.
    explicit CallersScope(const Callers& callers)
        : m_callers(callers), m_outer(std::exchange(s_innermost, this)) {}
    ~CallersScope() { s_innermost = m_outer; }
    CallersScope(const CallersScope&) = delete;
    CallersScope& operator=(const CallersScope&) = delete;

    // Joins all levels, not just the innermost: if B runs a call from A and, while waiting inside
    // it, one from C, both A and C wait for what B does now.
    static Callers GetAll() {
        Callers all;
        for (const CallersScope* scope = s_innermost; scope != nullptr; scope = scope->m_outer)
            all.insert(scope->m_callers.begin(), scope->m_callers.end());
        return all;
    }
    static bool Contains(DWORD threadId) {
        const CallersScope* scope = s_innermost;
        while (scope != nullptr && !scope->m_callers.contains(threadId))
            scope = scope->m_outer;
        return scope != nullptr;
    }

private:
    static thread_local const CallersScope* s_innermost;

    const Callers& m_callers;
    const CallersScope* const m_outer;
};

thread_local const CallersScope* CallersScope::s_innermost = nullptr;

}  // namespace

struct ThreadQueue::Call {
    Call(Endpoint to, std::function<void()> action) : endpoint(to), body(std::move(action)) {}
    const Endpoint endpoint;
    std::packaged_task<void()> body;  // keeps a failure for the caller
    // Still false once done is signalled if the endpoint was closed first; Run then returns false.
    bool hasRun = false;
    const HandleOwner done{CreateEventW(true, false)};
};

std::shared_ptr<ThreadQueue> ThreadQueue::OfThread(DWORD threadId) {
    const std::scoped_lock guard(AllQueues().lock);
    const auto found = AllQueues().byThread.find(threadId);
    return found != AllQueues().byThread.end() ? found->second : nullptr;
}

ThreadQueue& ThreadQueue::OfCurrentThread() {
    if (t_queue != nullptr)
        return *t_queue;
    // Registered before the queue exists: if a later step throws, t_queue is still null and End
    // returns at once.
    AtThreadEnd(&ThreadQueue::End);
    const auto queue = std::make_shared<ThreadQueue>();
    {
        const std::scoped_lock guard(AllQueues().lock);
        AllQueues().byThread[queue->m_threadId] = queue;
    }
    t_queue = queue.get();
    return *t_queue;
}

void ThreadQueue::End() {
    if (t_queue == nullptr)
        return;
    const auto queue = t_queue->shared_from_this();
    t_queue = nullptr;
    {
        const std::scoped_lock guard(AllQueues().lock);
        AllQueues().byThread.erase(queue->m_threadId);
    }
    // THREAD is in the set from the start, so calls addressed to the thread itself are refused
    // here as well and their callers wake.
    while (!queue->m_endpoints.empty())
        queue->Close(*queue->m_endpoints.begin());
}

ThreadQueue::Endpoint ThreadQueue::Open() {
    const std::scoped_lock guard(m_lock);
    m_endpoints.insert(++m_lastEndpoint);
    return m_lastEndpoint;
}

void ThreadQueue::Close(Endpoint endpoint) {
    // Outlives the guard, so events are set and call bodies destroyed without the lock.
    Calls refused;
    {
        const std::scoped_lock guard(m_lock);
        m_endpoints.erase(endpoint);
        std::erase_if(m_messages, [&](const PostedMessage& posted) { return posted.endpoint == endpoint; });
        for (auto call = m_calls.begin(); call != m_calls.end();) {
            // Taken before the splice, which moves the node into the other list together with its
            // iterator.
            const auto next = std::next(call);
            if ((*call)->endpoint == endpoint)
                refused.splice(refused.end(), m_calls, call);
            call = next;
        }
        UpdateSignals();
    }
    for (const auto& call : refused)
        SetEvent(call->done.Get());
}

ThreadQueue::Calls ThreadQueue::Prepare(Endpoint endpoint, std::function<void()> body) {
    return {std::make_shared<Call>(endpoint, std::move(body))};
}

bool ThreadQueue::RunLater(Calls prepared) {
    const std::scoped_lock guard(m_lock);
    if (!m_endpoints.contains(prepared.front()->endpoint))
        return false;
    // Moves the node without allocating, so nothing can fail once the endpoint has been found.
    m_calls.splice(m_calls.end(), prepared);
    UpdateSignals();
    return true;
}

bool ThreadQueue::IsCaller(DWORD threadId) {
    return CallersScope::Contains(threadId);
}

bool ThreadQueue::Run(Endpoint endpoint, const std::function<void()>& body) {
    OfCurrentThread();  // what can fail comes first: afterwards only the wait protects what the body refers
                        // to
    Callers callers = CallersScope::GetAll();
    callers.insert(GetCurrentThreadId());
    Calls prepared = Prepare(endpoint, [&] {
        const CallersScope scope(callers);
        body();
    });
    const auto call = prepared.front();
    if (!RunLater(std::move(prepared)))
        return false;
    const HANDLE done = call->done.Get();
    // Works for the caller's own queue too: the new call signals it, and this wait then serves the
    // call itself.
    WaitServingCalls({&done, 1}, INFINITE);
    if (!call->hasRun)
        return false;
    call->body.get_future().get();
    return true;
}

std::shared_ptr<ThreadQueue::Call> ThreadQueue::TakeCall() {
    const std::scoped_lock guard(m_lock);
    if (m_calls.empty())
        return nullptr;
    auto call = std::move(m_calls.front());
    m_calls.pop_front();
    UpdateSignals();
    return call;
}

bool ThreadQueue::ServeCall() {
    const auto call = TakeCall();
    if (call == nullptr)
        return false;
    call->body();
    // Set before the event, because the caller reads it as soon as it wakes.
    call->hasRun = true;
    SetEvent(call->done.Get());
    return true;
}

void ThreadQueue::ServeCalls() {
    std::size_t waiting = 0;
    {
        const std::scoped_lock guard(m_lock);
        waiting = m_calls.size();
    }
    // With two calls waiting, a third that arrives meanwhile stays and keeps the signal set.
    // ServeCall says false early when a nested wait has already taken the rest.
    while (waiting-- > 0 && ServeCall()) {
    }
}

std::size_t ThreadQueue::CountMessages() {
    const std::scoped_lock guard(m_lock);
    return m_messages.size();
}

bool ThreadQueue::Post(Endpoint endpoint, const MSG& message) {
    const std::scoped_lock guard(m_lock);
    if (!m_endpoints.contains(endpoint))
        return false;
    try {
        m_messages.push_back({endpoint, message});
    } catch (const std::bad_alloc&) {
        return false;
    }
    UpdateSignals();
    return true;
}

void ThreadQueue::PostQuit(int exitCode) {
    const std::scoped_lock guard(m_lock);
    // A flag and not a queued message: a second PostQuit before Take replaces the exit code, and
    // one WM_QUIT comes out.
    m_isQuitting = true;
    m_exitCode = exitCode;
    UpdateSignals();
}

bool ThreadQueue::Take(MSG& message) {
    const std::scoped_lock guard(m_lock);
    if (!m_messages.empty()) {
        message = m_messages.front().message;
        m_messages.pop_front();
    } else if (m_isQuitting) {  // only after all that was posted
        m_isQuitting = false;
        message = {nullptr, WM_QUIT, static_cast<WPARAM>(m_exitCode), 0};
    } else {
        return false;
    }
    UpdateSignals();
    return true;
}

// The caller must hold m_lock. The events are manual-reset, so they keep their state until a
// change of the lists brings the next update.
void ThreadQueue::UpdateSignals() {
    (m_calls.empty() ? ResetEvent : SetEvent)(m_callSignal.Get());
    (m_messages.empty() && !m_isQuitting ? ResetEvent : SetEvent)(m_messageSignal.Get());
}

DWORD WaitServingCalls(std::span<const HANDLE> handles, DWORD milliseconds) {
    ThreadQueue& queue = ThreadQueue::OfCurrentThread();
    const HANDLE interrupt = queue.GetCallSignal();
    const std::uint64_t start = ClockNow();
    DWORD left = milliseconds;
    for (;;) {
        const DWORD result = WaitWithInterrupts(handles, false, {&interrupt, 1}, left);
        // With one handle, the interrupt reports WAIT_OBJECT_0 + 1. Any other result ends the
        // wait.
        if (result != WAIT_OBJECT_0 + handles.size())
            return result;
        queue.ServeCalls();
        if (milliseconds == INFINITE)
            continue;
        // Measured from the start, so time spent in calls counts: of 100 milliseconds with 30
        // gone, 70 are left.
        const std::uint64_t elapsed = ClockNow() - start;
        // A last look without waiting, so that a handle signalled during the calls is not reported
        // as a timeout.
        if (elapsed >= milliseconds)
            return WaitForMultipleObjects(handles, false, 0);
        left = static_cast<DWORD>(milliseconds - elapsed);
    }
}
