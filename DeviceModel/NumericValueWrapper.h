// The ten numeric types: what they hold, and what becomes of numbers of another form.
#pragma once

#include <exception>
#include <limits>

#include "DeviceModel/ValueWrapper.h"

// What a setter does with a number that the type cannot hold.
enum SetterRule : std::uint8_t {
    SETTER_UNSUPPORTED,  // throws for every number
    SETTER_IGNORES,      // keeps the value silently
    SETTER_REFUSES,      // throws a range error
    // A signed 24-bit value takes an unsigned number by its bit pattern, and then refuses.
    SETTER_REFUSES_AS_SIGNED,
};

struct CNumericType {
    DataType code;
    std::uint8_t size;
    double minimum;
    double maximum;
    std::uint8_t getters;  // one bit for each NumberForm
    SetterRule setters[NUMBER_FORM_COUNT];

    constexpr bool IsFloatingPoint() const { return code >= TYPE_FLOAT; }
    constexpr bool IsSigned() const { return minimum < 0; }
};

namespace NumericTypes {

constexpr std::uint8_t Forms(auto... forms) {
    return static_cast<std::uint8_t>(((1u << forms) | ...));
}

inline constexpr double FLOAT_LIMIT = std::numeric_limits<float>::max();
inline constexpr double DOUBLE_LIMIT = std::numeric_limits<double>::max();
inline constexpr SetterRule NO = SETTER_UNSUPPORTED;
inline constexpr SetterRule IGN = SETTER_IGNORES;
inline constexpr SetterRule REF = SETTER_REFUSES;
inline constexpr SetterRule BITS = SETTER_REFUSES_AS_SIGNED;

// clang-format off
inline constexpr CNumericType TABLE[] = {
    // Setters by form:                                       Int8 Int16 Int32 UInt8 UInt16 UInt32 Float Double
    {TYPE_UINT8,  1, 0, 0xFF,
     Forms(FORM_UINT8, FORM_UINT16, FORM_UINT32, FORM_INT32, FORM_DOUBLE),
                                                             {IGN, NO,   NO,   REF,  NO,    REF,   NO,   NO}},
    {TYPE_UINT16, 2, 0, 0xFFFF, Forms(FORM_UINT16, FORM_UINT32, FORM_DOUBLE),
                                                             {IGN, NO,   NO,   REF,  REF,   REF,   NO,   NO}},
    {TYPE_UINT24, 3, 0, 0xFFFFFF, Forms(FORM_UINT32, FORM_DOUBLE),
                                                             {IGN, NO,   NO,   REF,  REF,   REF,   NO,   NO}},
    {TYPE_UINT32, 4, 0, 0xFFFFFFFF, Forms(FORM_UINT32, FORM_DOUBLE),
                                                             {IGN, NO,   NO,   REF,  REF,   REF,   NO,   NO}},
    {TYPE_INT8,   1, -0x80, 0x7F, Forms(FORM_INT8, FORM_INT16, FORM_INT32, FORM_DOUBLE),
                                                             {REF, NO,   IGN,  NO,   NO,    IGN,   NO,   NO}},
    {TYPE_INT16,  2, -0x8000, 0x7FFF, Forms(FORM_INT16, FORM_INT32, FORM_DOUBLE),
                                                             {REF, REF,  IGN,  REF,  NO,    IGN,   NO,   NO}},
    {TYPE_INT24,  3, -0x800000, 0x7FFFFF, Forms(FORM_INT32, FORM_DOUBLE),
                                                             {REF, REF,  REF,  NO,   NO,    BITS,  NO,   NO}},
    {TYPE_INT32,  4, -2147483648.0, 0x7FFFFFFF, Forms(FORM_INT32, FORM_DOUBLE),
                                                             {REF, REF,  REF,  REF,  REF,   REF,   NO,   NO}},
    {TYPE_FLOAT,  4, -FLOAT_LIMIT, FLOAT_LIMIT, Forms(FORM_FLOAT, FORM_DOUBLE),
                                                             {REF, REF,  NO,   REF,  NO,    NO,    REF,  NO}},
    {TYPE_DOUBLE, 8, -DOUBLE_LIMIT, DOUBLE_LIMIT, Forms(FORM_DOUBLE),
                                                             {REF, REF,  NO,   REF,  NO,    NO,    REF,  REF}},
};
// clang-format on

}  // namespace NumericTypes

// A code that is not in the table does not compile, or throws at run time.
constexpr const CNumericType& GetNumericType(DataType code) {
    for (const CNumericType& type : NumericTypes::TABLE) {
        if (type.code == code)
            return type;
    }
    throw std::exception();
}

class CNumericValueWrapper : public CValueWrapper {
public:
    CNumericValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, const CNumericType& type)
        : CValueWrapper(memory, parameterId, type.code, type.size), m_numericType(type) {}

    const CNumericType& GetNumericType() const { return m_numericType; }
    // The stored number in decimal, without scaling or display format.
    _bstr_t GetValueAsText() const override;

protected:
    double GetNumber(NumberForm form) const override;
    void SetNumber(NumberForm form, double value) override;

private:
    const CNumericType& m_numericType;
};

template <DataType Code>
class CTypedValueWrapper : public CNumericValueWrapper {
public:
    CTypedValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId)
        : CNumericValueWrapper(memory, parameterId, ::GetNumericType(Code)) {}
};

using CUInt8ValueWrapper = CTypedValueWrapper<TYPE_UINT8>;
using CUInt16ValueWrapper = CTypedValueWrapper<TYPE_UINT16>;
using CUInt24ValueWrapper = CTypedValueWrapper<TYPE_UINT24>;
using CUInt32ValueWrapper = CTypedValueWrapper<TYPE_UINT32>;
using CInt8ValueWrapper = CTypedValueWrapper<TYPE_INT8>;
using CInt16ValueWrapper = CTypedValueWrapper<TYPE_INT16>;
using CInt24ValueWrapper = CTypedValueWrapper<TYPE_INT24>;
using CInt32ValueWrapper = CTypedValueWrapper<TYPE_INT32>;
using CFloatValueWrapper = CTypedValueWrapper<TYPE_FLOAT>;
using CDoubleValueWrapper = CTypedValueWrapper<TYPE_DOUBLE>;
