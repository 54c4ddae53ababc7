#include "platform/Modules.h"

#include <dlfcn.h>
#include <link.h>

#include <mutex>

#include "platform/Files.h"

namespace {

// The running program has no file name in the loader's own list.
std::string LoadedName(HMODULE module) {
    link_map* map = nullptr;
    if (module == nullptr || dlinfo(module, RTLD_DI_LINKMAP, &map) != 0)
        return {};
    return map->l_name;
}

struct ModulesLeft {
    std::mutex lock;
    std::list<HMODULE> modules;
};

// Never destroyed: threads still end while the process does.
ModulesLeft& AllModulesLeft() {
    static auto* left = new ModulesLeft;
    return *left;
}

}  // namespace

_bstr_t GetModuleFileNameW(HMODULE module) {
    std::error_code error;
    const std::string name = LoadedName(module);
    if (name.empty())
        return DrivePath(std::filesystem::read_symlink("/proc/self/exe", error));
    return DrivePath(std::filesystem::absolute(name, error));
}

HMODULE GetModuleOfAddress(const void* address) {
    Dl_info info{};
    link_map* map = nullptr;
    if (dladdr1(address, &info, reinterpret_cast<void**>(&map), RTLD_DL_LINKMAP) == 0 || map == nullptr)
        return nullptr;
    const bool isProgram = map->l_name[0] == '\0';
    void* handle = dlopen(isProgram ? nullptr : map->l_name, RTLD_LAZY | RTLD_NOLOAD);
    // The code at the address keeps its module loaded, so the handle stays good without a count of its own.
    if (handle != nullptr)
        dlclose(handle);
    return static_cast<HMODULE>(handle);
}

HMODULE LoadLibraryW(const _bstr_t& path) {
    const std::filesystem::path file = NativePath(path);
    if (file.empty())
        return nullptr;
    // A bare name would be searched for in the system's folders.
    std::error_code error;
    return static_cast<HMODULE>(
        dlopen(std::filesystem::absolute(file, error).c_str(), RTLD_NOW | RTLD_LOCAL));
}

bool FreeLibrary(HMODULE module) {
    std::list<HMODULE> left;
    {
        const std::scoped_lock guard(AllModulesLeft().lock);
        left.swap(AllModulesLeft().modules);
    }
    for (HMODULE other : left) {
        if (other != nullptr)
            dlclose(other);
    }
    return module != nullptr && dlclose(module) == 0;
}

void FreeLibraryLater(LoadedModule module) {
    const std::scoped_lock guard(AllModulesLeft().lock);
    AllModulesLeft().modules.splice(AllModulesLeft().modules.end(), module);
}

void* GetProcAddress(HMODULE module, const char* name) {
    return module != nullptr ? dlsym(module, name) : nullptr;
}
