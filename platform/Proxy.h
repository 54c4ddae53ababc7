// Calls into another apartment. A proxy looks like the interface; every call runs on the thread that owns
// the object, while the caller waits and goes on serving incoming calls.
#pragma once

#include <functional>
#include <span>
#include <tuple>
#include <type_traits>
#include <vector>

#include "platform/Counted.h"
#include "platform/Interface.h"

// An object together with the apartment that it lives in. Safe to hold and to release on any thread: the
// object itself is only ever touched, and finally released, on its own thread.
class RemoteObject {
public:
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
    // Runs the call on the object's thread; RPC_E_DISCONNECTED when that apartment has ended.
    virtual HRESULT Run(const std::function<HRESULT(IUnknown* object)>& call) = 0;
    // Asks the object for another interface, usable in the calling apartment.
    virtual HRESULT Query(const IID& iid, void** object) = 0;

protected:
    ~RemoteObject() = default;
};

// Makes an interface pointer of the calling apartment transportable. A proxy gives the object behind it.
ComPtr<RemoteObject> ExportInterface(IUnknown* object);
// The interface as the calling apartment may use it, with one reference: the object itself in its own
// apartment, a proxy in any other; null when the interface was never described.
IUnknown* ImportInterface(const ComPtr<RemoteObject>& object, const IID& iid);

template <class I>
concept CrossesApartments = requires {
    I::iid;
};

// How an argument travels. The steps run in this order: construction (caller), Pass and Finish (callee),
// Deliver (caller).
template <class T>
class TransportedArgument {
public:
    explicit TransportedArgument(T value) : m_value(value) {}
    T Pass() { return m_value; }
    void Finish() {}
    void Deliver() {}

private:
    T m_value;
};

template <CrossesApartments I>
class TransportedArgument<I*> {
public:
    explicit TransportedArgument(I* object) : m_remote(ExportInterface(object)) {}
    I* Pass() {
        m_local = ComPtr<I>::Attach(static_cast<I*>(ImportInterface(m_remote, I::iid)));
        return m_local.Get();
    }
    void Finish() { m_local.Reset(); }
    void Deliver() {}

private:
    ComPtr<RemoteObject> m_remote;
    ComPtr<I> m_local;
};

template <CrossesApartments I>
class TransportedArgument<I**> {
public:
    explicit TransportedArgument(I** result) : m_result(result) {}
    I** Pass() { return m_result != nullptr ? m_local.Out() : nullptr; }
    void Finish() {
        m_remote = ExportInterface(m_local.Get());
        m_local.Reset();
    }
    void Deliver() {
        if (m_result != nullptr)
            *m_result = static_cast<I*>(ImportInterface(m_remote, I::iid));
    }

private:
    I** m_result;
    ComPtr<I> m_local;
    ComPtr<RemoteObject> m_remote;
};

// A value of a late-bound call; an interface in it becomes the receiver's own.
template <>
class TransportedArgument<VARIANT> {
public:
    explicit TransportedArgument(const VARIANT& value) : m_value(value) {
        if (HoldsInterface())
            m_remote = ExportInterface(value.punkVal);
    }
    VARIANT Pass() {
        VARIANT value = m_value;
        if (HoldsInterface()) {
            m_local = ComPtr<IUnknown>::Attach(Import());
            value.punkVal = m_local.Get();
        }
        return value;
    }
    void Finish() { m_local.Reset(); }
    void Deliver() {}

    // The value with a reference of its own to the interface.
    VARIANT Take() {
        VARIANT value = m_value;
        if (HoldsInterface())
            value.punkVal = Import();
        return value;
    }

private:
    bool HoldsInterface() const { return m_value.vt == VT_UNKNOWN || m_value.vt == VT_DISPATCH; }
    IUnknown* Import() const {
        return ImportInterface(m_remote, m_value.vt == VT_DISPATCH ? IDispatch::iid : IUnknown::iid);
    }

    VARIANT m_value;
    ComPtr<RemoteObject> m_remote;
    ComPtr<IUnknown> m_local;
};

