// A small interface that crosses apartments, and an object for it whose behaviour each test decides.
#pragma once

#include <atomic>
#include <functional>

#include "platform/Interface.h"

// Each entry gives a method's name, then a type and a name for each parameter. Relay::Invoke
// reaches these methods by number.
#define IRelay_METHODS(METHOD)                           \
    METHOD(Visit, (LONG, level))                         \
    METHOD(Exchange, (IRelay*, given), (IRelay**, kept)) \
    METHOD(Echo, (VARIANT, value), (VARIANT*, result))
COM_INTERFACE(IRelay, IDispatch, "3E5C6A0B-44D2-4C39-8B0B-7B4E5A90C6D1", IRelay_METHODS)

class Relay final : public IRelay {
public:
    using Visitor = std::function<HRESULT(LONG level)>;

    // The returned pointer takes over the reference that the object is born with. Without atEnd,
    // the last release just deletes the object.
    static ComPtr<IRelay> Create(Visitor visitor, std::function<void()> atEnd = {});

    HRESULT QueryInterface(const IID& iid, void** object) override;
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override;
    HRESULT GetTypeInfoCount(UINT*) override { return E_NOTIMPL; }
    HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const IID&, const OLECHAR* const*, UINT, LCID, DISPID*) override {
        return E_NOTIMPL;
    }
    HRESULT Invoke(DISPID id, const IID& reserved, LCID locale, WORD flags, DISPPARAMS* arguments,
                   VARIANT* result, _bstr_t* exception, UINT* wrongArgument) override;

    // The visitor's result becomes the result of the call, so a test can also let it fail.
    HRESULT Visit(LONG level) override { return m_visitor(level); }
    // Keeps the given object and answers with the one that it kept before.
    HRESULT Exchange(IRelay* given, IRelay** kept) override;
    // VariantCopy clears the target first, so result must point to an initialised VARIANT.
    HRESULT Echo(VARIANT value, VARIANT* result) override { return VariantCopy(result, &value); }

private:
    Relay(Visitor visitor, std::function<void()> atEnd)
        : m_visitor(std::move(visitor)), m_atEnd(std::move(atEnd)) {}

    // Starts at 1 for Create, and is atomic because references may be dropped on several threads.
    std::atomic<ULONG> m_references = 1;
    const Visitor m_visitor;
    // Called on whichever thread drops the last reference.
    const std::function<void()> m_atEnd;
    ComPtr<IRelay> m_kept;
};
