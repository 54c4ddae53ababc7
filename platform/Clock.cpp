/*
 * Gives the time in milliseconds, from the machine or from a standing value that only steps move.
 * SteppedClock switches between the two in one shared state; ClockAlarm enters a waiting thread
 * there, and a step wakes those whose deadline it reaches. ClockNow reads the atomics without the
 * lock, so it can also be called while the lock is held.
 */
#include "platform/Clock.h"

#include <time.h>

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <vector>

namespace {

struct Alarm {
    ClockSleeper* sleeper;
    std::uint64_t deadline;
};

// Never destroyed: threads may still wait while the process ends.
struct ClockState {
    std::atomic<bool> isStepped = false;
    std::atomic<std::uint64_t> standing = 0;
    std::atomic<std::uint64_t> lead = 0;  // how far the clock is ahead of the machine's
    std::mutex lock;
    std::condition_variable changed;
    std::vector<Alarm> alarms;
};

ClockState& State() {
    static auto* state = new ClockState;
    return *state;
}

// Goes on while the machine sleeps: what was read before is old afterwards.
std::uint64_t MachineTime() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return static_cast<std::uint64_t>(now.tv_sec) * 1000 + static_cast<std::uint64_t>(now.tv_nsec) / 1000000;
}

// Needs the lock held. Wake must therefore not create or destroy a ClockAlarm, since the mutex
// cannot be taken twice by one thread.
void WakeUntil(std::uint64_t time) {
    std::erase_if(State().alarms, [&](const Alarm& alarm) {
        if (alarm.deadline > time)
            return false;
        alarm.sleeper->Wake();
        return true;
    });
}

}  // namespace

std::uint64_t ClockNow() {
    return State().isStepped ? State().standing.load() : MachineTime() + State().lead;
}

SteppedClock::SteppedClock() {
    const std::scoped_lock guard(State().lock);
    // Set before the switch: a reader without the lock must not meet an old standing time.
    State().standing = ClockNow();
    State().isStepped = true;
}

SteppedClock::~SteppedClock() {
    const std::scoped_lock guard(State().lock);
    // May wrap and still comes out right: standing 5000 and machine 7000 give 2^64 - 2000, so at
    // machine time 7100 the clock says 5100.
    State().lead = State().standing - MachineTime();
    State().isStepped = false;
    WakeUntil(UINT64_MAX);
}

void SteppedClock::Step(DWORD milliseconds) {
    const std::scoped_lock guard(State().lock);
    State().standing += milliseconds;
    WakeUntil(State().standing);
}

void SteppedClock::AwaitSleepers(std::size_t count) {
    std::unique_lock guard(State().lock);
    State().changed.wait(guard, [&] { return State().alarms.size() >= count; });
}

ClockAlarm::ClockAlarm(ClockSleeper& sleeper, std::uint64_t deadline)
    : m_sleeper(sleeper), m_isSet(State().isStepped) {
    if (!m_isSet)
        return;
    const std::scoped_lock guard(State().lock);
    // Looked up again under the lock, as the stepping may have ended meanwhile. A deadline equal
    // to the standing time has already come.
    m_isSet = State().isStepped && deadline > State().standing;
    if (!m_isSet)
        return;
    State().alarms.push_back({&sleeper, deadline});
    State().changed.notify_all();
}

ClockAlarm::~ClockAlarm() {
    if (!m_isSet)
        return;
    const std::scoped_lock guard(State().lock);
    // Finds nothing if the alarm was woken before. Waiting for the lock ensures that no Wake
    // reaches the sleeper afterwards.
    std::erase_if(State().alarms, [&](const Alarm& alarm) { return alarm.sleeper == &m_sleeper; });
}
