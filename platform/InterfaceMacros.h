// The macros behind COM_INTERFACE. Include platform/Interface.h, not this file.
#pragma once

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

#define COM_DECLARE_METHOD(method, ...) virtual HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) = 0;

// The reference makes every program that knows the interface link its description, and so register it.
#define COM_INTERFACE(Name, Base, Iid, METHODS)        \
    struct Name : Base {                               \
        using InterfaceBase = Base;                    \
        static constexpr IID iid = Iid##_guid;         \
        METHODS(COM_DECLARE_METHOD)                    \
    };                                                 \
    template <>                                        \
    const InterfaceDescription& DescriptionOf<Name>(); \
    inline const InterfaceDescription& Name##_description = DescriptionOf<Name>();
