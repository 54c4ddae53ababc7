/*
 * Gives windows numbered handles and brings messages to their procedures on the thread that
 * created them. A table under a lock maps each handle to a shared pointer, so a window found there
 * stays usable after its entry is erased. Posted messages wait in the thread's queue until
 * PeekMessageW or GetMessageW takes them and DispatchMessageW delivers them. Sent messages run at
 * once on the window's own thread and go through its queue from another. Destruction is left to
 * the window's thread and ends in OnFinalMessage, once no call into the procedure is running.
 */
#include "platform/Messages.h"

#include <map>
#include <memory>

#include "platform/ThreadQueue.h"

// The procedure is not owned and must live as long as messages can reach it. The shared pointer
// keeps the queue object alive for senders on other threads.
class Window {
public:
    explicit Window(WindowProcedure& procedure)
        : m_procedure(procedure),
          m_queue(ThreadQueue::OfCurrentThread().shared_from_this()),
          m_endpoint(m_queue->Open()) {}

    ThreadQueue& GetQueue() const { return *m_queue; }
    ThreadQueue::Endpoint GetEndpoint() const { return m_endpoint; }

    // The rest belongs to the window's thread.
    LRESULT Handle(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
    bool Destroy(HWND handle);

private:
    LRESULT CallProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
    void FinishWhenIdle();

    WindowProcedure& m_procedure;
    const std::shared_ptr<ThreadQueue> m_queue;
    const ThreadQueue::Endpoint m_endpoint;
    // Moves only forward: IN_DESTRUCTION while the last two messages run, GONE once the handle is
    // forgotten, FINISHED just before OnFinalMessage.
    enum { ALIVE, IN_DESTRUCTION, GONE, FINISHED } m_state = ALIVE;
    int m_callsInside = 0;
};

namespace {

// Handles are numbers that are never used again, so that one of a window long gone does no harm.
struct Windows {
    // Guards the map and the counter. It is not held while a procedure runs, since that may
    // create, find or destroy windows itself.
    std::mutex lock;
    std::map<HWND, std::shared_ptr<Window>> byHandle;
    std::uintptr_t lastHandle = 0;
};

Windows& AllWindows() {
    static auto* windows = new Windows;
    return *windows;
}

std::shared_ptr<Window> FindWindow(HWND handle) {
    const std::scoped_lock guard(AllWindows().lock);
    const auto found = AllWindows().byHandle.find(handle);
    return found != AllWindows().byHandle.end() ? found->second : nullptr;
}

void ForgetWindow(HWND handle) {
    const std::scoped_lock guard(AllWindows().lock);
    AllWindows().byHandle.erase(handle);
}

// The windows of a thread that ends vanish without a message.
void ForgetWindowsOfThread() {
    const std::scoped_lock guard(AllWindows().lock);
    std::erase_if(AllWindows().byHandle,
                  [](const auto& entry) { return entry.second->GetQueue().IsOfCurrentThread(); });
}

void WatchThreadEnd() {
    thread_local bool isWatched = false;
    if (!isWatched)
        AtThreadEnd(&ForgetWindowsOfThread);
    isWatched = true;
}

}  // namespace

LRESULT Window::CallProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    // Counts nested calls too, and counts down even if the procedure throws.
    struct Visit {
        explicit Visit(int& visits) : count(++visits) {}
        ~Visit() { --count; }
        int& count;
    } const visit(m_callsInside);
    LRESULT result = 0;
    // An unhandled WM_CLOSE destroys the window. This call still counts as inside, so Destroy
    // leaves OnFinalMessage to FinishWhenIdle in Handle.
    if (!m_procedure.ProcessWindowMessage(message, wParam, lParam, result) && message == WM_CLOSE)
        Destroy(handle);
    return result;
}

LRESULT Window::Handle(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const LRESULT result = CallProcedure(handle, message, wParam, lParam);
    FinishWhenIdle();
    return result;
}

bool Window::Destroy(HWND handle) {
    // Stops a second destruction, such as DestroyWindow called while WM_DESTROY is handled.
    if (m_state != ALIVE)
        return false;
    m_state = IN_DESTRUCTION;
    CallProcedure(handle, WM_DESTROY, 0, 0);
    CallProcedure(handle, WM_NCDESTROY, 0, 0);
    // Only now, so that the handle still works during both messages. From here on the caller's
    // shared pointer keeps this object alive.
    ForgetWindow(handle);
    m_queue->Close(m_endpoint);
    m_state = GONE;
    FinishWhenIdle();
    return true;
}

