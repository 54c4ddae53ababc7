/*
 * Builds type descriptions, loads libraries from module resources and keeps the registry entries
 * by which they are found. RegisterTypeLib stores the module's path under identifier, version and
 * locale; LoadRegTypeLib looks that path up and hands it to LoadTypeLib. Dispatch interfaces get
 * entries of their own that point back to the library, and these go when the last locale of the
 * version is unregistered. The functions for a module's own library find its path from an address
 * and then take the same way.
 */
#include "platform/TypeLibrary.h"

#include <cstdio>

#include "platform/Classes.h"
#include "platform/ModuleResources.h"
#include "platform/Registry.h"

namespace {

// Calls of dual interfaces from other processes go through the system's own marshaller.
constexpr const OLECHAR* automationMarshaller = u"{00020424-0000-0000-C000-000000000046}";

_bstr_t Hexadecimal(DWORD number) {
    // Room for the eight digits of 32 bits and the terminator. Letters are small and there are no
    // leading zeros: 1033 gives "409".
    char text[9];
    std::snprintf(text, sizeof text, "%x", number);
    return _bstr_t::FromUtf8(text);
}

// Both parts are hexadecimal, so version 1.10 reads "1.a".
_bstr_t VersionText(const TypeLibraryId& id) {
    return Hexadecimal(id.majorVersion) + u"." + Hexadecimal(id.minorVersion);
}

_bstr_t VersionKey(const TypeLibraryId& id) {
    return u"TypeLib\\" + StringFromCLSID(id.guid) + u"\\" + VersionText(id);
}

_bstr_t InterfaceKey(const TypeDescription& type) {
    return u"Interface\\" + StringFromCLSID(type.guid);
}

void RegisterInterface(RegistryKeys& keys, const TypeDescription& type, const TypeLibraryId& library) {
    const _bstr_t key = InterfaceKey(type);
    keys.SetValue(key, {}, type.name);
    keys.SetValue(key + u"\\ProxyStubClsid32", {}, automationMarshaller);
    // Identifier and version together name the owner; UnregisterInterfacesOf compares both.
    keys.SetValue(key + u"\\TypeLib", {}, StringFromCLSID(library.guid));
    keys.SetValue(key + u"\\TypeLib", u"Version", VersionText(library));
}

void UnregisterInterfacesOf(RegistryKeys& keys, const TypeLibraryId& library) {
    for (const _bstr_t& name : keys.GetSubKeys(u"Interface")) {
        const _bstr_t key = u"Interface\\" + name;
        // An interface that another library, or another version of this one, has registered since
        // then is left alone.
        const bool isOfLibrary = keys.GetValue(key + u"\\TypeLib") == StringFromCLSID(library.guid) &&
                                 keys.GetValue(key + u"\\TypeLib", u"Version") == VersionText(library);
        if (isOfLibrary)
            keys.Delete(key);
    }
}

// Looks at subkeys alone: values directly under the key do not keep it.
void DeleteIfEmpty(RegistryKeys& keys, const _bstr_t& key) {
    if (keys.GetSubKeys(key).empty())
        keys.Delete(key);
}

}  // namespace

TypeDescription DescribeInterfaceType(const InterfaceDescription& description, const _bstr_t& help,
                                      std::initializer_list<const OLECHAR*> methodHelp) {
    constexpr WORD flags =
        TYPEFLAG_FDUAL | TYPEFLAG_FNONEXTENSIBLE | TYPEFLAG_FOLEAUTOMATION | TYPEFLAG_FDISPATCHABLE;
    TypeDescription type{TKIND_DISPATCH, description.name, help, description.iid, flags, {}, {}};
    for (const MethodDescription& method : description.methods) {
        // The number of methods added so far is the position of this one. Identifiers count from
        // 1, so the third method gets DISPID 3, and changing the order of the methods changes what
        // clients call. Methods beyond the end of the help list get an empty text.
        const std::size_t index = type.methods.size();
        const OLECHAR* methodText = index < methodHelp.size() ? methodHelp.begin()[index] : u"";
        type.methods.push_back({method.name, methodText, static_cast<DISPID>(index + 1), {}});
        for (const ParameterDescription& parameter : method.parameters)
            type.methods.back().parameters.push_back({parameter.name, parameter.type});
    }
    return type;
}

HRESULT ITypeInfo::GetIDsOfNames(const OLECHAR* const* names, UINT count, DISPID* ids) const {
    if (names == nullptr || ids == nullptr)
        return E_POINTER;
    constexpr DISPID unknown = -1;
    // Every entry starts as unknown and the first alone can be filled. Two names with a known
    // method give its id, then -1, and the result is still DISP_E_UNKNOWNNAME.
    std::fill_n(ids, count, unknown);
    for (const TypeMethod& method : m_description.methods) {
        if (count > 0 && EqualIgnoreCase(method.name, _bstr_t(names[0])))
            ids[0] = method.id;
    }
    // The count is tested first, so ids[0] is not read when there are no names.
    return count == 1 && ids[0] != unknown ? S_OK : DISP_E_UNKNOWNNAME;
}

