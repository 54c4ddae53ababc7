// Time for tests that do not know how long they wait.
#pragma once

#include <atomic>
#include <functional>
#include <thread>

#include "platform/Clock.h"

// Runs as the machine's clock, but can be sent ahead: nobody wants to wait for a silent device.
class LeapingClock {
public:
    LeapingClock() : m_thread([this] { Run(); }) {}
    ~LeapingClock() {
        m_isEnding = true;
        m_thread.join();
    }

    void Leap(DWORD milliseconds) {
        m_lead += milliseconds;
        m_leap += milliseconds;
    }
    void SetSpeed(DWORD speed) { m_speed = speed; }
    // On the machine's clock. Who waits while it grows may wait in vain.
    DWORD GetLead() const { return m_lead; }

private:
    void Run() {
        using namespace std::chrono;
        auto last = steady_clock::now();
        while (!m_isEnding) {
            std::this_thread::sleep_for(milliseconds(1));
            const auto passed = duration_cast<milliseconds>(steady_clock::now() - last);
            last += passed;
            const DWORD real = static_cast<DWORD>(passed.count()), hurried = real * m_speed;
            m_lead += hurried - real;
            m_clock.Step(hurried + m_leap.exchange(0));
        }
    }

    SteppedClock m_clock;
    std::atomic<bool> m_isEnding = false;
    std::atomic<DWORD> m_speed = 1, m_leap = 0, m_lead = 0;
    std::thread m_thread;
};

// Ends the process when it is not calmed for a minute: nothing else ends a wait in a circle.
class Watchdog {
public:
    explicit Watchdog(std::function<void()> report)
        : m_report(std::move(report)), m_thread([this] { Run(); }) {}
    ~Watchdog() {
        m_isEnding = true;
        m_thread.join();
    }
    void Calm() { m_tenths = 0; }

private:
    void Run() {
        while (!m_isEnding) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            if (++m_tenths < 600)
                continue;
            m_report();
            std::abort();
        }
    }

    const std::function<void()> m_report;
    std::atomic<bool> m_isEnding = false;
    std::atomic<int> m_tenths = 0;
    std::thread m_thread;
};
