// Points in time, times of day and durations, as milliseconds and days.
#pragma once

#include "DeviceModel/PrimitiveParameter.h"

enum TimeForm : std::int32_t {
    TIME_FORM_DATE_AND_TIME = 0,  // since midnight of 1 January 1984, in no time zone
    TIME_FORM_TIME_OF_DAY = 1,
    TIME_FORM_DURATION = 2,
};

class CTimeParameter : public CPrimitiveParameter {
public:
    // Both fields are stored most significant byte first, as the device sends them.
    class CTimeValueWrapper : public CValueWrapper {
    public:
        CTimeValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId)
            : CValueWrapper(memory, parameterId, TYPE_TIME, 6) {}

        std::uint32_t GetMilliseconds() const;
        std::uint16_t GetDays() const;
        // Every call notifies, whatever the value was.
        void SetMilliseconds(std::uint32_t milliseconds);
        void SetDays(std::uint16_t days);
        _bstr_t GetValueAsText() const override;
    };

    CTimeParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name, std::int32_t timeForm);

    void ApplyDefaultValue() override;
    _bstr_t GetEngineeringValue() override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

private:
    CTimeValueWrapper& GetTimeValue() const { return static_cast<CTimeValueWrapper&>(GetValueWrapper()); }

    const std::int32_t m_timeForm;
};
