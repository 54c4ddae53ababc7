/*
 * Checks events, mutexes, waits and time-outs, mostly with several threads. The fixture starts
 * threads from a function object and can wait until they have ended, which lets a test look at an
 * object from a second thread at a known moment. That matters for mutexes, because a thread that
 * owns one can always take it again. The last test replaces real time by a clock that is moved by
 * hand.
 */
#include "platform/Synchronization.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "platform/Clock.h"
#include "platform/ThreadSupport.h"

namespace {

class SynchronizationThreads : public testing::Test {
protected:
    // Ends when the thread has ended; then nothing of it runs any more.
    static void RunToEnd(std::function<void()> body) {
        // Waiting here keeps the caller's local variables alive for as long as the body uses them
        // by reference.
        const HandleOwner thread(Start(std::move(body)));
        EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(thread.Get(), INFINITE));
    }
    // The body is moved into the thread's own function object, so it outlives this call. The
    // caller has to close the returned handle.
    static HANDLE Start(std::function<void()> body) {
        return CreateThread(
            [body = std::move(body)] {
                body();
                return 0u;
            },
            nullptr);
    }
};

TEST_F(SynchronizationThreads, LowestSignalledIndexWins) {
    const HandleOwner first(CreateEventW(false, false));
    const HandleOwner second(CreateEventW(false, true));
    const HandleOwner third(CreateEventW(true, true));
    const HANDLE all[] = {first.Get(), second.Get(), third.Get()};
    // The second and third events are both signalled. The wait reports the lower index and takes
    // the signal of that one alone, as the next two waits show.
    EXPECT_EQ(WAIT_OBJECT_0 + 1, WaitForMultipleObjects(all, false, 0));
    EXPECT_EQ(WAIT_OBJECT_0 + 2, WaitForMultipleObjects(all, false, 0)) << "the second resets itself";
    EXPECT_EQ(WAIT_OBJECT_0 + 2, WaitForMultipleObjects(all, false, 0)) << "the third stays";
    SetEvent(first.Get());
    EXPECT_EQ(WAIT_OBJECT_0, WaitForMultipleObjects(all, false, INFINITE));
}

TEST_F(SynchronizationThreads, WaitForAllTakesAllOrNothing) {
    const HandleOwner event(CreateEventW(false, true));
    const HandleOwner mutex(CreateMutexW(false));
    const HandleOwner late(CreateEventW(false, false));
    const HANDLE all[] = {event.Get(), mutex.Get(), late.Get()};
    // The first two objects are free but the third is not, so the wait must time out without
    // taking either of them.
    EXPECT_EQ(WAIT_TIMEOUT, WaitForMultipleObjects(all, true, 1));
    RunToEnd([&] {
        // Needs another thread: this one could take the mutex again even if the failed wait had
        // kept it.
        EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(mutex.Get(), 0)) << "not kept by the failed wait";
        ReleaseMutex(mutex.Get());
    });
    // The last missing object is signalled while the wait below may already be running; that wait
    // then takes all three at once.
    const HandleOwner setter(Start([&] { SetEvent(late.Get()); }));
    EXPECT_EQ(WAIT_OBJECT_0, WaitForMultipleObjects(all, true, INFINITE));
    EXPECT_EQ(WAIT_TIMEOUT, WaitForSingleObject(event.Get(), 0));
    RunToEnd([&] { EXPECT_EQ(WAIT_TIMEOUT, WaitForSingleObject(mutex.Get(), 0)); });
    EXPECT_TRUE(ReleaseMutex(mutex.Get()));
}

TEST_F(SynchronizationThreads, MutexBelongsToItsThreadUntilThatEnds) {
    const HandleOwner mutex(CreateMutexW(true));
    // The mutex was created as owned, so this takes it a second time and two releases are needed.
    // After the first, another thread still cannot get it; a third is refused.
    EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(mutex.Get(), INFINITE));
    RunToEnd([&] { EXPECT_FALSE(ReleaseMutex(mutex.Get())); });
    EXPECT_TRUE(ReleaseMutex(mutex.Get()));
    RunToEnd([&] { EXPECT_EQ(WAIT_TIMEOUT, WaitForSingleObject(mutex.Get(), 0)) << "taken twice"; });
    EXPECT_TRUE(ReleaseMutex(mutex.Get()));
    EXPECT_FALSE(ReleaseMutex(mutex.Get()));

    // The thread ends while it owns the mutex.
    RunToEnd([&] { WaitForSingleObject(mutex.Get(), INFINITE); });
    // WAIT_ABANDONED still makes this thread the owner, so it has to release. The next wait is an
    // ordinary one again.
    EXPECT_EQ(WAIT_ABANDONED, WaitForSingleObject(mutex.Get(), INFINITE));
    EXPECT_TRUE(ReleaseMutex(mutex.Get()));
    EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(mutex.Get(), INFINITE));
}

