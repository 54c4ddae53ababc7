// Numbers with ranges, scaling and display format. Shown value = (stored value + offset) * factor.
#pragma once

#include "DeviceModel/NumericValueWrapper.h"
#include "DeviceModel/PrimitiveParameter.h"

// Bounds are stored values, not shown ones.
struct CNumericRange {
    double minimum;
    double maximum;

    constexpr bool IsBounded() const {
        return minimum != -NumericTypes::DOUBLE_LIMIT || maximum != NumericTypes::DOUBLE_LIMIT;
    }
};

class CNumericParameter : public CPrimitiveParameter {
public:
    void AddRange(double minimum, double maximum) { m_ranges.push_back({minimum, maximum}); }
    void AddRange(const CNumericRange& range) { m_ranges.push_back(range); }
    // Takes the place of all ranges.
    void SetRange(const CNumericRange& range) { m_ranges = {range}; }
    const std::vector<CNumericRange>& GetRanges() const { return m_ranges; }
    // Without a range, SetMinimum creates the first one; any other index that does not exist is ignored.
    void SetMinimum(double value, std::size_t index = 0);
    // True when no range is set; a bound is met within 0.00001.
    bool IsInRange(double storedValue) const;
    // Whether the only range is what the type can hold. Descriptions give the limits of a float rounded.
    bool HasTypeLimitsRange() const;

    // Formats are kept in lower case.
    void SetDisplayFormat(const _bstr_t& format);
    const _bstr_t& GetDisplayFormat() const { return m_displayFormat; }
    void SetEditFormat(const _bstr_t& format) { m_editFormat = format; }
    const _bstr_t& GetEditFormat() const { return m_editFormat; }
    void SetFactor(double factor) { m_factor = factor; }
    void SetOffset(double offset) { m_offset = offset; }
    void SetDefaultValue(double shownValue) { ChangeAttribute(m_defaultValue, shownValue); }
    void ApplyDefaultValue() override;

    // The first range, or what the type can hold.
    _bstr_t GetMinimumText() const { return GetBoundText(0, false); }
    _bstr_t GetMaximumText() const { return GetBoundText(0, true); }
    // The same for one range.
    _bstr_t GetBoundText(std::size_t range, bool upper) const;
    _bstr_t GetOutOfRangeText() const;
    _bstr_t GetInvalidNumberText() const;
    // Whether the stored value is a number in range that the validator accepts.
    bool CheckValue(_bstr_t& error);

    _bstr_t GetEngineeringValue() override;
    // Refuses what is out of range, and whatever the type cannot hold.
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

protected:
    CNumericParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                      const CNumericType& type);

private:
    double ToRawValue(double shownValue) const { return shownValue / m_factor - m_offset; }
    _bstr_t FormatNumber(double shownValue) const;

    const CNumericType& m_numericType;
    std::vector<CNumericRange> m_ranges;
    _bstr_t m_displayFormat;
    _bstr_t m_editFormat;
    double m_factor = 1;
    double m_offset = 0;
    double m_defaultValue = 0;
};

template <DataType Code>
class CTypedNumericParameter : public CNumericParameter {
public:
    CTypedNumericParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CNumericParameter(memory, id, name, GetNumericType(Code)) {}
};

inline constexpr std::uint8_t NO_LIMIT = 101;

// Keeps its last entered value, for the time when the marker for no limit stands in its place.
class CUInt8Parameter : public CTypedNumericParameter<TYPE_UINT8> {
public:
    using CTypedNumericParameter::CTypedNumericParameter;

    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;
    // The marker itself is ignored; it stands for none yet.
    void SetPreviousValue(std::uint8_t value) {
        if (value != NO_LIMIT)
            m_previousValue = value;
    }
    std::uint8_t GetPreviousValue() const { return m_previousValue; }

private:
    std::atomic<std::uint8_t> m_previousValue = NO_LIMIT;
};

using CUInt16Parameter = CTypedNumericParameter<TYPE_UINT16>;
using CUInt24Parameter = CTypedNumericParameter<TYPE_UINT24>;
using CUInt32Parameter = CTypedNumericParameter<TYPE_UINT32>;
using CInt8Parameter = CTypedNumericParameter<TYPE_INT8>;
using CInt16Parameter = CTypedNumericParameter<TYPE_INT16>;
using CInt24Parameter = CTypedNumericParameter<TYPE_INT24>;
using CInt32Parameter = CTypedNumericParameter<TYPE_INT32>;
using CFloatParameter = CTypedNumericParameter<TYPE_FLOAT>;
using CDoubleParameter = CTypedNumericParameter<TYPE_DOUBLE>;
