// The device model of a device on the fieldbus.
#pragma once

#include "DeviceModel/DeviceModelBase.h"
#include "FF/FFCommunicationService.h"
#include "FF/FFMIBCache.h"
#include "FF/FFViewService.h"
#include "FF/IDeviceDescription.h"

class IChannelAdministration;

class CFFDeviceModel : public CDeviceModelBase {
public:
    // All of it belongs to the DTM and outlives the device model.
    CFFDeviceModel(CFFH1AccessSynchron& access, const CCffExtractor& capabilities,
                   IChannelAdministration& channels, IDeviceDescription& description)
        : m_access(access), m_capabilities(capabilities), m_channels(channels), m_description(description) {}

    // Once, after the capabilities file has been read. The interfaces must be complete.
    void Initialize(const CBaseLibraryInterfaces& interfaces, const _bstr_t& offlineProgId,
                    const _bstr_t& onlineProgId);

    // All are null until then.
    IFFCommunication* GetFFCommunication() { return m_ffCommunication; }
    CFFViewService* GetViewService() { return m_viewService.get(); }
    CFFMIBCache* GetMIBCache() { return m_mibCache.get(); }

protected:
    std::unique_ptr<CCommunicationService> DoCreateCommunicationService() override;
    std::unique_ptr<IIdentificationService> DoCreateIdentificationService() override;
    void DoCreateOperations() override;
    std::unique_ptr<CExportServiceBase> DoCreateExportService(IDTMNotification& dtmBase) override;
    std::unique_ptr<IParameterDescriptionBuilder> DoCreateParameterDescriptionBuilder() override;
    void Callback_RunInitializers(CDeviceType* deviceType) override;

private:
    CFFH1AccessSynchron& m_access;
    const CCffExtractor& m_capabilities;
    IChannelAdministration& m_channels;
    IDeviceDescription& m_description;
    _bstr_t m_vfdTag;                                      // of the device's blocks
    CFFCommunicationService* m_ffCommunication = nullptr;  // one of the services of the base
    std::unique_ptr<CFFViewService> m_viewService;
    std::unique_ptr<CFFMIBCache> m_mibCache;
};
