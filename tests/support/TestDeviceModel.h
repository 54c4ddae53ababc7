// A small device model: parameters of every kind in both data sets, and a device that has all of them.
#pragma once

#include "DeviceModel/ParameterFactory.h"
#include "DeviceModel/Parameters.h"
#include "DeviceModel/VirtualMemory.h"
#include "tests/support/SilentNotification.h"
#include "tests/support/SimulatedDevice.h"

enum TestParameterId : std::uint32_t {
    POSITION = 0x1140000,  // UInt8, 0 to 100, in percent
    RUNNING_TIME,          // UInt16
    STROKES,               // UInt24
    OPERATING_HOURS,       // UInt32
    OFFSET,                // Int8
    SLOPE,                 // Int16
    TRAVEL,                // Int24
    POSITION_COUNT,        // Int32
    TORQUE,                // Float, in the unit that TORQUE_UNIT names
    PRESSURE,              // Double
    TORQUE_UNIT,           // Enum8
    MODE,                  // Enum16
    FIELDBUS_PROFILE,      // Enum24
    DEVICE_FAMILY,         // Enum32
    OPTIONS,               // BitEnum8
    ALARMS,                // BitEnum16
    WARNINGS,              // BitEnum24
    FAULTS,                // BitEnum32
    TAG_NAME,              // packed ASCII, 8 characters
    DESCRIPTION,           // ASCII, 10 characters
    INPUTS,                // bit string, 16 bits
    SERIAL_NUMBER,         // octet string, 4 bytes
    LAST_SERVICE,          // date and time
    SWITCH_ON_TIME,        // time of day
    OPERATING_TIME,        // duration
    PASSWORD,              // UInt16, the user password
    FIRMWARE,              // UInt16, only readable
    RESET_COMMAND,         // UInt8, only writable
    HIDDEN_VALUE,          // UInt8, not visible
    CYCLES_OPEN,           // these three are one object
    CYCLES_CLOSE,
    CYCLES_STATE,
    PICTURE,                  // an image
    LOCAL_NOTE = 0xCCCC0001,  // ASCII, 10 characters; not in the device
};

// The object of every parameter in the device; 0 when it has none.
std::uint16_t GetObjectIndex(std::uint32_t parameterId);

class RecordingUserInterfaces : public IUINotification {
public:
    void NotifyAll(std::int32_t event, const _bstr_t& text) override { Record("all", event, text); }
    void NotifyControl(const _bstr_t& progId, std::int32_t event, const _bstr_t& text) override {
        Record(progId.ToUtf8(), event, text);
    }
    // "receiver event text", since the last call.
    std::vector<std::string> Take();

private:
    void Record(const std::string& receiver, std::int32_t event, const _bstr_t& text);

    std::mutex m_guard;
    std::vector<std::string> m_notices;
};

class RecordingNotification : public SilentNotification {
public:
    void SignalError(const _bstr_t& text) override;
    void SignalProgress(const _bstr_t& title, std::int32_t percentage, bool show) override;
    std::vector<std::string> TakeErrors();
    std::vector<std::int32_t> TakeProgress();

private:
    std::mutex m_guard;
    std::vector<std::string> m_errors;
    std::vector<std::int32_t> m_progress;
};

// Every value is 0 or empty at first; the device holds others. The working copies exist and the online data
// set is selected. The label of a parameter is its name as a text key, whose text is the name in lower case.
struct TestDeviceModel {
    TestDeviceModel();

    IVirtualMemory& GetDataSet(std::int32_t kind) { return parameters.GetVirtualMemory(kind); }
    CPrimitiveParameter& Online(std::uint32_t id) { return online.GetPrimitiveParameter(id); }
    CPrimitiveParameter& Offline(std::uint32_t id) { return offline.GetPrimitiveParameter(id); }

    CCommonServices services;
    RecordingNotification notification;
    RecordingUserInterfaces userInterfaces;
    CParameters parameters;
    CVirtualMemory offline{services, u"OfflineParameters", false};
    CVirtualMemory online{services, u"OnlineParameters", true};
    SimulatedDevice device{services, parameters, notification, userInterfaces};
};
