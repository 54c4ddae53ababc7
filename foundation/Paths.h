// Where the system finds its own files and keeps the user's.
#pragma once

#include "platform/Modules.h"

// With a separator at its end. Without a module: the folder of the library that this code is part of.
_bstr_t GetModuleDirectory(HMODULE module);
_bstr_t GetModuleDirectory();
// A path without a drive is taken from the library's folder on.
_bstr_t MakeAbsolutePath(const _bstr_t& path);
_bstr_t CombinePath(const _bstr_t& folder, const _bstr_t& name);
_bstr_t JoinWithSlash(const _bstr_t& base, const _bstr_t& part);
bool FileExists(const _bstr_t& path);
// True only when something was created.
bool CreateDirectoryTree(const _bstr_t& path);
// Without a separator at its end.
_bstr_t GetAppDataFolder();
