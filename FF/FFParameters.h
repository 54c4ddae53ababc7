// The value types that only the fieldbus knows.
#pragma once

#include "DeviceModel/NumericValueWrapper.h"
#include "DeviceModel/StringParameter.h"

// Printable characters, filled up with zeros.
class CStringFFVisibleParameter : public CStringParameter {
public:
    CStringFFVisibleParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                              std::uint32_t maximumLength);
};

// A count of 1/32 milliseconds since 1972.
class CFFTimeValueParameter : public CPrimitiveParameter {
public:
    // Stored in the order of the host. Raw data are in the order of the device, here as everywhere.
    class CFFTimeValueValueWrapper : public CValueWrapper {
    public:
        CFFTimeValueValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId)
            : CValueWrapper(memory, parameterId, TYPE_FF_TIME_VALUE, sizeof(std::int64_t)) {}

        std::vector<std::uint8_t> GetRawData(std::uint16_t element = WHOLE_VALUE) const override;
        void SetRawData(std::span<const std::uint8_t> bytes, std::uint16_t element = WHOLE_VALUE) override;
        std::int64_t GetInt64() const override;
        void SetInt64(std::int64_t count) override;
        // The count in decimal, always with its sign.
        _bstr_t GetValueAsText() const override;
        void SetValueFromText(const _bstr_t& text) override;
    };

    CFFTimeValueParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name);

    void ApplyDefaultValue() override {}
    // "yyyy-mm-dd hh:mm:ss.mmm"
    _bstr_t GetEngineeringValue() override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;
};

// One byte: 0, or 255 for true.
class CFmsBooleanParameter : public CPrimitiveParameter {
public:
    CFmsBooleanParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name);

    void ApplyDefaultValue() override { GetValueWrapper().SetUInt8(0); }
    _bstr_t GetEngineeringValue() override;
    // Takes the numbers, not the words that are shown.
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;
};
