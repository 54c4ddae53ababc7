// The numbers by which user controls name what they show.
#pragma once

#include "DeviceModel/ParameterTypes.h"

// Numbers that mean no data set stay as they are, and are refused where a data set is looked up.
constexpr std::int32_t MapParameterSet(std::int32_t dataSource) {
    switch (dataSource) {
        case 0:
        case 4:
        case 11:
            return DATA_SET_ONLINE;
        default:
            return dataSource;
    }
}

// Whether requests are for the device itself.
constexpr bool IsDeviceDataSource(std::int32_t dataSource) {
    return dataSource == 0 || dataSource == 2;
}
