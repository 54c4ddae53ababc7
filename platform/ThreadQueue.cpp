#include "platform/ThreadQueue.h"

#include <map>

#include "platform/Clock.h"

namespace {

struct Queues {
    std::mutex lock;
    std::map<DWORD, std::shared_ptr<ThreadQueue>> byThread;
};

Queues& AllQueues() {
    static auto* queues = new Queues;
    return *queues;
}

thread_local ThreadQueue* t_queue = nullptr;

}  // namespace

std::shared_ptr<ThreadQueue> ThreadQueue::OfThread(DWORD threadId) {
    const std::scoped_lock guard(AllQueues().lock);
    const auto found = AllQueues().byThread.find(threadId);
    return found != AllQueues().byThread.end() ? found->second : nullptr;
}

ThreadQueue& ThreadQueue::OfCurrentThread() {
    if (t_queue != nullptr)
        return *t_queue;
    const auto queue = std::make_shared<ThreadQueue>();
    {
        const std::scoped_lock guard(AllQueues().lock);
        AllQueues().byThread[queue->m_threadId] = queue;
    }
    AtThreadEnd(&ThreadQueue::End);
    t_queue = queue.get();
    return *t_queue;
}

void ThreadQueue::End() {
    const auto queue = t_queue->shared_from_this();
    t_queue = nullptr;
    {
        const std::scoped_lock guard(AllQueues().lock);
        AllQueues().byThread.erase(queue->m_threadId);
    }
    for (const Endpoint endpoint : std::set(queue->m_endpoints))
        queue->Close(endpoint);
}

ThreadQueue::Endpoint ThreadQueue::Open() {
    const std::scoped_lock guard(m_lock);
    m_endpoints.insert(++m_lastEndpoint);
    return m_lastEndpoint;
}

void ThreadQueue::Close(Endpoint endpoint) {
    std::deque<std::shared_ptr<Call>> refused;
    {
        const std::scoped_lock guard(m_lock);
        m_endpoints.erase(endpoint);
        std::erase_if(m_messages, [&](const PostedMessage& posted) { return posted.endpoint == endpoint; });
        std::erase_if(m_calls, [&](const std::shared_ptr<Call>& call) {
            if (call->endpoint != endpoint)
                return false;
            refused.push_back(call);
            return true;
        });
        UpdateSignals();
    }
    for (const auto& call : refused)
        SetEvent(call->done.Get());
}

std::shared_ptr<ThreadQueue::Call> ThreadQueue::Add(Endpoint endpoint, std::function<void()> body) {
    auto call = std::make_shared<Call>(endpoint, std::move(body));
    const std::scoped_lock guard(m_lock);
    if (!m_endpoints.contains(endpoint))
        return nullptr;
    m_calls.push_back(call);
    UpdateSignals();
    return call;
}

bool ThreadQueue::RunLater(Endpoint endpoint, std::function<void()> body) {
    return Add(endpoint, std::move(body)) != nullptr;
}

bool ThreadQueue::Run(Endpoint endpoint, std::function<void()> body) {
    const auto call = Add(endpoint, std::move(body));
    if (call == nullptr)
        return false;
    const HANDLE done = call->done.Get();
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
    call->hasRun = true;
    SetEvent(call->done.Get());
    return true;
}

bool ThreadQueue::Post(Endpoint endpoint, const MSG& message) {
    const std::scoped_lock guard(m_lock);
    if (!m_endpoints.contains(endpoint))
        return false;
    m_messages.push_back({endpoint, message});
    UpdateSignals();
    return true;
}

void ThreadQueue::PostQuit(int exitCode) {
    const std::scoped_lock guard(m_lock);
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
        if (result != WAIT_OBJECT_0 + handles.size())
            return result;
        queue.ServeCall();
        if (milliseconds == INFINITE)
            continue;
        const std::uint64_t elapsed = ClockNow() - start;
        left = elapsed < milliseconds ? static_cast<DWORD>(milliseconds - elapsed) : 0;
    }
}