HRESULT ITypeLib::GetTypeInfoOfGuid(const GUID& guid, ITypeInfo** info) const {
    *info = nullptr;
    // The caller receives a new object made from the first match, with a reference that it must
    // release.
    for (const TypeDescription& type : m_description.types) {
        if (type.guid != guid)
            continue;
        *info = ComPtr<ITypeInfo>(new ITypeInfo(type)).Detach();
        return S_OK;
    }
    return TYPE_E_ELEMENTNOTFOUND;
}

HRESULT LoadTypeLib(const _bstr_t& path, ITypeLib** library) {
    *library = nullptr;
    HMODULE module = LoadLibraryW(path);
    if (module == nullptr)
        return TYPE_E_CANTLOADLIBRARY;
    std::optional<TypeLibraryDescription> description = GetTypeLibraryResource(module);
    // The module is needed just for reading its resource. Freed before the check, it is released
    // whether or not a description was found.
    FreeLibrary(module);
    if (!description)
        return TYPE_E_CANTLOADLIBRARY;
    *library = ComPtr<ITypeLib>(new ITypeLib(std::move(*description))).Detach();
    return S_OK;
}

HRESULT RegisterTypeLib(const ITypeLib& library, const _bstr_t& path) {
    const TypeLibraryDescription& description = library.GetDescription();
    return ChangeRegistry([&](RegistryKeys& keys) {
        const _bstr_t key = VersionKey(description.id);
        keys.SetValue(key, {}, description.help);
        keys.SetValue(key + u"\\" + Hexadecimal(description.locale) + u"\\win32", {}, path);
        for (const TypeDescription& type : description.types) {
            // Classes get no Interface entry.
            if (type.kind == TKIND_DISPATCH)
                RegisterInterface(keys, type, description.id);
        }
        return S_OK;
    });
}

HRESULT UnRegisterTypeLib(const TypeLibraryId& id, LCID locale) {
    return ChangeRegistry([&](RegistryKeys& keys) {
        const _bstr_t key = VersionKey(id);
        // The order matters: the locale goes first, so that the test below sees whether others
        // remain. The interface entries serve all locales of a version and must stay until the
        // last is gone; the version key and then the library key follow once they are empty.
        keys.Delete(key + u"\\" + Hexadecimal(locale));
        if (keys.GetSubKeys(key).empty())
            UnregisterInterfacesOf(keys, id);
        DeleteIfEmpty(keys, key);
        DeleteIfEmpty(keys, u"TypeLib\\" + StringFromCLSID(id.guid));
        return S_OK;
    });
}

HRESULT LoadRegTypeLib(const TypeLibraryId& id, LCID locale, ITypeLib** library) {
    *library = nullptr;
    const RegistryKeys keys = ReadRegistry();
    std::vector<_bstr_t> locales = keys.GetSubKeys(VersionKey(id));
    // For locale 1033 the search goes "409", "0", then whatever is registered. A locale that
    // appears twice does no harm, since the first path found ends the search.
    locales.insert(locales.begin(), {Hexadecimal(locale), u"0"});
    for (const _bstr_t& candidate : locales) {
        // A candidate without a path is skipped, but when loading from a found path fails, that
        // error is returned and no further locale is tried.
        if (const auto path = keys.GetValue(VersionKey(id) + u"\\" + candidate + u"\\win32"))
            return LoadTypeLib(*path, library);
    }
    return TYPE_E_LIBNOTREGISTERED;
}

HRESULT RegisterOwnTypeLib(const void* addressInModule) {
    const _bstr_t path = GetModuleFileNameW(GetModuleOfAddress(addressInModule));
    ComPtr<ITypeLib> library;
    const HRESULT result = LoadTypeLib(path, library.Out());
    return SUCCEEDED(result) ? RegisterTypeLib(*library, path) : result;
}

HRESULT UnRegisterOwnTypeLib(const void* addressInModule) {
    const _bstr_t path = GetModuleFileNameW(GetModuleOfAddress(addressInModule));
    ComPtr<ITypeLib> library;
    // Loaded to learn the identifier and locale under which the library was registered.
    const HRESULT result = LoadTypeLib(path, library.Out());
    if (FAILED(result))
        return result;
    return UnRegisterTypeLib(library->GetDescription().id, library->GetDescription().locale);
}
