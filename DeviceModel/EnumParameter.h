// A number of which only the listed values may be entered.
#pragma once

#include "DeviceModel/EntryListParameter.h"

enum EnumDisplayStyle : std::int32_t { ENUM_STYLE_OPTION_BUTTONS = 2, ENUM_STYLE_TEXT = 3 };

class CEnumParameter : public CEntryListParameter {
public:
    _bstr_t GetCurrentLabel() const { return GetEntryLabel(GetValue()); }
    std::uint32_t GetCurrentIndex() const;  // 0 also when no entry has the value
    bool IsValueDefined(std::uint32_t value) const;

    bool OnValueChanged() override;
    // The default, else the first entry's value, else nothing.
    void ApplyDefaultValue() override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

protected:
    using CEntryListParameter::CEntryListParameter;
    std::uint32_t GetLookupValue(std::uint32_t value) const override { return value & m_widthMask; }
};

template <DataType Code, DataType ValueCode>
class CTypedEnumParameter : public CEnumParameter {
public:
    CTypedEnumParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CEnumParameter(memory, id, name, Code, ValueCode) {}
};

using CEnum8Parameter = CTypedEnumParameter<TYPE_ENUM8, TYPE_UINT8>;
using CEnum16Parameter = CTypedEnumParameter<TYPE_ENUM16, TYPE_UINT16>;
using CEnum24Parameter = CTypedEnumParameter<TYPE_ENUM24, TYPE_UINT24>;
using CEnum32Parameter = CTypedEnumParameter<TYPE_ENUM32, TYPE_UINT32>;
