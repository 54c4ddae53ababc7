// What other threads want of a thread: calls to run there, and posted messages.
#pragma once

#include <deque>
#include <future>
#include <list>
#include <memory>
#include <set>

#include "platform/Messages.h"
#include "platform/ThreadSupport.h"

class ThreadQueue : public std::enable_shared_from_this<ThreadQueue> {
public:
    // A window or an apartment of the thread. What is addressed to it ends with it.
    using Endpoint = std::uint64_t;
    static constexpr Endpoint THREAD = 0;

    static ThreadQueue& OfCurrentThread();
    // Null for a thread that has ended or has not looked at its queue yet.
    static std::shared_ptr<ThreadQueue> OfThread(DWORD threadId);

    bool IsOfCurrentThread() const { return m_threadId == GetCurrentThreadId(); }

    // From any thread. Those with an answer say false when the endpoint is gone.
    // Run returns after the body has run on the queue's thread, and serves the caller's own queue meanwhile.
    bool Run(Endpoint endpoint, const std::function<void()>& body);
    // A call that was prepared needs no memory any more.
    struct Call;
    using Calls = std::list<std::shared_ptr<Call>>;
    static Calls Prepare(Endpoint endpoint, std::function<void()> body);
    bool RunLater(Calls prepared);
    bool Post(Endpoint endpoint, const MSG& message);
    void PostQuit(int exitCode);

    // On the queue's own thread.
    Endpoint Open();
    void Close(Endpoint endpoint);
    bool Take(MSG& message);
    // The calls that are waiting now. Those that come meanwhile are for the next time, so that threads that
    // call without pause cannot keep this one from its own work.
    void ServeCalls();
    std::size_t CountMessages();
    // Whether the thread waits, directly or through others, for what the calling thread is running.
    static bool IsCaller(DWORD threadId);
    // Signalled while calls are waiting, and while messages are.
    HANDLE GetCallSignal() const { return m_callSignal.Get(); }
    HANDLE GetMessageSignal() const { return m_messageSignal.Get(); }

private:
    struct PostedMessage {
        Endpoint endpoint;
        MSG message;
    };

    static void End();
    std::shared_ptr<Call> TakeCall();
    bool ServeCall();  // false when none is waiting
    void UpdateSignals();

    const DWORD m_threadId = GetCurrentThreadId();
    const HandleOwner m_callSignal{CreateEventW(true, false)};
    const HandleOwner m_messageSignal{CreateEventW(true, false)};
    std::mutex m_lock;
    std::set<Endpoint> m_endpoints{THREAD};
    Endpoint m_lastEndpoint = THREAD;
    Calls m_calls;
    std::deque<PostedMessage> m_messages;
    bool m_isQuitting = false;
    int m_exitCode = 0;
};

// Waits for one of the handles while the thread's incoming calls are served.
DWORD WaitServingCalls(std::span<const HANDLE> handles, DWORD milliseconds);
