/*
 * Releases locks, wraps kernel handles, starts threads with COM and waits while window messages
 * flow. BeginThread returns only once the new thread has got COM or failed to. WaitWithMessageLoop
 * alternates between waiting for the handles and PumpMessages. Pumps nested on one thread share a
 * thread-local depth and a remembered quit request, which the outermost one posts again when it
 * ends.
 */
#include "foundation/Threading.h"

#include <atomic>
#include <memory>
#include <optional>

#include "foundation/CatchLadder.h"
#include "platform/Apartment.h"
#include "platform/ThreadSupport.h"

void CAutoLock::Unlock() {
    // The pointer is cleared before unlocking, so the destructor does nothing after an early
    // Unlock.
    if (CRITICAL_SECTION* section = std::exchange(m_section, nullptr))
        section->unlock();
}

namespace Threading {

bool CEvent::Create(bool manualReset, bool initialState, const OLECHAR* name) {
    m_handle = CreateEventW(manualReset, initialState, name);
    return m_handle != nullptr;
}

bool CEvent::Close() {
    return CloseHandle(std::exchange(m_handle, nullptr));
}

bool CMutex::Create(bool initialOwner, const OLECHAR* name) {
    m_handle = CreateMutexW(initialOwner, name);
    return m_handle != nullptr;
}

bool CMutex::Wait(DWORD milliseconds) {
    const DWORD result = WaitForSingleObject(m_handle, milliseconds);
    return result == WAIT_OBJECT_0 || result == WAIT_ABANDONED;
}

bool CThreadHandle::Close() {
    if (!IsValid())
        return false;
    // Leaves a default handle behind, so a second Close stops at the test above.
    return CloseHandle(std::exchange(*this, {}).m_handle);
}

CThreadHandle BeginThread(const CLocation& here, std::function<void()> body) {
    // Shared by both threads, because the new one may still set the event after the caller has
    // returned. The event is manual-reset, so setting it twice does no harm.
    struct Start {
        std::atomic<bool> isMade = false;
        const HandleOwner decided{CreateEventW(true, false)};
    };
    const auto start = std::make_shared<Start>();
    DWORD id = 0;
    const HANDLE handle = CreateThread(
        [here, start, body = std::move(body)]() mutable {
            LogFailure(here, {}, [&] {
                const ComScope com;
                start->isMade = true;
                SetEvent(start->decided.Get());
                // The body moves into a temporary that dies with this statement, while `com` still
                // exists. Left in the lambda, its captures would outlive COM.
                std::exchange(body, nullptr)();
            });
            // Also reached when ComScope has thrown; without it the caller would wait forever.
            SetEvent(start->decided.Get());
            return 0;
        },
        &id);
    if (handle == nullptr)
        return {};
    CThreadHandle thread(handle, id);
    WaitForSingleObject(start->decided.Get(), INFINITE);
    if (!start->isMade)
        thread.Close();
    return thread;
}

namespace {

// The pumps that are running on this thread, one inside the other, and the request to quit that one of them
// has met. The thread's own message loop must get it, and no pump may meet it again.
class PumpScope {
public:
    PumpScope() { ++s_depth; }
    ~PumpScope() {
        // An inner pump must not post the request, or the pump around it would take it again.
        if (--s_depth > 0 || !s_quit)
            return;
        PostQuitMessage(static_cast<int>(*s_quit));
        s_quit.reset();
    }
    PumpScope(const PumpScope&) = delete;
    PumpScope& operator=(const PumpScope&) = delete;

    static void Remember(WPARAM exitCode) { s_quit = exitCode; }

private:
    static thread_local int s_depth;
    static thread_local std::optional<WPARAM> s_quit;
};

thread_local int PumpScope::s_depth = 0;
thread_local std::optional<WPARAM> PumpScope::s_quit;

bool IsInput(UINT message) {
    const bool isKeyboard = message >= 0x100 && message <= 0x108;
    const bool isMouse = message >= 0x200 && message <= 0x20D;
    return isKeyboard || isMouse;
}

}  // namespace

void PumpMessages() {
    const PumpScope scope;
    MSG message;
    // What is posted meanwhile is for the next time: a wait must come to its end.
    for (std::size_t left = CountWaitingMessages() + 1; left > 0 && PeekMessageW(message); --left) {
        if (message.message == WM_QUIT)
            PumpScope::Remember(message.wParam);
        else if (!IsInput(message.message))  // the wait goes on whatever comes of it
            LogFailure("PumpMessages", {}, [&] { DispatchMessageW(message); });
    }
}

DWORD WaitWithMessageLoop(std::span<const HANDLE> handles, bool waitAll, DWORD milliseconds) {
    // Keeps the depth above zero between the rounds. Otherwise each PumpMessages would post a quit
    // request that the next round meets again.
    const PumpScope scope;
    const DWORD start = GetTickCount();
    DWORD remaining = milliseconds;
    for (;;) {
        const DWORD result = MsgWaitForMultipleObjects(handles, waitAll, remaining);
        // The index just past the handles stands for waiting messages: with 2 handles,
        // WAIT_OBJECT_0 + 2. Any other result, timeouts and failures included, goes to the caller.
        if (result != WAIT_OBJECT_0 + handles.size())
            return result;
        PumpMessages();
        if (milliseconds == INFINITE)
            continue;
        // Unsigned subtraction survives the wrap of the tick count: from 0xFFFFFFF0 to 0x10 it
        // gives 32.
        const DWORD elapsed = GetTickCount() - start;
        if (elapsed >= milliseconds)
            return WaitForMultipleObjects(handles, waitAll, 0);  // it may have come meanwhile
        remaining = milliseconds - elapsed;
    }
}

// A timeout, a failure and an abandoned mutex all give false.
bool WaitForHandle(HANDLE handle, DWORD milliseconds) {
    return WaitWithMessageLoop({&handle, 1}, false, milliseconds) == WAIT_OBJECT_0;
}

}  // namespace Threading
