// VARIANT with the value types that the system stores and passes.
#pragma once

#include "platform/BStr.h"

struct IUnknown;
struct IDispatch;

enum : VARTYPE {
    VT_EMPTY = 0,
    VT_NULL = 1,
    VT_I2 = 2,
    VT_I4 = 3,
    VT_R4 = 4,
    VT_R8 = 5,
    VT_CY = 6,
    VT_DATE = 7,
    VT_BSTR = 8,
    VT_DISPATCH = 9,
    VT_ERROR = 10,
    VT_BOOL = 11,
    VT_VARIANT = 12,
    VT_UNKNOWN = 13,
    VT_DECIMAL = 14,
    VT_I1 = 16,
    VT_UI1 = 17,
    VT_UI2 = 18,
    VT_UI4 = 19,
    VT_I8 = 20,
    VT_UI8 = 21,
    VT_INT = 22,
    VT_UINT = 23,
    // A flag that is combined with a type, not a type of its own: 0x4000 | VT_I4 gives 0x4003.
    VT_BYREF = 0x4000,
};

// vt tells which union member is valid. Both have initialisers, so a plain VARIANT starts as
// VT_EMPTY with a zeroed llVal.
struct VARIANT {
    VARTYPE vt = VT_EMPTY;
    union {
        std::int64_t llVal = 0;
        std::uint64_t ullVal;
        std::int8_t cVal;
        std::uint8_t bVal;
        std::int16_t iVal;
        std::uint16_t uiVal;
        std::int32_t lVal;
        std::uint32_t ulVal;
        float fltVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        HRESULT scode;
        BSTR bstrVal;
        IUnknown* punkVal;
        IDispatch* pdispVal;
    };
};

HRESULT VariantClear(VARIANT* value);
HRESULT VariantCopy(VARIANT* destination, const VARIANT* source);
HRESULT VariantChangeType(VARIANT* destination, const VARIANT* source, VARTYPE type);

// A VARIANT that owns its content. Failing copies and conversions raise the COM error.
class _variant_t : public VARIANT {
public:
    _variant_t() = default;
    _variant_t(const VARIANT& other);
    _variant_t(const _variant_t& other) : _variant_t(static_cast<const VARIANT&>(other)) {}
    // The base starts as VT_EMPTY, so after the swap the source is empty and its destructor has
    // nothing of this value to release.
    _variant_t(_variant_t&& other) noexcept { Swap(other); }
    _variant_t(const _bstr_t& text);
    _variant_t(const OLECHAR* text) : _variant_t(_bstr_t(text)) {}
    _variant_t(std::int32_t value);
    _variant_t(double value);
    // Explicit because any pointer converts to bool: a pointer type without its own constructor
    // would otherwise silently become a truth value.
    explicit _variant_t(bool value);
    _variant_t(IUnknown* object);
    _variant_t(IDispatch* object);
    ~_variant_t() { VariantClear(this); }

    // The argument is built before the swap, so a copy that raises leaves this value unchanged.
    // The old content leaves with the parameter's destructor, and self-assignment needs no test.
    _variant_t& operator=(_variant_t other) noexcept {
        Swap(other);
        return *this;
    }

    static _variant_t Null();
    _variant_t ChangeType(VARTYPE type) const;
    // The value as a text; VT_NULL does not convert.
    _bstr_t ToText() const;

private:
    void Swap(VARIANT& other) noexcept { std::swap(static_cast<VARIANT&>(*this), other); }
};
