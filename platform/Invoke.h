// Late-bound calls: turns a method of an interface into a row of its description.
#pragma once

#include <initializer_list>
#include <tuple>
#include <type_traits>

#include "platform/Interface.h"

// The automation type of a parameter; VT_BYREF is added for [out] parameters.
template <class T>
inline constexpr VARTYPE VariantTypeOf = VT_EMPTY;
// A type without a row stays VT_EMPTY, and IsAutomationMethod then rules out late-bound calls for
// a method that uses it.
template <>
inline constexpr VARTYPE VariantTypeOf<BSTR> = VT_BSTR;
template <>
inline constexpr VARTYPE VariantTypeOf<VARIANT_BOOL> = VT_BOOL;
template <>
inline constexpr VARTYPE VariantTypeOf<std::int32_t> = VT_I4;
template <>
inline constexpr VARTYPE VariantTypeOf<std::uint32_t> = VT_UI4;
template <>
inline constexpr VARTYPE VariantTypeOf<VARIANT> = VT_VARIANT;
// An interface pointer counts as an input, not as an [out] parameter: IFdtContainer* gives
// VT_DISPATCH, and only IFdtContainer** gets VT_BYREF, from the next specialization.
template <class T>
requires std::is_base_of_v<IUnknown, T>
inline constexpr VARTYPE VariantTypeOf<T*> = std::is_base_of_v<IDispatch, T> ? VT_DISPATCH : VT_UNKNOWN;
// VT_BYREF is a higher bit than the plain types here, so comparing with it tells inputs from [out]
// parameters.
template <class T>
requires(VariantTypeOf<T> != VT_EMPTY && !std::is_same_v<T, OLECHAR>) inline constexpr VARTYPE
    VariantTypeOf<T*> = VT_BYREF | VariantTypeOf<T>;

template <class T>
inline constexpr bool IsInterfacePointer = false;
template <class T>
requires std::is_base_of_v<IUnknown, T>
inline constexpr bool IsInterfacePointer<T*> = true;

// One argument of a late-bound call: taken from a VARIANT, passed as the parameter's own type.
template <class T>
class LateBoundArgument {
public:
    // m_value owns what is loaded until the slot is destroyed after the call. A value that cannot
    // be converted fails here, before the method runs.
    HRESULT Load(const VARIANT& value) {
        if constexpr (std::is_same_v<T, VARIANT>) {
            return VariantCopy(&m_value, &value);
        } else if constexpr (IsInterfacePointer<T>) {
            return LoadInterface(value);
        } else {
            return VariantChangeType(&m_value, &value, VariantTypeOf<T>);
        }
    }
    // Lends the value without giving up ownership: a method that keeps a string or an interface
    // must take its own copy or reference.
    T Pass() {
        if constexpr (std::is_same_v<T, VARIANT>) {
            return m_value;
        } else if constexpr (std::is_same_v<T, BSTR>) {
            return m_value.bstrVal;
        } else if constexpr (std::is_same_v<T, VARIANT_BOOL>) {
            return m_value.boolVal;
        } else if constexpr (IsInterfacePointer<T>) {
            return static_cast<T>(m_value.punkVal);
        } else {
            // A uint32_t goes through lVal as well; the cast restores its bits, so -1 becomes
            // 4294967295.
            return static_cast<T>(m_value.lVal);
        }
    }
    // Inputs have nothing to hand back; this lets Call treat all slots alike.
    void Store(VARIANT*) {}

private:
    HRESULT LoadInterface(const VARIANT& value) {
        if (value.vt != VT_DISPATCH && value.vt != VT_UNKNOWN)
            return DISP_E_TYPEMISMATCH;
        m_value.vt = VT_UNKNOWN;
        m_value.punkVal = nullptr;
        // A null reference is a valid argument and reaches the method as null.
        if (value.punkVal == nullptr)
            return S_OK;
        void* object = nullptr;
        // The reference gained here is released by m_value. Asking for the parameter's own iid is
        // also what makes the casts from void* here and from punkVal in Pass valid.
        const HRESULT result = value.punkVal->QueryInterface(std::remove_pointer_t<T>::iid, &object);
        m_value.punkVal = static_cast<T>(object);
        return result;
    }

