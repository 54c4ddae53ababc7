// What every service of the device model shares: its log and the names of things.
#pragma once

#include "DeviceModel/LookupService.h"

enum ModelLogSeverity : std::int32_t {
    MODEL_LOG_ERROR = 0,
    MODEL_LOG_WARNING = 1,
    MODEL_LOG_INFO = 2,
    MODEL_LOG_TRACE = 3,
};

// Names the source of its records.
inline constexpr const OLECHAR* DEVICE_MODEL_LOG_CONTEXT = u">>DeviceModel<<";

class IDeviceModelLogger {
public:
    virtual ~IDeviceModelLogger() = default;
    virtual void Log(std::int32_t severity, const _bstr_t& message, const _bstr_t& details = {}) = 0;
    void LogInfo(const _bstr_t& message, const _bstr_t& details = {}) {
        Log(MODEL_LOG_INFO, message, details);
    }
};

class ICommonServices {
public:
    virtual ~ICommonServices() = default;
    virtual IDeviceModelLogger& GetDeviceModelLogger() = 0;
    virtual CLookupService& GetNameLookup() = 0;
};

class CDeviceModelLogger : public IDeviceModelLogger {
public:
    CDeviceModelLogger();
    ~CDeviceModelLogger() override;
    void Log(std::int32_t severity, const _bstr_t& message, const _bstr_t& details = {}) override;
};

class CCommonServices : public ICommonServices {
public:
    IDeviceModelLogger& GetDeviceModelLogger() override { return m_logger; }
    CLookupService& GetNameLookup() override { return m_names; }

private:
    CLookupService m_names;
    CDeviceModelLogger m_logger;
};
