/*
 * Brings a device model up in one fixed order, and logs and signals what fails. Initialize checks
 * the outside interfaces, then CreateAll builds the data sets, the communication and
 * identification services, the FDT services, operations, export and UI service, and last the
 * working copies, the untransferred settings and the online consistency service. Derived models
 * supply their parts through the virtual functions called on the way. Later steps use what former
 * ones stored in the members, so moving a step can leave another with a null pointer.
 */
#include "DeviceModel/DeviceModelBase.h"

#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/UIService.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"

namespace {

// Turns a pointer into a reference or throws, so the code behind it needs no null test. A null
// status fails with the text "The status is NULL"; the location names Initialize for every caller.
template <class T>
T& Require(T* object, const OLECHAR* name) {
    if (object == nullptr)
        throw CBaseException(CLocation("CDeviceModelBase::Initialize"), ERROR_NOT_SPECIFIED,
                             name + _bstr_t(u" is NULL"));
    return *object;
}

}  // namespace

CDeviceModelBase::~CDeviceModelBase() {
    // The members are destroyed after this body, so the logger in m_commonServices can still be
    // used.
    GiveBack("CDeviceModelBase::~CDeviceModelBase", [this] { LogInfo(u"Shutting down Device Model ..."); });
}

void CDeviceModelBase::Initialize(IDTMNotification* dtmBase, std::int32_t uiServiceKind,
                                  const _bstr_t& offlineProgId, const _bstr_t& onlineProgId) {
    // This failure is only logged: ReportCreation reads m_baseLibraryInterfaces to signal the
    // frame, and that pointer may be what is missing.
    const auto report = [this](const CBaseException& error) {
        LogInfo(u"Device Model can not be initialized because " + error.GetDetails() + u"!");
    };
    WithReport("CDeviceModelBase::Initialize", report, [&] {
        Require(m_baseLibraryInterfaces.get(), u"m_pBaseLibraryInterfaces");
        Require(dtmBase, u"pDTMBase");
    });
    LogInfo(u"Initializing Device Model!");
    ReportCreation("CDeviceModelBase::Initialize", u"Could not create Device Model",
                   u"ERROR_CREATING_DEVICE_MODEL",
                   [&] { CreateAll(*dtmBase, uiServiceKind, offlineProgId, onlineProgId); });
    LogInfo(u"Device Model is up and running!");
}

template <class Body>
void CDeviceModelBase::ReportCreation(const CLocation& here, const OLECHAR* message, const OLECHAR* textKey,
                                      Body body) {
    const auto report = [&](const CBaseException& error) {
        // Message and details go on separate lines; without details the message stands alone, with
        // no trailing line break.
        const _bstr_t separator = error.GetDetails().empty() ? u"" : u"\n";
        m_commonServices.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, message,
                                                    error.GetMessage() + separator + error.GetDetails());
        if (IDTMNotification* const notification = m_baseLibraryInterfaces->notification)
            notification->SignalError(Translate(textKey));
    };
    WithReport(here, report, body);
}

// Runs inside the ReportCreation of Initialize, so a failure in the operations or the export
// service is reported twice: with its own text here, then with the general one as it passes on.
void CDeviceModelBase::CreateAll(IDTMNotification& dtmBase, std::int32_t uiServiceKind,
                                 const _bstr_t& offlineProgId, const _bstr_t& onlineProgId) {
    WithLocation("CDeviceModelBase::CreateCore", [&] { CreateCore(offlineProgId, onlineProgId); });
    WithLocation("CDeviceModelBase::CreateCommunicationService",
                 [&] { m_communicationService = DoCreateCommunicationService(); });
    WithLocation("CDeviceModelBase::CreateIdentificationService",
                 [&] { m_identificationService = DoCreateIdentificationService(); });
    WithLocation("CDeviceModelBase::CreateFDTServices", [&] { CreateFDTServices(dtmBase); });
    ReportCreation("CDeviceModelBase::CreateOperations", u"Could not create operations",
                   u"ERROR_CREATING_OPERATIONS", [&] { CreateOperations(); });
    ReportCreation("CDeviceModelBase::CreateExportService", u"Could not create Export Service",
                   u"ERROR_CREATING_EXPORT_SERVICE",
                   [&] { m_exportService = DoCreateExportService(dtmBase); });
    WithLocation("CDeviceModelBase::CreateUIService", [&] { CreateUIService(uiServiceKind, dtmBase); });
    // At this point the data sets, services and operations have had their turn. The working
    // copies, m_untransferredSettings and m_onlineConsistencyService do not exist yet, so an
    // override must not rely on them.
    Callback_RunInitializers(m_baseLibraryInterfaces->deviceType);
    CreateWorkingCopies();
    FindUntransferredSettings();
    WithLocation("CDeviceModelBase::CreateOnlineConsistencyService",
                 [&] { CreateOnlineConsistencyService(dtmBase); });
}

std::unique_ptr<CVirtualMemory> CDeviceModelBase::CreateDataSet(const OLECHAR* name, bool isOnline,
                                                                const _bstr_t& progId) {
    auto dataSet = std::make_unique<CVirtualMemory>(m_commonServices, name, isOnline);
    dataSet->SetNotificationSink(m_baseLibraryInterfaces->userInterfaces);
    dataSet->AddUserInterfaceName(progId);
    return dataSet;
}

