// The process-wide log.
#pragma once

#include "platform/BStr.h"

enum LogLevel : std::int32_t {
    LOG_LEVEL_ERROR = 1,
    LOG_LEVEL_WARNING = 2,
    LOG_LEVEL_INFO = 3,
    LOG_LEVEL_TRACE = 4,
    LOG_LEVEL_LIBRARY_TRACE = 5,
};

// Each answers whether the record was written. None ever throws.
class CLogger {
public:
    virtual bool Write(const _bstr_t& text) = 0;
    // What is no text yet, such as a place, becomes one only when the record is written.
    template <class Context = _bstr_t, class Location = _bstr_t, class Message = _bstr_t,
              class Details = _bstr_t>
    bool Log(std::int32_t level, const Context& context, const Location& location, const Message& message,
             const Details& details) noexcept {
        try {
            return IsWritten(level) && WriteRecord(level, context, location, message, details);
        } catch (...) {  // no memory for the texts
            return false;
        }
    }
    // Whether a record of this level would be: saves making a text of several parts.
    virtual bool IsWritten(std::int32_t level) const = 0;
    virtual bool Initialize(const _bstr_t& configuration) = 0;
    virtual ~CLogger() = default;

protected:
    virtual bool WriteRecord(std::int32_t level, const _bstr_t& context, const _bstr_t& location,
                             const _bstr_t& message, const _bstr_t& details) = 0;
};

CLogger& GetLogger();
