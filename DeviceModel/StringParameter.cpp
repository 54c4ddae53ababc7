#include "DeviceModel/StringParameter.h"

#include <algorithm>
#include <stdexcept>

#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/TextFormat.h"

namespace {

bool IsPackedAscii(OLECHAR character) {
    return character >= 32 && character <= 95;
}

// The byte 255 is never shown, and 0 ends the text.
bool IsAscii(OLECHAR character) {
    return character > 0 && character < 255;
}

bool IsUpperHexDigit(OLECHAR character) {
    return (character >= u'0' && character <= u'9') || (character >= u'A' && character <= u'F');
}

OLECHAR ToUpperLetter(OLECHAR character) {
    return character >= u'a' && character <= u'z' ? static_cast<OLECHAR>(character - u'a' + u'A') : character;
}

_bstr_t ToUpper(const _bstr_t& text) {
    std::u16string result = text.str();
    std::ranges::transform(result, result.begin(), ToUpperLetter);
    return result;
}

_bstr_t ToHexText(std::span<const std::uint8_t> bytes) {
    if (bytes.empty())
        return {};
    return CConversions::to_hex_string(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

_bstr_t RemoveHexPrefix(const _bstr_t& text) {
    return CStringUtilities::ReplaceFirst(text, u"0x", u"");
}

template <class Error>
[[noreturn]] void ThrowTranslated(const OLECHAR* key) {
    throw Error(Translate(key).ToUtf8());
}

std::uint32_t GetPackedSize(std::uint32_t length) {
    if (length % 4 != 0)
        ThrowTranslated<std::range_error>(u"EDMERROR_INVALID_PACKED_ASCII_STRING_LENGTH");
    return length / 4 * 3;
}

_bstr_t DecodePackedAscii(std::span<const std::uint8_t> bytes) {
    // A value that was never written shows as question marks.
    const bool isUnset = std::ranges::all_of(bytes, [](std::uint8_t byte) { return byte == 0; });
    std::u16string text;
    for (std::size_t i = 0; i + 2 < bytes.size(); i += 3) {
        const unsigned group = isUnset ? 0xFFFFFF : bytes[i] << 16 | bytes[i + 1] << 8 | bytes[i + 2];
        for (const int shift : {18, 12, 6, 0}) {
            const unsigned code = group >> shift & 63;
            text += static_cast<OLECHAR>(code < 32 ? code + 64 : code);
        }
    }
    return CStringUtilities::TrimRight(text);
}

std::vector<std::uint8_t> EncodePackedAscii(const _bstr_t& text, std::uint32_t size) {
    const std::size_t length = size / 3 * 4;
    if (text.length() > length)
        ThrowTranslated<std::runtime_error>(u"EDMERROR_INVALID_PACKED_ASCII_STRING_LENGTH");
    if (!std::ranges::all_of(text.str(), IsPackedAscii))
        ThrowTranslated<std::runtime_error>(u"EDMERROR_INVALID_PACKED_ASCII_STRING");

    std::u16string padded = text.str();
    padded.resize(length, u' ');
    std::vector<std::uint8_t> bytes;
    for (std::size_t i = 0; i < length; i += 4) {
        unsigned group = 0;
        for (const OLECHAR character : padded.substr(i, 4))
            group = group << 6 | (character & 63);
        for (const int shift : {16, 8, 0})
            bytes.push_back(static_cast<std::uint8_t>(group >> shift));
    }
    return bytes;
}

_bstr_t DecodeAscii(std::span<const std::uint8_t> bytes) {
    std::u16string text(bytes.begin(), std::ranges::find(bytes, 0));
    std::erase(text, u'\xFF');
    text.erase(text.find_last_not_of(u" \t\n\v\f\r") + 1);
    return text;
}

std::vector<std::uint8_t> EncodeAscii(const _bstr_t& text, std::uint32_t size) {
    if (text.length() > size || !std::ranges::all_of(text.str(), IsAscii))
        ThrowTranslated<std::runtime_error>(u"EDMERROR_INVALID_ASCII_STRING");
    std::vector<std::uint8_t> bytes(text.str().begin(), text.str().end());
    bytes.resize(size);
    return bytes;
}

std::vector<std::uint8_t> EncodeBitString(const _bstr_t& text, std::uint32_t size) {
    const _bstr_t digits = RemoveHexPrefix(text);
    if (digits.length() != 2 * size)
        ThrowTranslated<std::runtime_error>(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_MISMATCH");
    return CConversions::to_byte_array(digits);
}

std::vector<std::uint8_t> EncodeOctetString(const _bstr_t& text, std::uint32_t size) {
    if (text.length() != 2 * size)
        throw std::runtime_error("Length of strings does not match.");
    return CConversions::to_byte_array(text);
}

std::uint32_t GetByteSize(std::uint32_t length) {
    return length;
}

constexpr CStringType PACKED_ASCII{
    .code = TYPE_PACKED_ASCII,
    .getSize = GetPackedSize,
    .decode = DecodePackedAscii,
    .encode = EncodePackedAscii,
    .notifiesChanges = true,
    .isHexText = false,
    .isAllowed = IsPackedAscii,
    .refusalKey = u"EDMERROR_INVALID_PACKED_ASCII_STRING",
    .normalise = ToUpper,
    .defaultRefusal = "Not a valid packed ascii string",
};

constexpr CStringType ASCII{
    .code = TYPE_ASCII,
    .getSize = GetByteSize,
    .decode = DecodeAscii,
    .encode = EncodeAscii,
    .notifiesChanges = false,
    .isHexText = false,
    .isAllowed = IsAscii,
    .refusalKey = u"EDMERROR_INVALID_ASCII_STRING",
    .normalise = nullptr,
    .defaultRefusal = nullptr,
};

constexpr CStringType BIT_STRING{
    .code = TYPE_BIT_STRING,
    .getSize = [](std::uint32_t bits) { return bits / 8; },
    .decode = [](std::span<const std::uint8_t> bytes) { return u"0x" + ToHexText(bytes); },
    .encode = EncodeBitString,
    .notifiesChanges = true,
    .isHexText = true,
    .isAllowed = [](OLECHAR character) { return IsUpperHexDigit(ToUpperLetter(character)); },
    .refusalKey = u"EDMERROR_INVALID_BIT_STRING_FORMAT",
    .normalise = RemoveHexPrefix,
    .defaultRefusal = "not a valid string for ff bit string",
};

constexpr CStringType OCTET_STRING{
    .code = TYPE_OCTET_STRING,
    .getSize = GetByteSize,
    .decode = ToHexText,
    .encode = EncodeOctetString,
    .notifiesChanges = true,
    .isHexText = true,
    .isAllowed = IsUpperHexDigit,
    .refusalKey = u"FF_OCTET_PARAMETER_INVALID_FORMAT",
    .normalise = ToUpper,
    .defaultRefusal = "not a valid ff octet string",
};

}  // namespace

_bstr_t CStringValueWrapper::GetValueAsText() const {
    return m_stringType.decode(ReadBytes(WORKING_COPY));
}

void CStringValueWrapper::SetValueFromText(const _bstr_t& text) {
    if (text == GetValueAsText())
        return;
    const std::vector<std::uint8_t> bytes = m_stringType.encode(text, GetSize());
    if (bytes == ReadBytes(WORKING_COPY))
        return;
    WriteBytes(bytes);
    if (m_stringType.notifiesChanges)
        NotifyChanged();
}

CStringParameter::CStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                   const CStringType& type, std::uint32_t declaredLength)
    : CPrimitiveParameter(memory, id, name, type.code,
                          std::make_unique<CStringValueWrapper>(memory, id, type, declaredLength)),
      m_stringType(type),
      m_declaredLength(declaredLength),
      m_defaultText(std::u16string(type.isHexText ? 2 * GetRawSize() : 0, u'0')) {}

bool CStringParameter::CheckText(const _bstr_t& text, _bstr_t& error) const {
    const bool fits =
        m_stringType.isHexText ? text.length() == 2 * GetRawSize() : text.length() <= m_declaredLength;
    if (fits && std::ranges::all_of(text.str(), m_stringType.isAllowed))
        return true;
    error = fits ? Translate(m_stringType.refusalKey)
                 : FormatText(Translate(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED"),
                              {m_declaredLength});
    return false;
}

void CStringParameter::SetDefaultValue(const _bstr_t& text) {
    _bstr_t ignored;
    if (m_stringType.defaultRefusal != nullptr && !CheckText(text, ignored))
        throw std::invalid_argument(m_stringType.defaultRefusal);
    m_defaultText = text;
}

void CStringParameter::ApplyDefaultValue() {
    _bstr_t ignored;
    if (!m_defaultText.empty())
        SetFromEngineeringValue(m_defaultText, ignored);
}

bool CStringParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    const _bstr_t normalised = m_stringType.normalise != nullptr ? m_stringType.normalise(text) : text;
    if (!CheckText(normalised, error))
        return false;
    GetValueWrapper().SetValueFromText(normalised);
    return true;
}

CStringPackedAsciiParameter::CStringPackedAsciiParameter(IVirtualMemory& memory, std::uint32_t id,
                                                         const _bstr_t& name, std::uint32_t length)
    : CStringParameter(memory, id, name, PACKED_ASCII, length) {}

CStringAsciiParameter::CStringAsciiParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                             std::uint32_t length)
    : CStringParameter(memory, id, name, ASCII, length) {}

CStringBitStringParameter::CStringBitStringParameter(IVirtualMemory& memory, std::uint32_t id,
                                                     const _bstr_t& name, std::uint32_t bits)
    : CStringParameter(memory, id, name, BIT_STRING, bits) {}

COctetStringParameter::COctetStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                             std::uint32_t length)
    : CStringParameter(memory, id, name, OCTET_STRING, length) {
    SetUnit(u"hex");
}
