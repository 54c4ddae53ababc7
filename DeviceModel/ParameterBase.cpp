#include "DeviceModel/ParameterBase.h"

#include <chrono>

std::int64_t GetCurrentTimeStamp() {
    using namespace std::chrono;
    return duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
}
