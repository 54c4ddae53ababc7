/*
 * Checks how variants change their type: which values convert, which error a failing one gives and
 * what is left in the destination. A table of cases runs through VariantChangeType, and the result
 * is compared as text. Further tests convert a variant into itself and try to build one from a
 * type it cannot own.
 */
#include <gtest/gtest.h>

#include "platform/Variant.h"

#include "platform/ComError.h"

namespace {

// Sets type and raw bits directly, for types that a plain literal does not give. The union shares
// its storage, so a VT_UI4 reads the low half of the bits.
_variant_t Number(VARTYPE type, std::int64_t bits) {
    _variant_t value;
    value.vt = type;
    value.llVal = bits;
    return value;
}

TEST(Variant, ConvertsWithoutLosingTheValue) {
    struct {
        _variant_t from;
        VARTYPE to;
        HRESULT result;
        const OLECHAR* text;
    } const cases[] = {
        {u"-129", VT_I1, DISP_E_OVERFLOW, u""},
        {u" 42", VT_UI2, S_OK, u"42"},
        {u"18446744073709551615", VT_UI8, S_OK, u"18446744073709551615"},
        {u"9007199254740993", VT_I8, S_OK, u"9007199254740993"},
        {u"2.5", VT_I4, S_OK, u"2"},
        {u"1e400", VT_R8, DISP_E_OVERFLOW, u""},
        {u"1e300", VT_R4, DISP_E_OVERFLOW, u""},
        {u"12 m", VT_I4, DISP_E_TYPEMISMATCH, u""},
        {u"", VT_I4, DISP_E_TYPEMISMATCH, u""},
        {u"0.1", VT_R4, S_OK, u"0.1"},
        {0.1 + 0.2, VT_R8, S_OK, u"0.30000000000000004"},
        {2147483648.0, VT_I4, DISP_E_OVERFLOW, u""},
        {-1, VT_UI4, DISP_E_OVERFLOW, u""},
        {Number(VT_UI4, 0xFFFFFFFF), VT_I4, DISP_E_OVERFLOW, u""},
        {7, VT_BOOL, S_OK, u"-1"},
        {u"False", VT_BOOL, S_OK, u"0"},
        {_variant_t(), VT_BSTR, S_OK, u""},
        {_variant_t::Null(), VT_BSTR, DISP_E_TYPEMISMATCH, u""},
        {_variant_t(static_cast<IUnknown*>(nullptr)), VT_BSTR, DISP_E_TYPEMISMATCH, u""},
    };
    for (const auto& c : cases) {
        _variant_t converted;
        // The pointer difference prints the index of the failing case.
        ASSERT_EQ(VariantChangeType(&converted, &c.from, c.to), c.result) << &c - cases;
        if (c.result == S_OK)
            EXPECT_EQ(converted.ToText(), c.text);
        else
            EXPECT_EQ(converted.vt, VT_EMPTY);
    }
}

TEST(Variant, ConvertsInPlaceAndKeepsTheValueOnFailure) {
    _variant_t value(u"12 m");
    // Source and destination are the same object, so the text may be given up only once the
    // conversion has succeeded.
    EXPECT_EQ(VariantChangeType(&value, &value, VT_I4), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(value.ToText(), u"12 m");
    value = 12;
    EXPECT_EQ(VariantChangeType(&value, &value, VT_BSTR), S_OK);
    EXPECT_EQ(value.ToText(), u"12");
}

TEST(Variant, RefusesTypesThatItCannotOwn) {
    VARIANT reference;
    // A by-reference variant points to a string that belongs to someone else, so the owning type
    // throws at construction.
    reference.vt = VT_BYREF | VT_BSTR;
    EXPECT_THROW(_variant_t{reference}, _com_error);
}

}  // namespace
