/*
 * Copies, frees and converts variants. VariantChangeType has Convert fill a separate result and
 * replaces the destination after success, so a failed conversion leaves the destination as it was.
 * Convert chooses the way by the two types: interfaces are queried, texts written or parsed, and
 * numbers passed through WithNumber twice, once to read the source and once to reach the target's
 * member. The _variant_t methods build on these functions and throw where they return a failure.
 */
#include "platform/Variant.h"

#include <cmath>
#include <limits>
#include <type_traits>
#include <utility>

#include "platform/Interface.h"
#include "platform/Numbers.h"

namespace {

bool IsInterface(VARTYPE type) {
    return type == VT_UNKNOWN || type == VT_DISPATCH;
}

// Calls the action with the member that holds a number of this type.
template <class Value, class Action>
HRESULT WithNumber(Value& value, VARTYPE type, Action action) {
    switch (type) {
        case VT_I1:
            return action(value.cVal);
        case VT_UI1:
            return action(value.bVal);
        case VT_I2:
        // A boolean is read as its 16-bit number, so true arrives as -1.
        case VT_BOOL:
            return action(value.iVal);
        case VT_UI2:
            return action(value.uiVal);
        case VT_I4:
        case VT_INT:
            return action(value.lVal);
        case VT_UI4:
        case VT_UINT:
            return action(value.ulVal);
        case VT_I8:
            return action(value.llVal);
        case VT_UI8:
            return action(value.ullVal);
        case VT_R4:
            return action(value.fltVal);
        case VT_R8:
            return action(value.dblVal);
        // Empty, null, text and interface variants end here; callers that accept them must handle
        // them before.
        default:
            return DISP_E_TYPEMISMATCH;
    }
}

template <class From, class To>
HRESULT ConvertNumber(From from, To& to) {
    if constexpr (std::is_floating_point_v<To>) {
        // Infinity and not-a-number pass into the target; a finite value such as 1e300 is too
        // large for a float and fails.
        if (std::isfinite(double(from)) && std::fabs(double(from)) > std::numeric_limits<To>::max())
            return DISP_E_OVERFLOW;
    } else if constexpr (std::is_floating_point_v<From>) {
        // In the default rounding mode halves go to the even neighbour: 2.5 becomes 2 and 3.5
        // becomes 4.
        const double rounded = std::nearbyint(double(from));
        // The limit is exclusive because the largest 64-bit integers have no exact double, while
        // powers of two do: for a signed 32-bit target it is 2147483648.
        const double pastLargest = std::ldexp(1.0, std::numeric_limits<To>::digits);
        // Written so that not-a-number fails as well.
        if (!(rounded >= double(std::numeric_limits<To>::min()) && rounded < pastLargest))
            return DISP_E_OVERFLOW;
        to = static_cast<To>(rounded);
        return S_OK;
    } else if (!std::in_range<To>(from)) {
        // The test compares true values across signed and unsigned types, so -1 does not fit an
        // unsigned target.
        return DISP_E_OVERFLOW;
    }
    to = static_cast<To>(from);
    return S_OK;
}

template <class From>
HRESULT StoreNumber(VARIANT& result, From from) {
    // The target's type must be set already. Booleans do not go through rounding, so 0.4 counts as
    // true.
    if (result.vt == VT_BOOL) {
        result.boolVal = from != From{} ? VARIANT_TRUE : VARIANT_FALSE;
        return S_OK;
    }
    return WithNumber(result, result.vt, [&](auto& to) { return ConvertNumber(from, to); });
}

// The shortest usual form that reads back as the same value.
template <class Real>
_bstr_t ShortRealText(Real value) {
    // Tries 15 digits for a double and 6 for a float, which keeps 0.1 short. One third does not
    // survive that and is written with 17 or 9 digits, enough to give back the same value.
    _bstr_t text = NumberText(value, RealFormat::General, std::numeric_limits<Real>::digits10);
    double back = 0;
    if (ReadNumber(text, back) == NumberReading::Done && static_cast<Real>(back) == value)
        return text;
    return NumberText(value, RealFormat::General, std::numeric_limits<Real>::max_digits10);
}

HRESULT StoreText(VARIANT& result, const VARIANT& source) {
    // Empty becomes an empty text, while VT_NULL falls through to the type mismatch of WithNumber.
    if (source.vt == VT_EMPTY) {
        result.bstrVal = SysAllocString(u"");
        return S_OK;
    }
    return WithNumber(source, source.vt, [&](auto number) {
        if constexpr (std::is_floating_point_v<decltype(number)>)
            result.bstrVal = ShortRealText(number).Copy();
        else
            result.bstrVal = NumberText(number).Copy();
        return S_OK;
    });
}

template <class T>
HRESULT StoreNumberFrom(VARIANT& result, const _bstr_t& text, NumberReading& reading) {
    T number{};
    // Handed back apart from the result, because the result alone does not show whether the text
    // could not be read or the number did not fit the target.
    reading = ReadNumber(text, number);
    return reading == NumberReading::Done ? StoreNumber(result, number) : DISP_E_OVERFLOW;
}

HRESULT ParseText(VARIANT& result, const _bstr_t& text) {
    if (result.vt == VT_EMPTY)
        return text.empty() ? S_OK : DISP_E_TYPEMISMATCH;
    if (result.vt == VT_BOOL && (text == u"True" || text == u"False"))
        return StoreNumber(result, text == u"True" ? 1 : 0);
    // Integers first: a double does not hold every 64-bit value.
    NumberReading reading{};
    // "9223372036854775808" is one too large for the signed type and is read as unsigned; text
    // that neither integer type can read is tried as a double. "300" for a VT_UI1 is read at once,
    // so its overflow stands and nothing else is tried.
    HRESULT stored = StoreNumberFrom<std::int64_t>(result, text, reading);
    if (reading == NumberReading::OutOfRange)
        stored = StoreNumberFrom<std::uint64_t>(result, text, reading);
    if (reading != NumberReading::Done)
        stored = StoreNumberFrom<double>(result, text, reading);
    return reading == NumberReading::Malformed ? DISP_E_TYPEMISMATCH : stored;
}

HRESULT QueryFor(VARIANT& result, const VARIANT& source) {
    // A null interface converts to a null one of the other type.
    result.punkVal = nullptr;
    if (source.punkVal == nullptr)
        return S_OK;
    void* object = nullptr;
    const IID& iid = result.vt == VT_DISPATCH ? IDispatch::iid : IUnknown::iid;
    const HRESULT queried = source.punkVal->QueryInterface(iid, &object);
    // The reference obtained from QueryInterface passes to the result.
    result.punkVal = static_cast<IUnknown*>(object);
    return SUCCEEDED(queried) ? S_OK : DISP_E_TYPEMISMATCH;
}

// Fills the result, whose type is set, from a source of another type.
HRESULT Convert(VARIANT& result, const VARIANT& source) {
    // VariantChangeType handles equal types itself, so this is a change between VT_UNKNOWN and
    // VT_DISPATCH.
    if (IsInterface(source.vt) && IsInterface(result.vt))
        return QueryFor(result, source);
    if (result.vt == VT_BSTR)
        return StoreText(result, source);
    if (source.vt == VT_BSTR)
        return ParseText(result, _bstr_t::FromBSTR(source.bstrVal));
    if (source.vt == VT_EMPTY)
        return StoreNumber(result, 0);
    return WithNumber(source, source.vt, [&](auto number) { return StoreNumber(result, number); });
}

}  // namespace

