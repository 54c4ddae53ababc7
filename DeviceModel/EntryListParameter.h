// The common half of enumerated and bit-enumerated parameters: a number with a list of named values.
#pragma once

#include <optional>

#include "DeviceModel/NumericValueWrapper.h"
#include "DeviceModel/PrimitiveParameter.h"

struct CPossibleEnumValue {
    std::uint32_t value;
    _bstr_t labelKey;
    _bstr_t helpKey;
    std::int32_t status = 0;  // of a bit; 3 to 7 are the categories of NAMUR NE 107
};
using PossibleEnumValues = std::vector<CPossibleEnumValue>;

class CEntryListParameter : public CPrimitiveParameter {
public:
    // Cut to the width of the parameter. Repeated values are kept; look-ups find the first.
    void SetEntries(PossibleEnumValues entries);
    const PossibleEnumValues& GetEntries() const { return *m_entries; }
    // The same parameter of another data set can use the same list.
    std::shared_ptr<const PossibleEnumValues> GetSharedEntries() const { return m_entries; }
    void ShareEntries(std::shared_ptr<const PossibleEnumValues> entries) { m_entries = std::move(entries); }
    // Throws "Invalid index" behind the last entry.
    std::uint32_t GetEntryValueAt(std::uint32_t index) const;
    // Both answer UNKNOWN_VALUE_KEY when no entry has the value.
    _bstr_t GetEntryLabel(std::uint32_t value) const;
    _bstr_t GetEntryHelp(std::uint32_t value) const;

    void SetDefaultValue(std::uint32_t value) { m_defaultValue = value & m_widthMask; }
    void SetDisplayStyle(std::int32_t style) { m_displayStyle = style; }
    std::int32_t GetDisplayStyle() const { return m_displayStyle; }

    // The number in decimal, not its label.
    _bstr_t GetEngineeringValue() override { return GetValueWrapper().GetValueAsText(); }

protected:
    // The value type is the unsigned number of the same width.
    CEntryListParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name, DataType type,
                        DataType valueType);

    std::uint32_t GetValue() const { return GetValueWrapper().GetUInt32(); }
    void SetValue(std::uint32_t value) { GetValueWrapper().SetUInt32(value); }
    // The number in the text; none, with the reason, when it is no number that fits the width.
    std::optional<std::uint32_t> ParseValue(const _bstr_t& text, _bstr_t& error) const;
    // How a value is compared with those of the entries.
    virtual std::uint32_t GetLookupValue(std::uint32_t value) const { return value; }
    const CPossibleEnumValue* FindEntry(std::uint32_t value) const;

    const std::uint32_t m_widthMask;
    std::optional<std::uint32_t> m_defaultValue;

private:
    std::shared_ptr<const PossibleEnumValues> m_entries = std::make_shared<PossibleEnumValues>();
    std::int32_t m_displayStyle = 0;
};
