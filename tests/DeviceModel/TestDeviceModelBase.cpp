#include <gtest/gtest.h>

#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/UIService.h"
#include "foundation/LanguageSupport.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SmallDeviceModel.h"
#include "tests/support/TestDeviceModel.h"

namespace {

// Remembers the menus that it was given.
class ContextUpdater : public CUpdaterBase {
public:
    ContextUpdater(IVirtualMemory& memory, std::vector<IMenuBuilder*>& contexts)
        : CUpdaterBase(memory, nullptr), m_contexts(contexts) {}
    void Update() override { m_contexts.push_back(m_context); }

private:
    std::vector<IMenuBuilder*>& m_contexts;
};

class OneParameterModel : public SmallDeviceModel {
public:
    using SmallDeviceModel::Initialize;
    using SmallDeviceModel::SmallDeviceModel;

    CBaseLibraryInterfaces& GetInterfaces() { return *m_baseLibraryInterfaces; }
    void RemoveInterfaces() { m_baseLibraryInterfaces.reset(); }

    bool exportFails = false;
    std::vector<IMenuBuilder*> contexts;

protected:
    std::unique_ptr<CExportServiceBase> DoCreateExportService(IDTMNotification& dtmBase) override {
        if (exportFails)
            throw CBaseException(CLocation("Export"), u"no export", {});
        return SmallDeviceModel::DoCreateExportService(dtmBase);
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
    RecordingNotification m_notification;
    RecordingUserInterfaces m_userInterfaces;
    OneParameterModel m_model{m_notification, m_userInterfaces};
};

TEST_F(DeviceModelBase, StartsWithEveryKindOfUserInterface) {
    for (const std::int32_t kind : {0, 1, 2}) {
        OneParameterModel model(m_notification, m_userInterfaces);
        model.Start(kind);
        IUIService* const service = model.GetUIService();
        EXPECT_EQ(dynamic_cast<CUIService*>(service) != nullptr, kind == UI_SERVICE_LAYOUT_FILE);
        EXPECT_EQ(service == nullptr, kind == 2);
        // Only the updaters of the offline data set run, and they know the menus when there are any.
        EXPECT_EQ(model.contexts, std::vector<IMenuBuilder*>{dynamic_cast<CMenuBuilder*>(service)});
        EXPECT_EQ(dynamic_cast<CMenuBuilder*>(service) != nullptr, kind == UI_SERVICE_MENUS);
    }
}

TEST_F(DeviceModelBase, EditsAfterTheStartGoToWorkingCopies) {
    m_model.Start();
    IParameters& parameters = m_model.GetParameters();
    EXPECT_EQ(&parameters.GetCurrentVirtualMemory(), &parameters.GetVirtualMemory(DATA_SET_ONLINE));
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
    EXPECT_ERROR(m_model.Initialize(nullptr, UI_SERVICE_MENUS, {}, {}), ERROR_NOT_SPECIFIED,
                 u"pDTMBase is NULL");
    m_model.RemoveInterfaces();
    EXPECT_ERROR(m_model.Initialize(&m_notification, UI_SERVICE_MENUS, {}, {}), ERROR_NOT_SPECIFIED,
                 u"m_pBaseLibraryInterfaces is NULL");
    EXPECT_NE(log.Records().back().find("because m_pBaseLibraryInterfaces is NULL!"), std::string::npos);
    EXPECT_EQ(m_notification.TakeErrors().size(), 0u);

    OneParameterModel failing(m_notification, m_userInterfaces);
    failing.exportFails = true;
    EXPECT_ERROR(failing.Start(), ERROR_NOT_SPECIFIED, u"");
    EXPECT_EQ(m_notification.TakeErrors(),
              (std::vector<std::string>{Translate(u"ERROR_CREATING_EXPORT_SERVICE").ToUtf8(),
                                        Translate(u"ERROR_CREATING_DEVICE_MODEL").ToUtf8()}));
    EXPECT_NE(log.Records().back().find("Could not create Device Model\nno export"), std::string::npos);

    OneParameterModel incomplete(m_notification, m_userInterfaces);
    incomplete.GetInterfaces().status = nullptr;
    EXPECT_ERROR(incomplete.Start(), ERROR_NOT_SPECIFIED, u"The status is NULL");
}

}  // namespace
