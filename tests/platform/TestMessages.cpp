/*
 * Checks how hidden windows, the message queue of a thread and waiting for handles work together.
 * A window object records what reaches its procedure, and each test compares that record with what
 * was posted or sent. Posted messages wait in the queue until the test takes them out, while sent
 * ones run at once, or on the window's own thread if another thread sends them. The tests here run
 * their own message loop or rely on a wait that serves the queue.
 */
#include "platform/Messages.h"

#include <gtest/gtest.h>

#include <vector>

#include "platform/ThreadSupport.h"
#include "tests/support/ComThread.h"

namespace {

// Answers each message with wParam + 1 and notes its number and the thread that handled it, so a
// test can see order, thread and result.
class RecordingWindow : public WindowProcedure {
public:
    bool ProcessWindowMessage(UINT message, WPARAM wParam, LPARAM, LRESULT& result) override {
        received.push_back(message);
        threads.push_back(GetCurrentThreadId());
        result = static_cast<LRESULT>(wParam) + 1;
        // Closes the window from inside its own procedure, so that WM_CLOSE to WM_NCDESTROY are
        // handled while this message is still on the stack.
        if (message == WM_APP + 1)
            SendMessageW(handle, WM_CLOSE, 0, 0);
        // If the final message came during the nested send above, this line would clear the flag
        // again and the test would fail.
        isFinal = false;
        // Messages below WM_APP are left to the default handling, which for WM_CLOSE destroys the
        // window.
        return message >= WM_APP;
    }
    void OnFinalMessage() override { isFinal = true; }

    HWND handle = CreateHiddenWindow(*this);
    std::vector<UINT> received;
    std::vector<DWORD> threads;
    bool isFinal = false;
};

TEST(MessagesThreads, PostedMessagesArriveInOrderAndQuitLast) {
    RecordingWindow window;
    // Quit is posted first but has to come out last: GetMessageW ends the loop after the other
    // messages and delivers the 7 in wParam.
    PostQuitMessage(7);
    PostMessageW(window.handle, WM_APP + 2, 0, 0);
    PostMessageW(window.handle, WM_APP + 3, 0, 0);
    MSG message;
    while (GetMessageW(message))
        DispatchMessageW(message);
    EXPECT_EQ((std::vector<UINT>{WM_APP + 2, WM_APP + 3}), window.received);
    EXPECT_EQ(7u, message.wParam);
    EXPECT_FALSE(PeekMessageW(message));
    DestroyWindow(window.handle);
}

TEST(MessagesThreads, ClosingInsideAMessageEndsTheWindowAfterIt) {
    RecordingWindow window;
    // Stays queued while the message sent next closes the window, so it is lost without reaching
    // the procedure.
    PostMessageW(window.handle, WM_APP + 9, 0, 0);
    SendMessageW(window.handle, WM_APP + 1, 0, 0);
    EXPECT_EQ((std::vector<UINT>{WM_APP + 1, WM_CLOSE, WM_DESTROY, WM_NCDESTROY}), window.received);
    EXPECT_TRUE(window.isFinal) << "the final message comes when no other is being handled";
    EXPECT_FALSE(IsWindow(window.handle));
    EXPECT_FALSE(PostMessageW(window.handle, WM_APP + 9, 0, 0));
    MSG message;
    EXPECT_FALSE(PeekMessageW(message)) << "undelivered messages go with the window";
}

TEST(MessagesThreads, SentMessagesRunOnTheWindowsThread) {
    RecordingWindow window;
    ComThread other;
    LRESULT answer = 0;
    // The other thread can only send while this one serves it.
    other.Run([&] { answer = SendMessageW(window.handle, WM_APP + 2, 41, 0); });
    EXPECT_EQ(42, answer);
    // One entry with this thread's identifier: the procedure ran here although the other thread
    // made the call. The answer is 41 + 1.
    EXPECT_EQ(std::vector{GetCurrentThreadId()}, window.threads);
    // Only the thread that owns a window may destroy it. The flag starts as true, so false can
    // come only from the call.
    EXPECT_FALSE([&] {
        bool destroyed = true;
        other.Run([&] { destroyed = DestroyWindow(window.handle); });
        return destroyed;
    }());
    DestroyWindow(window.handle);
}

TEST(MessagesThreads, WaitingSeesHandlesFirstThenMessages) {
    const HandleOwner event(CreateEventW(false, true));
    const HandleOwner never(CreateEventW(false, false));
    const HANDLE handles[] = {never.Get(), event.Get()};
    PostMessageW(nullptr, WM_APP, 0, 0);
    // The event has index 1. It resets itself when the wait takes it, so the next wait finds just
    // the posted message and answers with the index after the two handles.
    EXPECT_EQ(WAIT_OBJECT_0 + 1, MsgWaitForMultipleObjects(handles, false, INFINITE));
    EXPECT_EQ(WAIT_OBJECT_0 + 2, MsgWaitForMultipleObjects(handles, false, INFINITE));
    // No handle is signalled now, but even a wait for all handles ends with an unread message.
    EXPECT_EQ(WAIT_OBJECT_0 + 2, MsgWaitForMultipleObjects(handles, true, INFINITE));
    MSG message;
    EXPECT_TRUE(PeekMessageW(message));
    // Peeking has removed the message, so nothing is left to end the wait.
    EXPECT_EQ(WAIT_TIMEOUT, MsgWaitForMultipleObjects(handles, false, 0));
}

}  // namespace
