/*
 * Turns results into texts and exceptions, and exceptions back into results. Each thread has one
 * slot for error information: a failing method fills it, and ThrowIfFailed empties it into the
 * exception that it throws. In the other direction only the result code survives, because
 * ResultOfCurrentException does not fill the slot.
 */
#include "platform/ComError.h"

#include <cstdio>
#include <new>
#include <optional>

namespace {

thread_local std::optional<ErrorInfo> threadErrorInfo;

struct SystemMessage {
    HRESULT result;
    const OLECHAR* text;
};

constexpr SystemMessage systemMessages[] = {
    {S_OK, u"The operation completed successfully."},
    {S_FALSE, u"Incorrect function."},
    {E_NOTIMPL, u"Not implemented"},
    {E_NOINTERFACE, u"No such interface supported"},
    {E_POINTER, u"Invalid pointer"},
    {E_ABORT, u"Operation aborted"},
    {E_FAIL, u"Unspecified error"},
    {E_UNEXPECTED, u"Catastrophic failure"},
    {E_ACCESSDENIED, u"Access is denied."},
    {E_OUTOFMEMORY, u"Not enough memory resources are available to complete this operation."},
    {E_INVALIDARG, u"The parameter is incorrect."},
    {RPC_E_DISCONNECTED, u"The object invoked has disconnected from its clients."},
    {CO_E_NOTINITIALIZED, u"CoInitialize has not been called."},
    {CO_E_CLASSSTRING, u"Invalid class string"},
    {CLASS_E_NOAGGREGATION, u"Class does not support aggregation (or class object is remote)"},
    {CLASS_E_CLASSNOTAVAILABLE, u"ClassFactory cannot supply requested class"},
    {REGDB_E_CLASSNOTREG, u"Class not registered"},
    {DISP_E_MEMBERNOTFOUND, u"Member not found."},
    {DISP_E_TYPEMISMATCH, u"Type mismatch."},
    {DISP_E_UNKNOWNNAME, u"Unknown name."},
    {DISP_E_BADVARTYPE, u"Bad variable type."},
    {DISP_E_OVERFLOW, u"Out of present range."},
    {DISP_E_BADINDEX, u"Invalid index."},
    {DISP_E_BADPARAMCOUNT, u"Invalid number of parameters."},
    {TYPE_E_LIBNOTREGISTERED, u"Library not registered."},
    {TYPE_E_CANTLOADLIBRARY, u"Error loading type library/DLL."},
    {TYPE_E_ELEMENTNOTFOUND, u"Element not found."},
};

}  // namespace

// The table goes first; other results get a text made from their number. 0x80040205 gives
// "IDispatch error #5", while 0x80040200 lies just below that range and gives "Unknown error
// 0x80040200".
_bstr_t _com_error::ErrorMessage() const {
    for (const SystemMessage& message : systemMessages) {
        if (message.result == m_result)
            return message.text;
    }
    const auto bits = static_cast<std::uint32_t>(m_result);
    char text[40];
    if (bits >= 0x80040201 && bits <= 0x8004FFFF) {
        std::snprintf(text, sizeof text, "IDispatch error #%u", bits - 0x80040200);
    } else {
        std::snprintf(text, sizeof text, "Unknown error 0x%X", bits);
    }
    return _bstr_t::FromUtf8(text);
}

void SetThreadErrorInfo(ErrorInfo info) {
    threadErrorInfo = std::move(info);
}

bool TakeThreadErrorInfo(ErrorInfo& info) {
    if (!threadErrorInfo)
        return false;
    // Moving out of an optional would leave it engaged with an emptied value; the exchange makes
    // the next call answer false.
    info = *std::exchange(threadErrorInfo, std::nullopt);
    return true;
}

void ClearThreadErrorInfo() {
    threadErrorInfo.reset();
}

// Call it only while an exception is being handled: the bare throw raises that one again to find
// its type, and without one it ends the process.
HRESULT ResultOfCurrentException() noexcept {
    try {
        throw;
    } catch (const _com_error& error) {
        return error.Error();
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;
    } catch (...) {
        return E_UNEXPECTED;
    }
}

// Every success code passes, S_FALSE too, and then leaves the thread's slot as it is.
void ThrowIfFailed(HRESULT result) {
    if (SUCCEEDED(result))
        return;
    ErrorInfo info;
    // The answer can be ignored: with nothing stored, info keeps its empty texts and the exception
    // carries the result alone.
    TakeThreadErrorInfo(info);
    throw _com_error(result, info.description, info.source);
}
