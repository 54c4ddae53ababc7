// Bytes that grow, and their hexadecimal text.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/BStr.h"

// Holds a copy of the bytes it is given, with the used size kept apart from the storage, so that
// shorter content can reuse the room. Content enters through Assign, also from the constructor and
// from hexadecimal text; null or no bytes empties the object.
class CBinaryData {
public:
    CBinaryData() = default;
    CBinaryData(const void* data, std::uint32_t length) { Assign(data, length); }
    CBinaryData(const CBinaryData&) = default;
    CBinaryData& operator=(const CBinaryData&) = default;
    virtual ~CBinaryData() = default;

    // Null when there are no bytes.
    const std::uint8_t* GetData() const { return m_size != 0 ? m_bytes.data() : nullptr; }
    std::uint32_t GetSize() const { return m_size; }
    std::uint32_t GetCapacity() const { return static_cast<std::uint32_t>(m_bytes.size()); }

    void Reserve(std::uint32_t capacity);
    void Assign(const void* data, std::uint32_t length);
    void Clear();
    void SetFromHexString(const _bstr_t& text, bool cut = false);
    _bstr_t ToHexString() const;

private:
    std::vector<std::uint8_t> m_bytes;  // up to the capacity
    // The bytes in use, never more than m_bytes holds.
    std::uint32_t m_size = 0;
};

void ReverseBytes(std::span<std::uint8_t> bytes);
