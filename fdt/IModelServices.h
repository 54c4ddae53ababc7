// What the device model needs of the managers of user interfaces and of functions.
#pragma once

#include "platform/BStr.h"

// Notices are only queued: a caller may hold the lock of the parameter model.
class IUINotification {
public:
    virtual ~IUINotification() = default;
    virtual void NotifyAll(std::int32_t event, const _bstr_t& text) = 0;
    // For the one user control that is registered under the ProgID; unknown ones are ignored.
    virtual void NotifyControl(const _bstr_t& progId, std::int32_t event, const _bstr_t& text) = 0;
};

class IFunctionInformation {
public:
    virtual ~IFunctionInformation() = default;
    // Throws unless the function is enabled or, for printing, printable.
    virtual void CheckFunctionAvailable(std::int32_t id, bool forPrinting) = 0;
    virtual _bstr_t BuildFunctionCall(std::int32_t id, bool check = false, std::int32_t operationPhase = 0,
                                      std::int32_t applicationId = 0) = 0;
    virtual _bstr_t FindActiveXProgId(const _bstr_t& functionCall) = 0;
};
