// A number whose bits have names; every combination is a valid value.
#pragma once

#include "DeviceModel/EntryListParameter.h"

enum BitEnumDisplayStyle : std::int32_t { BIT_STYLE_LED = 1, BIT_STYLE_LED2 = 2 };

class CBitEnumParameter : public CEntryListParameter {
public:
    // The default, else 0.
    void ApplyDefaultValue() override { SetValue(m_defaultValue.value_or(0)); }
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

protected:
    using CEntryListParameter::CEntryListParameter;
};

template <DataType Code, DataType ValueCode>
class CTypedBitEnumParameter : public CBitEnumParameter {
public:
    CTypedBitEnumParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CBitEnumParameter(memory, id, name, Code, ValueCode) {}
};

using CBitEnum8Parameter = CTypedBitEnumParameter<TYPE_BIT_ENUM8, TYPE_UINT8>;
using CBitEnum16Parameter = CTypedBitEnumParameter<TYPE_BIT_ENUM16, TYPE_UINT16>;
using CBitEnum24Parameter = CTypedBitEnumParameter<TYPE_BIT_ENUM24, TYPE_UINT24>;
using CBitEnum32Parameter = CTypedBitEnumParameter<TYPE_BIT_ENUM32, TYPE_UINT32>;
