// Who is inside an object: running calls, and threads that work for it. The object may only be let go once
// everybody has left.
#pragma once

#include <functional>
#include <mutex>
#include <utility>

#include "foundation/Threading.h"

class CActivities {
public:
    // Keeps the object in use. A thread holds one for as long as it runs.
    class Activity {
    public:
        explicit Activity(CActivities& owner) : m_owner(owner) { m_owner.Enter(); }
        Activity(const Activity& other) : Activity(other.m_owner) {}
        Activity& operator=(const Activity&) = delete;
        ~Activity() { m_owner.Leave(); }

    private:
        CActivities& m_owner;
    };

    CActivities() = default;
    CActivities(const CActivities&) = delete;
    CActivities& operator=(const CActivities&) = delete;

    bool IsIdle() {
        const std::scoped_lock guard(m_lock);
        return m_count == 0;
    }

    // Runs the action once, as soon as nobody is inside: now, or on the thread that leaves last. The action
    // may let the object go.
    void WhenIdle(std::function<void()> action) {
        {
            const std::scoped_lock guard(m_lock);
            if (m_count != 0) {
                m_whenIdle = std::move(action);
                return;
            }
        }
        action();
    }

    // Keeps window messages flowing, so that those inside can finish their calls to this thread.
    void WaitUntilIdle() {
        Threading::CEvent idle;
        idle.Create(true, false);
        WhenIdle([&idle] { idle.Set(); });
        Threading::WaitForHandle(idle.GetHandle(), INFINITE);
    }

private:
    void Enter() {
        const std::scoped_lock guard(m_lock);
        ++m_count;
    }

    void Leave() {
        std::function<void()> action;
        {
            const std::scoped_lock guard(m_lock);
            if (--m_count == 0)
                action = std::exchange(m_whenIdle, nullptr);
        }
        if (action)
            action();
    }

    std::mutex m_lock;
    int m_count = 0;
    std::function<void()> m_whenIdle;
};
