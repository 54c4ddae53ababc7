// The clock behind every time-out and the age of values. It runs by itself unless a test takes it over.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/Types.h"

// Milliseconds; never runs backwards.
std::uint64_t ClockNow();

// While one lives, time stands still except for its steps. One at a time.
class SteppedClock {
public:
    SteppedClock();
    ~SteppedClock();
    SteppedClock(const SteppedClock&) = delete;
    SteppedClock& operator=(const SteppedClock&) = delete;

    void Step(DWORD milliseconds);
    // Blocks until so many threads wait for a later time; a step made earlier would not count for them.
    void AwaitSleepers(std::size_t count);
};

// A thread that waits until a certain time.
class ClockSleeper {
public:
    virtual void Wake() = 0;

protected:
    ~ClockSleeper() = default;
};

// Announces a sleeper to a clock that is stepped; it is woken when its time has come.
class ClockAlarm {
public:
    ClockAlarm(ClockSleeper& sleeper, std::uint64_t deadline);
    ~ClockAlarm();
    ClockAlarm(const ClockAlarm&) = delete;
    ClockAlarm& operator=(const ClockAlarm&) = delete;
    // False when the clock runs by itself; the sleeper then has to look after the time.
    bool IsSet() const { return m_isSet; }

private:
    ClockSleeper& m_sleeper;
    bool m_isSet;
};
