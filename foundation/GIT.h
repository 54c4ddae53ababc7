// The one place through which interfaces reach other threads.
#pragma once

#include "platform/Apartment.h"

class CGIT {
public:
    CGIT() : m_table(GetGlobalInterfaceTable()) {}
    virtual ~CGIT() = default;

    DWORD RegisterInterface(IUnknown* object, const IID& iid);
    // The interface for the calling thread; empty for cookie 0 and for one that the table does not know.
    template <class I>
    ComPtr<I> GetInterfaceFromGlobal(DWORD cookie) {
        return ComPtr<I>::Attach(static_cast<I*>(GetInterfaceFromGlobal(cookie, I::iid)));
    }
    void RevokeInterface(DWORD cookie);

private:
    IUnknown* GetInterfaceFromGlobal(DWORD cookie, const IID& iid);

    IGlobalInterfaceTable* m_table;
};

CGIT& GetGIT();
