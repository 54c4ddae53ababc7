// The device comes to life once it is known which one it is.
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "fdt/PageProgIds.h"

namespace {

enum ApplicationId : std::int32_t { OFFLINE_PARAMETERIZE = 10, ONLINE_PARAMETERIZE = 12 };

}  // namespace

CDTMCoreImpl::CDTMCoreImpl() = default;

CDTMCoreImpl::~CDTMCoreImpl() = default;

CDTMCoreImpl::CStartedActuator::~CStartedActuator() {
    delete m_actuator.load();
}

void CDTMCoreImpl::CStartedActuator::Set(std::unique_ptr<CActuator> actuator) {
    delete m_actuator.exchange(actuator.release());
}

CActuator* CDTMCoreImpl::CStartedActuator::Require() const {
    CActuator* const actuator = m_actuator;
    if (actuator == nullptr)
        throw CBaseException(CLocation("CDTMCoreImpl::CStartedActuator"), ERROR_NOT_INITIALIZED);
    return actuator;
}

void CDTMCoreImpl::Callback_Initialize(CDeviceType& deviceType) {
    m_deviceTypeName = deviceType.GetVerInfo_Name();
    auto actuator = std::make_unique<CActuator>(*this, m_tag);
    ReadCapabilitiesFile(*actuator);
    InitializeDeviceModel(*actuator);
    RegisterUserInterfaces();
    m_tag.SetValue(m_deviceTypeName);

    CPersistenceManager& dataSet = GetPersistenceManager();
    dataSet.RegisterPersistenceObject(m_tag);
    dataSet.RegisterPersistenceObject(actuator->busInformation);
    dataSet.RegisterPersistenceObject(actuator->model.GetPersistenceService()->GetPersistence());
    RegisterForStateChanges();
    m_actuator.Set(std::move(actuator));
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

void CDTMCoreImpl::ReadCapabilitiesFile(CActuator& actuator) {
    CCffExtractor& capabilities = actuator.capabilities;
    if (!capabilities.Read(m_brandingManager.GetCFFFilePath(m_deviceTypeName)))
        throw CBaseException(CLocation("CDTMCoreImpl::Callback_Initialize"), ERROR_NOT_SPECIFIED,
                             u"Common Format File (CFF) cannot be parsed. The DTM cannot be started.");
    CFFH1AccessSynchron& access = actuator.access;
    access.RegisterVfdConnectKind(capabilities.GetVfdTag(2), FmsConnectKind::VcrSelectorForTag);
    access.RegisterVfdConnectKind(capabilities.GetVfdTag(1), FmsConnectKind::NmaAccess);
}

void CDTMCoreImpl::InitializeDeviceModel(CActuator& actuator) {
    CBaseLibraryInterfaces interfaces;
    interfaces.notification = this;
    interfaces.userInterfaces = &GetUIManager();
    interfaces.moduleFolder = m_moduleFolder;
    interfaces.deviceType = &GetDeviceType();
    interfaces.containerServices = this;
    interfaces.functionManager = &GetFunctionManager();
    interfaces.status = this;
    interfaces.userInfo = &GetUserInfo();

    actuator.description.SetDefaultEntryCode(m_settings.defaultEntryCode);
    CFFDeviceModel& model = actuator.model;
    model.Initialize(interfaces, OFFLINE_PAGE, ONLINE_PAGE);
    model.GetUIService()->SetBrandingManager(&m_brandingManager);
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
}