// A result.
template <>
class TransportedArgument<VARIANT*> {
public:
    explicit TransportedArgument(VARIANT* result) : m_result(result) {}
    VARIANT* Pass() { return m_result != nullptr ? &m_local : nullptr; }
    void Finish() {
        m_transported = TransportedArgument<VARIANT>(m_local);
        if (m_local.vt == VT_UNKNOWN || m_local.vt == VT_DISPATCH)
            VariantClear(&m_local);
    }
    void Deliver() {
        if (m_result == nullptr)
            return;
        VariantClear(m_result);
        *m_result = m_transported.Take();
    }

private:
    VARIANT* m_result;
    VARIANT m_local;
    TransportedArgument<VARIANT> m_transported{VARIANT{}};
};

template <>
class TransportedArgument<DISPPARAMS*> {
public:
    explicit TransportedArgument(DISPPARAMS* arguments) {
        if (arguments == nullptr)
            return;
        m_arguments = *arguments;
        for (const VARIANT& value : std::span(arguments->rgvarg, arguments->cArgs))
            m_transported.emplace_back(value);
    }
    DISPPARAMS* Pass() {
        for (auto& value : m_transported)
            m_values.push_back(value.Pass());
        m_arguments.rgvarg = m_values.data();
        return &m_arguments;
    }
    void Finish() {
        for (auto& value : m_transported)
            value.Finish();
    }
    void Deliver() {}

private:
    DISPPARAMS m_arguments;
    std::vector<TransportedArgument<VARIANT>> m_transported;
    std::vector<VARIANT> m_values;
};

// Answers only proxies, with their RemoteObject; so that a proxy handed on leads to the object itself.
inline constexpr IID IID_RemoteObject = "6B0F9B3E-52C1-4C0B-9C53-0D6F2E9E9A11"_guid;

template <class I>
class ProxyRoot : public Counted<I> {
public:
    explicit ProxyRoot(ComPtr<RemoteObject> object) : m_object(std::move(object)) {}

    HRESULT QueryInterface(const IID& iid, void** object) override {
        if (object == nullptr)
            return E_POINTER;
        if (iid == IID_RemoteObject) {
            *object = ComPtr<RemoteObject>(m_object).Detach();
            return S_OK;
        }
        if (iid == I::iid) {
            this->AddRef();
            *object = static_cast<I*>(this);
            return S_OK;
        }
        return AnswerFailure([&] { return m_object->Query(iid, object); });
    }

protected:
    template <class C, class... Parameters>
    HRESULT Call(HRESULT (C::*method)(Parameters...), std::type_identity_t<Parameters>... arguments) {
        return AnswerFailure([&] {
            std::tuple<TransportedArgument<Parameters>...> transported{
                TransportedArgument<Parameters>(arguments)...};
            return std::apply(
                [&](auto&... argument) {
                    const HRESULT result = m_object->Run([&](IUnknown* object) {
                        const HRESULT called = (static_cast<I*>(object)->*method)(argument.Pass()...);
                        (argument.Finish(), ...);
                        return called;
                    });
                    (argument.Deliver(), ...);
                    return result;
                },
                transported);
        });
    }

private:
    ComPtr<RemoteObject> m_object;
};

template <class I, class Base>
class ProxyBase : public ProxyRoot<I> {
public:
    using ProxyRoot<I>::ProxyRoot;
};

template <class I>
class ProxyBase<I, IDispatch> : public ProxyRoot<I> {
public:
    using ProxyRoot<I>::ProxyRoot;

    HRESULT GetTypeInfoCount(UINT* count) override { return this->Call(&IDispatch::GetTypeInfoCount, count); }
    HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) override {
        return this->Call(&IDispatch::GetTypeInfo, index, locale, info);
    }
    HRESULT GetIDsOfNames(const IID& reserved, const OLECHAR* const* names, UINT count, LCID locale,
                          DISPID* ids) override {
        return this->Call(&IDispatch::GetIDsOfNames, reserved, names, count, locale, ids);
    }
    HRESULT Invoke(DISPID id, const IID& reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                   VARIANT* result, _bstr_t* exception, UINT* wrongArgument) override {
        return this->Call(&IDispatch::Invoke, id, reserved, locale, flags, arguments, result, exception,
                          wrongArgument);
    }
};

template <class I>
IUnknown* CreateProxy(ComPtr<RemoteObject> object) {
    return new Proxy<I>(std::move(object));
}