TEST_F(SynchronizationThreads, MutexExcludesAndAutomaticEventWakesOne) {
    const HandleOwner mutex(CreateMutexW(false));
    // An automatic event that starts signalled works like a lock: a wait takes the signal, and
    // SetEvent passes it to one waiting thread.
    const HandleOwner turn(CreateEventW(false, true));
    constexpr int threads = 4;
    constexpr int rounds = 500;
    // Plain integers on purpose: if two threads got in at once, increments could be lost and the
    // sum would miss 4 * 500 = 2000.
    int guardedByMutex = 0;
    int guardedByEvent = 0;
    std::vector<HANDLE> running;
    for (int i = 0; i < threads; ++i) {
        running.push_back(Start([&] {
            for (int round = 0; round < rounds; ++round) {
                WaitForSingleObject(mutex.Get(), INFINITE);
                ++guardedByMutex;
                ReleaseMutex(mutex.Get());
                WaitForSingleObject(turn.Get(), INFINITE);
                ++guardedByEvent;
                SetEvent(turn.Get());
            }
        }));
    }
    // The counters may be read and the handles closed only after all threads have ended.
    EXPECT_EQ(WAIT_OBJECT_0, WaitForMultipleObjects(running, true, INFINITE));
    for (const HANDLE thread : running)
        CloseHandle(thread);
    EXPECT_EQ(threads * rounds, guardedByMutex);
    EXPECT_EQ(threads * rounds, guardedByEvent);
}

TEST_F(SynchronizationThreads, NamedObjectsAreShared) {
    const HandleOwner event(CreateEventW(true, false, u"a name"));
    {
        const HandleOwner same(CreateEventW(true, false, u"a name"));
        // Sets the event through its second handle. Closing that handle leaves the object in
        // place, as the first one is still open.
        SetEvent(same.Get());
    }
    EXPECT_EQ(WAIT_OBJECT_0, WaitForSingleObject(event.Get(), 0));
    // The name already belongs to an event, so it cannot become a mutex.
    EXPECT_EQ(nullptr, CreateMutexW(false, u"a name"));
}

TEST_F(SynchronizationThreads, WrongHandlesAreRefused) {
    const HandleOwner event(CreateEventW(true, true));
    for (const HANDLE wrong : {HANDLE(nullptr), INVALID_HANDLE_VALUE}) {
        EXPECT_FALSE(CloseHandle(wrong));
        EXPECT_FALSE(SetEvent(wrong));
        EXPECT_EQ(WAIT_FAILED, WaitForSingleObject(wrong, INFINITE));
    }
    EXPECT_FALSE(ReleaseMutex(event.Get()));
    // The event is signalled, but waiting for all does not accept the same handle twice.
    const HANDLE twice[] = {event.Get(), event.Get()};
    EXPECT_EQ(WAIT_FAILED, WaitForMultipleObjects(twice, true, INFINITE));
}

TEST_F(SynchronizationThreads, TimeOutsFollowTheSteppedClock) {
    SteppedClock clock;
    const HandleOwner event(CreateEventW(false, false));
    const DWORD start = GetTickCount();
    // Starts with a value that the expected result differs from, and is atomic because another
    // thread writes it.
    std::atomic<DWORD> result = WAIT_FAILED;
    const HandleOwner thread(Start([&] { result = WaitForSingleObject(event.Get(), 60'000); }));
    // The wait must be asleep before the clock moves; otherwise it would begin later and its 60
    // seconds would end later too.
    clock.AwaitSleepers(1);
    clock.Step(59'999);
    // One millisecond is missing, so the thread must still be waiting.
    EXPECT_EQ(WAIT_TIMEOUT, WaitForSingleObject(thread.Get(), 0));
    clock.AwaitSleepers(1);
    clock.Step(1);
    WaitForSingleObject(thread.Get(), INFINITE);
    EXPECT_EQ(WAIT_TIMEOUT, result);
    // Unsigned subtraction gives the right span even if the tick count wraps in between.
    EXPECT_EQ(60'000u, GetTickCount() - start);
}

}  // namespace
