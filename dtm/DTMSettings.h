// The settings file of the driver, and the log that it asks for.
#pragma once

#include "platform/BStr.h"

struct CDTMSettings {
    _bstr_t logLevel;
    _bstr_t logFileName;
    _bstr_t truncateLog;
    _bstr_t logFolder = u"Pellmark\\DTMlogging";  // within the user's application data
    std::uint32_t cyclicTimeInterval = 10000;     // milliseconds, as the other times
    bool dispatchMessageOnWait = true;            // while the driver waits for the device
    std::uint32_t waitingTimeAfterWriting = 8000;
    _bstr_t defaultEntryCode;  // of a new device; empty: none

    // Never fails: reading stops at the first value that is missing or wrong.
    void Load(const _bstr_t& file);
    // The module's folder holds the log where users have no folder of their own.
    void ConfigureLogger(const _bstr_t& moduleFolder) const;

private:
    _bstr_t GetLogFile(const _bstr_t& moduleFolder) const;
};
