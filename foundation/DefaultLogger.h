// The log as a text file, or on the debugger output when no file is configured.
#pragma once

#include <atomic>
#include <fstream>

#include "foundation/Logger.h"
#include "platform/Synchronization.h"

class CDefaultLogger : public CLogger {
public:
    bool Write(const _bstr_t& text) override;
    bool IsWritten(std::int32_t level) const override { return m_isEnabled && level <= m_level; }
    // The first configuration that enables the logger counts; later ones change nothing.
    bool Initialize(const _bstr_t& configuration) override;

private:
    bool WriteRecord(std::int32_t level, const _bstr_t& context, const _bstr_t& location,
                     const _bstr_t& message, const _bstr_t& details) override;
    void Configure(const _bstr_t& configuration);
    bool WriteLine(const _bstr_t& text);
    void WriteOperatingSystemHeader();
    void WriteFrameApplicationHeader();  // only for a program that has a version block

    std::ofstream m_file;
    std::atomic<bool> m_isEnabled = false;
    std::uint32_t m_maxSize = 0;  // bytes; 0 for no limit
    std::atomic<std::int32_t> m_level = LOG_LEVEL_WARNING;
    CRITICAL_SECTION m_lock;
};
