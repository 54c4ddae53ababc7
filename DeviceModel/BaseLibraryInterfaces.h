// The DTM's objects that the device model and its services work with. They live as long as the DTM.
#pragma once

#include "platform/BStr.h"

class CDeviceType;
class CUserInfo;
class IContainerServices;
class IDTMNotification;
class IDTMStatus;
class IFunctionInformation;
class IParameters;
class IUINotification;

struct CBaseLibraryInterfaces {
    virtual ~CBaseLibraryInterfaces() = default;

    IDTMNotification* notification = nullptr;
    IUINotification* userInterfaces = nullptr;
    _bstr_t moduleFolder;
    CDeviceType* deviceType = nullptr;
    IContainerServices* containerServices = nullptr;
    IFunctionInformation* functionManager = nullptr;
    IDTMStatus* status = nullptr;
    const CUserInfo* userInfo = nullptr;
};

struct CObserveEnvironment {
    IParameters& parameters;
    IUINotification& userInterfaces;
};
