// How the tool waits for what a DTM tells it later, serving the DTM's calls meanwhile.
#pragma once

#include "platform/ComError.h"
#include "platform/Messages.h"

// Throws when the condition does not hold in time.
template <class Condition>
void Await(Condition isFulfilled, const _bstr_t& subject) {
    constexpr DWORD longestWait = 60000;  // milliseconds
    const DWORD start = GetTickCount();
    while (!isFulfilled()) {
        const DWORD elapsed = GetTickCount() - start;
        if (elapsed >= longestWait ||
            MsgWaitForMultipleObjects({}, false, longestWait - elapsed) == WAIT_TIMEOUT)
            throw _com_error(E_FAIL, u"The DTM has not ended " + subject);
        MSG message;
        while (PeekMessageW(message))
            DispatchMessageW(message);
    }
}
