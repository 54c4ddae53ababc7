/*
 * Finds COM classes through the registry and creates their objects from the servers named there.
 * CoCreateInstance gets a factory from CoGetClassObject, which looks up the path, loads the server
 * and asks its exported function. The list of loaded servers is shared by all threads behind a
 * mutex and holds one reference to each, until CoFreeUnusedLibraries finds a server idle.
 * Categories are keys below the key of a class, so listing a category means searching all classes.
 */
#include "platform/Classes.h"

#include <charconv>
#include <cstdio>
#include <memory>
#include <mutex>

#include "platform/ComError.h"
#include "platform/Modules.h"
#include "platform/Registry.h"

namespace {

constexpr HRESULT moduleNotFound = MakeResult(0x8007007E);
constexpr HRESULT errorInModule = MakeResult(0x800401F9);

using GetClassObjectFunction = HRESULT (*)(const CLSID&, const IID&, void**);
using CanUnloadFunction = HRESULT (*)();

// Each server is loaded once, however often it is asked.
struct Servers {
    std::mutex guard;
    std::vector<HMODULE> modules;
};

// Never destroyed: objects are still released while the process ends.
Servers& LoadedServers() {
    static auto* servers = new Servers;
    return *servers;
}

struct ModuleCloser {
    void operator()(HMODULE module) const { FreeLibrary(module); }
};

// The server stays loaded after the reference is gone, until nobody uses it any more.
std::unique_ptr<Module, ModuleCloser> LoadServer(const _bstr_t& path) {
    // Two references are in play: this one is the caller's and ends with the returned pointer, the
    // one taken below belongs to the list and is taken only when the module is new there.
    std::unique_ptr<Module, ModuleCloser> module(LoadLibraryW(path));
    const std::scoped_lock lock(LoadedServers().guard);
    auto& modules = LoadedServers().modules;
    if (module != nullptr && std::ranges::find(modules, module.get()) == modules.end())
        modules.push_back(LoadLibraryW(path));
    return module;
}

_bstr_t ClassKey(const CLSID& clsid) {
    return u"CLSID\\" + StringFromCLSID(clsid);
}

_bstr_t CategoriesKey(const CLSID& clsid) {
    return ClassKey(clsid) + u"\\Implemented Categories";
}

}  // namespace

_bstr_t StringFromCLSID(const CLSID& clsid) {
    // 38 characters and the closing NUL.
    char text[39];
    const auto& end = clsid.Data4;
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", clsid.Data1,
                  clsid.Data2, clsid.Data3, end[0], end[1], end[2], end[3], end[4], end[5], end[6], end[7]);
    return _bstr_t::FromUtf8(text);
}

HRESULT CLSIDFromString(const _bstr_t& text, CLSID* clsid) {
    if (clsid == nullptr)
        return E_POINTER;
    *clsid = {};
    const std::string digits = text.ToUtf8();
    CLSID parsed;
    // Reads exactly two hex digits for each byte of the number. Stopping early at any other
    // character counts as failure.
    const auto read = [&](std::size_t at, auto& number) {
        const char* end = digits.data() + at + 2 * sizeof number;
        return std::from_chars(digits.data() + at, end, number, 16).ptr == end;
    };
    constexpr std::size_t length = 38;
    // The length is tested first, so the reads at fixed places stay inside the text.
    bool isValid =
        digits.size() == length && read(1, parsed.Data1) && read(10, parsed.Data2) && read(15, parsed.Data3);
    for (std::size_t i = 0; isValid && i < 8; ++i)
        isValid = read(i < 2 ? 20 + 2 * i : 21 + 2 * i, parsed.Data4[i]);
    // Writing it again shows whether the braces and dashes stand where they belong.
    if (!isValid || !EqualIgnoreCase(StringFromCLSID(parsed), text))
        return CO_E_CLASSSTRING;
    *clsid = parsed;
    return S_OK;
}

HRESULT CLSIDFromProgID(const _bstr_t& progId, CLSID* clsid) {
    if (clsid == nullptr)
        return E_POINTER;
    *clsid = {};
    return AnswerFailure([&]() -> HRESULT {
        // An unknown name and a malformed class id give the same error, and the output stays zero
        // in both cases.
        const std::optional<_bstr_t> text = ReadRegistry().GetValue(progId + u"\\CLSID");
        return text ? CLSIDFromString(*text, clsid) : CO_E_CLASSSTRING;
    });
}

