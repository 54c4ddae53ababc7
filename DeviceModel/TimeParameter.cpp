#include "DeviceModel/TimeParameter.h"

#include <cstdio>

#include "foundation/DateTimeFormat.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"
#include "platform/Numbers.h"

namespace {

constexpr std::uint32_t DAYS_POSITION = 4;
constexpr std::int32_t FIRST_YEAR = 1984;
constexpr std::int32_t LAST_YEAR = 2168;

std::uint32_t DecodeField(const std::vector<std::uint8_t>& bytes, std::size_t begin, std::size_t end) {
    std::uint32_t value = 0;
    for (std::size_t i = begin; i < end; ++i)
        value = value << 8 | bytes[i];
    return value;
}

template <std::size_t Size>
std::array<std::uint8_t, Size> EncodeField(std::uint32_t value) {
    std::array<std::uint8_t, Size> bytes;
    for (std::size_t i = Size; i-- > 0; value >>= 8)
        bytes[i] = static_cast<std::uint8_t>(value);
    return bytes;
}

std::int64_t GetStart() {
    static const std::int64_t start = CDateTimeFormat{.year = FIRST_YEAR}.ToFFTime();
    return start;
}

// Times without a date get the first day. Days are those of a duration.
std::optional<CDateTimeFormat> ReadTime(const _bstr_t& text, std::int32_t timeForm, std::int32_t& days) {
    if (timeForm == TIME_FORM_DATE_AND_TIME)
        return CDateTimeFormat::Read(text);

    CDateTimeFormat time{.year = FIRST_YEAR};
    int milliseconds = 0;
    const std::string characters = text.ToUtf8();
    const bool isRead = timeForm == TIME_FORM_DURATION
                            ? std::sscanf(characters.c_str(), "%9dDays-%2d:%2d:%2d.%3d", &days, &time.hour,
                                          &time.minute, &time.second, &milliseconds) == 5
                            : std::sscanf(characters.c_str(), "%2d:%2d:%2d.%3d", &time.hour, &time.minute,
                                          &time.second, &milliseconds) == 4;
    time.millisecond = static_cast<float>(milliseconds);
    return isRead && time.IsValid() ? std::optional(time) : std::nullopt;
}

}  // namespace

std::uint32_t CTimeParameter::CTimeValueWrapper::GetMilliseconds() const {
    return DecodeField(ReadBytes(WORKING_COPY), 0, DAYS_POSITION);
}

std::uint16_t CTimeParameter::CTimeValueWrapper::GetDays() const {
    return static_cast<std::uint16_t>(DecodeField(ReadBytes(WORKING_COPY), DAYS_POSITION, GetSize()));
}

void CTimeParameter::CTimeValueWrapper::SetMilliseconds(std::uint32_t milliseconds) {
    WriteBytes(EncodeField<4>(milliseconds));
    NotifyChanged();
}

void CTimeParameter::CTimeValueWrapper::SetDays(std::uint16_t days) {
    WriteBytes(EncodeField<2>(days), DAYS_POSITION);
    NotifyChanged();
}

_bstr_t CTimeParameter::CTimeValueWrapper::GetValueAsText() const {
    return NumberText(static_cast<std::int32_t>(GetMilliseconds())) + u"-" + NumberText(GetDays());
}

CTimeParameter::CTimeParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                               std::int32_t timeForm)
    : CPrimitiveParameter(memory, id, name, TYPE_TIME, std::make_unique<CTimeValueWrapper>(memory, id)),
      m_timeForm(timeForm) {}

void CTimeParameter::ApplyDefaultValue() {
    GetTimeValue().SetDays(0);
    GetTimeValue().SetMilliseconds(0);
}

_bstr_t CTimeParameter::GetEngineeringValue() {
    const std::uint32_t total = GetTimeValue().GetMilliseconds();
    const std::uint32_t days = GetTimeValue().GetDays();
    const std::uint32_t hours = total / 3'600'000;
    const std::uint32_t minutes = total / 60'000 % 60;
    const std::uint32_t seconds = total / 1000 % 60;
    const std::uint32_t milliseconds = total % 1000;
    switch (m_timeForm) {
        case TIME_FORM_DATE_AND_TIME:
            return CDateTimeFormat::FromFFTime(GetStart() + days * CDateTimeFormat::FF_TIME_PER_DAY +
                                               total * CDateTimeFormat::FF_TIME_PER_MILLISECOND)
                .Format();
        case TIME_FORM_TIME_OF_DAY:
            return FormatText(u"%02d:%02d:%02d.%03d", {hours, minutes, seconds, milliseconds});
        case TIME_FORM_DURATION:
            return FormatText(u"%dDays-%02d:%02d:%02d.%03d", {days, hours, minutes, seconds, milliseconds});
        default:
            return {};
    }
}

bool CTimeParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    if (m_timeForm < TIME_FORM_DATE_AND_TIME || m_timeForm > TIME_FORM_DURATION)
        return false;

    std::int32_t days = 0;
    const std::optional<CDateTimeFormat> time = ReadTime(text, m_timeForm, days);
    const std::int64_t count = time.has_value() ? time->ToFFTime() - GetStart() : -1;
    const std::int64_t allDays = days + count / CDateTimeFormat::FF_TIME_PER_DAY;
    if (count < 0 || time->year > LAST_YEAR || allDays < 0 || allDays > 0xFFFF) {
        error = Translate(u"TIMEPARAMETER_INVALID_TIME_FORMAT");
        return false;
    }
    GetTimeValue().SetMilliseconds(static_cast<std::uint32_t>(count % CDateTimeFormat::FF_TIME_PER_DAY /
                                                              CDateTimeFormat::FF_TIME_PER_MILLISECOND));
    GetTimeValue().SetDays(static_cast<std::uint16_t>(allDays));
    return true;
}
