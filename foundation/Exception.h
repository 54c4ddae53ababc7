// The one exception type of the system and the places that it passed.
#pragma once

#include <exception>
#include <source_location>

#include "foundation/ErrorTexts.h"
#include "platform/ComError.h"

_bstr_t FormatLocation(const _bstr_t& function, const _bstr_t& file, int line);

// Where something happened: the qualified function name with the source line of the place that names it.
// The text is only built when it is needed.
class CLocation {
public:
    CLocation(const char* function, std::source_location place = std::source_location::current())
        : m_function(function), m_file(place.file_name()), m_line(static_cast<int>(place.line())) {}
    CLocation(const char* function, const char* file, int line)
        : m_function(function), m_file(file), m_line(line) {}

    operator _bstr_t() const;

private:
    const char* m_function;
    const char* m_file;
    int m_line;
};

// Errors of outside code that takes part in the system. The system only catches it.
class __attribute__((visibility("default"))) IBaseExceptionAdapter {
public:
    IBaseExceptionAdapter();
    IBaseExceptionAdapter(const IBaseExceptionAdapter&);
    IBaseExceptionAdapter& operator=(const IBaseExceptionAdapter&);
    virtual ~IBaseExceptionAdapter();
    virtual std::uint16_t GetErrorCode() const = 0;
    virtual _bstr_t GetSource() const = 0;
    virtual _bstr_t GetDescription() const = 0;
};

// A standard exception whose text is the system's own.
class CTextException : public std::exception {
public:
    explicit CTextException(const _bstr_t& text) : m_text(text.ToUtf8()) {}
    const char* what() const noexcept override { return m_text.c_str(); }

private:
    std::string m_text;
};

class CBaseException {
public:
    CBaseException() = default;
    CBaseException(const _bstr_t& location, ErrorCode code, const _bstr_t& details = {});
    CBaseException(const _bstr_t& location, const _bstr_t& message, const _bstr_t& details);
    CBaseException(const _bstr_t& location, const _com_error& error);
    CBaseException(const _bstr_t& location, const std::exception& error);
    CBaseException(const _bstr_t& location, const CBaseException& inner);
    CBaseException(const _bstr_t& location, const IBaseExceptionAdapter& error);
    CBaseException(const CBaseException&) = default;
    CBaseException& operator=(const CBaseException&) = default;
    virtual ~CBaseException() = default;

    // The text for the user, in the current language.
    virtual _bstr_t GetMessage() const;
    // Throws a copy with this location on top of the trace.
    [[noreturn]] virtual void Rethrow(const _bstr_t& location) const;

    bool IsSet() const { return m_isSet; }
    std::uint16_t GetCode() const { return m_code; }
    const _bstr_t& GetLocation() const { return m_location; }
    const _bstr_t& GetDetails() const { return m_details; }
    _bstr_t GetErrorTextKey() const;
    void CopyFrom(const CBaseException& other) { *this = other; }
    void PrependLocation(const _bstr_t& location);
    // Fills %m, %d and %s of the pattern with message, details and location, in this order and once each.
    _bstr_t Format(const _bstr_t& pattern) const;
    // Publishes the error to the COM caller of this thread and returns the result to give back.
    HRESULT SetErrorInfo(const CLSID& clsid, const IID& iid) const;

private:
    _bstr_t m_location;  // one place a line, the outermost first
    _bstr_t m_details;
    _bstr_t m_message;
    std::uint16_t m_code = ERROR_NOT_SPECIFIED;
    bool m_isSet = false;
};

_bstr_t FormatComErrorReport(const _com_error& error);
