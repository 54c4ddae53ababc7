#include <gtest/gtest.h>

#include "foundation/StringUtilities.h"

namespace {

using U = CStringUtilities;

TEST(StringUtilities, Compares) {
    EXPECT_FALSE(U::IsEqual(u"Ventil", u"VENTIL"));
    EXPECT_TRUE(U::IsEqual(u"Ventil Ä", u"VENTIL ä", true));
    EXPECT_FALSE(U::IsEqual(u"Ventil", u"Ventile", true));
    EXPECT_TRUE(U::EndsWith(u"aaa", u"aa"));
    EXPECT_FALSE(U::EndsWith(u"a", u"aa"));
    EXPECT_FALSE(U::StartsWith(u"xab", u"ab"));
}

TEST(StringUtilities, TrimsAndCuts) {
    EXPECT_EQ(U::Trim(u" \t\r\n a b \n"), u"a b");
    EXPECT_EQ(U::TrimLeft(u" \t\r\n"), u"");
    EXPECT_EQ(U::TrimRight(u" \t\r\n"), u"");
    EXPECT_EQ(U::GetTextBeforeFirst(u"1.2.3", u"."), u"1");
    EXPECT_EQ(U::GetTextAfterLast(u"1.2.3", u"."), u"3");
    EXPECT_EQ(U::GetTextBeforeFirst(u"123", u"."), u"123");
    EXPECT_EQ(U::GetTextAfterLast(u"123", u"."), u"123");
}

TEST(StringUtilities, ReplacesOnlyTheFirstOccurrence) {
    EXPECT_EQ(U::ReplaceFirst(u"xmlns:{0}='{1}' {0}", u"{0}", u"fdt"), u"xmlns:fdt='{1}' {0}");
    EXPECT_EQ(U::ReplaceFirst(u"abc", u"{0}", u"fdt"), u"abc");
}

}  // namespace
