/* Type libraries: what late-bound clients can learn about interfaces. A library is plain data, made from the
   descriptions of its interfaces; it stays good when the module that it came from is unloaded. */
#pragma once

#include <atomic>
#include <initializer_list>

#include "platform/Interface.h"

enum TypeKind { TKIND_DISPATCH = 4, TKIND_COCLASS = 5 };

enum TypeFlags : WORD {
    TYPEFLAG_FCANCREATE = 0x0002,
    TYPEFLAG_FHIDDEN = 0x0010,
    TYPEFLAG_FDUAL = 0x0040,
    TYPEFLAG_FNONEXTENSIBLE = 0x0080,
    TYPEFLAG_FOLEAUTOMATION = 0x0100,
    TYPEFLAG_FDISPATCHABLE = 0x1000,
};

struct TypeParameter {
    _bstr_t name;
    VARTYPE type;  // VT_BYREF marks an [out] parameter
};

struct TypeMethod {
    _bstr_t name;
    _bstr_t help;
    DISPID id;
    std::vector<TypeParameter> parameters;
};

struct TypeDescription {
    TypeKind kind;
    _bstr_t name;
    _bstr_t help;
    GUID guid;
    WORD flags;
    std::vector<TypeMethod> methods;  // of an interface, without the inherited ones
    std::vector<GUID> interfaces;     // of a class, the default one first
};

struct TypeLibraryId {
    GUID guid;
    WORD majorVersion;
    WORD minorVersion;
};

struct TypeLibraryDescription {
    TypeLibraryId id;
    LCID locale;
    _bstr_t name;
    _bstr_t help;
    std::vector<TypeDescription> types;
};

// A dual interface. The help texts belong to its methods, in their order.
TypeDescription DescribeInterfaceType(const InterfaceDescription& description, const _bstr_t& help,
                                      std::initializer_list<const OLECHAR*> methodHelp = {});

// Counted as COM objects are, but immutable: every thread may use them directly.
template <class T>
class SharedDescription {
public:
    ULONG AddRef() { return ++m_references; }
    ULONG Release() {
        const ULONG left = --m_references;
        if (left == 0)
            delete static_cast<T*>(this);
        return left;
    }

private:
    std::atomic<ULONG> m_references{0};
};

struct ITypeInfo : SharedDescription<ITypeInfo> {
    explicit ITypeInfo(TypeDescription description) : m_description(std::move(description)) {}

    const TypeDescription& GetDescription() const { return m_description; }
    // The first name is a method's. Arguments cannot be given by name, so that further names are unknown.
    HRESULT GetIDsOfNames(const OLECHAR* const* names, UINT count, DISPID* ids) const;

private:
    TypeDescription m_description;
};

struct ITypeLib : SharedDescription<ITypeLib> {
    explicit ITypeLib(TypeLibraryDescription description) : m_description(std::move(description)) {}

    const TypeLibraryDescription& GetDescription() const { return m_description; }
    HRESULT GetTypeInfoOfGuid(const GUID& guid, ITypeInfo** info) const;

private:
    TypeLibraryDescription m_description;
};

// Of a module's own type library.
HRESULT LoadTypeLib(const _bstr_t& path, ITypeLib** library);

// Makes the library known under its identifier, version and locale, and each of its dual interfaces.
HRESULT RegisterTypeLib(const ITypeLib& library, const _bstr_t& path);
HRESULT UnRegisterTypeLib(const TypeLibraryId& id, LCID locale);
// Where the asked locale has no library, the one for every locale serves, and then any.
HRESULT LoadRegTypeLib(const TypeLibraryId& id, LCID locale, ITypeLib** library);

// Both for the type library inside the module that holds this code or data.
HRESULT RegisterOwnTypeLib(const void* addressInModule);
HRESULT UnRegisterOwnTypeLib(const void* addressInModule);
