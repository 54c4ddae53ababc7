#include "FF/FFH1AccessSynchron.h"

#include <thread>

#include "FF/FFIdentificationService.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "platform/Clock.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ComThread.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/SilentNotification.h"

namespace {

using Strings = std::vector<std::string>;

constexpr const OLECHAR* BLOCKS = u"VALVE_ACTUATOR";
constexpr const OLECHAR* MANAGEMENT = u"MIB";
constexpr std::uint16_t ADDRESS = 20;
constexpr std::uint32_t MANUFACTURER = 416;

class DeviceAccessThreads : public testing::Test {
protected:
    DeviceAccessThreads() {
        provider.Initialize();
        access.SetDeviceNodeId(ADDRESS);
        access.RegisterVfdConnectKind(MANAGEMENT, FmsConnectKind::NmaAccess);
    }

    _bstr_t Read(const _bstr_t& vfdTag = BLOCKS, std::uint32_t index = MANUFACTURER) {
        return access.FMSRead({vfdTag, index})->bytes;
    }
    Strings TakeRequests() { return actuator.TakeRequests(); }

    const ComScope com;
    SteppedClock clock;
    DtmWithChannel dtm;
    CSimulatedActuator& actuator = dtm.GetActuator();
    CCommunicationProvider provider{dtm, dtm};
    CFFH1AccessSynchron access{provider};
};

TEST_F(DeviceAccessThreads, OpenWhatARequestNeedsAndKeepIt) {
    EXPECT_EQ(Read(), u"00004000");
    EXPECT_EQ(TakeRequests(), (Strings{"connect", "identify", "initiate VALVE_ACTUATOR", "read 416"}));
    EXPECT_EQ(access.FMSRead({BLOCKS, 501, 2})->bytes, u"42480000");
    EXPECT_EQ(Read(MANAGEMENT, 271).ToUtf8().substr(0, 10), "562D313031");
    EXPECT_TRUE(access.FMSWrite({BLOCKS, 501, 2}, u"42C80000"));
    EXPECT_EQ(access.FMSRead({BLOCKS, 501, 2})->bytes, u"42C80000");
    EXPECT_EQ(TakeRequests(), (Strings{"read 501.2", "identify", "initiate MIB", "read 271",
                                       "write 501.2 42C80000", "read 501.2"}));
    access.Disconnect();
    EXPECT_EQ(TakeRequests(), (Strings{"close", "close", "disconnect"}));
    EXPECT_FALSE(access.IsConnected());
}

TEST_F(DeviceAccessThreads, KeepValuesOutOfTheLog) {
    CapturedLog log;
    access.Connect();
    EXPECT_TRUE(access.FMSWrite({BLOCKS, 501, 2}, u"42C80000"));
    EXPECT_EQ(access.FMSRead({BLOCKS, 501, 2})->bytes, u"42C80000");
    std::string everything;
    for (const std::string& record : log.Records())
        everything += record;
    EXPECT_NE(everything.find("***"), std::string::npos);
    EXPECT_EQ(everything.find("42C80000"), std::string::npos);
}

TEST_F(DeviceAccessThreads, AskForEverythingThatTheDeviceTells) {
    const auto identity = access.SMIdentify();
    ASSERT_TRUE(identity);
    ASSERT_EQ(identity->entries.size(), 1u);
    EXPECT_EQ(identity->entries[0].pdTag, u"V-101");
    EXPECT_EQ(access.SMFindTag(CSmQueryPhysicalDevice{u"V-101"})->devId, identity->entries[0].devId);
    EXPECT_EQ(access.SMFindTag(CSmQueryVFD{u"V-101", BLOCKS})->indexList.size(), 2u);
    EXPECT_EQ(access.SMFindTag(CSmQueryFB{u"TRANSDUCER"})->index, 477u);
    EXPECT_EQ(access.FMSStatus(BLOCKS)->physicalStatus, u"operational");
    EXPECT_EQ(access.FMSIdentify(BLOCKS)->vendor, u"Pellmark");
    EXPECT_EQ(access.FMSGetOd({BLOCKS, MANUFACTURER})->bytes, u"01A0070004");

    const std::pair<_bstr_t, const char*> responses[] = {
        {access.SMIdentifyRaw(), "<SmIdentifyResponse "},
        {access.SMFindTagRaw(CSmQueryPhysicalDevice{u"V-102"}), "<SmStandardResponse "},
        {access.FMSStatusRaw(BLOCKS), "<fms:FmsStatusResponse "},
        {access.FMSIdentifyRaw(BLOCKS), "<fms:FmsIdentifyResponse "},
        {access.FMSGetOdRaw({BLOCKS, 1}), "<fms:FmsServiceError "},
    };
    for (const auto& [response, element] : responses)
        EXPECT_NE(response.ToUtf8().find(element), std::string::npos) << response;
}

TEST_F(DeviceAccessThreads, TellRefusalsFromFailures) {
    EXPECT_EQ(access.SMFindTag(CSmQueryPhysicalDevice{u"V-102"}).GetRefusal().reasonCode,
              u"deviceFailedRespondWhoHasPDTag");
    const auto write = access.FMSWrite({BLOCKS, MANUFACTURER}, u"00");
    ASSERT_FALSE(write);
    EXPECT_EQ(write.GetRefusal().errorInfo.errorClass, 6);
    EXPECT_EQ(write.GetRefusal().errorInfo.errorCode, 5);
    EXPECT_EQ(write.GetRefusal().index, MANUFACTURER);

    for (const auto& [answer, name] : {std::pair(ActuatorAnswer::ManagementRefusal, u"SmStandardResponse"),
                                       std::pair(ActuatorAnswer::InitiateRefusal, u"FmsInitiateError"),
                                       std::pair(ActuatorAnswer::Closed, u"FmsStandardResponse")}) {
        actuator.SetAnswer(MANUFACTURER, answer);
        EXPECT_ERROR(Read(), ERROR_UNEXPECTED_RESPONSE, name);
    }
    access.Abort(false);
    actuator.SetAnswer(MANUFACTURER, ActuatorAnswer::CommunicationError);
    try {
        Read();
        ADD_FAILURE() << "The failure has passed for an answer";
    } catch (const CBaseException& error) {
        EXPECT_EQ(error.GetCode(), ERROR_FDT_COMMUNICATION);
        EXPECT_NE(error.GetDetails().ToUtf8().find("<fdt:CommunicationError"), std::string::npos);
    }
    actuator.SetAnswer(MANUFACTURER, ActuatorAnswer::Normal);
    EXPECT_EQ(Read(), u"00004000");
    actuator.SetAnswer("status", ActuatorAnswer::CommunicationError);
    EXPECT_NE(access.FMSStatusRaw(BLOCKS).ToUtf8().find("<fdt:CommunicationError"), std::string::npos);
}

// Device and component forget connections without a word.
TEST_F(DeviceAccessThreads, ConnectAnewAfterARequestThatALostConnectionHasCost) {
    const std::function<bool()> requests[] = {
        [&] { return !Read().empty(); },
        [&] { return !Read(MANAGEMENT, 271).empty(); },
        [&] {
            if (!access.IsConnected())  // a write leaves that to whoever checks the device first
                access.Connect();
            return static_cast<bool>(access.FMSWrite({BLOCKS, 501, 2}, u"42C80000"));
        },
        [&] {
            return access.FMSIdentifyRaw(BLOCKS).ToUtf8().find("FmsIdentifyResponse") != std::string::npos;
        },
    };
    const auto succeeds = [](const std::function<bool()>& request) {
        return LogFailure("Test", {}, false, request);
    };
    const std::function<void()> losses[] = {[&] { actuator.Restart(); },
                                            [&] { actuator.RestartComponent(); }};
    for (const auto& lose : losses) {
        for (const auto& request : requests) {
            EXPECT_TRUE(succeeds(request));
            lose();
            EXPECT_FALSE(succeeds(request));
            EXPECT_TRUE(succeeds(request));
        }
    }
    actuator.SetAnswer(MANUFACTURER, ActuatorAnswer::CommunicationError, 1);
    EXPECT_FALSE(succeeds(requests[0]));
    EXPECT_TRUE(access.IsConnected()) << "only that answer was lost";
}

TEST_F(DeviceAccessThreads, SayWhyThereIsNoConnection) {
    const CapturedLog log;
    access.Connect();
    EXPECT_ERROR(Read(u"OTHER"), ERROR_NO_CONNECTION, u"Error creating FMS Connection for OTHER");
    EXPECT_NE(log.Records().back().find("Error class: 2\r\nError code: 1\r\nAdditional code: 3\r\nAdditional "
                                        "description: No such VFD\r\n"),
              std::string::npos)
        << log.Records().back();
    EXPECT_ERROR(access.FMSAbort(u"OTHER"), ERROR_NO_CONNECTION, u"The connection does not exist.OTHER");
    actuator.SetAnswer("identify", ActuatorAnswer::Refused);
    EXPECT_ERROR(Read(), ERROR_REQUEST_DENIED, u"Failed to identify the device: deviceFailedRespondIdentify");
    EXPECT_EQ(access.FMSStatusRaw(BLOCKS), u"");
}

TEST_F(DeviceAccessThreads, UseNoConnectionOfAnEarlierChannel) {
    const std::function<void()> losses[] = {
        [&] {
            actuator.BreakConnection();
            while (access.IsConnected())
                provider.GetSupportedProtocols();  // lets the answers through
        },
        [&] { access.Abort(false); },
        [&] { access.Disconnect(); },
    };
    for (const auto& lose : losses) {
        Read();
        lose();
        TakeRequests();
        EXPECT_EQ(Read(), u"00004000");
        EXPECT_EQ(TakeRequests(), (Strings{"connect", "identify", "initiate VALVE_ACTUATOR", "read 416"}));
    }
}

TEST_F(DeviceAccessThreads, NeverWriteToTheDeviceAtThePreviousAddress) {
    Read();
    TakeRequests();
    actuator.SetAnswer("close", ActuatorAnswer::CommunicationError);
    access.SetDeviceNodeId(ADDRESS + 1);  // where nobody is
    EXPECT_THROW(access.FMSWrite({BLOCKS, 501, 2}, u"42C80000"), CBaseException);
    EXPECT_EQ(TakeRequests(), (Strings{"close", "identify"}));
    actuator.SetNodeAddress(ADDRESS + 1);
    EXPECT_TRUE(access.FMSWrite({BLOCKS, 501, 2}, u"42C80000"));
    EXPECT_EQ(TakeRequests(), (Strings{"identify", "initiate VALVE_ACTUATOR", "write 501.2 42C80000"}));
}

TEST_F(DeviceAccessThreads, WriteToAnotherAddressOnlyOnceTheDeviceWasChecked) {
    Read();
    access.SetCheckedChannel(access.GetChannelNumber());
    EXPECT_TRUE(access.FMSWrite({BLOCKS, 501, 2}, u"42C80000"));
    actuator.SetNodeAddress(ADDRESS + 1);
    access.SetDeviceNodeId(ADDRESS + 1);
    Read();
    EXPECT_THROW(access.FMSWrite({BLOCKS, 501, 2}, u"42480000"), CBaseException);
    access.SetCheckedChannel(access.GetChannelNumber());
    EXPECT_TRUE(access.FMSWrite({BLOCKS, 501, 2}, u"42480000"));
}

TEST_F(DeviceAccessThreads, AskNobodyWithoutAnAddress) {
    EXPECT_ERROR(access.SetDeviceNodeId(15), ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: 15");
    EXPECT_ERROR(access.SetDeviceNodeId(256), ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: 256");
    Read();
    access.SetDeviceNodeId(0);
    TakeRequests();
    EXPECT_ERROR(Read(), ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: 0");
    EXPECT_ERROR(access.SMIdentify(), ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: 0");
    EXPECT_EQ(TakeRequests(), Strings());
    access.Disconnect();
    EXPECT_ERROR(access.Connect(), ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: 0");
    EXPECT_EQ(TakeRequests(), (Strings{"close", "disconnect"}));
}

TEST_F(DeviceAccessThreads, StayConnectedWhileADeviceKeepsItsConnection) {
    Read();
    actuator.SetAnswer("close", ActuatorAnswer::Refused);
    EXPECT_THROW(access.Disconnect(), CBaseException);
    EXPECT_TRUE(access.IsConnected());
    TakeRequests();
    Read();
    EXPECT_EQ(TakeRequests(), (Strings{"read 416"}));
}

TEST_F(DeviceAccessThreads, HaveOneOwnerAtATime) {
    ComThread other;
    std::unique_ptr<CAutoFFH1AccessRelease> ownership;
    other.Run([&] { ownership = std::make_unique<CAutoFFH1AccessRelease>("Test", access); });
    const std::jthread time([&] {
        clock.AwaitSleepers(1);
        clock.Step(CFFH1AccessSynchron::TIMEOUT);
    });
    EXPECT_ERROR(Read(), ERROR_DTM_BUSY, u"Cannot get access to synchronizer!");
    EXPECT_EQ(TakeRequests(), Strings());
    other.Run([&] {
        Read();  // the owner may
        ownership.reset();
    });
    EXPECT_EQ(Read(), u"00004000");
}

// The owner waits for an answer that will not come.
TEST_F(DeviceAccessThreads, EndWithAnAbortFromAnotherThread) {
    Read();
    actuator.SetAnswer(MANUFACTURER, ActuatorAnswer::Silent);
    actuator.SetAccessHook([&](std::uint16_t) {
        actuator.SetAccessHook({});
        access.Abort(true);
    });
    EXPECT_ERROR(Read(), ERROR_NO_RESPONSE_AVAILABLE, u"3");
    EXPECT_FALSE(access.IsConnected());
}

class DeviceSchemaThreads : public SchemaTest {};

TEST_F(DeviceSchemaThreads, HaveTheLowerVersionOfBothSides) {
    const ComScope com;
    DtmWithChannel dtm;
    CCommunicationProvider provider(dtm, dtm);
    provider.Initialize();
    CFFH1AccessSynchron access(provider);
    access.SetDeviceNodeId(ADDRESS);
    access.Connect();
    EXPECT_EQ(access.GetSchemaVersion(), (SchemaVersion{1, 2, 1}));
    GetXMLLoader().ReleaseSchemaCache();
    EXPECT_EQ(access.GetSchemaVersion(), SchemaVersion());
}

// ---- Identification ---------------------------------------------------------------------------------------

class Notification : public SilentNotification {
public:
    void SignalError(const _bstr_t& text) override { errors.push_back(text); }

    std::vector<_bstr_t> errors;
};

class DeviceIdentityThreads : public DeviceAccessThreads {
protected:
    DeviceIdentityThreads() {
        GetLanguageSupport().SetLanguageFromFile(GetModuleDirectory() + u"NLS\\Language.xml", u"1033", true);
        service.SetExpectedIdentity({0x4000, 2, 1, 1});
    }
    ~DeviceIdentityThreads() override { GetLanguageSupport().Clear(); }

    Notification notification;
    CCommonServices services;
    CFFIdentificationService service{access, notification, services, BLOCKS, 406};
};

TEST_F(DeviceIdentityThreads, AreComparedAsAWhole) {
    EXPECT_TRUE(service.IsExpectedDeviceTypeConnected());
    EXPECT_EQ(service.GetLastErrorText(), Translate(u"ERROR_IDENTIFICATION"));
    actuator.SetObject("", 418, "0A");
    EXPECT_FALSE(service.IsExpectedDeviceTypeConnected());
    EXPECT_EQ(service.GetLastErrorText(),
              u"Wrong device. Expected: manufacturer 4000, type 2, device revision 1, DD revision 1. "
              u"Connected: manufacturer 4000, type 2, device revision A, DD revision 1.");
    EXPECT_TRUE(notification.errors.empty());
}

TEST_F(DeviceIdentityThreads, AreUnknownWhenTheDeviceRefusesToTell) {
    actuator.SetAnswer(418, ActuatorAnswer::Refused);
    EXPECT_FALSE(service.IsExpectedDeviceTypeConnected());
    EXPECT_EQ(service.GetLastErrorText(), Translate(u"FF_IDENTITY_DEVICEREVISION_ERROR"));
    EXPECT_EQ(notification.errors, std::vector{service.GetLastErrorText()});
    EXPECT_EQ(TakeRequests().back(), "read 418");
}

TEST_F(DeviceIdentityThreads, AreNotMadeFromABrokenAnswer) {
    service.SetExpectedIdentity({0x40, 2, 1, 1});  // what three bytes of the manufacturer would read as
    for (const ActuatorAnswer answer : {ActuatorAnswer::Short, ActuatorAnswer::CommunicationError}) {
        actuator.SetAnswer(MANUFACTURER, answer);
        EXPECT_FALSE(service.IsExpectedDeviceTypeConnected());
        EXPECT_EQ(service.GetLastErrorText(), Translate(u"CANNOT_CONNECT_TO_DEVICE"));
    }
}

}  // namespace
