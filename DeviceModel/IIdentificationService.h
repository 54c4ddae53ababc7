#pragma once

#include "platform/BStr.h"

class IIdentificationService {
public:
    virtual ~IIdentificationService() = default;
    // Asks the device. Throws only when others keep it to themselves.
    virtual bool IsExpectedDeviceTypeConnected() = 0;
    // Whether the last check has found another device, and not silence.
    virtual bool HasFoundAnotherDevice() = 0;
    // Why the last check failed, for the user.
    virtual _bstr_t GetLastErrorText() = 0;
};
