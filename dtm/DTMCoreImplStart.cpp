// The device comes to life once it is known which one it is.
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "fdt/PageProgIds.h"

namespace {

enum ApplicationId : std::int32_t { OFFLINE_PARAMETERIZE = 10, ONLINE_PARAMETERIZE = 12 };

}  // namespace

CDTMCoreImpl::CDTMCoreImpl() : m_actuator(std::make_unique<CActuator>(*this, m_tag)) {}

CDTMCoreImpl::~CDTMCoreImpl() = default;

void CDTMCoreImpl::Callback_Initialize(CDeviceType& deviceType) {
    m_deviceTypeName = deviceType.GetVerInfo_Name();
    // The next try begins with a new actuator, not with half of this one.
    WithReport(
        "CDTMCoreImpl::Callback_Initialize",
        [this](const CBaseException&) { m_actuator = std::make_unique<CActuator>(*this, m_tag); },
        [this] {
            ReadCapabilitiesFile();
            InitializeDeviceModel();
        });
    RegisterUserInterfaces();
    m_tag.SetValue(m_deviceTypeName);

    CPersistenceManager& dataSet = GetPersistenceManager();
    dataSet.RegisterPersistenceObject(m_tag);
    dataSet.RegisterPersistenceObject(m_actuator->busInformation);
    dataSet.RegisterPersistenceObject(m_actuator->model.GetPersistenceService()->GetPersistence());
    RegisterForStateChanges();
    m_closure.reset();
}

void CDTMCoreImpl::RegisterUserInterfaces() {
    CFunctionManagerImpl& functions = GetFunctionManager();
    functions.AddStandardFunction(FUNCTION_OFFLINE, OFFLINE_PARAMETERIZE, OFFLINE_PAGE, AVAILABLE_ALWAYS,
                                  true);
    functions.AddStandardFunction(FUNCTION_ONLINE, ONLINE_PARAMETERIZE, ONLINE_PAGE,
                                  AVAILABLE_WITH_COMMUNICATION, true);
    functions.AddActiveXFunction(FUNCTION_ABOUT, u"DTMCOREIMPL_ABOUTDTM_FUNCTION_LABEL", ABOUT_PAGE,
                                 AVAILABLE_ALWAYS, false);
}

void CDTMCoreImpl::ReadCapabilitiesFile() {
    CCffExtractor& capabilities = m_actuator->capabilities;
    if (!capabilities.Read(m_brandingManager.GetCFFFilePath(m_deviceTypeName)))
        throw CBaseException(CLocation("CDTMCoreImpl::Callback_Initialize"), ERROR_NOT_SPECIFIED,
                             u"Common Format File (CFF) cannot be parsed. The DTM cannot be started.");
    CFFH1AccessSynchron& access = m_actuator->access;
    access.RegisterVfdConnectKind(capabilities.GetVfdTag(2), FmsConnectKind::VcrSelectorForTag);
    access.RegisterVfdConnectKind(capabilities.GetVfdTag(1), FmsConnectKind::NmaAccess);
}

void CDTMCoreImpl::InitializeDeviceModel() {
    CBaseLibraryInterfaces interfaces;
    interfaces.notification = this;
    interfaces.userInterfaces = &GetUIManager();
    interfaces.moduleFolder = m_moduleFolder;
    interfaces.deviceType = &GetDeviceType();
    interfaces.containerServices = this;
    interfaces.functionManager = &GetFunctionManager();
    interfaces.status = this;
    interfaces.publisher = &GetPersistenceManager();
    interfaces.userInfo = &GetUserInfo();

    m_actuator->description.SetDefaultEntryCode(m_settings.defaultEntryCode);
    CFFDeviceModel& model = m_actuator->model;
    model.Initialize(interfaces, OFFLINE_PAGE, ONLINE_PAGE);
    model.GetUIService()->SetBrandingManager(&m_brandingManager);
    model.GetUIService()->SetValueAgeLimit(10);
    model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE).AddUserInterfaceName(OBSERVE_PAGE);
    CDocumentationService& documentation = *model.GetDocumentationService();
    documentation.RegisterUserInterfaceDocumentation(FUNCTION_OFFLINE, DATA_SET_OFFLINE, u"Offline UI",
                                                     u"offline section");
    documentation.RegisterUserInterfaceDocumentation(FUNCTION_ONLINE, DATA_SET_ONLINE, u"Online UI",
                                                     u"online section");
    m_brandingManager.SetDeviceTypeName(m_deviceTypeName);
    model.GetSynchroniseService()->SetSynchronizerCallback(this);
}

void CDTMCoreImpl::RegisterForStateChanges() {
    CStateTracker& tracker = GetStateMachine().GetStateTracker();
    tracker.RegisterTransition(DTMState::CommunicationSet, DTMState::Configured, *this);
    tracker.RegisterTransition(DTMState::Configured, DTMState::CommunicationSet, *this);
    tracker.RegisterTransition(DTMState::Running, DTMState::Configured, *this);
    tracker.RegisterTransition(DTMState::Online, DTMState::CommunicationSet, *this);
}
