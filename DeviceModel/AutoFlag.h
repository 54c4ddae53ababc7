#pragma once

#include <atomic>

// Set for one scope, and false after it whatever it was before.
class CAutoFlag {
public:
    explicit CAutoFlag(std::atomic<bool>& flag) : m_flag(flag) { m_flag = true; }
    ~CAutoFlag() { m_flag = false; }
    CAutoFlag(const CAutoFlag&) = delete;
    CAutoFlag& operator=(const CAutoFlag&) = delete;

private:
    std::atomic<bool>& m_flag;
};
