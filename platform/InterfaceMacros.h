// The machinery behind COM_INTERFACE. Include platform/Interface.h, not this file.
#pragma once

#include "platform/Invoke.h"
#include "platform/Proxy.h"

// COM_LIST(M, (a, b), (c, d)) gives M(a, b), M(c, d).
#define COM_PARENTHESES ()
#define COM_EXPAND(...) COM_EXPAND_3(COM_EXPAND_3(COM_EXPAND_3(__VA_ARGS__)))
#define COM_EXPAND_3(...) COM_EXPAND_9(COM_EXPAND_9(COM_EXPAND_9(__VA_ARGS__)))
#define COM_EXPAND_9(...) __VA_ARGS__
#define COM_LIST(macro, ...) __VA_OPT__(COM_EXPAND(COM_LIST_ITEM(macro, __VA_ARGS__)))
#define COM_LIST_ITEM(macro, first, ...) \
    macro first __VA_OPT__(, COM_LIST_AGAIN COM_PARENTHESES(macro, __VA_ARGS__))
#define COM_LIST_AGAIN() COM_LIST_ITEM

#define COM_PARAMETER(type, name) type name
#define COM_PARAMETER_NAME(type, name) name
#define COM_DESCRIBE_PARAMETER(type, name) \
    { u"" #name, VariantTypeOf<type> }

#define COM_DECLARE_METHOD(method, ...) virtual HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) = 0;

#define COM_PROXY_METHOD(method, ...)                                                              \
    HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) override {                                \
        return this->Call(&Self::method __VA_OPT__(, ) COM_LIST(COM_PARAMETER_NAME, __VA_ARGS__)); \
    }

#define COM_DESCRIBE_METHOD(method, ...) \
    DescribeMethod<&Self::method>(u"" #method, {COM_LIST(COM_DESCRIBE_PARAMETER, __VA_ARGS__)}),

#define COM_INTERFACE(Name, Base, Iid, METHODS)                                        \
    struct Name : Base {                                                               \
        static constexpr IID iid = Iid##_guid;                                         \
        METHODS(COM_DECLARE_METHOD)                                                    \
    };                                                                                 \
    template <>                                                                        \
    class Proxy<Name> final : public ProxyBase<Name, Base> {                           \
    public:                                                                            \
        using Self = Name;                                                             \
        using ProxyBase::ProxyBase;                                                    \
        METHODS(COM_PROXY_METHOD)                                                      \
    };                                                                                 \
    template <>                                                                        \
    inline const InterfaceDescription& DescriptionOf<Name>() {                         \
        using Self = Name;                                                             \
        static const InterfaceDescription description{u"" #Name,                       \
                                                      Self::iid,                       \
                                                      std::is_same_v<Base, IDispatch>, \
                                                      {METHODS(COM_DESCRIBE_METHOD)},  \
                                                      &CreateProxy<Name>};             \
        return description;                                                            \
    }                                                                                  \
    inline const InterfaceRegistration Name##_registration{DescriptionOf<Name>()};
