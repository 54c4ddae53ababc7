/*
 * Turns texts into numbers, flags and bytes, and values back into texts. The integer and floating
 * point readers share one template, which refuses an empty text and turns the outcome of
 * ReadNumber into an exception, so a caller gets either a value or a throw. The hexadecimal pair
 * works digit by digit and keeps no state, like the rest.
 */
#include "foundation/Conversions.h"

#include "foundation/Exception.h"
#include "platform/Numbers.h"

namespace {

[[noreturn]] void ThrowMalformed() {
    throw CTextException(u"Input format is not valid");
}

void Check(NumberReading reading) {
    if (reading == NumberReading::Malformed)
        ThrowMalformed();
    if (reading == NumberReading::OutOfRange)
        throw CTextException(u"Value is out of range");
}

// The base is a parameter pack because floating point numbers are read without one; the pack is
// then empty.
template <class T, class... Base>
T Read(const _bstr_t& text, Base... base) {
    if (text.empty())
        throw CTextException(u"Input is empty");
    T value{};
    Check(ReadNumber(text, value, base...));
    return value;
}

// Takes both cases, although to_hex_string writes capitals: 'C' and 'c' both give 12.
std::uint8_t ReadHexDigit(OLECHAR digit) {
    if (digit >= u'0' && digit <= u'9')
        return static_cast<std::uint8_t>(digit - u'0');
    if (digit >= u'A' && digit <= u'F')
        return static_cast<std::uint8_t>(digit - u'A' + 10);
    if (digit >= u'a' && digit <= u'f')
        return static_cast<std::uint8_t>(digit - u'a' + 10);
    ThrowMalformed();
}

}  // namespace

std::int32_t CConversions::to_long(const _bstr_t& text, int base) {
    return Read<std::int32_t>(text, base);
}

std::int16_t CConversions::to_short(const _bstr_t& text, int base) {
    return Read<std::int16_t>(text, base);
}

std::int8_t CConversions::to_char(const _bstr_t& text, int base) {
    return Read<std::int8_t>(text, base);
}

std::uint32_t CConversions::to_ulong(const _bstr_t& text, int base) {
    return Read<std::uint32_t>(text, base);
}

std::uint16_t CConversions::to_ushort(const _bstr_t& text, int base) {
    return Read<std::uint16_t>(text, base);
}

std::uint8_t CConversions::to_byte(const _bstr_t& text, int base) {
    return Read<std::uint8_t>(text, base);
}

double CConversions::to_double(const _bstr_t& text) {
    return Read<double>(text);
}

bool CConversions::to_bool(const _bstr_t& text) {
    // An empty text means false here, while the number readers refuse it.
    if (text.empty() || text == u"0" || text == u"false")
        return false;
    if (text == u"1" || text == u"true")
        return true;
    ThrowMalformed();
}

_bstr_t CConversions::to_string(bool value) {
    return value ? u"1" : u"0";
}

_bstr_t CConversions::to_string(std::int32_t value) {
    return NumberText(value);
}

_bstr_t CConversions::to_string(std::uint32_t value) {
    return NumberText(value);
}

_bstr_t CConversions::to_string(double value) {
    return NumberText(value, RealFormat::General, 18);
}

_bstr_t CConversions::to_hex_string(const void* data, std::uint32_t length) {
    // Pointer and length must agree: null with 0 gives an empty text, but null with a length, or a
    // pointer with length 0, is refused.
    if ((data == nullptr) != (length == 0))
        throw CTextException(u"Input values are inconsistent");
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    const auto* bytes = static_cast<const std::uint8_t*>(data);
    std::u16string text;
    text.reserve(std::size_t{2} * length);
    for (std::uint32_t i = 0; i < length; ++i) {
        // The high half comes first: the byte 60 is 0x3C and becomes "3C".
        text += digits[bytes[i] >> 4];
        text += digits[bytes[i] & 0xF];
    }
    return text;
}

std::vector<std::uint8_t> CConversions::to_byte_array(const _bstr_t& text, bool cut) {
    const _bstr_t digits = cut ? truncate_at_null(text) : text;
    // Counted after the cut, so what follows the NUL character cannot make the length odd.
    if (digits.length() % 2 != 0)
        throw CTextException(u"Invalid argument at CConversions::to_byte_array");
    std::vector<std::uint8_t> bytes(digits.length() / 2);
    for (std::size_t i = 0; i < bytes.size(); ++i)
        bytes[i] =
            static_cast<std::uint8_t>(ReadHexDigit(digits[2 * i]) << 4 | ReadHexDigit(digits[2 * i + 1]));
    return bytes;
}

_bstr_t CConversions::truncate_at_null(const _bstr_t& text) {
    // Without a NUL character find gives npos, and substr then takes the whole text.
    return text.str().substr(0, text.str().find(u'\0'));
}
