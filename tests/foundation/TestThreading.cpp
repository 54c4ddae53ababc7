#include "foundation/Threading.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "foundation/GIT.h"
#include "platform/Clock.h"
#include "platform/ThreadSupport.h"
#include "tests/support/ComThread.h"
#include "tests/support/Relay.h"

namespace {

GUID LogicalThread() {
    GUID id;
    EXPECT_EQ(S_OK, CoGetCurrentLogicalThreadId(&id));
    return id;
}

HANDLE Start(std::function<void()> body) {
    return CreateThread(
        [body = std::move(body)] {
            const ComScope com;
            body();
            return 0u;
        },
        nullptr);
}

// Three threads with one object each, which calls the next thread's object until the level is 0. The first is
// the test's own thread, as the frame's thread is.
class LogicalLockThreads : public testing::Test {
protected:
    LogicalLockThreads() {
        Host(0);
        m_worker.Run([this] { Host(1); });
        m_third.Run([this] { Host(2); });
    }
    ~LogicalLockThreads() override {
        for (const DWORD cookie : m_cookies)
            GetGIT().RevokeInterface(cookie);
    }

    HRESULT CallNext(std::size_t from, LONG level) {
        return GetGIT().GetInterfaceFromGlobal<IRelay>(m_cookies[(from + 1) % 3])->Visit(level);
    }

    const ComScope m_com;
    ComThread m_worker;
    ComThread m_third;
    Threading::CLogicalThreadLock m_lock;
    std::function<void()> m_atLevel0 = [] {};
    // Only touched with the lock held, whatever thread it is.
    GUID m_caller;
    int m_visits = 0;

private:
    void Host(std::size_t place) {
        const auto relay = Relay::Create([this, place](LONG level) {
            const Threading::CScopedLock guard(&m_lock);
            EXPECT_EQ(m_caller, LogicalThread());
            ++m_visits;
            if (level == 0) {
                m_atLevel0();
                return S_OK;
            }
            const HRESULT result = CallNext(place, level - 1);
            EXPECT_EQ(m_caller, LogicalThread()) << "restored after the call";
            return result;
        });
        m_cookies[place] = GetGIT().RegisterInterface(relay.Get(), IRelay::iid);
    }

    std::array<DWORD, 3> m_cookies{};
};

TEST_F(LogicalLockThreads, ReentersAlongTheCallAndThenServesTheWaiter) {
    m_caller = LogicalThread();
    std::atomic<bool> isInside = false;
    HANDLE waiter = nullptr;
    const HandleOwner started(CreateEventW(true, false));
    m_atLevel0 = [&] {
        waiter = Start([&] {
            SetEvent(started.Get());
            const Threading::CScopedLock guard(&m_lock);
            isInside = true;
        });
        WaitForSingleObject(started.Get(), INFINITE);
    };
    {
        const Threading::CScopedLock guard(&m_lock);
        // Worker, third, frame, worker.
        EXPECT_EQ(S_OK, CallNext(0, 3));
        EXPECT_EQ(WAIT_TIMEOUT, WaitForSingleObject(waiter, 10));
        EXPECT_FALSE(isInside);
    }
    EXPECT_EQ(4, m_visits);
    EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(waiter, INFINITE));
    EXPECT_TRUE(isInside);
    CloseHandle(waiter);
    m_worker.Run([this] { EXPECT_NE(m_caller, LogicalThread()); });
}

TEST_F(LogicalLockThreads, ManyChainsOfCallsExcludeEachOther) {
    constexpr int rounds = 20;
    std::vector<HANDLE> starters;
    for (std::size_t from = 0; from < 3; ++from) {
        starters.push_back(Start([&, from] {
            for (int round = 0; round < rounds; ++round) {
                const Threading::CScopedLock guard(&m_lock);
                m_caller = LogicalThread();
                EXPECT_EQ(S_OK, CallNext(from, 3));
            }
        }));
    }
    EXPECT_EQ(WAIT_OBJECT_0, Threading::WaitWithMessageLoop(starters, true, INFINITE));
    for (const HANDLE starter : starters)
        CloseHandle(starter);
    EXPECT_EQ(3 * rounds * 4, m_visits);
}

TEST(LockThreads, EarlyUnlockLeavesTheSectionOnce) {
    CRITICAL_SECTION section;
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
    std::function<void()> m_onMessage;
};

TEST_F(PumpThreads, DropsKeyboardAndMouseInput) {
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
    ASSERT_TRUE(PeekMessageW(message));
    EXPECT_EQ(WM_QUIT, message.message);
    EXPECT_EQ(5u, message.wParam);
    EXPECT_FALSE(PeekMessageW(message));
}

TEST_F(PumpThreads, MessagesDoNotProlongAWait) {
    SteppedClock clock;
    const DWORD start = GetTickCount();
    m_onMessage = [&] {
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

}  // namespace
