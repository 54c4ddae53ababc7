// The frame around every call that enters the DTM from outside: no exception leaves it, and the caller learns
// of a failure through the result that the call was to produce.
#pragma once

#include <optional>

#include "fdt/IDTMStatus.h"
#include "foundation/CatchLadder.h"
#include "platform/ComCall.h"

struct EntryPoint {
    CLocation location;
    std::optional<DTMCondition> condition = {};
    bool refusedWhileBusy = false;
    HRESULT failure = S_OK;  // what a failed call returns
    // The caller gets the error's own code instead, with COM error information.
    bool reportsError = false;
};

// A call without a result of its own. The status is null when the DTM is gone already; the call then fails.
template <class Work>
HRESULT AnswerCall(IDTMStatus* status, const EntryPoint& entry, Work&& work) {
    const _bstr_t tag = status != nullptr ? status->GetTag() : _bstr_t();
    const auto run = [&] {
        if (status == nullptr)
            throw CBaseException(entry.location, ERROR_NOT_INITIALIZED);
        if (entry.condition)
            status->VerifyCondition(*entry.condition);
        if (entry.refusedWhileBusy && status->IsBusy())
            throw CBaseException(entry.location, ERROR_DTM_BUSY);
        work();
        return S_OK;
    };
    if (!entry.reportsError)
        return LogFailure(entry.location, tag, entry.failure, run);

    const CBaseException error = CatchFailure(entry.location, run);
    if (!error.IsSet())
        return S_OK;
    LogException(error, tag);
    return error.SetErrorInfo(GUID_NULL, GUID_NULL);
}

// The work gets the result by reference, in our own type: a bool for VARIANT_BOOL, a text for BSTR, a ComPtr
// for an interface. It begins as no, empty or none; what the work has made of it reaches the caller also when
// the work fails afterwards.
//
//     return AnswerCall(&status, {.location = "CX::Y"}, result, [&](bool& accepted) { ...; accepted = true;
//     });
template <class Out, class Work>
HRESULT AnswerCall(IDTMStatus* status, const EntryPoint& entry, Out* result, Work&& work) {
    if (result == nullptr)
        return E_POINTER;
    *result = Out{};
    return AnswerFailure([&] {
        typename ComValue<Out>::Own value{};
        const HRESULT answer = AnswerCall(status, entry, [&] { work(value); });
        *result = ComValue<Out>::Give(value);
        return answer;
    });
}
