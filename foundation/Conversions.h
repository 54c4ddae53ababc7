// Texts to values with range checks, and back. Failures are standard exceptions with fixed texts.
#pragma once

#include <vector>

#include "platform/BStr.h"

class CConversions {
public:
    static std::int32_t to_long(const _bstr_t& text, int base = 10);
    static std::int32_t to_int(const _bstr_t& text, int base = 10) { return to_long(text, base); }
    static std::int16_t to_short(const _bstr_t& text, int base = 10);
    static std::int8_t to_char(const _bstr_t& text, int base = 10);
    static std::uint32_t to_ulong(const _bstr_t& text, int base = 10);
    static std::uint32_t to_uint(const _bstr_t& text, int base = 10) { return to_ulong(text, base); }
    static std::uint16_t to_ushort(const _bstr_t& text, int base = 10);
    static std::uint8_t to_byte(const _bstr_t& text, int base = 10);
    static double to_double(const _bstr_t& text);
    static bool to_bool(const _bstr_t& text);

    static _bstr_t to_string(bool value);
    static _bstr_t to_string(std::int32_t value);
    static _bstr_t to_string(std::uint32_t value);
    static _bstr_t to_string(std::int8_t value) { return to_string(std::int32_t{value}); }
    static _bstr_t to_string(std::uint8_t value) { return to_string(std::int32_t{value}); }
    static _bstr_t to_string(std::int16_t value) { return to_string(std::int32_t{value}); }
    static _bstr_t to_string(std::uint16_t value) { return to_string(std::int32_t{value}); }
    static _bstr_t to_string(double value);  // 18 significant digits

    // Only exactly VARIANT_TRUE is true.
    static bool from_variant_bool(VARIANT_BOOL value) { return value == VARIANT_TRUE; }

    static _bstr_t to_hex_string(const void* data, std::uint32_t length);
    // The bytes of a text of hexadecimal digits; with the cut flag only up to its first NUL character.
    static std::vector<std::uint8_t> to_byte_array(const _bstr_t& text, bool cut = false);
    static _bstr_t truncate_at_null(const _bstr_t& text);
};
