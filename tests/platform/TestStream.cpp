/*
 * Checks that a stream in memory reads, writes and seeks with the answers of a COM stream, also
 * beyond its end and at the largest position.
 */
#include <gtest/gtest.h>

#include "tests/support/FaultyStream.h"

TEST(MemoryStream, ShortReadsAnswerFalse) {
    const auto stream = CreateStreamWith("abcde");
    char data[4] = {};
    ULONG count = 0;
    EXPECT_EQ(stream->Read(data, 4, &count), S_OK);
    // One byte of five is left. S_FALSE counts as success, so a caller has to look at the count.
    EXPECT_EQ(stream->Read(data, 4, &count), S_FALSE);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(data[0], 'e');
}

TEST(MemoryStream, SeeksWithinWhatAStreamCanHold) {
    const auto stream = CreateStreamWith("ab");
    std::uint64_t position = 0;
    EXPECT_EQ(stream->Seek(2, STREAM_SEEK_END, &position), S_OK);
    EXPECT_EQ(position, 4u);
    char data = 0;
    EXPECT_EQ(stream->Read(&data, 1, nullptr), S_FALSE);
    EXPECT_EQ(stream->Write("c", 1, nullptr), S_OK);
    // Writing at position 4 of a stream of two bytes fills the gap with zeros.
    EXPECT_EQ(ReadWholeStream(stream), std::string("ab\0\0c", 5));
    // Six back from within five bytes would lie before the start.
    EXPECT_TRUE(FAILED(stream->Seek(-6, STREAM_SEEK_CUR, nullptr)));
    EXPECT_EQ(stream->Seek(INT64_MAX, STREAM_SEEK_SET, nullptr), S_OK);
    EXPECT_TRUE(FAILED(stream->Write("c", 1, nullptr)));
    EXPECT_TRUE(FAILED(stream->Seek(1, STREAM_SEEK_CUR, nullptr)));
}
