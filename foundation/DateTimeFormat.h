// Dates with times of day, without a time zone, and the time count of the fieldbus.
#pragma once

#include <optional>

#include "platform/BStr.h"

struct CDateTimeFormat {
    // 1/32 milliseconds
    static constexpr std::int64_t FF_TIME_PER_MILLISECOND = 32;
    static constexpr std::int64_t FF_TIME_PER_DAY = std::int64_t{86'400'000} * FF_TIME_PER_MILLISECOND;

    std::int32_t year = 1972;
    std::int32_t month = 1;
    std::int32_t day = 1;
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    float millisecond = 0;

    // "yyyy-mm-dd hh:mm:ss.mmm"
    _bstr_t Format() const;
    // Leading zeros may be missing; what follows the milliseconds is ignored.
    static std::optional<CDateTimeFormat> Read(const _bstr_t& text);
    // Throws instead, with the pattern as message.
    static CDateTimeFormat Parse(const _bstr_t& text);

    bool IsValid() const;
    static std::int32_t DaysInMonth(std::int32_t year, std::int32_t month);

    // The count begins with 1972. The record must be valid.
    std::int64_t ToFFTime() const;
    static CDateTimeFormat FromFFTime(std::int64_t count);
};

inline constexpr const OLECHAR* DATE_TIME_PATTERN = u"yyyy-mm-dd hh:mm:ss.mmm";
