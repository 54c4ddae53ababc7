/* COM interfaces. Each one is described once, with COM_INTERFACE; its declaration, its identifier, its
   proxy for other apartments and its type information all come from that one description:

       #define IFdtContainer_METHODS(METHOD) \
           METHOD(SaveRequest, (BSTR, systemTag), (VARIANT_BOOL*, result))
       COM_INTERFACE(IFdtContainer, IDispatch, "036D1487-387B-11D4-86E1-00E0987270B9", IFdtContainer_METHODS)

   One source file then makes the last two with COM_DESCRIBE_INTERFACE (platform/InterfaceDescription.h).
   The methods stand in the order of the interface's table; a dispatch interface numbers them from 1. */
#pragma once

#include <span>
#include <vector>

#include "platform/ComPtr.h"
#include "platform/Variant.h"

struct IUnknown {
    static constexpr IID iid = "00000000-0000-0000-C000-000000000046"_guid;
    virtual HRESULT QueryInterface(const IID& iid, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
};

// Immutable type information (platform/TypeLibrary.h). Not an IUnknown: every thread may use it as it is.
struct ITypeInfo;

enum : WORD { DISPATCH_METHOD = 1, DISPATCH_PROPERTYGET = 2 };

// Arguments stand in reverse order: the last argument of the call comes first.
struct DISPPARAMS {
    VARIANT* rgvarg = nullptr;
    DISPID* rgdispidNamedArgs = nullptr;
    UINT cArgs = 0;
    UINT cNamedArgs = 0;
};

struct IDispatch : IUnknown {
    static constexpr IID iid = "00020400-0000-0000-C000-000000000046"_guid;
    virtual HRESULT GetTypeInfoCount(UINT* count) = 0;
    virtual HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) = 0;
    virtual HRESULT GetIDsOfNames(const IID& reserved, const OLECHAR* const* names, UINT count, LCID locale,
                                  DISPID* ids) = 0;
    virtual HRESULT Invoke(DISPID id, const IID& reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                           VARIANT* result, _bstr_t* exception, UINT* wrongArgument) = 0;
};

struct ParameterDescription {
    const OLECHAR* name;
    VARTYPE type;  // VT_BYREF marks an [out] parameter
};

struct MethodDescription {
    const OLECHAR* name;
    std::vector<ParameterDescription> parameters;
    // Calls the method late-bound; null outside dispatch interfaces. The object is given as this very
    // interface, the arguments stand in the order of the parameters, without the result.
    HRESULT (*invoke)(IUnknown* object, std::span<const VARIANT> arguments, VARIANT* result);
};

class RemoteObject;

struct InterfaceDescription {
    const OLECHAR* name;
    IID iid;
    bool isDispatch;
    std::vector<MethodDescription> methods;
    // A new proxy with one reference, which forwards every call to the object's own apartment.
    IUnknown* (*createProxy)(ComPtr<RemoteObject> object);
};

// Makes an interface known to the process for as long as this object lives, so that it can cross apartments.
class InterfaceRegistration {
public:
    explicit InterfaceRegistration(const InterfaceDescription& description);
    ~InterfaceRegistration();
    InterfaceRegistration(const InterfaceRegistration&) = delete;
    InterfaceRegistration& operator=(const InterfaceRegistration&) = delete;

private:
    const InterfaceDescription& m_description;
};

template <class I>
class Proxy;
template <class I>
const InterfaceDescription& DescriptionOf();

#include "platform/InterfaceMacros.h"
