/* Makes the proxy and the type information of an interface from its one description. This takes the compiler
   long, so it stands in one source file for each interface:

       COM_DESCRIBE_INTERFACE(IFdtContainer) */
#pragma once

#include "platform/Invoke.h"
#include "platform/Proxy.h"

/* The u"" in front makes the stringized name a UTF-16 literal. (BSTR, systemTag) gives
   {u"systemTag", VT_BSTR}; for (VARIANT_BOOL*, result) the type is VT_BYREF | VT_BOOL. */
#define COM_DESCRIBE_PARAMETER(type, name) \
    { u"" #name, VariantTypeOf<type> }

/* &Self::method names the method of the interface, not this override, and so tells Call what to
   forward. __VA_OPT__ drops the comma when a method has no parameters. */
#define COM_PROXY_METHOD(method, ...)                                                              \
    HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) override {                                \
        return this->Call(&Self::method __VA_OPT__(, ) COM_LIST(COM_PARAMETER_NAME, __VA_ARGS__)); \
    }

/* The row ends in a comma so that the next one can follow it inside the braces of the method list. */
#define COM_DESCRIBE_METHOD(method, ...) \
    DescribeMethod<&Self::method>(u"" #method, {COM_LIST(COM_DESCRIBE_PARAMETER, __VA_ARGS__)}),

/* Both specializations are full ones, so two source files of one module must not expand this for
   the same interface. The description is built at the first call of DescriptionOf. The
   registration is declared after it and therefore destroyed before it, so the table keeps no
   pointer to a dead description. isDispatch is true only where IDispatch is the direct base. */
#define COM_DESCRIBE_INTERFACE(Name)                                                                  \
    template <>                                                                                       \
    class Proxy<Name> final : public ProxyBase<Name, Name::InterfaceBase> {                           \
    public:                                                                                           \
        using Self = Name;                                                                            \
        using ProxyBase::ProxyBase;                                                                   \
        Name##_METHODS(COM_PROXY_METHOD)                                                              \
    };                                                                                                \
    template <>                                                                                       \
    const InterfaceDescription& DescriptionOf<Name>() {                                               \
        using Self = Name;                                                                            \
        static const InterfaceDescription description{u"" #Name,                                      \
                                                      Self::iid,                                      \
                                                      std::is_same_v<Self::InterfaceBase, IDispatch>, \
                                                      {Name##_METHODS(COM_DESCRIBE_METHOD)},          \
                                                      &CreateProxy<Name>};                            \
        static const InterfaceRegistration registration(description);                                 \
        return description;                                                                           \
    }
