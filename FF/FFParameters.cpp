#include "FF/FFParameters.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

#include "foundation/DateTimeFormat.h"
#include "foundation/LanguageSupport.h"
#include "platform/Numbers.h"

namespace {

constexpr std::uint8_t FMS_TRUE = 255;
constexpr std::int32_t FIRST_YEAR = 1972;

bool IsVisible(OLECHAR character) {
    return character >= 0x20 && character <= 0x7E;
}

std::vector<std::uint8_t> EncodeVisibleString(const _bstr_t& text, std::uint32_t size) {
    if (text.length() > size || !std::ranges::all_of(text.str(), IsVisible))
        throw std::runtime_error("Not a valid visible ff string");
    std::vector<std::uint8_t> bytes(text.str().begin(), text.str().end());
    bytes.resize(size);
    return bytes;
}

constexpr CStringType VISIBLE_STRING{
    .code = TYPE_FF_VISIBLE_STRING,
    .getSize = [](std::uint32_t length) { return length; },
    .decode = [](std::span<const std::uint8_t> bytes) -> _bstr_t {
        return std::u16string(bytes.begin(), std::ranges::find(bytes, 0));
    },
    .encode = EncodeVisibleString,
    .notifiesChanges = true,
    .isHexText = false,
    .isAllowed = IsVisible,
    .refusalKey = u"FF_VISIBLE_STRING_PARAMETER_INVALID_FORMAT",
    .normalise = nullptr,
    .defaultRefusal = "Not a valid visible ff string",
};

}  // namespace

CStringFFVisibleParameter::CStringFFVisibleParameter(IVirtualMemory& memory, std::uint32_t id,
                                                     const _bstr_t& name, std::uint32_t maximumLength)
    : CStringParameter(memory, id, name, VISIBLE_STRING, maximumLength) {}

std::vector<std::uint8_t> CFFTimeValueParameter::CFFTimeValueValueWrapper::GetRawData(
    std::uint16_t element) const {
    std::vector<std::uint8_t> bytes = CValueWrapper::GetRawData(element);
    std::ranges::reverse(bytes);
    return bytes;
}

void CFFTimeValueParameter::CFFTimeValueValueWrapper::SetRawData(std::span<const std::uint8_t> bytes,
                                                                 std::uint16_t element) {
    const auto value = bytes.first(std::min<std::size_t>(bytes.size(), GetSize()));
    CValueWrapper::SetRawData(std::vector<std::uint8_t>(value.rbegin(), value.rend()), element);
}

std::int64_t CFFTimeValueParameter::CFFTimeValueValueWrapper::GetInt64() const {
    std::array<std::uint8_t, sizeof(std::int64_t)> bytes;
    std::ranges::copy(ReadBytes(WORKING_COPY), bytes.begin());
    return std::bit_cast<std::int64_t>(bytes);
}

void CFFTimeValueParameter::CFFTimeValueValueWrapper::SetInt64(std::int64_t count) {
    if (count == GetInt64())
        return;
    WriteBytes(std::bit_cast<std::array<std::uint8_t, sizeof(std::int64_t)>>(count));
    NotifyChanged();
}

_bstr_t CFFTimeValueParameter::CFFTimeValueValueWrapper::GetValueAsText() const {
    const std::int64_t count = GetInt64();
    return count < 0 ? NumberText(count) : u"+" + NumberText(count);
}

void CFFTimeValueParameter::CFFTimeValueValueWrapper::SetValueFromText(const _bstr_t& text) {
    std::int64_t count = 0;
    if (ReadNumber(text, count) != NumberReading::Done)
        throw std::runtime_error("Input format is not valid");
    SetInt64(count);
}

CFFTimeValueParameter::CFFTimeValueParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
    : CPrimitiveParameter(memory, id, name, TYPE_FF_TIME_VALUE,
                          std::make_unique<CFFTimeValueValueWrapper>(memory, id)) {}

_bstr_t CFFTimeValueParameter::GetEngineeringValue() {
    return CDateTimeFormat::FromFFTime(GetValueWrapper().GetInt64()).Format();
}

bool CFFTimeValueParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    const std::optional<CDateTimeFormat> time = CDateTimeFormat::Read(text);
    if (!time.has_value() || time->year < FIRST_YEAR) {
        error = TranslateWithArgument(u"PARAMETER_INVALID_INPUT_FORMAT", DATE_TIME_PATTERN);
        return false;
    }
    GetValueWrapper().SetInt64(time->ToFFTime());
    return true;
}

CFmsBooleanParameter::CFmsBooleanParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
    : CPrimitiveParameter(memory, id, name, TYPE_BOOLEAN, std::make_unique<CUInt8ValueWrapper>(memory, id)) {}

_bstr_t CFmsBooleanParameter::GetEngineeringValue() {
    return GetValueWrapper().GetUInt8() != 0 ? u"true" : u"false";
}

bool CFmsBooleanParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    std::uint8_t value = 0;
    if (ReadNumber(text, value) != NumberReading::Done || (value != 0 && value != FMS_TRUE)) {
        error = Translate(u"EDMERROR_INVALID_NUMBER_FORMAT");
        return false;
    }
    GetValueWrapper().SetUInt8(value);
    return true;
}
