/*
 * Two ladders sort the exception being handled by its type: each rethrows it with a bare throw and
 * catches it again, one to build a CBaseException, the other to write a log record. The exported
 * functions are noexcept and run them through Try, so a second failure, such as running out of
 * memory for a text, ends there. They must be called inside a handler, since a bare throw without
 * a current exception ends the program.
 */
#include "foundation/CatchLadder.h"

#include "foundation/Logger.h"

namespace {

CBaseException Translate(const _bstr_t& here) {
    try {
        throw;
    } catch (const CBaseException& error) {
        return {here, error};
    } catch (const _com_error& error) {
        return {here, error};
    } catch (const _bstr_t& message) {
        return {here, message, {}};
    } catch (const std::exception& error) {
        return {here, error};
    } catch (const IBaseExceptionAdapter& error) {
        return {here, error};
    } catch (...) {
        return {here, ERROR_UNKNOWN};
    }
}

void LogCurrent(const _bstr_t& here, const _bstr_t& context) {
    const auto log = [&](const _bstr_t& location, const _bstr_t& message, const _bstr_t& details) {
        GetLogger().Log(LOG_LEVEL_ERROR, context, location, message, details);
    };
    try {
        throw;
    } catch (const CBaseException& error) {
        // It carries its own trace, so the place passed in is not logged.
        LogException(error, context);
    } catch (const _com_error& error) {
        log(here, u"COM exception", FormatComErrorReport(error));
    } catch (const _bstr_t& message) {
        log(here, message, {});
    } catch (const std::exception& error) {
        log(here, u"C++ Exception", _bstr_t::FromUtf8(error.what()));
    } catch (const IBaseExceptionAdapter& error) {
        const _bstr_t code = _bstr_t::FromUtf8(std::to_string(error.GetErrorCode()));
        // The adapter names its own source, which stands in the record instead of the place passed
        // in.
        log(error.GetSource(), u"IBaseExceptionAdapter Exception, ErrorCode=" + code, error.GetDescription());
    } catch (...) {
        log(here, u"Unhandled Exception", {});
    }
}

// For work whose own failure has nobody left to report it to.
template <class Body>
void Try(const Body& body) noexcept {
    try {
        body();
    } catch (...) {
    }
}

}  // namespace

CBaseException CurrentException(const CLocation& here) noexcept {
    // Built before the attempt, with a code and no texts, so that there is something to return
    // when the translation itself throws.
    CBaseException error({}, ERROR_STANDARD_EXCEPTION);
    Try([&] { error = Translate(here); });
    return error;
}

void LogCurrentException(const CLocation& here, const _bstr_t& context) noexcept {
    Try([&] { LogCurrent(here, context); });
}

void LogException(const CBaseException& error, const _bstr_t& context) noexcept {
    Try([&] {
        GetLogger().Log(LOG_LEVEL_ERROR, context, error.GetLocation(), error.GetMessage(),
                        error.GetDetails());
    });
}
