/*
 * Checks the lock guard and the waits that keep serving window messages. The pump tests share a
 * hidden window whose procedure records each message and runs a test's own action on WM_APP, so
 * that things happen in the middle of a wait. Where time matters, a stepped clock replaces real
 * waiting and the elapsed time can be compared exactly.
 */
#include "foundation/Threading.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "platform/Apartment.h"
#include "platform/Clock.h"
#include "platform/ThreadSupport.h"
#include "tests/support/ComThread.h"
#include "tests/support/Relay.h"

namespace {

HANDLE Start(std::function<void()> body) {
    return CreateThread(
        [body = std::move(body)] {
            const ComScope com;
            body();
            return 0u;
        },
        nullptr);
}

TEST(LockThreads, EarlyUnlockLeavesTheSectionOnce) {
    CRITICAL_SECTION section;
    // A critical section lets its owner enter again, so only another thread can tell whether it is
    // free.
    const auto isFree = [&] {
        bool taken = false;
        const HandleOwner thread(Start([&] {
            taken = section.try_lock();
            if (taken)
                section.unlock();
        }));
        WaitForSingleObject(thread.Get(), INFINITE);
        return taken;
    };
    {
        const CAutoLock outer(&section);
        {
            CAutoLock inner(&section);
            inner.Unlock();
            // The second call must do nothing. Leaving twice would also give up the hold of outer,
            // and isFree would then be true too early.
            inner.Unlock();
        }
        EXPECT_FALSE(isFree());
    }
    EXPECT_TRUE(isFree());
}

class PumpThreads : public testing::Test, protected WindowProcedure {
protected:
    ~PumpThreads() override { DestroyWindow(m_window); }
    bool ProcessWindowMessage(UINT message, WPARAM, LPARAM, LRESULT&) override {
        m_received.push_back(message);
        if (message == WM_APP)
            m_onMessage();
        return true;
    }
    void OnFinalMessage() override {}

    HWND m_window = CreateHiddenWindow(*this);
    std::vector<UINT> m_received;
    // Must be set before a WM_APP message is served, as calling an empty std::function throws.
    std::function<void()> m_onMessage;
};

TEST_F(PumpThreads, DropsKeyboardAndMouseInput) {
    // The values sit on both sides of each limit: 0x100 to 0x108 and 0x200 to 0x20D are dropped,
    // their direct neighbours arrive.
    for (const UINT message : {0xFF, 0x100, 0x108, 0x109, 0x1FF, 0x200, 0x20D, 0x20E})
        PostMessageW(m_window, message, 0, 0);
    Threading::PumpMessages();
    EXPECT_EQ((std::vector<UINT>{0xFF, 0x109, 0x1FF, 0x20E}), m_received);
}

TEST_F(PumpThreads, RequestToQuitReachesTheOuterLoopOnce) {
    const HandleOwner event(CreateEventW(true, false));
    m_onMessage = [&] {
        Threading::PumpMessages();  // meets the request inside the outer wait
        SetEvent(event.Get());
    };
    PostMessageW(m_window, WM_APP, 0, 0);
    PostQuitMessage(5);
    EXPECT_TRUE(Threading::WaitForHandle(event.Get(), INFINITE));
    MSG message;
    // The inner pump and the wait both met the request, yet exactly one WM_QUIT with its exit code
    // 5 must be left for the outer loop.
    ASSERT_TRUE(PeekMessageW(message));
    EXPECT_EQ(WM_QUIT, message.message);
    EXPECT_EQ(5u, message.wParam);
    EXPECT_FALSE(PeekMessageW(message));
}

TEST_F(PumpThreads, MessagesDoNotProlongAWait) {
    SteppedClock clock;
    const DWORD start = GetTickCount();
    m_onMessage = [&] {
        // Messages one to eight bring the time to 800 and each posts the next. The ninth reaches
        // 900, posts nothing and steps on to 1000, just the timeout.
        clock.Step(100);
        // The last message comes while time is left, and so ends the pump but not the wait.
        if (GetTickCount() - start < 900)
            PostMessageW(m_window, WM_APP, 0, 0);
        else
            clock.Step(100);
    };
    PostMessageW(m_window, WM_APP, 0, 0);
    const HandleOwner never(CreateEventW(true, false));
    const HANDLE handles[] = {never.Get()};
    EXPECT_EQ(WAIT_TIMEOUT, Threading::WaitWithMessageLoop(handles, false, 1000));
    EXPECT_EQ(1000u, GetTickCount() - start);
}

TEST_F(PumpThreads, WhatHappensDuringALongMessageIsNotMissed) {
    SteppedClock clock;
    const HandleOwner event(CreateEventW(true, false));
    m_onMessage = [&] {
        SetEvent(event.Get());
        // The time jumps past the timeout of 1000 after the event is set, so the wait has to look
        // at the handle once more before it reports a timeout.
        clock.Step(2000);
    };
    PostMessageW(m_window, WM_APP, 0, 0);
    EXPECT_TRUE(Threading::WaitForHandle(event.Get(), 1000));
}

}  // namespace
