// A growable store of bytes with typed access by position.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <span>
#include <vector>

#include "platform/BStr.h"

enum ByteOrder { BYTE_ORDER_HOST = 0, BYTE_ORDER_REVERSED = 1 };

class CBinaryBuffer {
public:
    explicit CBinaryBuffer(std::uint32_t capacity = 0, ByteOrder order = BYTE_ORDER_HOST) : m_order(order) {
        EnsureSize(capacity);
    }

    // Makes room for this many bytes; the length stays.
    void EnsureSize(std::uint32_t count);

    std::uint32_t GetLength() const { return static_cast<std::uint32_t>(m_bytes.size()); }
    std::span<const std::uint8_t> GetBytes() const { return m_bytes; }
    // The byte order does not take part.
    friend bool operator==(const CBinaryBuffer& a, const CBinaryBuffer& b) { return a.m_bytes == b.m_bytes; }

    _bstr_t ToHexText() const;
    // Throws for a text that is not pairs of digits, and then keeps its bytes.
    void AssignFromHexText(const _bstr_t& text);

    // Copies what there is from the position on, at most the size of the target, and returns the number. A
    // position at or behind the end throws "Invalid index at CBinaryBuffer::Read".
    std::uint32_t Read(std::span<std::uint8_t> target, std::uint32_t position) const;
    // Writes inside the used bytes or right behind them; any other position throws.
    void WriteBytes(std::span<const std::uint8_t> bytes, std::uint32_t position);
    // These return the position of the new bytes. The bytes of an append are one value.
    std::uint32_t Append(std::span<const std::uint8_t> value);
    std::uint32_t Reserve(std::uint32_t size);  // zeros

    // One value in the buffer's byte order. Bytes that are missing are never made up: reading throws like
    // Read.
    template <class T>
    T ReadValue(std::uint32_t position) const {
        std::array<std::uint8_t, sizeof(T)> bytes;
        ReadOrdered(bytes, position);
        return std::bit_cast<T>(bytes);
    }
    template <class T>
    void WriteValue(T value, std::uint32_t position) {
        WriteOrdered(std::bit_cast<std::array<std::uint8_t, sizeof(T)>>(value), position);
    }
    std::int32_t ReadInt24(std::uint32_t position) const;
    std::uint32_t ReadUInt24(std::uint32_t position) const;
    // Both throw a range error for a value that is too large, and then write nothing.
    void WriteInt24(std::int32_t value, std::uint32_t position);
    void WriteUInt24(std::uint32_t value, std::uint32_t position);

private:
    void ReadOrdered(std::span<std::uint8_t> value, std::uint32_t position) const;
    void WriteOrdered(std::span<const std::uint8_t> value, std::uint32_t position);

    std::vector<std::uint8_t> m_bytes;
    ByteOrder m_order;
};
