#include "FF/FFDeviceModel.h"
#include "fdt/DeviceType.h"
#include "fdt/IChannelAdministration.h"
#include "foundation/Paths.h"
#include "platform/Apartment.h"
#include "platform/ThreadSupport.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/SmallDescription.h"
#include "tests/support/TemporaryFolder.h"
#include "tests/support/TestDeviceModel.h"

namespace {

class NoChannels : public IChannelAdministration {
public:
    void AddChannel(const _bstr_t&, const ComPtr<IFdtChannel>&) override {}
    ComPtr<IFdtChannel> CreateChannel(const ChannelProperties&) override { return {}; }
    ComPtr<IChannelCollection> GetChannelCollection() override { return {}; }
    void ClearChannelCollection() override {}
};

class FFDeviceModelThreads : public testing::Test {
protected:
    FFDeviceModelThreads() {
        capabilities.Read(GetModuleDirectory() + u"CFF\\ValveActuator.cff");
        provider.Initialize();
        access.SetDeviceNodeId(20);
        actuator.SetObject("", SmallDescription::FIRST_OBJECT, "0102");
        actuator.SetObject("", SmallDescription::FIRST_OBJECT + 1, "C0");
        actuator.SetObject("", SmallDescription::VIEW_OBJECT, "0007 01");
    }

    void Start(CFFDeviceModel& target) {
        CBaseLibraryInterfaces interfaces;
        interfaces.notification = &notification;
        interfaces.userInterfaces = &userInterfaces;
        interfaces.deviceType = &deviceType;
        interfaces.containerServices = &container;
        interfaces.status = &dtm;
        target.Initialize(interfaces, u"Offline.UICtrl", u"Online.UICtrl");
    }
    // "level switches", in decimal.
    std::string GetValues(std::int32_t dataSet) {
        IVirtualMemory& memory = model.GetParameters().GetVirtualMemory(dataSet);
        return (memory.GetPrimitiveParameter(SmallDescription::LEVEL).GetEngineeringValue() + u" " +
                memory.GetPrimitiveParameter(SmallDescription::SWITCHES).GetEngineeringValue())
            .ToUtf8();
    }
    static HandleOwner RunAside(std::function<void()> body) {
        return HandleOwner(CreateThread(
            [body] {
                const ComScope com;
                body();
                return DWORD{0};
            },
            nullptr));
    }
    static void Await(const HandleOwner& thread) {
        const HANDLE handle = thread.Get();
        DWORD index = 0;
        EXPECT_EQ(CoWaitForMultipleHandles(0, 60000, {&handle, 1}, &index), S_OK);
    }

    const ComScope com;
    DtmWithChannel dtm;
    CSimulatedActuator& actuator = dtm.GetActuator();
    CCommunicationProvider provider{dtm, dtm};
    CFFH1AccessSynchron access{provider};
    CCffExtractor capabilities;
    NoChannels channels;
    SmallDescription description;
    RecordingNotification notification;
    RecordingUserInterfaces userInterfaces;
    CDeviceType deviceType;
    TestContainer container;
    CFFDeviceModel model{access, capabilities, channels, description};
};

TEST_F(FFDeviceModelThreads, ReadTheDeviceAndItsViews) {
    EXPECT_EQ(model.GetFFCommunication(), nullptr);
    Start(model);
    EXPECT_EQ(model.GetUploadService()->PerformUploadFromDevice(), TRANSFER_SUCCEEDED);
    EXPECT_EQ(GetValues(DATA_SET_OFFLINE), "258 3");
    EXPECT_EQ(GetValues(DATA_SET_ONLINE), "258 3");
    model.GetViewService()->ReadViewFromDevice(u"All");
    EXPECT_EQ(GetValues(DATA_SET_ONLINE), "7 128");
    EXPECT_EQ(GetValues(DATA_SET_OFFLINE), "258 3");
}

TEST_F(FFDeviceModelThreads, TellWhenTheDeviceTakesNothing) {
    Start(model);
    actuator.SetAnswer(SmallDescription::FIRST_OBJECT + 1, ActuatorAnswer::Refused);
    EXPECT_EQ(model.GetDownloadService()->PerformDownloadToDevice(), TRANSFER_FAILED);
    EXPECT_EQ(dtm.GetDataSetState(), DataSetState::ValidModified) << "it has taken the first value";
    EXPECT_EQ(actuator.GetObject("", SmallDescription::FIRST_OBJECT + 1), "C0");
}

TEST_F(FFDeviceModelThreads, TransferWhileTheUserWritesToTheDevice) {
    Start(model);
    access.Connect();
    IVirtualMemory& online = model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    for (int round = 0; round < 10; ++round) {
        TransferResult result = TRANSFER_FAILED;
        const HandleOwner worker =
            RunAside([&] { result = model.GetUploadService()->PerformUploadFromDevice(); });
        online.GetPrimitiveParameter(SmallDescription::LEVEL).GetValueWrapper().SetUInt16(500);
        online.GetBufferAdministration().ApplyWorkingCopy();
        model.GetCommunicationService()->WriteParameter(SmallDescription::LEVEL, false);
        Await(worker);
        EXPECT_EQ(result, TRANSFER_SUCCEEDED);
    }
    EXPECT_EQ(actuator.GetObject("", SmallDescription::FIRST_OBJECT), "01F4");
    EXPECT_EQ(GetValues(DATA_SET_OFFLINE), "500 3");
}

TEST_F(FFDeviceModelThreads, ComeThroughABrokenConnection) {
    Start(model);
    actuator.SetAccessHook([this](std::uint16_t index) {
        if (index == SmallDescription::FIRST_OBJECT)
            actuator.BreakConnection();
    });
    actuator.SetAnswer(SmallDescription::FIRST_OBJECT, ActuatorAnswer::Silent);
    const HandleOwner worker =
        RunAside([&] { EXPECT_EQ(model.GetUploadService()->PerformUploadFromDevice(), TRANSFER_FAILED); });
    Await(worker);
    EXPECT_EQ(GetValues(DATA_SET_OFFLINE), "0 0");

    actuator.SetAccessHook({});
    actuator.SetAnswer(SmallDescription::FIRST_OBJECT, ActuatorAnswer::Normal);
    EXPECT_EQ(model.GetUploadService()->PerformUploadFromDevice(), TRANSFER_SUCCEEDED);
}

TEST_F(FFDeviceModelThreads, DoNotStartWithoutWhatTheCapabilitiesFileMustSay) {
    const std::string header =
        "[File Header]\nFileType = CapabilitiesFile\n[Device Header]\nDeviceName = \"A\"\n";
    const std::string tag = "[SM VFD 2]\nVFD_TAG = \"BLOCKS\"\nVFD_REF = 2\n";
    const std::string block = "[VFD 2 Resource Block]\nBlock_Index = 403\n";
    const TemporaryFolder folder;
    for (const std::string& content : {header, header + tag, header + tag + block}) {
        CCffExtractor incomplete;
        EXPECT_TRUE(incomplete.Read(folder.Write("Device.cff", content)));
        CFFDeviceModel faulty(access, incomplete, channels, description);
        EXPECT_THROW(Start(faulty), CBaseException) << content;
    }
}

}  // namespace