// The procedure may delete itself in its final message, so none of its functions may still be running.
void Window::FinishWhenIdle() {
    if (m_state != GONE || m_callsInside != 0)
        return;
    // Set first, so that a later FinishWhenIdle does not touch a procedure that has deleted
    // itself.
    m_state = FINISHED;
    m_procedure.OnFinalMessage();
}

HWND CreateHiddenWindow(WindowProcedure& procedure) {
    auto window = std::make_shared<Window>(procedure);
    WatchThreadEnd();
    const std::scoped_lock guard(AllWindows().lock);
    // The first handle is 1; null stays free to mean the thread itself in PostMessageW.
    const auto handle = reinterpret_cast<HWND>(++AllWindows().lastHandle);
    AllWindows().byHandle[handle] = std::move(window);
    return handle;
}

bool DestroyWindow(HWND handle) {
    const auto window = FindWindow(handle);
    return window != nullptr && window->GetQueue().IsOfCurrentThread() && window->Destroy(handle);
}

bool IsWindow(HWND handle) {
    return FindWindow(handle) != nullptr;
}

bool PostMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const MSG posted{handle, message, wParam, lParam};
    if (handle == nullptr)
        return ThreadQueue::OfCurrentThread().Post(ThreadQueue::THREAD, posted);
    const auto window = FindWindow(handle);
    return window != nullptr && window->GetQueue().Post(window->GetEndpoint(), posted);
}

bool PostThreadMessageW(DWORD threadId, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto queue = ThreadQueue::OfThread(threadId);
    if (queue != nullptr && message == WM_QUIT) {  // an end needs no memory
        queue->PostQuit(static_cast<int>(wParam));
        return true;
    }
    return queue != nullptr && queue->Post(ThreadQueue::THREAD, {nullptr, message, wParam, lParam});
}

// Returns 0 for an unknown window too, which a caller cannot tell from an answer of 0. On the
// window's own thread the message overtakes those already posted.
LRESULT SendMessageW(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
    const auto window = FindWindow(handle);
    if (window == nullptr)
        return 0;
    LRESULT result = 0;
    // Refers to locals of this call, so Run must not return while it may still be executed.
    const auto deliver = [&] { result = window->Handle(handle, message, wParam, lParam); };
    if (window->GetQueue().IsOfCurrentThread())
        deliver();
    else
        window->GetQueue().Run(window->GetEndpoint(), deliver);
    return result;
}

void PostQuitMessage(int exitCode) {
    ThreadQueue::OfCurrentThread().PostQuit(exitCode);
}

bool PeekMessageW(MSG& message) {
    ThreadQueue& queue = ThreadQueue::OfCurrentThread();
    queue.ServeCalls();
    return queue.Take(message);
}

std::size_t CountWaitingMessages() {
    return ThreadQueue::OfCurrentThread().CountMessages();
}

bool GetMessageW(MSG& message) {
    // The wait also ends for a call from another thread, which PeekMessageW serves without having
    // a message to return; hence the loop.
    while (!PeekMessageW(message))
        MsgWaitForMultipleObjects({}, false, INFINITE);
    return message.message != WM_QUIT;
}

LRESULT DispatchMessageW(const MSG& message) {
    const auto window = FindWindow(message.hwnd);
    // Covers messages to the thread, which have no window, and windows destroyed since the message
    // was posted.
    if (window == nullptr || !window->GetQueue().IsOfCurrentThread())
        return 0;
    return window->Handle(message.hwnd, message.message, message.wParam, message.lParam);
}

DWORD MsgWaitForMultipleObjects(std::span<const HANDLE> handles, bool waitAll, DWORD milliseconds) {
    const ThreadQueue& queue = ThreadQueue::OfCurrentThread();
    const HANDLE signals[] = {queue.GetCallSignal(), queue.GetMessageSignal()};
    const DWORD result = WaitWithInterrupts(handles, waitAll, signals, milliseconds);
    // The two signals follow the caller's handles. With 2 handles, 2 means a call and 3 a message;
    // both are reported as 2, one past the last handle.
    const DWORD message = WAIT_OBJECT_0 + static_cast<DWORD>(handles.size());
    return result == message + 1 ? message : result;
}
