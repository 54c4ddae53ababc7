/*
 * Fills a pattern with typed arguments. FormatText goes from one percent sign to the next,
 * PlaceholderReader parses what follows the sign, and Converter, visited with the type that the
 * argument really has, returns the finished text or nothing. Nothing means that the placeholder is
 * output as it was written. Arguments are used up strictly in the order of the parsed
 * placeholders.
 */
#include "foundation/TextFormat.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "platform/Numbers.h"

namespace {

// An empty precision means that no point was written; a point without digits gives precision 0.
struct Placeholder {
    bool isLeft = false;
    bool hasPlus = false;
    bool hasZeros = false;
    int width = 0;
    std::optional<int> precision;
    OLECHAR conversion = 0;
    std::size_t length = 0;  // without the percent sign
};

// Reads one placeholder from a text that begins just after the percent sign. The position only
// moves forward, so a reader is good for a single Read.
class PlaceholderReader {
public:
    explicit PlaceholderReader(std::u16string_view text) : m_text(text) {}

    std::optional<Placeholder> Read() {
        Placeholder result;
        // A blank is no flag here: "50 % der" is plain text.
        while (Take(u'-', result.isLeft) || Take(u'+', result.hasPlus) || Take(u'0', result.hasZeros)) {
        }
        // The flags have already swallowed every leading zero: in "05d" the 0 is a flag and the
        // width is 5.
        result.width = TakeNumber();
        bool hasPrecision = false;
        if (Take(u'.', hasPrecision))
            result.precision = TakeNumber();
        bool isLong = false;
        Take(u'l', isLong);
        // After an "l" no "s" is accepted, so "%ls" stays as written.
        const std::u16string_view known = isLong ? u"diuxXfgG" : u"sdiuxXfgG";
        constexpr int largest = 200;
        // The end must be tested first, as the index would be out of range there. The limit keeps
        // a pattern from asking for huge padding: "%200d" is filled, "%201d" is not. A refusal
        // here uses up no argument.
        if (m_at == m_text.size() || known.find(m_text[m_at]) == known.npos || result.width > largest ||
            result.precision.value_or(0) > largest)
            return std::nullopt;
        result.conversion = m_text[m_at];
        result.length = m_at + 1;
        return result;
    }

private:
    bool Take(OLECHAR character, bool& found) {
        if (m_at == m_text.size() || m_text[m_at] != character)
            return false;
        ++m_at;
        return found = true;
    }

    int TakeNumber() {
        int number = 0;
        // The cap keeps the int from overflowing however many digits follow, and it lies far
        // enough above the largest width for the number still to be refused.
        for (; m_at < m_text.size() && m_text[m_at] >= u'0' && m_text[m_at] <= u'9'; ++m_at)
            number = std::min(number * 10 + (m_text[m_at] - u'0'), 10000);
        return number;
    }

    std::u16string_view m_text;
    std::size_t m_at = 0;
};

std::u16string Pad(const Placeholder& placeholder, const std::u16string& sign, const std::u16string& text,
                   bool canHaveZeros) {
    const std::size_t length = sign.size() + text.size();
    // Never less than the length, so the subtractions below cannot wrap; a text that is too long
    // is not cut.
    const std::size_t width = std::max<std::size_t>(length, static_cast<std::size_t>(placeholder.width));
    if (placeholder.isLeft)
        return sign + text + std::u16string(width - length, u' ');
    // Zeros go between sign and digits: -5 in "%04d" becomes "-005". The "-" flag has won by now.
    if (placeholder.hasZeros && canHaveZeros)
        return sign + std::u16string(width - length, u'0') + text;
    return std::u16string(width - length, u' ') + sign + text;
}

std::u16string Sign(const Placeholder& placeholder, bool isNegative) {
    return isNegative ? u"-" : placeholder.hasPlus ? u"+" : u"";
}

std::u16string Integer(const Placeholder& placeholder, const std::u16string& sign, std::u16string digits) {
    const auto least = static_cast<std::size_t>(placeholder.precision.value_or(0));
    if (digits.size() < least)
        digits.insert(0, least - digits.size(), u'0');
    // A precision switches the zero flag off: 7 in "%05.3d" becomes "007" with two blanks in
    // front.
    return Pad(placeholder, sign, digits, !placeholder.precision);
}

std::u16string Hexadecimal(std::uint32_t value, bool isUpper) {
    const std::u16string_view digits = isUpper ? u"0123456789ABCDEF" : u"0123456789abcdef";
    std::u16string text;
    // The body runs at least once, so 0 gives "0". Digits come lowest first and are put in front:
    // 31 yields "f", then "1f".
    do {
        text.insert(text.begin(), digits[value & 0xF]);
        value >>= 4;
    } while (value != 0);
    return text;
}

using Converted = std::optional<std::u16string>;

struct Converter {
    const Placeholder& placeholder;

