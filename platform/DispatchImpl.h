// Late-bound calls of a dual interface, over a registered type library.
#pragma once

#include "platform/TypeLibrary.h"

// Keeps type information once it was found. A failed look-up is not kept, because the library may be
// registered later.
class TypeInfoHolder {
public:
    TypeInfoHolder(const TypeLibraryId& library, const IID& iid) : m_library(library), m_iid(iid) {}
    ~TypeInfoHolder();
    TypeInfoHolder(const TypeInfoHolder&) = delete;
    TypeInfoHolder& operator=(const TypeInfoHolder&) = delete;

    HRESULT Get(LCID locale, ITypeInfo** info);

private:
    const TypeLibraryId m_library;
    const IID m_iid;
    std::atomic<ITypeInfo*> m_info{nullptr};
};

// Calls the method with this dispatch identifier; the object is given as the described interface.
HRESULT InvokeMethod(const InterfaceDescription& description, IUnknown* object, DISPID id, WORD flags,
                     const DISPPARAMS* arguments, VARIANT* result, _bstr_t* exception);

// Calls through the interface itself need no type library.
template <class I, TypeLibraryId Library>
class DispatchImpl : public I {
public:
    HRESULT GetTypeInfoCount(UINT* count) override {
        if (count == nullptr)
            return E_POINTER;
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(UINT index, LCID locale, ITypeInfo** info) override {
        if (info == nullptr)
            return E_POINTER;
        *info = nullptr;
        return index == 0 ? Holder().Get(locale, info) : DISP_E_BADINDEX;
    }
    HRESULT GetIDsOfNames(const IID&, const OLECHAR* const* names, UINT count, LCID locale,
                          DISPID* ids) override {
        ComPtr<ITypeInfo> info;
        const HRESULT result = Holder().Get(locale, info.Out());
        return SUCCEEDED(result) ? info->GetIDsOfNames(names, count, ids) : result;
    }
    HRESULT Invoke(DISPID id, const IID&, LCID locale, WORD flags, DISPPARAMS* arguments, VARIANT* result,
                   _bstr_t* exception, UINT*) override {
        ComPtr<ITypeInfo> info;
        const HRESULT found = Holder().Get(locale, info.Out());
        if (FAILED(found))
            return found;
        return InvokeMethod(DescriptionOf<I>(), static_cast<I*>(this), id, flags, arguments, result,
                            exception);
    }

private:
    // One for each interface of a module.
    [[gnu::visibility("hidden")]] static TypeInfoHolder& Holder() {
        static TypeInfoHolder holder(Library, I::iid);
        return holder;
    }
};
