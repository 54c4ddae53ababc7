#include "DeviceModel/CommonServices.h"

#include "foundation/CatchLadder.h"
#include "foundation/Logger.h"

CDeviceModelLogger::CDeviceModelLogger() {
    LogInfo(u"Device Model Logger created.");
}

CDeviceModelLogger::~CDeviceModelLogger() {
    GiveBack("CDeviceModelLogger::~CDeviceModelLogger",
             [this] { CDeviceModelLogger::Log(MODEL_LOG_INFO, u"Device Model Logger terminated."); });
}

void CDeviceModelLogger::Log(std::int32_t severity, const _bstr_t& message, const _bstr_t& details) {
    const bool isTrace = severity < MODEL_LOG_ERROR || severity > MODEL_LOG_INFO;
    const std::int32_t level = isTrace ? LOG_LEVEL_TRACE : LOG_LEVEL_ERROR + severity;
    GetLogger().Log(level, DEVICE_MODEL_LOG_CONTEXT, {}, message, details);
}
