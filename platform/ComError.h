// The exception for failing COM calls, and the error information of the calling thread.
#pragma once

#include "platform/BStr.h"

class _com_error {
public:
    explicit _com_error(HRESULT result, _bstr_t description = {}, _bstr_t source = {})
        : m_result(result), m_description(std::move(description)), m_source(std::move(source)) {}

    HRESULT Error() const { return m_result; }
    // From the error information that came with the result; empty when there was none.
    const _bstr_t& Description() const { return m_description; }
    const _bstr_t& Source() const { return m_source; }
    // The system's text for the result.
    _bstr_t ErrorMessage() const;

private:
    HRESULT m_result;
    _bstr_t m_description;
    _bstr_t m_source;
};

struct ErrorInfo {
    GUID guid;
    _bstr_t source;
    _bstr_t description;
};

// The error information belongs to the calling thread. Taking it empties it.
void SetThreadErrorInfo(ErrorInfo info);
bool TakeThreadErrorInfo(ErrorInfo& info);
// Before a call that may bring its own: what nobody took belongs to an earlier error.
void ClearThreadErrorInfo();

// Throws the COM error for a failed result, with the thread's error information.
void ThrowIfFailed(HRESULT result);

// Inside a handler, where an exception must not go on: the result that says the same to a COM caller.
HRESULT ResultOfCurrentException() noexcept;
template <class Body>
HRESULT AnswerFailure(Body&& body) noexcept {
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        return ResultOfCurrentException();
    }
}
