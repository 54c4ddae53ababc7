#pragma once

// Set for one scope, and false after it whatever it was before. The flag is a bool, or an atomic one.
template <class Flag>
class CAutoFlag {
public:
    explicit CAutoFlag(Flag& flag) : m_flag(flag) { m_flag = true; }
    ~CAutoFlag() { m_flag = false; }
    CAutoFlag(const CAutoFlag&) = delete;
    CAutoFlag& operator=(const CAutoFlag&) = delete;

private:
    Flag& m_flag;
};
