#include "DeviceModel/NumericParameter.h"

#include <cmath>

#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/TextFormat.h"
#include "platform/Numbers.h"

namespace {

constexpr double RANGE_TOLERANCE = 0.00001;

// The letter of the first placeholder; 0 without one.
OLECHAR GetConversion(const _bstr_t& format) {
    const std::size_t start = format.str().find(u'%');
    if (start == _bstr_t::npos)
        return 0;
    const std::size_t letter = format.str().find_first_not_of(u"+-# 0123456789.l", start + 1);
    return letter != _bstr_t::npos ? format[letter] : 0;
}

_bstr_t FormatDefaultFloat(double value) {
    if (std::abs(value) > 1e9)
        return CStringUtilities::ReplaceFirst(NumberText(value, RealFormat::General, 6), u"e", u"E");
    const _bstr_t text = NumberText(value, RealFormat::Fixed, 2);
    return text == u"-0.00" ? _bstr_t(u"0.00") : text;
}

// Placeholders for whole numbers take 32 bits. A number that needs more is shown without them, not cut.
_bstr_t FormatWholeNumber(const _bstr_t& format, double value) {
    const OLECHAR conversion = GetConversion(format);
    const double whole = std::trunc(value);
    const double minimum = conversion == u'u' ? 0 : std::numeric_limits<std::int32_t>::min();
    const double maximum = conversion == u'd' ? std::numeric_limits<std::int32_t>::max()
                                              : std::numeric_limits<std::uint32_t>::max();
    if (!(whole >= minimum && whole <= maximum))
        return NumberText(whole, RealFormat::Fixed, 0);
    return FormatText(format, {static_cast<std::uint32_t>(static_cast<std::int64_t>(whole))});
}

}  // namespace

CNumericParameter::CNumericParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                     const CNumericType& type)
    : CPrimitiveParameter(memory, id, name, type.code,
                          std::make_unique<CNumericValueWrapper>(memory, id, type), false),
      m_numericType(type),
      m_displayFormat(type.code == TYPE_FLOAT ? u"%.2f" : u"") {}

void CNumericParameter::SetMinimum(double value, std::size_t index) {
    if (m_ranges.empty())
        AddRange(value, NumericTypes::DOUBLE_LIMIT);
    else if (index < m_ranges.size())
        m_ranges[index].minimum = value;
}

bool CNumericParameter::IsInRange(double storedValue) const {
    const auto contains = [&](const CNumericRange& range) {
        return storedValue >= range.minimum - RANGE_TOLERANCE &&
               storedValue <= range.maximum + RANGE_TOLERANCE;
    };
    return m_ranges.empty() || std::ranges::any_of(m_ranges, contains);
}

bool CNumericParameter::HasTypeLimitsRange() const {
    const double precision = m_numericType.code == TYPE_FLOAT ? std::numeric_limits<float>::epsilon() : 0;
    const auto isSame = [&](double bound, double limit) {
        return std::abs(bound - limit) <= std::abs(limit) * precision;
    };
    return m_ranges.size() == 1 && isSame(m_ranges.front().minimum, m_numericType.minimum) &&
           isSame(m_ranges.front().maximum, m_numericType.maximum);
}

void CNumericParameter::SetDisplayFormat(const _bstr_t& format) {
    m_displayFormat = CStringUtilities::ToLower(format);
}

void CNumericParameter::ApplyDefaultValue() {
    _bstr_t ignored;
    SetFromEngineeringValue(CConversions::to_string(m_defaultValue), ignored);
}

_bstr_t CNumericParameter::GetBoundText(std::size_t range, bool upper) const {
    const double open = upper ? NumericTypes::DOUBLE_LIMIT : -NumericTypes::DOUBLE_LIMIT;
    if (range < m_ranges.size()) {
        const double bound = upper ? m_ranges[range].maximum : m_ranges[range].minimum;
        if (bound != open)
            return FormatNumber(bound * m_factor);
    }
    const double limit = upper ? m_numericType.maximum : m_numericType.minimum;
    return CConversions::to_string(limit);
}

_bstr_t CNumericParameter::GetOutOfRangeText() const {
    const CNumericRange range =
        m_ranges.empty() ? CNumericRange{m_numericType.minimum, m_numericType.maximum} : m_ranges.front();
    return FormatText(Translate(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE"),
                      {range.minimum * m_factor, range.maximum * m_factor});
}

_bstr_t CNumericParameter::GetInvalidNumberText() const {
    return Translate(u"EDMERROR_INVALID_NUMBER_FORMAT");
}

bool CNumericParameter::CheckValue(_bstr_t& error) {
    const double value = GetValueWrapper().GetDouble();
    const bool isNumber = !std::isnan(value) && !(m_numericType.code == TYPE_FLOAT && std::isinf(value));
    if (isNumber && IsInRange(value))
        return Validate(error);
    error = GetOutOfRangeText();
    return false;
}

_bstr_t CNumericParameter::GetEngineeringValue() {
    const double shown = (GetValueWrapper().GetDouble() + m_offset) * m_factor;
    if (std::isnan(shown))
        return u"-/-";
    if (std::isinf(shown))
        return shown > 0 ? u">>>" : u"<<<";
    return FormatNumber(shown);
}

_bstr_t CNumericParameter::FormatNumber(double shownValue) const {
    const OLECHAR conversion = GetConversion(m_displayFormat);
    if (m_numericType.IsFloatingPoint() && (m_displayFormat.empty() || conversion == u'g'))
        return FormatDefaultFloat(shownValue);
    if (m_displayFormat.empty())
        return FormatWholeNumber(m_numericType.IsSigned() ? u"%d" : u"%u", shownValue);
    if (conversion == u'd' || conversion == u'u' || conversion == u'x')
        return FormatWholeNumber(m_displayFormat, shownValue);
    return FormatText(m_displayFormat, {shownValue});
}

bool CNumericParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    double shown = 0;
    if (ReadNumber(text, shown) != NumberReading::Done) {
        error = GetInvalidNumberText();
        return false;
    }
    double stored = ToRawValue(shown);
    const bool isInRange = IsInRange(stored);
    if (!m_numericType.IsFloatingPoint())
        stored = std::round(stored);
    // What the type cannot hold would be stored cut.
    if (!isInRange || !(stored >= m_numericType.minimum && stored <= m_numericType.maximum)) {
        error = GetOutOfRangeText();
        return false;
    }

    CValueWrapper& value = GetValueWrapper();
    if (m_numericType.code == TYPE_FLOAT)
        value.SetFloat(static_cast<float>(stored));
    else if (m_numericType.code == TYPE_DOUBLE)
        value.SetDouble(stored);
    else if (m_numericType.IsSigned())
        value.SetInt32(static_cast<std::int32_t>(stored));
    else
        value.SetUInt32(static_cast<std::uint32_t>(stored));
    return true;
}

bool CUInt8Parameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    if (!CTypedNumericParameter::SetFromEngineeringValue(text, error))
        return false;
    SetPreviousValue(GetValueWrapper().GetUInt8());
    return true;
}
