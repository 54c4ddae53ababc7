// What the system does with whatever is thrown. Every function that must not let an exception pass, or that
// adds its own place to the trace, uses one of these; no other code tells the kinds of exceptions apart.
#pragma once

#include <type_traits>
#include <utility>

#include "foundation/Exception.h"

// Inside a handler: the exception being handled as the system's own, with this place on top of its trace.
// Without memory for the texts only the code is left.
CBaseException CurrentException(const CLocation& here) noexcept;
// Inside a handler: logs the exception being handled as an error.
void LogCurrentException(const CLocation& here, const _bstr_t& context = {}) noexcept;
void LogException(const CBaseException& error, const _bstr_t& context = {}) noexcept;

// Runs the body; a failure goes on to the caller with this place on top of its trace.
template <class Body>
decltype(auto) WithLocation(const CLocation& here, Body&& body) {
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        throw CurrentException(here);
    }
}

// The same, but somebody hears of the failure first.
template <class Report, class Body>
decltype(auto) WithReport(const CLocation& here, Report&& report, Body&& body) {
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        const CBaseException error = CurrentException(here);
        report(error);
        throw error;
    }
}

// Runs the body and returns its failure; the result is not set when there was none.
template <class Body>
CBaseException CatchFailure(const CLocation& here, Body&& body) {
    try {
        std::forward<Body>(body)();
        return {};
    } catch (...) {
        return CurrentException(here);
    }
}

// Runs the body; a failure is logged and answered with the given value.
template <class Result, class Body>
Result LogFailure(const CLocation& here, const _bstr_t& context, Result failure, Body&& body) {
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        LogCurrentException(here, context);
        return failure;
    }
}
template <class Body>
void LogFailure(const CLocation& here, const _bstr_t& context, Body&& body) {
    try {
        std::forward<Body>(body)();
    } catch (...) {
        LogCurrentException(here, context);
    }
}

// For destructors and whatever else gives something back: what it calls, waits for or logs may fail, but
// nobody can be told, and the caller goes on giving back the rest.
template <class Body>
void GiveBack(const CLocation& here, Body&& body) noexcept {
    try {
        std::forward<Body>(body)();
    } catch (...) {
        LogCurrentException(here);
    }
}