HRESULT ProgIDFromCLSID(const CLSID& clsid, _bstr_t* progId) {
    if (progId == nullptr)
        return E_POINTER;
    return AnswerFailure([&]() -> HRESULT {
        const std::optional<_bstr_t> text = ReadRegistry().GetValue(ClassKey(clsid) + u"\\ProgID");
        *progId = text.value_or(_bstr_t());
        // A class without the key gives an empty text along with the error.
        return text ? S_OK : REGDB_E_CLASSNOTREG;
    });
}

HRESULT CoGetClassObject(const CLSID& clsid, const IID& iid, void** factory) {
    if (factory == nullptr)
        return E_POINTER;
    *factory = nullptr;
    return AnswerFailure([&]() -> HRESULT {
        const std::optional<_bstr_t> path = ReadRegistry().GetValue(ClassKey(clsid) + u"\\InprocServer32");
        if (!path)
            return REGDB_E_CLASSNOTREG;
        // This reference ends on return, while the one in the list keeps the code of the factory
        // loaded.
        const auto module = LoadServer(*path);
        if (module == nullptr)
            return moduleNotFound;
        const auto getClassObject =
            reinterpret_cast<GetClassObjectFunction>(GetProcAddress(module.get(), "DllGetClassObject"));
        // Reached with a server that did load; errorInModule tells that it lacks the function.
        return getClassObject != nullptr ? getClassObject(clsid, iid, factory) : errorInModule;
    });
}

HRESULT CoCreateInstance(const CLSID& clsid, IUnknown* outer, const IID& iid, void** object) {
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    ComPtr<IClassFactory> factory;
    const HRESULT result = CoGetClassObject(clsid, IClassFactory::iid, factory.OutVoid());
    // The factory is let go on return; the new object does not depend on this reference.
    return SUCCEEDED(result) ? factory->CreateInstance(outer, iid, object) : result;
}

void CoFreeUnusedLibraries() {
    std::vector<HMODULE> unused;
    {
        const std::scoped_lock lock(LoadedServers().guard);
        std::erase_if(LoadedServers().modules, [&](HMODULE module) {
            const auto canUnload =
                reinterpret_cast<CanUnloadFunction>(GetProcAddress(module, "DllCanUnloadNow"));
            // A server that does not export the function can never say that it is idle, so it
            // stays loaded.
            if (canUnload == nullptr || canUnload() != S_OK)
                return false;
            unused.push_back(module);
            return true;
        });
    }
    // Gives back the reference of the list. This happens after the lock is released, because
    // unloading can run the server's own closing code, and the mutex cannot be taken twice by one
    // thread.
    for (HMODULE module : unused)
        FreeLibrary(module);
}

HRESULT RegisterClassImplCategories(const CLSID& clsid, std::span<const GUID> categories) {
    return ChangeRegistry([&](RegistryKeys& keys) {
        for (const GUID& category : categories)
            keys.Create(CategoriesKey(clsid) + u"\\" + StringFromCLSID(category));
        return S_OK;
    });
}

HRESULT UnRegisterClassImplCategories(const CLSID& clsid, std::span<const GUID> categories) {
    return ChangeRegistry([&](RegistryKeys& keys) {
        for (const GUID& category : categories)
            keys.Delete(CategoriesKey(clsid) + u"\\" + StringFromCLSID(category));
        // The parent key goes with its last category, so a class that has none left keeps no empty
        // key.
        if (keys.GetSubKeys(CategoriesKey(clsid)).empty())
            keys.Delete(CategoriesKey(clsid));
        return S_OK;
    });
}

std::vector<CLSID> EnumClassesOfCategory(const GUID& category) {
    std::vector<CLSID> classes;
    // Read once, so the names and the lookups in the loop use the same object.
    const RegistryKeys keys = ReadRegistry();
    for (const _bstr_t& name : keys.GetSubKeys(u"CLSID")) {
        CLSID clsid;
        // Subkeys whose names are not class ids are passed over.
        if (SUCCEEDED(CLSIDFromString(name, &clsid)) &&
            keys.Has(CategoriesKey(clsid) + u"\\" + StringFromCLSID(category)))
            classes.push_back(clsid);
    }
    return classes;
}
