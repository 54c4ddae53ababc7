// What a module carries beside its code: its version block and its type library. A module has them as soon as
// it holds a static ModuleResources object.
#pragma once

#include <map>
#include <optional>

#include "platform/Modules.h"
#include "platform/TypeLibrary.h"

// Named texts such as "ProductVersion".
using VersionBlock = std::map<_bstr_t, _bstr_t>;

class ModuleResources {
public:
    explicit ModuleResources(VersionBlock version, TypeLibraryDescription (*typeLibrary)() = nullptr);
    ~ModuleResources();
    ModuleResources(const ModuleResources&) = delete;
    ModuleResources& operator=(const ModuleResources&) = delete;

private:
    friend std::optional<VersionBlock> GetFileVersionInfoW(const _bstr_t& path);
    friend std::optional<TypeLibraryDescription> GetTypeLibraryResource(HMODULE module);

    HMODULE m_module;
    _bstr_t m_file;
    VersionBlock m_version;
    TypeLibraryDescription (*m_typeLibrary)();
};

// Only of modules that are loaded.
std::optional<VersionBlock> GetFileVersionInfoW(const _bstr_t& path);
std::optional<TypeLibraryDescription> GetTypeLibraryResource(HMODULE module);
