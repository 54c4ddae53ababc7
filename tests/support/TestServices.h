// The small device model as the classes of the DTM see it. Services that a test does not name do not exist.
#pragma once

#include "DeviceModel/IDeviceModel.h"
#include "tests/support/TestDeviceModel.h"

// Holds the model by reference and the services as plain pointers. It owns none of them, so they
// must outlive it.
struct TestServices : IDeviceModel {
    explicit TestServices(TestDeviceModel& testModel) : model(testModel) {}

    IParameters& GetParameters() override { return model.parameters; }
    // The simulated device itself serves as the communication service, so requests end at its
    // objects.
    CCommunicationService* GetCommunicationService() override { return &model.device; }
    IUIService* GetUIService() override { return uiService; }
    CUploadService* GetUploadService() override { return upload; }
    // Fixed at null, unlike the services with a field below.
    CObserveService* GetObserveService() override { return nullptr; }
    CDownloadService* GetDownloadService() override { return download; }
    CSynchroniseService* GetSynchroniseService() override { return nullptr; }
    CDocumentationService* GetDocumentationService() override { return nullptr; }
    IIdentificationService* GetIdentificationService() override { return identification; }
    CPersistenceService* GetPersistenceService() override { return nullptr; }
    CExportServiceBase* GetExportService() override { return nullptr; }
    IOperations* GetOperations() override { return nullptr; }
    COnlineConsistencyService* GetOnlineConsistencyService() override { return consistency; }
    ICommonServices& GetCommonServices() override { return model.services; }

    TestDeviceModel& model;
    // A test sets these after construction. The getters read them on each call, so a service may
    // also be assigned or removed later, and code that fetches it again sees the change.
    IUIService* uiService = nullptr;
    CUploadService* upload = nullptr;
    CDownloadService* download = nullptr;
    IIdentificationService* identification = nullptr;
    COnlineConsistencyService* consistency = nullptr;
};
