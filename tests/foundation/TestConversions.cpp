/*
 * Checks the conversions between texts, numbers and bytes, above all at the limits of each type
 * and for input that must be refused. Outcome turns a result or a failure into one text, so both
 * can stand in the same table.
 */
#include <gtest/gtest.h>

#include "foundation/Conversions.h"

#include "foundation/Exception.h"

namespace {

// The text of the failure, or of the result.
template <class Conversion>
_bstr_t Outcome(Conversion conversion) {
    try {
        // The conversion is passed as a lambda so that it runs inside this try. Values are
        // compared in printed form, which shows 0.1 with 18 significant digits.
        return CConversions::to_string(conversion());
    } catch (const std::exception& error) {
        return _bstr_t::FromUtf8(error.what());
    }
}

const OLECHAR* const malformed = u"Input format is not valid";
const OLECHAR* const outOfRange = u"Value is out of range";

TEST(Conversions, ReadsNumbersWithinTheirRange) {
    using C = CConversions;
    // 32768 and -129 lie just one outside their types. An unsigned target refuses a minus sign
    // instead of wrapping around, even behind a space. An empty text is an error for a number but
    // false for a bool.
    struct {
        _bstr_t outcome;
        const OLECHAR* expected;
    } const cases[] = {
        {Outcome([] { return C::to_long(u" 42"); }), u"42"},
        {Outcome([] { return C::to_long(u"-2147483648"); }), u"-2147483648"},
        {Outcome([] { return C::to_long(u"12x"); }), malformed},
        {Outcome([] { return C::to_long(u""); }), u"Input is empty"},
        {Outcome([] { return C::to_long(u"99999999999"); }), outOfRange},
        {Outcome([] { return C::to_long(u"99999999999999999999999"); }), outOfRange},
        {Outcome([] { return C::to_short(u"32768"); }), outOfRange},
        {Outcome([] { return C::to_char(u"-129"); }), outOfRange},
        {Outcome([] { return C::to_char(u"-128"); }), u"-128"},
        {Outcome([] { return C::to_ulong(u"0xFFffFFff", 16); }), u"4294967295"},
        {Outcome([] { return C::to_ulong(u"-1"); }), malformed},
        {Outcome([] { return C::to_ulong(u" -1"); }), malformed},
        {Outcome([] { return C::to_byte(u"256"); }), outOfRange},
        {Outcome([] { return C::to_double(u"0.1"); }), u"0.100000000000000006"},
        {Outcome([] { return C::to_double(u"1e999"); }), outOfRange},
        {Outcome([] { return C::to_bool(u""); }), u"0"},
        {Outcome([] { return C::to_bool(u"true"); }), u"1"},
        {Outcome([] { return C::to_bool(u"TRUE"); }), malformed},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.outcome, c.expected);
}

TEST(Conversions, BytesAndHexadecimalTexts) {
    const std::vector<std::uint8_t> bytes{0x00, 0xAB, 0x7F};
    EXPECT_EQ(CConversions::to_hex_string(bytes.data(), 3), u"00AB7F");
    EXPECT_EQ(CConversions::to_byte_array(u"00Ab7F"), bytes);
    // The length of 8 keeps the embedded null and the x behind it; with the flag set, reading ends
    // at the null.
    EXPECT_EQ(CConversions::to_byte_array(std::u16string(u"00AB7F\0x", 8), true), bytes);
    EXPECT_EQ(CConversions::to_hex_string(nullptr, 0), u"");
    // A null pointer is accepted only together with a length of zero.
    EXPECT_THROW(CConversions::to_hex_string(nullptr, 1), CTextException);
    // Whatever is not two digits must never become a byte for the device.
    for (const OLECHAR* text : {u"123", u"0G", u"-1", u"+5", u" 5", u"0x"})
        EXPECT_THROW(CConversions::to_byte_array(text), CTextException) << _bstr_t(text);
}

}  // namespace
