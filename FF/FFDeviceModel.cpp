/*
 * Builds the services of a fieldbus device model and fills them from the device description.
 * Initialize stores what the services are constructed from, then starts the base class. The
 * DoCreate methods hand their services over and keep plain pointers to those needed later, so
 * communication has to exist before the operations. Callback_RunInitializers works on the finished
 * services and adds commands before the menus that ask for them.
 */
#include "FF/FFDeviceModel.h"

#include "DeviceModel/MenuBuilder.h"
#include "FF/FFExportService.h"
#include "FF/FFParameterDescriptionBuilder.h"
#include "foundation/CatchLadder.h"

void CFFDeviceModel::Initialize(const CBaseLibraryInterfaces& interfaces, const _bstr_t& offlineProgId,
                                const _bstr_t& onlineProgId) {
    // The tag and the copy of the interfaces come before the base is initialized, because the
    // communication and identification services are constructed from both.
    m_vfdTag = m_capabilities.GetVfdTag(2);
    m_baseLibraryInterfaces = std::make_unique<CBaseLibraryInterfaces>(interfaces);
    CDeviceModelBase::Initialize(interfaces.notification, UI_SERVICE_MENUS, offlineProgId, onlineProgId);
    // Dereferences the pointer that DoCreateCommunicationService sets, so this cannot move above
    // the call to the base.
    m_mibCache = std::make_unique<CFFMIBCache>(m_commonServices, m_parameters, *m_ffCommunication);
}

std::unique_ptr<CCommunicationService> CFFDeviceModel::DoCreateCommunicationService() {
    const CBaseLibraryInterfaces& interfaces = *m_baseLibraryInterfaces;
    auto service =
        std::make_unique<CFFCommunicationService>(m_commonServices, m_parameters, *interfaces.notification,
                                                  *interfaces.userInterfaces, *interfaces.status, m_access);
    // Shares the command assembler that Callback_RunInitializers fills later.
    m_viewService = std::make_unique<CFFViewService>(service->GetCommandAssembler(), *service, m_vfdTag);
    // Ownership leaves with the return value; this pointer is valid only while the receiver keeps
    // the service.
    m_ffCommunication = service.get();
    m_commonServices.GetDeviceModelLogger().LogInfo(u"Communication is up and running!");
    return service;
}

std::unique_ptr<IIdentificationService> CFFDeviceModel::DoCreateIdentificationService() {
    auto service = std::make_unique<CFFIdentificationService>(
        m_access, *m_baseLibraryInterfaces->notification, m_commonServices, m_vfdTag,
        m_capabilities.GetResourceBlock());
    m_commonServices.GetDeviceModelLogger().LogInfo(u"Identification Service is up and running!");
    return service;
}

void CFFDeviceModel::DoCreateOperations() {
    m_methodEnvironment = std::make_unique<CMethodEnvironment>();
    // The environment holds plain pointers taken now. A service that is created or replaced later
    // would not be seen by the operations.
    m_methodEnvironment->baseLibraryInterfaces = m_baseLibraryInterfaces.get();
    m_methodEnvironment->parameters = &m_parameters;
    m_methodEnvironment->communication = m_ffCommunication;
    m_methodEnvironment->commonServices = &m_commonServices;
    m_methodEnvironment->identificationService = m_identificationService.get();
    m_operations = std::make_unique<COperations>(*m_methodEnvironment);
    m_ffCommunication->SetOperations(m_operations.get());
    m_commonServices.GetDeviceModelLogger().LogInfo(u"Method Layer is up and ready!");
}

std::unique_ptr<CExportServiceBase> CFFDeviceModel::DoCreateExportService(IDTMNotification&) {
    return std::make_unique<CFFExportService>(m_commonServices, m_parameters, m_channels,
                                              *m_baseLibraryInterfaces->deviceType);
}

std::unique_ptr<IParameterDescriptionBuilder> CFFDeviceModel::DoCreateParameterDescriptionBuilder() {
    return std::make_unique<CFFParameterDescriptionBuilder>();
}

void CFFDeviceModel::Callback_RunInitializers(CDeviceType*) {
    WithLocation("CFFDeviceModel::Callback_RunInitializers", [&] {
        // The cast to a reference throws if the UI service is no menu builder, before anything has
        // been added.
        auto& menus = dynamic_cast<CMenuBuilder&>(*m_uiService);
        CCommandSelector& commands = m_ffCommunication->GetCommandSelector();
        m_description.AddCommands(m_ffCommunication->GetCommandAssembler(), commands, m_vfdTag,
                                  m_capabilities);
        // The menus ask the selector which ids can be read, so AddCommands has to run first.
        m_description.AddMenus(menus, [&](std::uint32_t id) { return commands.HasReadCommand(id); });
        m_description.AddParameters(*m_onlineDataSet, &m_commonServices, *m_operations, menus);
        // The offline parameters get no common services; otherwise both data sets are filled
        // alike.
        m_description.AddParameters(*m_offlineDataSet, nullptr, *m_operations, menus);
        m_description.AddViews(*m_viewService);
        m_description.AddTransferLists(*m_uploadService, *m_downloadService);
        // The cast is unchecked and relies on DoCreateIdentificationService creating exactly this
        // class.
        static_cast<CFFIdentificationService&>(*m_identificationService)
            .SetExpectedIdentity(m_description.GetIdentity(m_capabilities.GetDeviceType()));
    });
}