    _variant_t m_value;
};

// The result of a late-bound call: the method's last, [out] parameter.
template <class T>
requires(VariantTypeOf<T*> >= VT_BYREF) class LateBoundArgument<T*> {
public:
    T* Pass() { return &m_value; }
    // Moves the result into a VARIANT that owns it, without a further copy or reference. m_value
    // starts as zero or null, so a method that fails before writing it leaves nothing to release.
    void Store(VARIANT* result) {
        _variant_t value;
        if constexpr (std::is_same_v<T, VARIANT>) {
            static_cast<VARIANT&>(value) = m_value;
        } else {
            value.vt = VariantTypeOf<T>;
            if constexpr (std::is_same_v<T, BSTR>)
                value.bstrVal = m_value;
            else if constexpr (std::is_same_v<T, VARIANT_BOOL>)
                value.boolVal = m_value;
            else if constexpr (IsInterfacePointer<T>)
                value.punkVal = m_value;
            else
                value.lVal = static_cast<std::int32_t>(m_value);
        }
        // The caller does not want the result; the destructor of value releases it.
        if (result == nullptr)
            return;
        VariantClear(result);
        std::swap(*result, static_cast<VARIANT&>(value));
    }

private:
    T m_value{};
};

// The method is a template argument, so each one gets its own Invoke with the same signature,
// which fits the plain function pointer in MethodDescription.
template <auto Method>
struct LateBoundCall;

template <class I, class... Parameters, HRESULT (I::*Method)(Parameters...)>
struct LateBoundCall<Method> {
    static HRESULT Invoke(IUnknown* object, std::span<const VARIANT> arguments, VARIANT* result) {
        // Only inputs count: SaveRequest(BSTR, VARIANT_BOOL*) expects 1 argument. Load relies on
        // this check when it takes the front of the rest.
        constexpr std::size_t inputs = (0 + ... + (VariantTypeOf<Parameters> < VT_BYREF ? 1 : 0));
        if (arguments.size() != inputs)
            return DISP_E_BADPARAMCOUNT;
        return Call(*static_cast<I*>(object), arguments, result);
    }

private:
    template <class T>
    static HRESULT Load(LateBoundArgument<T>& argument, std::span<const VARIANT>& rest) {
        if constexpr (VariantTypeOf<T> < VT_BYREF) {
            const VARIANT& value = rest.front();
            rest = rest.subspan(1);
            return argument.Load(value);
        } else {
            return S_OK;
        }
    }

    static HRESULT Call(I& object, std::span<const VARIANT> rest, VARIANT* result) {
        std::tuple<LateBoundArgument<Parameters>...> slots;
        return std::apply(
            [&](auto&... slot) {
                // The fold over && loads from left to right, which keeps arguments and parameters
                // in step, and stops at the first failure. The method is then not called, and the
                // slots release what they already hold.
                HRESULT loaded = S_OK;
                (void)(... && SUCCEEDED(loaded = Load(slot, rest)));
                if (FAILED(loaded))
                    return loaded;
                const HRESULT called = (object.*Method)(slot.Pass()...);
                (slot.Store(result), ...);
                // Results are stored even when the method failed, so the caller has to look at the
                // HRESULT first.
                return called;
            },
            slots);
    }
};

template <class I, class... Parameters>
constexpr bool IsAutomationMethod(HRESULT (I::*)(Parameters...)) {
    return std::is_base_of_v<IDispatch, I> && (true && ... && (VariantTypeOf<Parameters> != VT_EMPTY));
}

template <auto Method>
MethodDescription DescribeMethod(const OLECHAR* name,
                                 std::initializer_list<ParameterDescription> parameters) {
    // The branch not taken is not instantiated, so parameters without an automation type need not
    // compile as a LateBoundArgument.
    if constexpr (IsAutomationMethod(Method)) {
        return {name, parameters, &LateBoundCall<Method>::Invoke};
    } else {
        return {name, parameters, nullptr};
    }
}
