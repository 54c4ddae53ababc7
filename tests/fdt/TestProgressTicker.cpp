/*
 * Runs the progress ticker on its own thread against a stepped clock and compares the complete
 * sequence of what it sends. The fixture is the receiver: it records percentages and the
 * completion call in one list under a lock. Lists are taken once the run has ended, when nothing
 * more can be added.
 */
#include "fdt/ProgressTicker.h"

#include <gtest/gtest.h>

#include <vector>

#include "foundation/Exception.h"
#include "platform/Clock.h"
#include "tests/support/SilentNotification.h"

namespace {

constexpr int HIDDEN = 1000;  // added to a percentage that is sent without the show flag

class ProgressTickerThreads : public testing::Test, protected SilentNotification {
protected:
    ProgressTickerThreads() {
        // Completion is recorded as -1, which cannot be mistaken for a percentage.
        EXPECT_TRUE(m_ticker->Initialize(
            this, [this] { Record(-1); }, true));
    }

    // The ticker's thread calls this object, so it ends while the object is whole.
    void TearDown() override { m_ticker->Terminate(); }

    void SignalProgress(const _bstr_t& title, std::int32_t percentage, bool show) override {
        EXPECT_EQ(u"title", title);
        // A hidden 100 becomes 1100, out of reach of the shown values.
        Record(show ? percentage : percentage + HIDDEN);
    }
    void Record(int value) {
        const std::scoped_lock guard(m_lock);
        m_sent.push_back(value);
    }
    std::vector<int> TakeSent() {
        const std::scoped_lock guard(m_lock);
        return std::exchange(m_sent, {});
    }
    // Lets the time pass once the ticker waits for it.
    void Pass(DWORD milliseconds, int times) {
        for (int i = 0; i < times; ++i) {
            // A step made before the ticker sleeps might not count towards its wait.
            m_clock.AwaitSleepers(1);
            m_clock.Step(milliseconds);
        }
    }

    SteppedClock m_clock;
    std::mutex m_lock;
    std::vector<int> m_sent;
    const std::unique_ptr<CProgressTicker> m_ticker = CreateProgressTicker();
};

TEST_F(ProgressTickerThreads, CyclicRunStartsAgainUntilItIsStopped) {
    EXPECT_EQ(CProgressTicker::Idle, m_ticker->StopProgress(false)) << "must not stop the run that follows";
    EXPECT_TRUE(m_ticker->RunCyclicProgress(500, 30, u"title"));
    EXPECT_FALSE(m_ticker->RunTimedProgress(1, 1, u"other"));
    Pass(500, 5);
    // Once the ticker sleeps again, the fifth tick has been recorded.
    m_clock.AwaitSleepers(1);
    EXPECT_EQ(CProgressTicker::CyclicRun, m_ticker->GetState());
    EXPECT_EQ(CProgressTicker::Idle, m_ticker->StopProgress(true));
    // Steps of 30 give 30, 60, 90, then 120 cut to 100; the next round begins at 30, not at 0.
    // Stopping adds the hidden 100.
    EXPECT_EQ((std::vector{0, 30, 60, 90, 100, 30, 100 + HIDDEN}), TakeSent());
}

TEST_F(ProgressTickerThreads, TimedRunShowsTheShareAndCompletes) {
    EXPECT_FALSE(m_ticker->RunTimedProgress(300, INFINITE, u"title"));
    EXPECT_TRUE(m_ticker->RunTimedProgress(300, 1000, u"title"));
    // 300 of 1000 ms are 30 percent, so three steps reach 90. The last wait is just the remaining
    // 100 ms.
    Pass(300, 3);
    Pass(100, 1);
    while (m_ticker->GetState() != CProgressTicker::Idle)
        Sleep(0);
    EXPECT_EQ((std::vector{0, 30, 60, 90, -1, 100 + HIDDEN}), TakeSent());
}

TEST_F(ProgressTickerThreads, TerminateEndsARunAndTheTickerCanStartAgain) {
    EXPECT_TRUE(m_ticker->RunCyclicProgress(500, 1, u"title"));
    m_clock.AwaitSleepers(1);
    m_ticker->Terminate();
    // A repeated end sends nothing further: the list below holds a single hidden 100.
    m_ticker->Terminate();
    EXPECT_EQ((std::vector{0, 100 + HIDDEN}), TakeSent());
    EXPECT_THROW(m_ticker->RunCyclicProgress(500, 1, u"title"), CBaseException);
    EXPECT_TRUE(m_ticker->Initialize(this, {}, false));
    EXPECT_TRUE(m_ticker->RunCyclicProgress(500, 1, u"title"));
}

TEST_F(ProgressTickerThreads, StepAbove100IsRefused) {
    // Caught by hand because code and details are checked, not just the type.
    try {
        m_ticker->RunCyclicProgress(500, 101, u"title");
        FAIL();
    } catch (const CBaseException& error) {
        EXPECT_EQ(ERROR_INVALID_FUNCTION_ARGUMENT, error.GetCode());
        EXPECT_EQ(u"dwPercentStep=101", error.GetDetails());
    }
}

}  // namespace
