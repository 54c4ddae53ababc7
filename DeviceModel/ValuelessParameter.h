// The base of parameters that hold no value of their own.
#pragma once

#include "DeviceModel/ParameterBase.h"

// Every value and text operation throws the text of "DATATYPE_UNSUPPORTED_OPERATION".
class CValuelessParameter : public CParameterBase {
public:
    using CParameterBase::CParameterBase;

    void SetRawValue(std::span<const std::uint8_t> bytes) override;
    std::uint32_t GetRawSize() const override;
    std::vector<std::uint8_t> GetRawValue() const override;
    CValueWrapper& GetValueWrapper() const override;
    _bstr_t GetEngineeringValue() override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;
    _bstr_t GetUnitText() override;
    _bstr_t GetHelp() const override;
    _bstr_t GetLabel() const override;
};
