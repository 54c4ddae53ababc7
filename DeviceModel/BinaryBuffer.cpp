#include "DeviceModel/BinaryBuffer.h"

#include <new>
#include <stdexcept>

#include "foundation/Conversions.h"

namespace {

constexpr std::int32_t INT24_LIMIT = 0x800000;
constexpr std::uint32_t UINT24_MAX = 0xFFFFFF;

class CNoMemory : public std::bad_alloc {
public:
    const char* what() const noexcept override { return "No memory at CBinaryBuffer::EnsureSize"; }
};

}  // namespace

_bstr_t CBinaryBuffer::ToHexText() const {
    return m_bytes.empty() ? _bstr_t() : CConversions::to_hex_string(m_bytes.data(), GetLength());
}

void CBinaryBuffer::AssignFromHexText(const _bstr_t& text) {
    m_bytes = CConversions::to_byte_array(text);
}

void CBinaryBuffer::EnsureSize(std::uint32_t count) {
    try {
        m_bytes.reserve(count);
    } catch (const std::bad_alloc&) {
        throw CNoMemory();
    }
}

std::uint32_t CBinaryBuffer::Read(std::span<std::uint8_t> target, std::uint32_t position) const {
    if (position >= m_bytes.size())
        throw std::runtime_error("Invalid index at CBinaryBuffer::Read");
    const auto source = GetBytes().subspan(position);
    const std::size_t count = std::min(source.size(), target.size());
    std::ranges::copy(source.first(count), target.begin());
    return static_cast<std::uint32_t>(count);
}

void CBinaryBuffer::WriteBytes(std::span<const std::uint8_t> bytes, std::uint32_t position) {
    if (position > m_bytes.size())
        throw std::runtime_error("Invalid index at CBinaryBuffer::WriteBytes");
    const std::size_t end = position + bytes.size();
    if (end > m_bytes.capacity())
        EnsureSize(static_cast<std::uint32_t>(std::max(end, 2 * m_bytes.size())));
    if (end > m_bytes.size())
        m_bytes.resize(end);
    std::ranges::copy(bytes, m_bytes.begin() + position);
}

std::uint32_t CBinaryBuffer::Append(std::span<const std::uint8_t> value) {
    const std::uint32_t position = GetLength();
    WriteOrdered(value, position);
    return position;
}

std::uint32_t CBinaryBuffer::Reserve(std::uint32_t size) {
    return Append(std::vector<std::uint8_t>(size));
}

void CBinaryBuffer::ReadOrdered(std::span<std::uint8_t> value, std::uint32_t position) const {
    if (Read(value, position) != value.size())
        throw std::runtime_error("Invalid index at CBinaryBuffer::Read");
    if (m_order == BYTE_ORDER_REVERSED)
        std::ranges::reverse(value);
}

void CBinaryBuffer::WriteOrdered(std::span<const std::uint8_t> value, std::uint32_t position) {
    if (m_order != BYTE_ORDER_REVERSED)
        return WriteBytes(value, position);
    WriteBytes(std::vector<std::uint8_t>(value.rbegin(), value.rend()), position);
}

std::uint32_t CBinaryBuffer::ReadUInt24(std::uint32_t position) const {
    std::array<std::uint8_t, 3> bytes;
    ReadOrdered(bytes, position);
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16;
}

std::int32_t CBinaryBuffer::ReadInt24(std::uint32_t position) const {
    const auto value = static_cast<std::int32_t>(ReadUInt24(position));
    return value < INT24_LIMIT ? value : value - 2 * INT24_LIMIT;
}

void CBinaryBuffer::WriteUInt24(std::uint32_t value, std::uint32_t position) {
    if (value > UINT24_MAX)
        throw std::range_error("Value is too large for UInt24");
    const auto bytes = std::bit_cast<std::array<std::uint8_t, 4>>(value);
    WriteOrdered(std::span(bytes).first(3), position);
}

void CBinaryBuffer::WriteInt24(std::int32_t value, std::uint32_t position) {
    if (value >= INT24_LIMIT || value < -INT24_LIMIT)
        throw std::range_error("Value is too large for Int24");
    WriteUInt24(static_cast<std::uint32_t>(value) & UINT24_MAX, position);
}
