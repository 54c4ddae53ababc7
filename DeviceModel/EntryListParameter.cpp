/*
 * Keeps the list of named values behind a numeric parameter and finds labels, help texts and
 * entries in it. SetEntries cuts the values to the parameter's width, and FindEntry compares them
 * with what GetLookupValue makes of the searched value, so a derived class can decide how a match
 * is made. ParseValue turns entered text into a number without storing it.
 */
#include "DeviceModel/EntryListParameter.h"

#include <algorithm>
#include <stdexcept>

#include "foundation/LanguageSupport.h"
#include "platform/Numbers.h"

CEntryListParameter::CEntryListParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                         DataType type, DataType valueType)
    : CPrimitiveParameter(memory, id, name, type,
                          std::make_unique<CNumericValueWrapper>(memory, id, GetNumericType(valueType)),
                          false),
      m_widthMask(static_cast<std::uint32_t>(GetNumericType(valueType).maximum)) {}

void CEntryListParameter::SetEntries(PossibleEnumValues entries) {
    // With an 8-bit value type the mask is 255, so an entry given as 0x1FF is kept as 0xFF.
    for (CPossibleEnumValue& entry : entries)
        entry.value &= m_widthMask;
    // A new list is made instead of changing the old one, which a parameter of another data set
    // may still share.
    m_entries = std::make_shared<PossibleEnumValues>(std::move(entries));
}

std::uint32_t CEntryListParameter::GetEntryValueAt(std::uint32_t index) const {
    if (index >= m_entries->size())
        throw std::runtime_error("Invalid index");
    return (*m_entries)[index].value;
}

const CPossibleEnumValue* CEntryListParameter::FindEntry(std::uint32_t value) const {
    const auto found = std::ranges::find(*m_entries, GetLookupValue(value), &CPossibleEnumValue::value);
    return found != m_entries->end() ? &*found : nullptr;
}

_bstr_t CEntryListParameter::GetEntryLabel(std::uint32_t value) const {
    const CPossibleEnumValue* entry = FindEntry(value);
    return entry != nullptr ? entry->labelKey : _bstr_t(UNKNOWN_VALUE_KEY);
}

_bstr_t CEntryListParameter::GetEntryHelp(std::uint32_t value) const {
    const CPossibleEnumValue* entry = FindEntry(value);
    return entry != nullptr ? entry->helpKey : _bstr_t(UNKNOWN_VALUE_KEY);
}

std::optional<std::uint32_t> CEntryListParameter::ParseValue(const _bstr_t& text, _bstr_t& error) const {
    std::uint32_t value = 0;
    // A number that is too wide is refused, not cut: for 8 bits, 256 is an error and does not
    // become 0.
    if (ReadNumber(text, value) == NumberReading::Done && value <= m_widthMask)
        return value;
    error = Translate(text.empty() ? u"ENUMPARAMETER_EMPTY_STRING" : u"ENUMPARAMETER_INVALID_VALUE");
    return std::nullopt;
}