void CDeviceModelBase::CreateCore(const _bstr_t& offlineProgId, const _bstr_t& onlineProgId) {
    m_onlineDataSet = CreateDataSet(u"OnlineParameters", true, onlineProgId);
    LogInfo(u"Diagnosis Parameters are up and running!");
    m_offlineDataSet = CreateDataSet(u"OfflineParameters", false, offlineProgId);
    LogInfo(u"Configuration Parameters are up and running!");
    m_parameters.AddVirtualMemory(*m_onlineDataSet, DATA_SET_ONLINE);
    m_parameters.AddVirtualMemory(*m_offlineDataSet, DATA_SET_OFFLINE);
    // Both sets are registered under their ids before one is selected; the model starts with the
    // online set.
    m_parameters.SelectVirtualMemory(DATA_SET_ONLINE);
}

void CDeviceModelBase::CreateFDTServices(IDTMNotification& dtmBase) {
    const CBaseLibraryInterfaces& interfaces = *m_baseLibraryInterfaces;
    ICommunication& communication = Require(m_communicationService.get(), u"The communication service");
    // Created first, because the environment below passes it on as storedValues.
    m_persistenceService = std::make_unique<CPersistenceService>(m_parameters);
    // The environment is a temporary that ends with this call. An override may hand on the objects
    // it refers to, but must not keep a reference to the environment itself.
    CreateUpDownloadServices({
        .communication = communication,
        .parameters = m_parameters,
        .commonServices = m_commonServices,
        .notification = dtmBase,
        .identificationService = Require(m_identificationService.get(), u"The identification service"),
        .status = Require(interfaces.status, u"The status"),
        .storedValues = *m_persistenceService,
        .containerServices = Require(interfaces.containerServices, u"The container services"),
    });
    CreateObserveService({m_parameters, Require(interfaces.userInterfaces, u"The UI manager")});
    m_documentationService =
        std::make_unique<CDocumentationService>(m_commonServices, m_parameters, communication, interfaces);
    LogInfo(u"FDT Services are up and running!");
}

void CDeviceModelBase::CreateUpDownloadServices(const CUpDownLoadEnvironment& environment) {
    m_uploadService = std::make_unique<CUploadService>(environment);
    m_downloadService = std::make_unique<CDownloadService>(environment);
    m_synchroniseService = std::make_unique<CSynchroniseService>(
        environment.parameters, environment.containerServices, *m_downloadService, *m_uploadService);
}

void CDeviceModelBase::CreateObserveService(const CObserveEnvironment& environment) {
    m_observeService = std::make_unique<CObserveService>(environment.parameters, environment.userInterfaces);
}

void CDeviceModelBase::CreateOperations() {
    DoCreateOperations();
    // The derived model may create neither an environment nor operations; m_operations.get() is
    // then null, and the UI service is given that null pointer too.
    if (m_methodEnvironment != nullptr)
        m_methodEnvironment->operations = m_operations.get();
}

// A kind other than the two leaves m_uiService null. The description builder is then dropped, and
// the documentation service and the method environment receive null.
void CDeviceModelBase::CreateUIService(std::int32_t kind, IDTMNotification& dtmBase) {
    if (kind == UI_SERVICE_LAYOUT_FILE)
        m_uiService =
            std::make_unique<CUIService>(m_parameters, m_commonServices, m_operations.get(), dtmBase,
                                         m_baseLibraryInterfaces->moduleFolder + m_layoutFileName);
    else if (kind == UI_SERVICE_MENUS)
        m_uiService = std::make_unique<CMenuBuilder>(m_parameters, m_commonServices, m_operations.get());
    auto descriptionBuilder = DoCreateParameterDescriptionBuilder();
    if (m_uiService != nullptr && descriptionBuilder != nullptr)
        m_uiService->SetParameterDescriptionBuilder(std::move(descriptionBuilder));
    LogInfo(u"UI Service is up and running!");
    m_documentationService->SetUIService(m_uiService.get());
    if (m_methodEnvironment != nullptr)
        m_methodEnvironment->uiService = m_uiService.get();
}

void CDeviceModelBase::CreateWorkingCopies() {
    // The cast gives null when there is no UI service or it builds no menus. The context is set
    // before the working copy is created, and only for the offline set.
    m_offlineDataSet->SetUpdaterContext(dynamic_cast<IMenuBuilder*>(m_uiService.get()));
    m_offlineDataSet->CreateWorkingCopy();
    m_onlineDataSet->CreateWorkingCopy();
}

void CDeviceModelBase::FindUntransferredSettings() {
    auto* const menus = dynamic_cast<IMenuBuilder*>(m_uiService.get());
    // Without menus m_untransferredSettings stays null, and the documentation then treats all
    // offline values as known.
    if (menus == nullptr)
        return;
    // Dereferences both services, so an override of CreateUpDownloadServices must have created
    // them.
    m_untransferredSettings =
        std::make_unique<CUntransferredSettings>(m_parameters, *menus, *m_uploadService, *m_downloadService);
    m_downloadService->SetUntransferredSettings(m_untransferredSettings.get());
    m_documentationService->SetUntransferredSettings(m_untransferredSettings.get());
}

void CDeviceModelBase::CreateOnlineConsistencyService(IDTMNotification& dtmBase) {
    m_onlineConsistencyService = std::make_unique<COnlineConsistencyService>(
        *m_communicationService, *m_onlineDataSet, dtmBase, *m_baseLibraryInterfaces->userInterfaces);
}
