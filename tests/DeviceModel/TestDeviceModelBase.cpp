#include <gtest/gtest.h>

#include "DeviceModel/DeviceModelBase.h"
#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/UIService.h"
#include "foundation/LanguageSupport.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/TestDeviceModel.h"
#include "tests/support/TestDtm.h"

namespace {

class ConnectedDevice : public IIdentificationService {
public:
    bool IsExpectedDeviceTypeConnected() override { return true; }
    _bstr_t GetLastErrorText() override { return {}; }
};

// Remembers the menus that it was given.
class ContextUpdater : public CUpdaterBase {
public:
    ContextUpdater(IVirtualMemory& memory, std::vector<IMenuBuilder*>& contexts)
        : CUpdaterBase(memory, nullptr), m_contexts(contexts) {}
    void Update() override { m_contexts.push_back(m_context); }

private:
    std::vector<IMenuBuilder*>& m_contexts;
};

class SmallDeviceModel : public CDeviceModelBase {
public:
    explicit SmallDeviceModel(const CBaseLibraryInterfaces& interfaces) {
        m_baseLibraryInterfaces = std::make_unique<CBaseLibraryInterfaces>(interfaces);
    }
    void Start(IDTMNotification* dtmBase, std::int32_t uiServiceKind) {
        Initialize(dtmBase, uiServiceKind, u"Offline.UICtrl", u"Online.UICtrl");
    }
    void RemoveInterfaces() { m_baseLibraryInterfaces.reset(); }

    bool exportFails = false;
    std::vector<IMenuBuilder*> contexts;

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
        if (exportFails)
            throw CBaseException(CLocation("Export"), u"no export", {});
        return std::make_unique<CExportServiceBase>(m_commonServices, m_parameters);
    }
    void Callback_RunInitializers(CDeviceType*) override {
        for (CVirtualMemory* const memory : {m_onlineDataSet.get(), m_offlineDataSet.get()}) {
            auto parameter = std::make_unique<CUInt8Parameter>(*memory, 1, u"LEVEL");
            parameter->AddUpdater(std::make_unique<ContextUpdater>(*memory, contexts));
            memory->AddParameter(std::move(parameter));
        }
    }
};

class DeviceModelBase : public testing::Test {
protected:
    DeviceModelBase() {
        m_interfaces.notification = &m_notification;
        m_interfaces.userInterfaces = &m_userInterfaces;
        m_interfaces.containerServices = &m_container;
        m_interfaces.status = &m_status;
        m_interfaces.publisher = &m_publisher;
    }

    RecordingNotification m_notification;
    RecordingUserInterfaces m_userInterfaces;
    TestContainer m_container;
    TestStatus m_status;
    TestPublisher m_publisher;
    CBaseLibraryInterfaces m_interfaces;
};

TEST_F(DeviceModelBase, StartsWithEveryKindOfUserInterface) {
    for (const std::int32_t kind : {0, 1, 2}) {
        SmallDeviceModel model(m_interfaces);
        model.Start(&m_notification, kind);
        IUIService* const service = model.GetUIService();
        EXPECT_EQ(dynamic_cast<CUIService*>(service) != nullptr, kind == UI_SERVICE_LAYOUT_FILE);
        EXPECT_EQ(service == nullptr, kind == 2);
        // Only the updaters of the offline data set run, and they know the menus when there are any.
        EXPECT_EQ(model.contexts, std::vector<IMenuBuilder*>{dynamic_cast<CMenuBuilder*>(service)});
        EXPECT_EQ(dynamic_cast<CMenuBuilder*>(service) != nullptr, kind == UI_SERVICE_MENUS);
    }
}

TEST_F(DeviceModelBase, EditsAfterTheStartGoToWorkingCopies) {
    SmallDeviceModel model(m_interfaces);
    model.Start(&m_notification, UI_SERVICE_MENUS);
    IParameters& parameters = model.GetParameters();
    EXPECT_EQ(parameters.GetCurrentKind(), DATA_SET_ONLINE);
    for (const std::int32_t kind : {DATA_SET_OFFLINE, DATA_SET_ONLINE}) {
        IVirtualMemory& memory = parameters.GetVirtualMemory(kind);
        memory.GetPrimitiveParameter(1).GetValueWrapper().SetUInt8(7);
        EXPECT_EQ(memory.GetModifiedParameters().size(), 1u);
    }
    EXPECT_EQ(m_userInterfaces.Take(),
              (std::vector<std::string>{"Offline.UICtrl 2100 1", "Online.UICtrl 2100 1"}));
}

TEST_F(DeviceModelBase, ReportsWhyItCannotStart) {
    const CapturedLog log;
    SmallDeviceModel model(m_interfaces);
    EXPECT_ERROR(model.Start(nullptr, UI_SERVICE_MENUS), ERROR_NOT_SPECIFIED, u"pDTMBase is NULL");
    model.RemoveInterfaces();
    EXPECT_ERROR(model.Start(&m_notification, UI_SERVICE_MENUS), ERROR_NOT_SPECIFIED,
                 u"m_pBaseLibraryInterfaces is NULL");
    EXPECT_NE(log.Records().back().find("because m_pBaseLibraryInterfaces is NULL!"), std::string::npos);
    EXPECT_EQ(m_notification.TakeErrors().size(), 0u);

    SmallDeviceModel failing(m_interfaces);
    failing.exportFails = true;
    EXPECT_ERROR(failing.Start(&m_notification, UI_SERVICE_MENUS), ERROR_NOT_SPECIFIED, u"");
    EXPECT_EQ(m_notification.TakeErrors(),
              (std::vector<std::string>{Translate(u"ERROR_CREATING_EXPORT_SERVICE").ToUtf8(),
                                        Translate(u"ERROR_CREATING_DEVICE_MODEL").ToUtf8()}));
    EXPECT_NE(log.Records().back().find("Could not create Device Model\nno export"), std::string::npos);

    m_interfaces.status = nullptr;
    SmallDeviceModel incomplete(m_interfaces);
    EXPECT_ERROR(incomplete.Start(&m_notification, UI_SERVICE_MENUS), ERROR_NOT_SPECIFIED,
                 u"The status is NULL");
}

}  // namespace
