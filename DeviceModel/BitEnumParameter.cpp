#include "DeviceModel/BitEnumParameter.h"

bool CBitEnumParameter::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    const std::optional<std::uint32_t> value = ParseValue(text, error);
    if (value.has_value())
        SetValue(*value);
    return value.has_value();
}
