// Reading and printing numbers. Never depends on the locale of the host.
#pragma once

#include <concepts>
#include <limits>
#include <type_traits>

#include "platform/BStr.h"

enum class NumberReading { Done, Malformed, OutOfRange };

// White space and one sign may stand in front; nothing may follow the number. In base 16 a "0x" may lead.
NumberReading ReadMagnitude(std::u16string_view text, int base, bool& isNegative, std::uint64_t& magnitude);

// The value is only written when the reading is done. Unsigned types take no "-".
template <std::integral T>
NumberReading ReadNumber(std::u16string_view text, T& value, int base = 10) {
    bool isNegative = false;
    std::uint64_t magnitude = 0;
    const NumberReading reading = ReadMagnitude(text, base, isNegative, magnitude);
    if (isNegative && std::is_unsigned_v<T>)
        return NumberReading::Malformed;
    if (reading != NumberReading::Done)
        return reading;
    const std::uint64_t largest = std::numeric_limits<T>::max();
    if (magnitude > largest + (isNegative ? 1 : 0))
        return NumberReading::OutOfRange;
    value = static_cast<T>(isNegative ? 0 - magnitude : magnitude);
    return NumberReading::Done;
}

// Decimal numbers only: neither "nan" nor "inf" nor hexadecimal digits.
NumberReading ReadNumber(std::u16string_view text, double& value);

_bstr_t NumberText(std::int64_t value);
_bstr_t NumberText(std::uint64_t value);
template <std::integral T>
_bstr_t NumberText(T value) {
    return NumberText(std::conditional_t<std::is_signed_v<T>, std::int64_t, std::uint64_t>{value});
}

enum class RealFormat { Fixed, General };

// As "%.<precision>f" or "%.<precision>g" prints it, however long that is.
_bstr_t NumberText(double value, RealFormat format, int precision);
