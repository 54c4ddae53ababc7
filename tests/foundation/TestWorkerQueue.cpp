/*
 * Checks a queue that hands requests to one worker thread, and the counter of running activities.
 * The fixture makes the order of events certain: Hold returns once the worker is stuck in request
 * 0, so whatever is posted next stays waiting until Release. The vector of handled requests is
 * written by the worker and read by the test only while the worker is paused or stopped.
 */
#include <gtest/gtest.h>

#include <future>
#include <vector>

#include "foundation/Activities.h"
#include "foundation/WorkerQueue.h"
#include "platform/Clock.h"
#include "tests/support/ComThread.h"

using Threading::CWorkerQueue;

namespace {

class ThreadsWorkerQueue : public testing::Test {
protected:
    // The first request, 0, holds the thread until Release.
    void Start() {
        queue.Start([this](const int& request) {
            if (request == 0) {
                isHolding.set_value();
                released.get_future().wait();
            }
            handled.push_back(request);
        });
    }
    void Hold() {
        Post(0);
        // A promise gives out its future only once, so a test can call Hold a single time.
        // Likewise Release can set its promise only once.
        isHolding.get_future().wait();
    }
    void Release() { released.set_value(); }
    bool Post(int request) { return queue.Post(std::make_unique<int>(request)); }
    bool PostUrgent(int request) {
        // Goes in front of the first waiting request greater than 2, or behind those that are not.
        return queue.PostBefore(std::make_unique<int>(request), [](int waiting) { return waiting > 2; });
    }

    std::promise<void> isHolding;
    std::promise<void> released;
    std::vector<int> handled;
    // Declared last and so destroyed first, while the promises and the vector used by its handler
    // still exist.
    CWorkerQueue<int> queue;
};

}  // namespace

TEST_F(ThreadsWorkerQueue, StopFinishesWhatIsWaitingInItsOrder) {
    EXPECT_FALSE(Post(1));
    Start();
    Hold();
    EXPECT_TRUE(Post(3) && Post(4) && PostUrgent(1) && PostUrgent(2));
    EXPECT_EQ(queue.Flush([](int request) { return request == 3; }).size(), 1u);
    Release();
    queue.Stop();
    EXPECT_EQ(handled, (std::vector{0, 1, 2, 4}));
    EXPECT_FALSE(Post(5));
}

TEST_F(ThreadsWorkerQueue, PausesBetweenRequests) {
    EXPECT_FALSE(queue.Pause(0)) << "there is no thread";
    Start();
    Hold();
    Post(1);
    EXPECT_FALSE(queue.Pause(0)) << "it is busy";
    Release();
    EXPECT_TRUE(queue.Pause(INFINITE));
    EXPECT_FALSE(queue.Pause(INFINITE)) << "somebody else's";
    const std::vector<int> before = handled;
    Post(2);
    Sleep(1);
    EXPECT_EQ(handled, before);
    // Stop also ends a pause that was never resumed, and request 2 is still handled.
    queue.Stop();
    EXPECT_EQ(handled, (std::vector{0, 1, 2}));
}

// A call or a window that is served while somebody waits for the pause may need the thread.
TEST_F(ThreadsWorkerQueue, LetsGoWhenItsPauseIsNotTaken) {
    Start();
    Hold();
    ComThread frame;
    auto paused = std::async(std::launch::async, [&] {
        bool isPaused = false;
        frame.Run([&] { isPaused = queue.Pause(INFINITE); });
        return isPaused;
    });
    frame.Run([&] {
        Post(1);
        Release();
        // This runs on the thread that may be inside Pause at the time. Were the worker held for
        // that pause already, request 1 would never be taken and the loop would not end.
        while (queue.GetCount() != 0)
            Sleep(1);
    });
    EXPECT_TRUE(paused.get());
    EXPECT_EQ(handled, (std::vector{0, 1}));
}

TEST_F(ThreadsWorkerQueue, RestsUnlessSomebodyNeedsIt) {
    SteppedClock clock;
    queue.Start([this](int request) {
        queue.Rest(1000);
        handled.push_back(request);
    });
    Post(1);
    Post(2);
    clock.AwaitSleepers(1);
    // The clock has not moved since the rest began, so the pause is granted without waiting for
    // the 1000 to pass. Stop does not wait for it further down either.
    EXPECT_TRUE(queue.Pause(INFINITE));
    EXPECT_EQ(handled, std::vector{1});
    queue.Resume();
    clock.AwaitSleepers(1);
    clock.Step(1000);
    clock.AwaitSleepers(1);
    EXPECT_TRUE(queue.Pause(INFINITE));
    EXPECT_EQ(handled, (std::vector{1, 2}));
    Post(3);
    queue.Stop();
    EXPECT_EQ(handled, (std::vector{1, 2, 3}));
}

TEST_F(ThreadsWorkerQueue, AFailingRequestDoesNotEndTheThread) {
    queue.Start([this](int request) {
        // Throws before the request is recorded, so only 2 shows up, and it shows that the worker
        // went on.
        if (request == 1)
            throw _com_error(E_FAIL);
        handled.push_back(request);
    });
    Post(1);
    Post(2);
    queue.Stop();
    EXPECT_EQ(handled, std::vector{2});
}

TEST_F(ThreadsWorkerQueue, CanBeStoppedByTwoThreadsAndStartedAgain) {
    Start();
    Hold();
    const auto other = std::async(std::launch::async, [this] { queue.Stop(); });
    Release();
    queue.Stop();
    other.wait();
    queue.Start([this](int request) { handled.push_back(request); });
    EXPECT_TRUE(Post(7));
    queue.Stop();
    EXPECT_EQ(handled, (std::vector{0, 7}));
}

TEST(ThreadsActivities, TheLastOneToLeaveRunsTheAction) {
    CActivities activities;
    auto first = std::make_unique<CActivities::Activity>(activities);
    const auto second = std::make_unique<CActivities::Activity>(*first);
    bool isDone = false;
    activities.WhenIdle([&] { isDone = true; });
    first.reset();
    EXPECT_FALSE(isDone || activities.IsIdle());
}

TEST(ThreadsActivities, WaitsForThreads) {
    CActivities activities;
    bool isDone = false;
    // The activity is created together with the lambda, before the thread exists, so WaitUntilIdle
    // cannot find the counter idle too early. It lives as long as the lambda and therefore
    // outlasts the setting of isDone.
    const HANDLE thread = CreateThread(
        [&isDone, activity = CActivities::Activity(activities)] {
            Sleep(20);
            isDone = true;
            return 0u;
        },
        nullptr);
    activities.WaitUntilIdle();
    EXPECT_TRUE(isDone);
    WaitForSingleObject(thread, INFINITE);
    CloseHandle(thread);
}
