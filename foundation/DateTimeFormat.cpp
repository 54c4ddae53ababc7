/*
 * Converts a date with time of day to and from text and to and from a count of 1/32 milliseconds
 * since the start of 1972. Calendar arithmetic is left to std::chrono, and the rest is split off
 * unit by unit, from days down to milliseconds. Reading a text checks the ranges; ToFFTime does
 * not check them again.
 */
#include "foundation/DateTimeFormat.h"

#include <chrono>
#include <cstdio>

#include "foundation/Exception.h"
#include "foundation/TextFormat.h"

namespace {

using std::chrono::days;
using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr sys_days FF_EPOCH{std::chrono::year{1972} / 1 / 1};
constexpr std::int64_t CYCLE_YEARS = 400;  // after these the calendar repeats itself
// 400 years of 365 days and 97 leap days.
constexpr std::int64_t CYCLE_DAYS = 146'097;

// The quotient towards the past, so that the rest is never negative.
std::int64_t TakeUnits(std::int64_t& count, std::int64_t unit) {
    // Division in C++ rounds towards zero, so a negative rest takes one unit more: -1 in units of
    // 10 gives -1 and leaves 9.
    const std::int64_t units = count / unit - (count % unit < 0 ? 1 : 0);
    count -= units * unit;
    return units;
}

year_month_day GetDate(const CDateTimeFormat& time) {
    return std::chrono::year{time.year} / time.month / time.day;
}

}  // namespace

_bstr_t CDateTimeFormat::Format() const {
    return FormatText(u"%04d-%02d-%02d %02d:%02d:%02d.%03d",
                      {year, month, day, hour, minute, second, static_cast<std::int32_t>(millisecond)});
}

std::optional<CDateTimeFormat> CDateTimeFormat::Read(const _bstr_t& text) {
    CDateTimeFormat time;
    int milliseconds = 0;
    const int fields =
        std::sscanf(text.ToUtf8().c_str(), "%4d-%2d-%2d %2d:%2d:%2d.%3d", &time.year, &time.month, &time.day,
                    &time.hour, &time.minute, &time.second, &milliseconds);
    time.millisecond = static_cast<float>(milliseconds);
    // All seven fields must have been read. The last is a plain number of milliseconds, not a
    // decimal fraction: ".5" means 5, not 500.
    return fields == 7 && time.IsValid() ? std::optional(time) : std::nullopt;
}

CDateTimeFormat CDateTimeFormat::Parse(const _bstr_t& text) {
    if (const std::optional<CDateTimeFormat> time = Read(text))
        return *time;
    throw CBaseException(CLocation("CDateTimeFormat::Parse"), DATE_TIME_PATTERN, {});
}

bool CDateTimeFormat::IsValid() const {
    const auto isWithin = [](auto value, int maximum) { return value >= 0 && value <= maximum; };
    // The month is checked first, because the last day of an invalid month is unspecified.
    return month >= 1 && month <= 12 && day >= 1 && day <= DaysInMonth(year, month) && isWithin(hour, 23) &&
           isWithin(minute, 59) && isWithin(second, 59) && isWithin(millisecond, 999);
}

std::int32_t CDateTimeFormat::DaysInMonth(std::int32_t year, std::int32_t month) {
    const auto last = std::chrono::year{year} / month / std::chrono::last;
    return static_cast<std::int32_t>(static_cast<unsigned>(last.day()));
}

std::int64_t CDateTimeFormat::ToFFTime() const {
    const std::int64_t dayCount = (sys_days{GetDate(*this)} - FF_EPOCH).count();
    const std::int64_t seconds = (hour * 60 + minute) * 60 + second;
    // One day, one second and 1.5 milliseconds after the epoch give 2,764,800,000 + 32,000 + 48 =
    // 2,764,832,048.
    return dayCount * FF_TIME_PER_DAY + seconds * 1000 * FF_TIME_PER_MILLISECOND +
           static_cast<std::int64_t>(millisecond * FF_TIME_PER_MILLISECOND);
}

CDateTimeFormat CDateTimeFormat::FromFFTime(std::int64_t count) {
    std::int64_t dayCount = TakeUnits(count, FF_TIME_PER_DAY);
    // Whole cycles are set aside because std::chrono::year holds small numbers only, and are added
    // back to the year. A count of -32 gives day -1, then cycle -1 and day 146,096, which is
    // 2371-12-31 and so 1971-12-31, at 23:59:59.999.
    const std::int64_t cycles = TakeUnits(dayCount, CYCLE_DAYS);
    const year_month_day date{FF_EPOCH + days{dayCount}};

    CDateTimeFormat time;
    time.year = static_cast<std::int32_t>(static_cast<int>(date.year()) + cycles * CYCLE_YEARS);
    time.month = static_cast<std::int32_t>(static_cast<unsigned>(date.month()));
    time.day = static_cast<std::int32_t>(static_cast<unsigned>(date.day()));
    constexpr std::int64_t second = 1000 * FF_TIME_PER_MILLISECOND;
    time.hour = static_cast<std::int32_t>(TakeUnits(count, 3600 * second));
    time.minute = static_cast<std::int32_t>(TakeUnits(count, 60 * second));
    time.second = static_cast<std::int32_t>(TakeUnits(count, second));
    // Less than a second is left, and its 1/32 steps are exact in a float.
    time.millisecond = static_cast<float>(count) / FF_TIME_PER_MILLISECOND;
    return time;
}
