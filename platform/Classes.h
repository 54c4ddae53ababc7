// COM classes: their identifiers and names, their registration, and creating their objects from the shared
// libraries that serve them.
#pragma once

#include <span>

#include "platform/Interface.h"

struct IClassFactory : IUnknown {
    static constexpr IID iid = "00000001-0000-0000-C000-000000000046"_guid;
    virtual HRESULT CreateInstance(IUnknown* outer, const IID& iid, void** object) = 0;
    virtual HRESULT LockServer(bool lock) = 0;
};

// In braces and upper case.
_bstr_t StringFromCLSID(const CLSID& clsid);
HRESULT CLSIDFromString(const _bstr_t& text, CLSID* clsid);
HRESULT CLSIDFromProgID(const _bstr_t& progId, CLSID* clsid);
HRESULT ProgIDFromCLSID(const CLSID& clsid, _bstr_t* progId);

HRESULT CoGetClassObject(const CLSID& clsid, const IID& iid, void** factory);
// As part of an outer object only IUnknown can be asked for.
HRESULT CoCreateInstance(const CLSID& clsid, IUnknown* outer, const IID& iid, void** object);
template <class I>
HRESULT CoCreateInstance(const CLSID& clsid, ComPtr<I>& object) {
    return CoCreateInstance(clsid, nullptr, I::iid, object.OutVoid());
}
// Unloads the servers that say that nobody uses them any more.
void CoFreeUnusedLibraries();

// The categories that a class implements.
HRESULT RegisterClassImplCategories(const CLSID& clsid, std::span<const GUID> categories);
HRESULT UnRegisterClassImplCategories(const CLSID& clsid, std::span<const GUID> categories);
std::vector<CLSID> EnumClassesOfCategory(const GUID& category);
