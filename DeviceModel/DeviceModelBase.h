// Creates the data sets and all services of a device model in their order, and owns them.
#pragma once

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/CommunicationService.h"
#include "DeviceModel/DocumentationService.h"
#include "DeviceModel/DownloadService.h"
#include "DeviceModel/ExportServiceBase.h"
#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IIdentificationService.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/ObserveService.h"
#include "DeviceModel/OnlineConsistencyService.h"
#include "DeviceModel/Operations.h"
#include "DeviceModel/Parameters.h"
#include "DeviceModel/PersistenceService.h"
#include "DeviceModel/SynchroniseService.h"
#include "DeviceModel/UntransferredSettings.h"
#include "DeviceModel/UploadService.h"
#include "DeviceModel/VirtualMemory.h"

enum UIServiceKind : std::int32_t { UI_SERVICE_LAYOUT_FILE = 0, UI_SERVICE_MENUS = 1 };

class CDeviceModelBase : public IDeviceModel {
public:
    IParameters& GetParameters() override { return m_parameters; }
    CCommunicationService* GetCommunicationService() override { return m_communicationService.get(); }
    IUIService* GetUIService() override { return m_uiService.get(); }
    CUploadService* GetUploadService() override { return m_uploadService.get(); }
    CObserveService* GetObserveService() override { return m_observeService.get(); }
    CDownloadService* GetDownloadService() override { return m_downloadService.get(); }
    CSynchroniseService* GetSynchroniseService() override { return m_synchroniseService.get(); }
    CDocumentationService* GetDocumentationService() override { return m_documentationService.get(); }
    IIdentificationService* GetIdentificationService() override { return m_identificationService.get(); }
    CPersistenceService* GetPersistenceService() override { return m_persistenceService.get(); }
    CExportServiceBase* GetExportService() override { return m_exportService.get(); }
    IOperations* GetOperations() override { return m_operations.get(); }
    COnlineConsistencyService* GetOnlineConsistencyService() override {
        return m_onlineConsistencyService.get();
    }
    ICommonServices& GetCommonServices() override { return m_commonServices; }

    ~CDeviceModelBase() override;

protected:
    // Once, after the derived model has set its base-library interfaces. A failure is logged, reported to the
    // frame and thrown; what was created stays until the destructor.
    void Initialize(IDTMNotification* dtmBase, std::int32_t uiServiceKind, const _bstr_t& offlineProgId,
                    const _bstr_t& onlineProgId);

    // The derived model creates its services here, in this order.
    virtual std::unique_ptr<CCommunicationService> DoCreateCommunicationService() = 0;
    virtual std::unique_ptr<IIdentificationService> DoCreateIdentificationService() = 0;
    virtual void DoCreateOperations() {}  // the method environment and the operations, when there are methods
    virtual std::unique_ptr<CExportServiceBase> DoCreateExportService(IDTMNotification& dtmBase) = 0;
    // None: the UI service keeps its own.
    virtual std::unique_ptr<IParameterDescriptionBuilder> DoCreateParameterDescriptionBuilder() {
        return nullptr;
    }
    virtual void CreateUpDownloadServices(const CUpDownLoadEnvironment& environment);
    virtual void CreateObserveService(const CObserveEnvironment& environment);
    virtual void Callback_RunInitializers(CDeviceType*) {}

    // Destroyed from the last to the first: each uses only what stands above it.
    CCommonServices m_commonServices;
    std::unique_ptr<CBaseLibraryInterfaces> m_baseLibraryInterfaces;
    CParameters m_parameters;
    std::unique_ptr<CMethodEnvironment> m_methodEnvironment;
    std::unique_ptr<IOperations> m_operations;
    std::unique_ptr<CVirtualMemory> m_onlineDataSet;
    std::unique_ptr<CVirtualMemory> m_offlineDataSet;
    std::unique_ptr<CCommunicationService> m_communicationService;
    std::unique_ptr<IIdentificationService> m_identificationService;
    std::unique_ptr<CPersistenceService> m_persistenceService;
    std::unique_ptr<CUntransferredSettings> m_untransferredSettings;
    std::unique_ptr<CUploadService> m_uploadService;
    std::unique_ptr<CDownloadService> m_downloadService;
    std::unique_ptr<CSynchroniseService> m_synchroniseService;
    std::unique_ptr<CObserveService> m_observeService;
    std::unique_ptr<CDocumentationService> m_documentationService;
    std::unique_ptr<CExportServiceBase> m_exportService;
    std::unique_ptr<IUIService> m_uiService;
    std::unique_ptr<COnlineConsistencyService> m_onlineConsistencyService;
    _bstr_t m_layoutFileName;  // for the UI service that reads its layouts from a file

private:
    void CreateAll(IDTMNotification& dtmBase, std::int32_t uiServiceKind, const _bstr_t& offlineProgId,
                   const _bstr_t& onlineProgId);
    void CreateCore(const _bstr_t& offlineProgId, const _bstr_t& onlineProgId);
    std::unique_ptr<CVirtualMemory> CreateDataSet(const OLECHAR* name, bool isOnline, const _bstr_t& progId);
    void CreateFDTServices(IDTMNotification& dtmBase);
    void CreateOperations();
    void CreateUIService(std::int32_t kind, IDTMNotification& dtmBase);
    void CreateWorkingCopies();
    void FindUntransferredSettings();
    void CreateOnlineConsistencyService(IDTMNotification& dtmBase);
    void LogInfo(const _bstr_t& message) { m_commonServices.GetDeviceModelLogger().LogInfo(message); }
    // Runs one step of the start-up; its failure is logged and the frame is told.
    template <class Body>
    void ReportCreation(const CLocation& here, const OLECHAR* message, const OLECHAR* textKey, Body body);
};
