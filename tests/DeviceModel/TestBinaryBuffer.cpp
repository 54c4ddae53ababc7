/*
 * Checks the bytes that CBinaryBuffer stores in either byte order, and that it throws instead of
 * cutting numbers short or inventing bytes.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "DeviceModel/BinaryBuffer.h"

namespace {

TEST(BinaryBuffer, StoresNumbersInItsByteOrder) {
    // The host texts assume a little-endian machine: 0x1234 gives 34 12, -2 in three bytes FE FF
    // FF, and 1.5 is 0x3FF8000000000000.
    const struct {
        ByteOrder order;
        const OLECHAR* expected;
    } cases[] = {
        {BYTE_ORDER_HOST, u"3412FEFFFFFFFF7F000000000000F83F"},
        {BYTE_ORDER_REVERSED, u"1234FFFFFE7FFFFF3FF8000000000000"},
    };
    for (const auto& c : cases) {
        CBinaryBuffer buffer(0, c.order);
        // Reserve answers where the new bytes begin. The two calls make 5 bytes; the writes at 5
        // and 8 start exactly at the end and let the buffer grow to 16.
        EXPECT_EQ(buffer.Reserve(2), 0u);
        EXPECT_EQ(buffer.Reserve(3), 2u);
        buffer.WriteValue<std::uint16_t>(0x1234, 0);
        buffer.WriteInt24(-2, 2);
        buffer.WriteUInt24(0x7FFFFF, 5);
        buffer.WriteValue(1.5, 8);
        EXPECT_EQ(buffer.ToHexText(), c.expected);
        EXPECT_EQ(buffer.ReadValue<std::uint16_t>(0), 0x1234);
        EXPECT_EQ(buffer.ReadInt24(2), -2);
        EXPECT_EQ(buffer.ReadUInt24(2), 0xFFFFFEu);
        EXPECT_EQ(buffer.ReadValue<double>(8), 1.5);
    }
}

TEST(BinaryBuffer, RefusesWhatDoesNotFit) {
    CBinaryBuffer buffer;
    buffer.AssignFromHexText(u"0aFF00");
    EXPECT_THROW(buffer.WriteInt24(0x800000, 0), std::range_error);
    EXPECT_THROW(buffer.WriteInt24(-0x800001, 0), std::range_error);
    EXPECT_THROW(buffer.WriteUInt24(0x1000000, 0), std::range_error);
    // Offset 4 would leave a gap behind the 3 bytes.
    EXPECT_THROW(buffer.WriteValue<std::uint8_t>(1, 4), std::runtime_error);
    EXPECT_THROW(buffer.AssignFromHexText(u"0G"), std::exception);
    // The refused calls above changed nothing.
    EXPECT_EQ(buffer.ToHexText(), u"0AFF00");

    // Bytes that are missing are never made up.
    std::uint8_t target[4] = {7, 7, 7, 7};
    // From offset 1 two of the three bytes remain, so target[2] keeps its 7.
    EXPECT_EQ(buffer.Read(target, 1), 2u);
    EXPECT_EQ(target[2], 7);
    EXPECT_THROW(buffer.Read(target, 3), std::runtime_error);
    EXPECT_THROW(buffer.ReadValue<std::uint32_t>(0), std::runtime_error);
    EXPECT_THROW(buffer.ReadInt24(1), std::runtime_error);

    buffer.AssignFromHexText({});
    EXPECT_EQ(buffer.ToHexText(), u"");
}

}  // namespace
