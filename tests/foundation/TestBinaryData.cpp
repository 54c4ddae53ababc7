/*
 * Checks a byte buffer at its edges: spare capacity, empty content and hexadecimal text in both
 * directions.
 */
#include <gtest/gtest.h>

#include "foundation/BinaryData.h"

TEST(BinaryData, GrowsWithZeroes) {
    CBinaryData data;
    // Leftover FF bytes would show up behind the four shorter ones if Reserve did not write zeroes
    // there.
    data.Assign("\xFF\xFF\xFF\xFF\xFF\xFF", 6);
    data.Assign("\1\2\3\4", 4);
    data.Reserve(8);
    EXPECT_EQ(data.GetSize(), 4u);
    ASSERT_EQ(data.GetCapacity(), 8u);
    EXPECT_EQ(std::vector<int>(data.GetData(), data.GetData() + 8),
              (std::vector<int>{1, 2, 3, 4, 0, 0, 0, 0}));
}

TEST(BinaryData, AnEmptyBufferHasAnEmptyText) {
    EXPECT_EQ(CBinaryData("", 0).ToHexString(), u"");
    CBinaryData data;
    // Both letter cases are read, but only capitals are written.
    data.SetFromHexString(u"0aFF");
    EXPECT_EQ(data.ToHexString(), u"0AFF");
    data.SetFromHexString(u"");
    EXPECT_EQ(data.GetData(), nullptr);
    EXPECT_EQ(data.ToHexString(), u"");
}

TEST(BinaryData, ReversesBytes) {
    std::vector<std::uint8_t> bytes{1, 2, 3};
    ReverseBytes(bytes);
    EXPECT_EQ(bytes, (std::vector<std::uint8_t>{3, 2, 1}));
    ReverseBytes({});
}
