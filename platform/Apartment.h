// COM on a thread: apartments, who waits for a call, and the table that hands interfaces between apartments.
#pragma once

#include "platform/Interface.h"
#include "platform/Synchronization.h"

// Every thread that uses COM has an apartment of its own. Calls nest and must be balanced.
HRESULT CoInitialize(void* reserved);
void CoUninitialize();

// COM on the calling thread for one scope.
class ComScope {
public:
    ComScope() { CoInitialize(nullptr); }
    ~ComScope() { CoUninitialize(); }
    ComScope(const ComScope&) = delete;
    ComScope& operator=(const ComScope&) = delete;
};

// Whether the thread waits for the call that is served here: it has made it, or one that led to it, perhaps
// through further threads. Also when this call came while that one was being served.
bool IsWaitingForThisCall(DWORD threadId);

// Waits for one of the handles (flags 0) while incoming calls are served.
HRESULT CoWaitForMultipleHandles(DWORD flags, DWORD milliseconds, std::span<const HANDLE> handles,
                                 DWORD* index);

// Cookies are never 0.
class IGlobalInterfaceTable {
public:
    virtual HRESULT RegisterInterfaceInGlobal(IUnknown* object, const IID& iid, DWORD* cookie) = 0;
    virtual HRESULT RevokeInterfaceFromGlobal(DWORD cookie) = 0;
    virtual HRESULT GetInterfaceFromGlobal(DWORD cookie, const IID& iid, void** object) = 0;

protected:
    ~IGlobalInterfaceTable() = default;
};

// The one table of the process.
IGlobalInterfaceTable* GetGlobalInterfaceTable();
