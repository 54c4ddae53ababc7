// The program and the shared libraries that it has loaded.
#pragma once

#include "platform/BStr.h"

class Module;
using HMODULE = Module*;

// The full path of the module's file in drive form; null names the running program.
_bstr_t GetModuleFileNameW(HMODULE module);
// The module that holds this code or static data.
HMODULE GetModuleOfAddress(const void* address);

// Null when the file cannot be loaded. Loads are counted; FreeLibrary gives one back.
HMODULE LoadLibraryW(const _bstr_t& path);
bool FreeLibrary(HMODULE module);
// Null when the module exports no such name.
void* GetProcAddress(HMODULE module, const char* name);