HRESULT VariantClear(VARIANT* value) {
    // Emptied before anything is released, since Release may run code that comes back to this
    // variant.
    const VARIANT old = std::exchange(*value, VARIANT{});
    if (old.vt == VT_BSTR)
        SysFreeString(old.bstrVal);
    else if (IsInterface(old.vt) && old.punkVal != nullptr)
        old.punkVal->Release();
    return S_OK;
}

HRESULT VariantCopy(VARIANT* destination, const VARIANT* source) {
    // Array and by-reference flags are bits above VT_UINT, so variants that carry them are refused
    // here too.
    if (source->vt > VT_UINT || source->vt == VT_VARIANT || source->vt == VT_DECIMAL)
        return DISP_E_BADVARTYPE;
    VARIANT copy = *source;
    // The length comes from the string itself, so embedded zero characters are kept.
    if (copy.vt == VT_BSTR && copy.bstrVal != nullptr)
        copy.bstrVal = SysAllocStringLen(copy.bstrVal, SysStringLen(copy.bstrVal));
    else if (IsInterface(copy.vt) && copy.punkVal != nullptr)
        copy.punkVal->AddRef();
    // Cleared after the copy holds its own string or reference, so copying a variant onto itself
    // works.
    VariantClear(destination);
    *destination = copy;
    return S_OK;
}

HRESULT VariantChangeType(VARIANT* destination, const VARIANT* source, VARTYPE type) {
    if (source->vt == type)
        return destination == source ? S_OK : VariantCopy(destination, source);
    VARIANT result;
    result.vt = type;
    const HRESULT converted = Convert(result, *source);
    if (FAILED(converted))
        return converted;
    // The source may be this same variant, so it must stay whole until the conversion is over. The
    // assignment then hands over what the result owns.
    VariantClear(destination);
    *destination = result;
    return S_OK;
}

_variant_t::_variant_t(const VARIANT& other) {
    ThrowIfFailed(VariantCopy(this, &other));
}

_variant_t::_variant_t(const _bstr_t& text) {
    bstrVal = text.Copy();
    vt = VT_BSTR;
}

_variant_t::_variant_t(std::int32_t value) {
    vt = VT_I4;
    lVal = value;
}

_variant_t::_variant_t(double value) {
    vt = VT_R8;
    dblVal = value;
}

_variant_t::_variant_t(bool value) {
    vt = VT_BOOL;
    boolVal = value ? VARIANT_TRUE : VARIANT_FALSE;
}

_variant_t::_variant_t(IUnknown* object) {
    vt = VT_UNKNOWN;
    // Takes a reference of its own. A null object is allowed and keeps its type.
    punkVal = object;
    if (object != nullptr)
        object->AddRef();
}

// The other constructor has already added the reference, so just the type changes.
_variant_t::_variant_t(IDispatch* object) : _variant_t(static_cast<IUnknown*>(object)) {
    vt = VT_DISPATCH;
}

// Unlike an empty variant, which converts to 0 or an empty text, this one fails to convert to
// either.
_variant_t _variant_t::Null() {
    _variant_t result;
    result.vt = VT_NULL;
    return result;
}

_variant_t _variant_t::ChangeType(VARTYPE type) const {
    _variant_t result;
    ThrowIfFailed(VariantChangeType(&result, this, type));
    return result;
}

_bstr_t _variant_t::ToText() const {
    // The temporary lives to the end of the statement, so its string still exists while FromBSTR
    // reads it.
    return _bstr_t::FromBSTR(ChangeType(VT_BSTR).bstrVal);
}
