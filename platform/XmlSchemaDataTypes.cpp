// The data types of attributes and texts in schemas.
#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/XmlSchemaTypes.h"

namespace {

bool IsHexDigit(char16_t character) {
    return (character >= u'0' && character <= u'9') || (character >= u'A' && character <= u'F') ||
           (character >= u'a' && character <= u'f');
}

// Stands for types whose form is not checked; a length limit or a list of values can still apply.
bool AcceptText(std::u16string_view) {
    return true;
}

bool AcceptToken(std::u16string_view value) {
    return !value.empty() && value.find_first_of(u" \t\r\n") == value.npos;
}

bool AcceptBoolean(std::u16string_view value) {
    return value == u"0" || value == u"1";
}

// Two digits make a byte, so 0aF is refused, while an empty value counts as no bytes.
bool AcceptHexBytes(std::u16string_view value) {
    return value.size() % 2 == 0 && std::ranges::all_of(value, IsHexDigit);
}

// Each 0 in the pattern stands for any hex digit. Values of another length, such as those in
// braces, do not compare equal.
bool AcceptUuid(std::u16string_view value) {
    constexpr std::u16string_view pattern = u"00000000-0000-0000-0000-000000000000";
    return std::ranges::equal(value, pattern, [](char16_t is, char16_t wanted) {
        return wanted == u'-' ? is == u'-' : IsHexDigit(is);
    });
}

// The whole value must be read and fit the type: 256 fails for ui1, as do 12a and an empty value.
// A leading plus is removed first because from_chars does not take one.
template <class Number>
bool AcceptNumber(std::u16string_view value) {
    if (value.starts_with(u'+'))
        value.remove_prefix(1);
    // Longer than any number, and every character that is not ASCII becomes one that no number holds.
    std::string text(value.size(), '?');
    std::ranges::transform(value, text.begin(),
                           [](char16_t is) { return is < 0x80 ? static_cast<char>(is) : '?'; });
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
        return false;
    // from_chars also reads inf and nan, which are refused here.
    if constexpr (std::is_floating_point_v<Number>)
        return std::isfinite(number);
    return true;
}

// Schemas keep pointers to these entries, which last as long as the program. Names are compared
// exactly, including case.
constexpr SchemaDataType dataTypes[] = {
    {u"string", AcceptText},
    {u"enumeration", AcceptText},  // its values decide
    {u"id", AcceptToken},
    {u"idref", AcceptToken},
    {u"nmtoken", AcceptToken},
    {u"nmtokens", AcceptText},
    {u"idrefs", AcceptText},
    {u"entity", AcceptText},
    {u"entities", AcceptText},
    {u"notation", AcceptText},
    {u"boolean", AcceptBoolean},
    {u"bin.hex", AcceptHexBytes},
    {u"bin.base64", AcceptText},
    {u"uuid", AcceptUuid},
    {u"uri", AcceptText},
    {u"char", AcceptText},
    {u"date", AcceptText},
    {u"dateTime", AcceptText},
    {u"dateTime.tz", AcceptText},
    {u"time", AcceptText},
    {u"time.tz", AcceptText},
    {u"number", AcceptNumber<double>},
    {u"fixed.14.4", AcceptNumber<double>},
    {u"float", AcceptNumber<double>},
    {u"r4", AcceptNumber<float>},
    {u"r8", AcceptNumber<double>},
    {u"int", AcceptNumber<std::int64_t>},
    {u"i1", AcceptNumber<std::int8_t>},
    {u"i2", AcceptNumber<std::int16_t>},
    {u"i4", AcceptNumber<std::int32_t>},
    {u"i8", AcceptNumber<std::int64_t>},
    {u"ui1", AcceptNumber<std::uint8_t>},
    {u"ui2", AcceptNumber<std::uint16_t>},
    {u"ui4", AcceptNumber<std::uint32_t>},
    {u"ui8", AcceptNumber<std::uint64_t>},
};

// Of binary data it is that of the bytes.
std::size_t LengthOf(std::u16string_view value, const SchemaDataType* type) {
    if (type != nullptr && type->name == u"bin.hex")
        return value.size() / 2;
    // Four characters carry three bytes, and blanks and padding do not count: TWE= has three that
    // do, and 3 * 3 / 4 gives 2 bytes.
    if (type != nullptr && type->name == u"bin.base64")
        return 3 * std::ranges::count_if(value, [](char16_t is) { return is > u' ' && is != u'='; }) / 4;
    // Counts UTF-16 units, so a character outside the basic plane counts as two.
    return value.size();
}

}  // namespace

const SchemaDataType* FindSchemaDataType(std::u16string_view name) {
    const auto* type = std::ranges::find(dataTypes, name, &SchemaDataType::name);
    return type != std::end(dataTypes) ? type : nullptr;
}

// The length limit applies in any case. After that a list of values decides alone, and the data
// type is asked only when there is no list; with none of these, everything is accepted.
bool SchemaValueType::Accepts(std::u16string_view value) const {
    if (maximumLength != std::u16string::npos && LengthOf(value, dataType) > maximumLength)
        return false;
    if (!values.empty())
        return std::ranges::find(values, value) != values.end();
    return dataType == nullptr || dataType->accepts(value);
}

// Continues a sentence that ends in "must be", for example "of the type string and not longer than
// 5" or "one of a b".
std::u16string SchemaValueType::Describe() const {
    if (values.empty()) {
        const std::u16string type =
            u"of the type " + std::u16string(dataType != nullptr ? dataType->name : u"string");
        if (maximumLength == type.npos)
            return type;
        return type + u" and not longer than " + _bstr_t::FromUtf8(std::to_string(maximumLength)).str();
    }
    std::u16string text = u"one of";
    for (const std::u16string& value : values)
        text += u" " + value;
    return text;
}
