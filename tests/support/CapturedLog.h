// Collects what the process-wide logger writes while this object lives.
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "platform/BStr.h"

class CapturedLog {
public:
    CapturedLog();
    ~CapturedLog();
    CapturedLog(const CapturedLog&) = delete;
    CapturedLog& operator=(const CapturedLog&) = delete;

    // Each without its time and thread.
    std::vector<std::string> Records() const;

private:
    mutable std::mutex m_guard;
    std::vector<std::string> m_records;
};
