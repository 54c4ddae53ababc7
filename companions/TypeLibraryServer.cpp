/*
 * Gives a module the four entry points of a COM server with an empty class table, so that
 * registering concerns nothing but the type library in its resources.
 */
#include "companions/TypeLibraryServer.h"

#include "platform/ComObject.h"

#pragma GCC visibility push(default)
extern "C" {

HRESULT DllCanUnloadNow() {
    return CanUnloadModule();
}

HRESULT DllGetClassObject(const CLSID& clsid, const IID& iid, void** factory) {
    return GetServedClassObject({}, clsid, iid, factory);
}

HRESULT DllRegisterServer() {
    return RegisterOwnTypeLib(&resources);
}

HRESULT DllUnregisterServer() {
    return UnRegisterOwnTypeLib(&resources);
}
}
#pragma GCC visibility pop
