// Calls of COM methods with the system's own types: texts, flags and references go in and come out as values.
#pragma once

#include <tuple>
#include <type_traits>

#include "platform/Interface.h"

// What stands behind an [out] parameter of type T*, in COM's form and in our own.
template <class T>
struct ComValue {
    using Own = T;
    static Own Take(T value) { return value; }
    static T Give(Own& value) { return value; }
};

template <>
struct ComValue<VARIANT_BOOL> {
    using Own = bool;
    static Own Take(VARIANT_BOOL value) { return value == VARIANT_TRUE; }  // nothing else counts as a yes
    static VARIANT_BOOL Give(Own& value) { return value ? VARIANT_TRUE : VARIANT_FALSE; }
};

template <>
struct ComValue<BSTR> {
    using Own = _bstr_t;
    static Own Take(BSTR value) { return _bstr_t::Adopt(value); }
    static BSTR Give(Own& value) { return value.Copy(); }
};

template <>
struct ComValue<VARIANT> {
    using Own = _variant_t;
    static Own Take(const VARIANT& value) {
        Own own;
        static_cast<VARIANT&>(own) = value;
        return own;
    }
    static VARIANT Give(Own& value) { return std::exchange(static_cast<VARIANT&>(value), VARIANT{}); }
};

template <class I>
requires std::is_base_of_v<IUnknown, I>
struct ComValue<I*> {
    using Own = ComPtr<I>;
    static Own Take(I* value) { return Own::Attach(value); }
    static I* Give(Own& value) { return value.Detach(); }
};

// An [in] argument, alive until the call is over.
template <class T>
class ComInput {
public:
    explicit ComInput(T value) : m_value(value) {}
    operator T() const { return m_value; }

private:
    T m_value;
};

template <>
class ComInput<BSTR> {
public:
    explicit ComInput(const _bstr_t& text) : m_text(text.Copy()) {}
    ~ComInput() { SysFreeString(m_text); }
    ComInput(const ComInput&) = delete;
    ComInput& operator=(const ComInput&) = delete;
    operator BSTR() const { return m_text; }

private:
    BSTR m_text;
};

template <>
class ComInput<VARIANT_BOOL> {
public:
    explicit ComInput(bool value) : m_value(value ? VARIANT_TRUE : VARIANT_FALSE) {}
    operator VARIANT_BOOL() const { return m_value; }

private:
    VARIANT_BOOL m_value;
};

template <class I>
requires std::is_base_of_v<IUnknown, I>
class ComInput<I*> {
public:
    explicit ComInput(const ComPtr<I>& object) : m_object(object) {}
    operator I*() const { return m_object.Get(); }

private:
    ComPtr<I> m_object;
};

template <class Value>
struct ComAnswer {
    HRESULT result = E_NOINTERFACE;
    Value value{};
};

// Calls a method that answers nothing but its result code:  Tell(*events, &IDtmEvents::OnPrint, tag, call)
template <class I, class... Parameters, class... Arguments>
HRESULT Tell(I& object, HRESULT (I::*method)(Parameters...), const Arguments&... arguments) {
    ClearThreadErrorInfo();
    return (object.*method)(ComInput<Parameters>(arguments)...);
}

// Calls a method whose last parameter is its answer:  Ask(*container, &IFdtContainer::LockDataSet, tag)
template <class I, class... Parameters, class... Arguments>
auto Ask(I& object, HRESULT (I::*method)(Parameters...), const Arguments&... arguments) {
    using All = std::tuple<Parameters...>;
    using Out = std::remove_pointer_t<std::tuple_element_t<sizeof...(Arguments), All>>;
    Out out{};
    ClearThreadErrorInfo();
    ComAnswer<typename ComValue<Out>::Own> answer;
    answer.result = [&]<std::size_t... N>(std::index_sequence<N...>) {
        return (object.*method)(ComInput<std::tuple_element_t<N, All>>(arguments)..., &out);
    }
    (std::index_sequence_for<Arguments...>());
    answer.value = ComValue<Out>::Take(out);
    return answer;
}

// The interface I of the object, or an empty pointer when it has none. Any other failure is raised.
template <class I, class T>
ComPtr<I> QueryOptional(const ComPtr<T>& object) {
    ComPtr<I> found;
    if (!object)
        return found;
    const HRESULT result = object->QueryInterface(I::iid, found.OutVoid());
    if (FAILED(result) && result != E_NOINTERFACE)
        throw _com_error(result);
    return found;
}
