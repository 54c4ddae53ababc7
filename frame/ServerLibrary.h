// A shared library that can register itself.
#pragma once

#include "platform/Modules.h"

class ServerLibrary {
public:
    // Raises the COM error when the file cannot be loaded.
    explicit ServerLibrary(const _bstr_t& path);
    ~ServerLibrary() { FreeLibrary(m_module); }
    ServerLibrary(const ServerLibrary&) = delete;
    ServerLibrary& operator=(const ServerLibrary&) = delete;

    void Register() const { Call("DllRegisterServer"); }
    void Unregister() const { Call("DllUnregisterServer"); }
    // By objects that it made, class factories or locks.
    bool IsInUse() const { return Call("DllCanUnloadNow") != S_OK; }

private:
    // Raises a failure.
    HRESULT Call(const char* entryPoint) const;

    HMODULE m_module;
};
