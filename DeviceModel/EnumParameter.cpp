/*
 * Limits a numeric parameter to the values in its list. Entered text is parsed by the base class
 * and then checked against the entries before it is stored, so a refused text leaves the value as
 * it was.
 */
#include "DeviceModel/EnumParameter.h"

#include <algorithm>

#include "foundation/LanguageSupport.h"

std::uint32_t CEnumParameter::GetCurrentIndex() const {
    const CPossibleEnumValue* entry = FindEntry(GetValue());
    // FindEntry points into the vector behind GetEntries, so subtracting the start of that vector
    // gives the index.
    return entry != nullptr ? static_cast<std::uint32_t>(entry - GetEntries().data()) : 0;
}

bool CEnumParameter::IsValueDefined(std::uint32_t value) const {
    return std::ranges::find(GetEntries(), value, &CPossibleEnumValue::value) != GetEntries().end();
}

bool CEnumParameter::OnValueChanged() {
    const bool hasEffect = RunChangeHooks();
    // The outcome of the validation is not passed on; the answer comes from the hooks alone.
    LogValidation();
    return hasEffect;
}

void CEnumParameter::ApplyDefaultValue() {
    if (m_defaultValue.has_value())
        SetValue(*m_defaultValue);
    else if (!GetEntries().empty())
        SetValue(GetEntries().front().value);
}

bool CEnumParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    const std::optional<std::uint32_t> value = ParseValue(text, error);
    if (!value.has_value())
        return false;
    if (!IsValueDefined(*value)) {
        error = Translate(u"ENUMPARAMETER_VALUE_NOT_DEFINED");
        return false;
    }
    SetValue(*value);
    return true;
}