    Converted operator()(const _bstr_t& text) const {
        if (placeholder.conversion != u's')
            return std::nullopt;
        // Without a precision the -1 becomes the largest size, and substr takes the whole text.
        const auto longest = static_cast<std::size_t>(placeholder.precision.value_or(-1));
        return Pad(placeholder, u"", text.str().substr(0, longest), false);
    }

    Converted operator()(double value) const {
        if (placeholder.conversion != u'f' && placeholder.conversion != u'g' &&
            placeholder.conversion != u'G')
            return std::nullopt;
        const auto format = placeholder.conversion == u'f' ? RealFormat::Fixed : RealFormat::General;
        // The sign is taken off here and handed to Pad separately, so that zeros can go behind it.
        // signbit keeps the minus of -0.0, and infinities and NaN are filled with blanks even
        // under the zero flag.
        std::u16string digits = NumberText(std::fabs(value), format, placeholder.precision.value_or(6)).str();
        if (placeholder.conversion == u'G')
            std::ranges::replace(digits, u'e', u'E');
        return Pad(placeholder, Sign(placeholder, std::signbit(value)), digits, std::isfinite(value));
    }

    // The placeholder decides how the 32 bits are read, but no negative number turns into a large one.
    Converted operator()(std::int32_t value) const {
        // Only "u" refuses a negative number. The hexadecimal conversions show its bits: -1 in
        // "%x" gives "ffffffff".
        if (value < 0 && placeholder.conversion == u'u')
            return std::nullopt;
        return (*this)(static_cast<std::uint32_t>(value));
    }

    Converted operator()(std::uint32_t value) const {
        switch (placeholder.conversion) {
            case u'd':
            case u'i': {
                // 64 bits are needed for std::abs: the positive counterpart of -2147483648 does
                // not fit into 32.
                const std::int64_t number = static_cast<std::int32_t>(value);
                return Integer(placeholder, Sign(placeholder, number < 0),
                               NumberText(std::abs(number)).str());
            }
            case u'u':
                return Integer(placeholder, u"", NumberText(value).str());
            case u'x':
                return Integer(placeholder, u"", Hexadecimal(value, false));
            case u'X':
                return Integer(placeholder, u"", Hexadecimal(value, true));
            default:
                return std::nullopt;
        }
    }
};

}  // namespace

_bstr_t FormatText(const _bstr_t& pattern, std::initializer_list<FormatArgument> arguments) {
    std::u16string result;
    std::u16string_view rest = pattern;
    const FormatArgument* next = arguments.begin();
    // Only the pattern is searched. What an argument brings goes straight into the result, so a
    // "%s" inside it is never expanded.
    for (std::size_t at = rest.find(u'%'); at != rest.npos; at = rest.find(u'%')) {
        result += rest.substr(0, at);
        rest.remove_prefix(at + 1);
        const auto placeholder = PlaceholderReader(rest).Read();
        if (!placeholder) {
            // One sign goes out and a second one directly behind it is swallowed, which makes "%%"
            // a single "%". Otherwise the text after the sign is scanned on as plain text.
            result += u'%';
            if (rest.starts_with(u'%'))
                rest.remove_prefix(1);
            continue;
        }
        // A placeholder of the wrong kind uses its argument up, so that the following ones get theirs.
        const Converted converted =
            next != arguments.end() ? std::visit(Converter{*placeholder}, *next++) : std::nullopt;
        result += converted ? *converted : u'%' + std::u16string(rest.substr(0, placeholder->length));
        rest.remove_prefix(placeholder->length);
    }
    return result += rest;
}
