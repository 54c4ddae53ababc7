// The device model as the rest of the DTM sees it.
#pragma once

#include "foundation/Exception.h"

class CCommunicationService;
class CDocumentationService;
class CDownloadService;
class CExportServiceBase;
class CObserveService;
class COnlineConsistencyService;
class CPersistenceService;
class CSynchroniseService;
class CUploadService;
class ICommonServices;
class IIdentificationService;
class IOperations;
class IParameters;
class IUIService;

// A service is null until the device model has started.
class IDeviceModel {
public:
    virtual ~IDeviceModel() = default;
    virtual IParameters& GetParameters() = 0;
    virtual CCommunicationService* GetCommunicationService() = 0;
    virtual IUIService* GetUIService() = 0;
    virtual CUploadService* GetUploadService() = 0;
    virtual CObserveService* GetObserveService() = 0;
    virtual CDownloadService* GetDownloadService() = 0;
    virtual CSynchroniseService* GetSynchroniseService() = 0;
    virtual CDocumentationService* GetDocumentationService() = 0;
    virtual IIdentificationService* GetIdentificationService() = 0;
    virtual CPersistenceService* GetPersistenceService() = 0;
    virtual CExportServiceBase* GetExportService() = 0;
    virtual IOperations* GetOperations() = 0;
    virtual COnlineConsistencyService* GetOnlineConsistencyService() = 0;
    virtual ICommonServices& GetCommonServices() = 0;
};

// Refuses whoever needs a service that there is not.
template <class Service>
Service& RequireService(const CLocation& here, Service* service) {
    if (service == nullptr)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    return *service;
}
