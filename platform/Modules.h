// The program and the shared libraries that it has loaded.
#pragma once

#include <list>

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
// Gives it back with the next FreeLibrary. For threads at their end: the process may be ending as well, and
// then the loader cannot unload. The list holds that one module, so that this needs no memory.
using LoadedModule = std::list<HMODULE>;
void FreeLibraryLater(LoadedModule module);
// Null when the module exports no such name.
void* GetProcAddress(HMODULE module, const char* name);
