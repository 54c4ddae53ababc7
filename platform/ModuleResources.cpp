#include "platform/ModuleResources.h"

#include <algorithm>
#include <mutex>
#include <vector>

#include "platform/Files.h"

namespace {

struct ResourceTable {
    std::mutex guard;
    std::vector<const ModuleResources*> entries;
};

// Never destroyed: modules take their resources back while the process ends.
ResourceTable& Table() {
    static auto* table = new ResourceTable;
    return *table;
}

}  // namespace

ModuleResources::ModuleResources(VersionBlock version, TypeLibraryDescription (*typeLibrary)())
    : m_module(GetModuleOfAddress(this)),
      m_file(GetModuleFileNameW(m_module)),
      m_version(std::move(version)),
      m_typeLibrary(typeLibrary) {
    const std::scoped_lock lock(Table().guard);
    Table().entries.push_back(this);
}

ModuleResources::~ModuleResources() {
    const std::scoped_lock lock(Table().guard);
    std::erase(Table().entries, this);
}

std::optional<VersionBlock> GetFileVersionInfoW(const _bstr_t& path) {
    const std::filesystem::path file = NativePath(path);
    const std::scoped_lock lock(Table().guard);
    for (const ModuleResources* entry : Table().entries) {
        std::error_code error;
        if (std::filesystem::equivalent(NativePath(entry->m_file), file, error))
            return entry->m_version;
    }
    return std::nullopt;
}

std::optional<TypeLibraryDescription> GetTypeLibraryResource(HMODULE module) {
    TypeLibraryDescription (*typeLibrary)() = nullptr;
    {
        const std::scoped_lock lock(Table().guard);
        for (const ModuleResources* entry : Table().entries) {
            if (entry->m_module == module)
                typeLibrary = entry->m_typeLibrary;
        }
    }
    return typeLibrary != nullptr ? std::optional(typeLibrary()) : std::nullopt;
}
