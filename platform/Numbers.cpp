#include "platform/Numbers.h"

#include <algorithm>
#include <charconv>

namespace {

bool TakeSign(std::u16string_view& text) {
    const std::size_t start = text.find_first_not_of(u" \t\n\v\f\r");
    text.remove_prefix(std::min(start, text.size()));
    if (text.empty() || (text.front() != u'-' && text.front() != u'+'))
        return false;
    const bool isNegative = text.front() == u'-';
    text.remove_prefix(1);
    return isNegative;
}

// No character outside ASCII belongs to a number.
std::string ToAscii(std::u16string_view text) {
    std::string result(text.size(), '?');
    std::ranges::transform(text, result.begin(),
                           [](OLECHAR c) { return c < 0x80 ? static_cast<char>(c) : '?'; });
    return result;
}

template <class T, class Option>
NumberReading ReadAll(const std::string& text, T& value, Option option) {
    const char* end = text.data() + text.size();
    const auto [rest, error] = std::from_chars(text.data(), end, value, option);
    if (error == std::errc::invalid_argument || rest != end)
        return NumberReading::Malformed;
    return error == std::errc() ? NumberReading::Done : NumberReading::OutOfRange;
}

}  // namespace

NumberReading ReadMagnitude(std::u16string_view text, int base, bool& isNegative, std::uint64_t& magnitude) {
    isNegative = TakeSign(text);
    const bool hasPrefix = base == 16 && (text.starts_with(u"0x") || text.starts_with(u"0X"));
    if (hasPrefix)
        text.remove_prefix(2);
    return ReadAll(ToAscii(text), magnitude, base);
}

NumberReading ReadNumber(std::u16string_view text, double& value) {
    const bool isNegative = TakeSign(text);
    const std::string digits = ToAscii(text);
    // A second sign and the words for infinity and not-a-number would be accepted below.
    if (digits.empty() || std::string_view("0123456789.").find(digits.front()) == std::string_view::npos)
        return NumberReading::Malformed;
    double magnitude = 0;
    const NumberReading reading = ReadAll(digits, magnitude, std::chars_format::general);
    if (reading == NumberReading::Done)
        value = isNegative ? -magnitude : magnitude;
    return reading;
}

_bstr_t NumberText(std::int64_t value) {
    return _bstr_t::FromUtf8(std::to_string(value));
}

_bstr_t NumberText(std::uint64_t value) {
    return _bstr_t::FromUtf8(std::to_string(value));
}

_bstr_t NumberText(double value, RealFormat format, int precision) {
    const std::size_t longest = std::numeric_limits<double>::max_exponent10 + 16;
    std::string text(longest + static_cast<std::size_t>(precision), '\0');
    const auto style = format == RealFormat::Fixed ? std::chars_format::fixed : std::chars_format::general;
    const auto [end, error] = std::to_chars(text.data(), text.data() + text.size(), value, style, precision);
    text.resize(static_cast<std::size_t>(end - text.data()));
    return _bstr_t::FromUtf8(text);
}
