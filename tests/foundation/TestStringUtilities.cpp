/*
 * Checks how UTF-16 texts are compared, trimmed, cut and replaced, and how they travel through a
 * stream. The stream tests fix the byte layout, read several texts back in the order they were
 * written, and then feed in broken input. A short, damaged or failing stream must end in a
 * CTextException and never in a shortened text.
 */
#include <gtest/gtest.h>

#include "foundation/Exception.h"
#include "foundation/StringUtilities.h"
#include "tests/support/FaultyStream.h"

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
    // Where the separator does not occur, both cuts give back the whole text and not an empty one.
    EXPECT_EQ(U::GetTextBeforeFirst(u"123", u"."), u"123");
    EXPECT_EQ(U::GetTextAfterLast(u"123", u"."), u"123");
}

TEST(StringUtilities, ReplacesOnlyTheFirstOccurrence) {
    EXPECT_EQ(U::ReplaceFirst(u"xmlns:{0}='{1}' {0}", u"{0}", u"fdt"), u"xmlns:fdt='{1}' {0}");
    EXPECT_EQ(U::ReplaceFirst(u"abc", u"{0}", u"fdt"), u"abc");
}

TEST(StringUtilities, TextsGoThroughAStream) {
    const auto stream = CreateStreamWith("");
    const std::u16string longText(100000, u'ß');
    U::WriteToStream(u"ab", stream.Get());
    U::WriteToStream(u"", stream.Get());
    // Each text is a four-byte little-endian length in bytes, then the UTF-16 units without a
    // terminator. "ab" takes 4 + 4 bytes and the empty text only its zero length, 12 in all.
    EXPECT_EQ(ReadWholeStream(stream), std::string("\4\0\0\0a\0b\0\0\0\0\0", 12));
    U::WriteToStream(longText, stream.Get());
    stream->Seek(0, STREAM_SEEK_SET, nullptr);
    EXPECT_EQ(U::ReadFromStream(stream.Get()), u"ab");
    EXPECT_EQ(U::ReadFromStream(stream.Get()), u"");
    EXPECT_TRUE(U::ReadFromStream(stream.Get()).str() == longText);
}

TEST(StringUtilities, DamagedStreamsGiveNoText) {
    // In turn: no length, half a length, three of four announced bytes, an odd length, and two
    // huge even lengths with only two bytes behind them.
    const std::string_view damaged[] = {
        {"", 0},
        {"\4\0", 2},
        {"\4\0\0\0a\0b", 7},
        {"\3\0\0\0a\0b\0", 8},
        {"\xFE\xFF\xFF\xFFxx", 6},
        {"\xFE\xFF\xFF\x7Fxx", 6},
    };
    for (const std::string_view bytes : damaged)
        EXPECT_THROW(U::ReadFromStream(CreateStreamWith(bytes).Get()), CTextException) << &bytes - damaged;
    // Says that all is well, but gives only a part.
    const auto hiding = CreateFaultyStream(CreateStreamWith({"\4\0\0\0a\0b\0", 8}), {6, S_OK});
    EXPECT_THROW(U::ReadFromStream(hiding.Get()), CTextException);
}

TEST(StringUtilities, AFailedWriteIsReportedWithItsResult) {
    // The length fills bytes 0 to 3 and the text bytes 4 to 7, so 0 and 3 break the first part and
    // 4 and 7 the second.
    for (const std::uint64_t bytesBefore : {0, 3, 4, 7}) {
        const auto full = CreateFaultyStream(CreateStreamWith(""), {}, {bytesBefore, E_ACCESSDENIED});
        try {
            U::WriteToStream(u"ab", full.Get());
            ADD_FAILURE() << bytesBefore;
        } catch (const CTextException& error) {
            EXPECT_STREQ(error.what(),
                         "CStringUtilities::WriteToStream: Failed writing to stream. HRESULT=-2147024891");
        }
    }
}

}  // namespace
