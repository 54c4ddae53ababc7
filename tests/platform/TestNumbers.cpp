/*
 * Checks that text is read as a plain decimal number or refused with a reason, and that numbers
 * are printed with a fixed count of decimals.
 */
#include <gtest/gtest.h>

#include "platform/Numbers.h"

namespace {

TEST(Numbers, RealsAreReadAsDecimalNumbersOnly) {
    struct {
        const OLECHAR* text;
        NumberReading reading;
        double value;
    } const cases[] = {
        {u" -1.5e3", NumberReading::Done, -1500}, {u"+.5", NumberReading::Done, 0.5},
        {u"1,5", NumberReading::Malformed, 0},    {u"nan", NumberReading::Malformed, 0},
        {u"-inf", NumberReading::Malformed, 0},   {u"0x10", NumberReading::Malformed, 0},
        {u"+-1", NumberReading::Malformed, 0},    {u"1e999", NumberReading::OutOfRange, 0},
        {u"\u0663", NumberReading::Malformed, 0},
    };
    for (const auto& c : cases) {
        double value = 0;
        // For refused text the value must stay 0, so the 1 of "1,5" may not slip through.
        EXPECT_EQ(ReadNumber(c.text, value), c.reading) << _bstr_t(c.text);
        EXPECT_EQ(value, c.value) << _bstr_t(c.text);
    }
    EXPECT_EQ(NumberText(-0.5, RealFormat::Fixed, 2), u"-0.50");
}

TEST(Numbers, LargestFixedNumberIsPrintedInFull) {
    // One sign, 309 digits before the point because the exponent is 308, the point itself and
    // three decimals: 314 characters.
    EXPECT_EQ(NumberText(-1.7e308, RealFormat::Fixed, 3).length(), 1u + 309 + 1 + 3);
}

}  // namespace
