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

private:
    void Call(const char* entryPoint) const;

    HMODULE m_module;
};
