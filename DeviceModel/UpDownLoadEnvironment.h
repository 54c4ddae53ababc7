// What the services that move data between the device and the data sets are built with.
#pragma once

class CPersistenceService;
class ICommonServices;
class ICommunication;
class IContainerServices;
class IDTMNotification;
class IDTMStatus;
class IIdentificationService;
class IParameters;

struct CUpDownLoadEnvironment {
    ICommunication& communication;
    IParameters& parameters;
    ICommonServices& commonServices;
    IDTMNotification& notification;
    IIdentificationService& identificationService;
    IDTMStatus& status;
    CPersistenceService& storedValues;
    IContainerServices& containerServices;
};
