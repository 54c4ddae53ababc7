/*
 * Checks how FormatText fills printf-like placeholders from a list of typed values. Each row holds
 * a finished text and what it should be. A placeholder that is unsupported, has no value left or
 * meets a value of the wrong kind stays in the text as written.
 */
#include <gtest/gtest.h>

#include "foundation/TextFormat.h"

TEST(TextFormat, FillsWhatFitsAndKeepsTheRest) {
    const _bstr_t name = u"Stellzeit";
    // Rounding follows the stored double: 1.005 lies just below its decimal form and gives 1.00,
    // while -2.25 is an exact tie and goes to the even digit, -2.2. The sign counts towards the
    // width, so %08.1f yields the eight characters -00002.2.
    const struct {
        _bstr_t text;
        const OLECHAR* expected;
    } cases[] = {
        {FormatText(u"%s: %d %%", {name, 50}), u"Stellzeit: 50 %"},
        {FormatText(u"[%-12s|%4s|%.5s]", {name, name, name}), u"[Stellzeit   |Stellzeit|Stell]"},
        {FormatText(u"%04d-%+d %3u %ld", {7, 7, 7, -7}), u"0007-+7   7 -7"},
        {FormatText(u"%05d %.3d %-5d|", {-42, -4, -4}), u"-0042 -004 -4   |"},
        {FormatText(u"0x%04X %x", {0xABCu, -1}), u"0x0ABC ffffffff"},
        {FormatText(u"%d %u", {0x80000001u, 0x80000001u}), u"-2147483647 2147483649"},
        {FormatText(u"%01.2f %08.1f %f", {1.005, -2.25, 1e20}),
         u"1.00 -00002.2 100000000000000000000.000000"},
        {FormatText(u"%g %.3g %G", {100000.0, 1234567.0, 1e-10}), u"100000 1.23e+06 1E-10"},
        // A placeholder of the wrong kind does not shift the values of the others.
        {FormatText(u"%d to %f", {0.5, 1.5}), u"%d to 1.500000"},
        {FormatText(u"%s %f %u", {5, 5, -5}), u"%s %f %u"},
        {FormatText(u"%d %d %s", {1}), u"1 %d %s"},
        {FormatText(u"%n %1$s %c %ls %*d %", {name, name}), u"%n %1$s %c %ls %*d %"},
        {FormatText(u"100 % sure, 50% der %s", {name}), u"100 % sure, 50% der Stellzeit"},
        {FormatText(u"%99999999999d %.9999f", {1, 1.0}), u"%99999999999d %.9999f"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(text, expected);
}
