/*
 * Replaces, clears and converts the content of a byte buffer whose storage may be longer than what
 * it holds.
 */
#include "foundation/BinaryData.h"

#include <algorithm>
#include <cstring>

#include "foundation/Conversions.h"

void CBinaryData::Reserve(std::uint32_t capacity) {
    if (capacity <= m_bytes.size())
        return;
    // Bytes of an earlier, longer content do not come back.
    m_bytes.resize(m_size);
    // The added bytes are zero: with 3 bytes of content, Reserve(16) leaves zeros at 3 to 15.
    m_bytes.resize(capacity);
}

void CBinaryData::Assign(const void* data, std::uint32_t length) {
    if (data == nullptr || length == 0) {
        Clear();
        return;
    }
    // Shorter content keeps the larger capacity.
    Reserve(length);
    std::memmove(m_bytes.data(), data, length);
    m_size = length;
}

void CBinaryData::Clear() {
    // Unlike a shorter Assign, this also brings GetCapacity down to 0.
    m_bytes = {};
    m_size = 0;
}

void CBinaryData::SetFromHexString(const _bstr_t& text, bool cut) {
    const std::vector<std::uint8_t> bytes = CConversions::to_byte_array(text, cut);
    Assign(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

_bstr_t CBinaryData::ToHexString() const {
    return CConversions::to_hex_string(GetData(), m_size);
}

void ReverseBytes(std::span<std::uint8_t> bytes) {
    std::ranges::reverse(bytes);
}
