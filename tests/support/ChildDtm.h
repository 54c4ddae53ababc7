// A DTM below another one, of which only the parameter document is asked.
#pragma once

#include "fdt/FdtInterfaces.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"

class ChildDtm : public ComObjectRoot, public DispatchImpl<IDtmParameter, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IDtmParameter>;
    explicit ChildDtm(const _bstr_t& document) : document(document) {}

    // Hands out a copy that the caller has to free, whatever was asked for.
    HRESULT GetParameters(BSTR, BSTR* answer) override {
        *answer = document.Copy();
        return S_OK;
    }
    // A refusal shows only in result; the call itself still succeeds. With accepts set and stores
    // cleared, the change is confirmed but dropped, and GetParameters goes on giving the former
    // document.
    HRESULT SetParameters(BSTR, BSTR changed, VARIANT_BOOL* result) override {
        *result = accepts ? VARIANT_TRUE : VARIANT_FALSE;
        if (accepts && stores)
            document = _bstr_t::FromBSTR(changed);
        return S_OK;
    }

    _bstr_t document;
    bool accepts = true;
    bool stores = true;
};
