// A device model that is started in earnest, over a simulated device. Derived ones fill it.
#pragma once

#include "DeviceModel/DeviceModelBase.h"
#include "tests/support/SimulatedDevice.h"
#include "tests/support/TestDtm.h"

// Runs a device model on a simulated device instead of a real connection. The constructor collects
// the interfaces that the model needs, Start initializes it with them, and the factory overrides
// supply the services. The identification service always reports the expected device, so tests
// need not simulate any identification.
class ConnectedDevice : public IIdentificationService {
public:
    bool IsExpectedDeviceTypeConnected() override { return true; }
    bool HasFoundAnotherDevice() override { return false; }
    _bstr_t GetLastErrorText() override { return {}; }
};

class SmallDeviceModel : public CDeviceModelBase {
public:
    // Only the addresses are kept, so both objects have to outlive the model.
    SmallDeviceModel(IDTMNotification& notification, IUINotification& userInterfaces) {
        m_baseLibraryInterfaces = std::make_unique<CBaseLibraryInterfaces>();
        m_baseLibraryInterfaces->notification = &notification;
        m_baseLibraryInterfaces->userInterfaces = &userInterfaces;
        m_baseLibraryInterfaces->containerServices = &m_container;
        m_baseLibraryInterfaces->status = &m_status;
    }
    // Apart from the constructor, because virtual calls made there would not reach the overrides
    // of a derived model.
    void Start(std::int32_t uiServiceKind = UI_SERVICE_MENUS) {
        Initialize(m_baseLibraryInterfaces->notification, uiServiceKind, u"Offline.UICtrl", u"Online.UICtrl");
    }
    // The cast holds as long as DoCreateCommunicationService makes a SimulatedDevice; a derived
    // model that overrides it must keep to that class.
    SimulatedDevice& GetDevice() { return static_cast<SimulatedDevice&>(*m_communicationService); }

protected:
    std::unique_ptr<CCommunicationService> DoCreateCommunicationService() override {
        return std::make_unique<SimulatedDevice>(m_commonServices, m_parameters,
                                                 *m_baseLibraryInterfaces->notification,
                                                 *m_baseLibraryInterfaces->userInterfaces);
    }
    std::unique_ptr<IIdentificationService> DoCreateIdentificationService() override {
        return std::make_unique<ConnectedDevice>();
    }
    std::unique_ptr<CExportServiceBase> DoCreateExportService(IDTMNotification&) override {
        return std::make_unique<CExportServiceBase>(m_commonServices, m_parameters);
    }

private:
    TestContainer m_container;
    TestStatus m_status;
};
