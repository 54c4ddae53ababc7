/*
 * Tests the communication service through all its layers: a command is assembled, passes the
 * access object and the provider, and reaches a simulated actuator, whose answer comes back into
 * the model. The outcome is read from the model's values, the errors noted, the notices to the
 * user interfaces and the DTM's modified flag. Failures are set per object, which lets the tests
 * tell a refusal by the device from a missing answer. Much of what they check rests on that
 * difference.
 */
#include "FF/CommunicationProvider.h"
#include "FF/FFCommunicationService.h"
#include "platform/Apartment.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/ExpectError.h"
#include "tests/support/TestDeviceModel.h"

namespace {

using Texts = std::vector<std::string>;

constexpr std::uint16_t STROKES_OBJECT = 600;  // one that the actuator itself does not have
constexpr std::uint16_t TIMES_OBJECT = 601;    // an array
constexpr const char* NO_ANSWER = "Communication with the device failed";

// Keeps the flag in memory, so that tests can see whether a write was counted as done.
class WritableDtm : public DtmWithChannel {
public:
    void SetIsModifiedInDevice(bool modified) override { m_isModified = modified; }
    bool IsModifiedInDevice() override { return m_isModified; }

private:
    bool m_isModified = false;
};

class FFCommunicationThreads : public testing::Test {
protected:
    FFCommunicationThreads() {
        provider.Initialize();
        access.SetDeviceNodeId(20);
        access.RegisterVfdConnectKind(MANAGEMENT_VFD, FmsConnectKind::NmaAccess);
        // Three bytes of STROKES and two of RUNNING_TIME: 0186A0 is 100000 and 00FA is 250.
        actuator.SetObject("", STROKES_OBJECT, "0186A0 00FA");
        actuator.SetObject("", TIMES_OBJECT, "0001 0002 0003");
        AddCommand(1, STROKES_OBJECT, COMMAND_READ);
        AddCommand(2, STROKES_OBJECT, COMMAND_WRITE);
        AddCommand(3, TIMES_OBJECT, COMMAND_WRITE);
        AddCommand(4, STROKES_OBJECT, COMMAND_READ, 2);
    }

    // Subindex 0 means the whole object with both parameters. Any other subindex here leaves
    // RUNNING_TIME alone, the object's second entry, which is why command 4 uses 2.
    void AddCommand(std::uint32_t number, std::uint16_t index, CommandKind kind, std::uint8_t subindex = 0) {
        auto command = std::make_unique<CFFCommand>(number, u"VALVE_ACTUATOR", index, kind, subindex);
        for (const std::uint32_t id : {STROKES, RUNNING_TIME}) {
            if (subindex == 0 || id == RUNNING_TIME)
                kind == COMMAND_READ ? command->AddResponseItem(id) : command->AddRequestItem(id);
        }
        service.GetCommandAssembler().AddCommand(std::move(command), static_cast<std::int32_t>(number));
    }
    void Execute(std::int32_t number) { service.ExecuteCommand({number, 0}); }
    std::string Text(std::uint32_t id) { return model.Online(id).GetEngineeringValue().ToUtf8(); }
    // Without the opening of channel and connection.
    Texts TakeAccesses() {
        Texts requests = actuator.TakeRequests();
        // Drops the requests that set up the connection, as whether they occur depends on what ran
        // before.
        std::erase_if(requests, [](const std::string& request) {
            return request == "connect" || request == "identify" || request.starts_with("initiate");
        });
        return requests;
    }
    // Those that are not about single parameters.
    Texts TakeNotices() {
        Texts notices = model.userInterfaces.Take();
        std::erase_if(notices, [](const std::string& notice) { return !notice.starts_with("all "); });
        return notices;
    }

    // The order matters: the provider is built on the DTM, the access object on the provider, and
    // the service on the access object and the model.
    const ComScope com;
    WritableDtm dtm;
    CSimulatedActuator& actuator = dtm.GetActuator();
    CCommunicationProvider provider{dtm, dtm};
    CFFH1AccessSynchron access{provider};
    TestDeviceModel model;
    CFFCommunicationService service{
        model.services, model.parameters, model.notification, model.userInterfaces, dtm, access};
};

TEST_F(FFCommunicationThreads, CarryValuesBothWays) {
    Execute(1);
    EXPECT_EQ(Text(STROKES), "100000");
    EXPECT_EQ(Text(RUNNING_TIME), "250");
    EXPECT_FALSE(dtm.IsModifiedInDevice());

    // Only the second entry is read by command 4, so STROKES keeps its value while RUNNING_TIME
    // becomes 7.
    actuator.SetObject("", STROKES_OBJECT, "0186A0 0007");
    Execute(4);
    EXPECT_EQ(Text(RUNNING_TIME), "7");
    // Stored with the low byte first, so 1, 2, 3 goes out as 030201, followed by 0007 for the
    // running time.
    model.online.StoreRawValue(STROKES, std::vector<std::uint8_t>{1, 2, 3});
    Execute(2);
    EXPECT_TRUE(dtm.IsModifiedInDevice());
    bool isStored = false;
    // Elements count from 0 and subindexes from 1, so element 1 is written as 601.2 and its
    // neighbours stay as they are.
    service.WriteArrayElement({3, 0}, 1, u"ABCD", [&] { isStored = true; });
    EXPECT_TRUE(isStored);
    EXPECT_EQ(actuator.GetObject("", TIMES_OBJECT), "0001 ABCD 0003");
    EXPECT_EQ(TakeAccesses(), (Texts{"read 600", "read 600.2", "write 600 0302010007", "write 601.2 ABCD"}));
    EXPECT_EQ(model.notification.TakeErrors(), Texts{});
}

TEST_F(FFCommunicationThreads, ReportWhatTheDeviceRefuses) {
    actuator.SetAnswer(STROKES_OBJECT, ActuatorAnswer::Refused);
    actuator.SetAnswer(TIMES_OBJECT, ActuatorAnswer::Refused);
    // The parameter names in the expected texts are those of the command. The array's command
    // lists both, so they appear even when a single element is written.
    const struct {
        std::function<void()> access;
        std::string text;
        std::string attributes;
    } cases[] = {
        {[&] { Execute(1); }, "read. Error class 6, error code 3, index 600 (strokes, running_time)",
         R"(serviceName="FMS Read" objectIndex="600" VFDTag="VALVE_ACTUATOR")"},
        {[&] { Execute(2); }, "write. Error class 6, error code 3, index 600 (strokes, running_time)",
         R"(serviceName="FMS Write" objectIndex="600" VFDTag="VALVE_ACTUATOR")"},
        {[&] {
             service.WriteArrayElement({3, 0}, 2, u"0009", [] { ADD_FAILURE(); });
         },
         "write. Error class 6, error code 3, index 601, subindex 3 (strokes, running_time)",
         R"(serviceName="FMS Write" objectIndex="601" subIndex="3" VFDTag="VALVE_ACTUATOR")"},
    };
    for (const auto& [access, text, attributes] : cases) {
        // Empties the record, so that the three notices counted below come from this access.
        TakeNotices();
        EXPECT_ERROR(access(), ERROR_DEVICE_MODEL, u"");
        EXPECT_EQ(model.notification.TakeErrors(), Texts{"The device refused to " + text});
        const Texts notices = TakeNotices();
        ASSERT_EQ(notices.size(), 3u) << text;
        EXPECT_NE(notices[1].find("all 601 <FFError " + attributes + R"( errorClass="6" errorCode="3")"),
                  std::string::npos)
            << notices[1];
        EXPECT_NE(notices[1].find("errorCodeName="), std::string::npos);
        // The end of communication must be announced after a failure too, or the user interfaces
        // would go on showing it as running.
        EXPECT_EQ(notices[2], "all 1 <DTMInfo isCommunicating='0' />");
    }
    EXPECT_EQ(Text(STROKES), "0");
    EXPECT_FALSE(dtm.IsModifiedInDevice());
}

// A refused write leaves the device with its old value, so the known one still holds. Without an
// answer nobody can tell whether the write took effect, and the value becomes unknown. The array
// cases affect STROKES because command 3 lists it.
TEST_F(FFCommunicationThreads, KeepAValueKnownOnlyAsLongAsTheDeviceMustHoldIt) {
    const struct {
        std::function<void()> access;
        ActuatorAnswer answer;
        bool isKnown;
    } cases[] = {
        {[&] { Execute(1); }, ActuatorAnswer::Refused, false},
        {[&] { Execute(2); }, ActuatorAnswer::Refused, true},
        {[&] { Execute(2); }, ActuatorAnswer::CommunicationError, false},
        {[&] {
             service.WriteArrayElement({3, 0}, 1, u"ABCD", [] {});
         },
         ActuatorAnswer::Refused, true},
        {[&] {
             service.WriteArrayElement({3, 0}, 1, u"ABCD", [] {});
         },
         ActuatorAnswer::CommunicationError, false},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        // Makes the value known again before the failure, whatever the previous case did to it.
        Execute(1);
        for (const std::uint16_t object : {STROKES_OBJECT, TIMES_OBJECT})
            actuator.SetAnswer(object, each.answer);
        EXPECT_THROW(each.access(), CBaseException);
        EXPECT_EQ(model.Online(STROKES).IsKnown(), each.isKnown);
        // Without this, the successful read at the start of the next case would fail.
        for (const std::uint16_t object : {STROKES_OBJECT, TIMES_OBJECT})
            actuator.SetAnswer(object, ActuatorAnswer::Normal);
    }
}

// A refusal is an answer, and so is one that makes no sense.
TEST_F(FFCommunicationThreads, GiveTheConnectionUpAfterTwoReadsWithoutAnAnswer) {
    // Lets one read fail in the given way and returns whether the connection has survived it.
    const auto fail = [&](ActuatorAnswer answer) {
        actuator.SetAnswer(STROKES_OBJECT, answer);
        const bool isSilent = answer == ActuatorAnswer::CommunicationError;
        EXPECT_ERROR(Execute(1), isSilent ? ERROR_NO_RESPONSE_AVAILABLE : ERROR_DEVICE_MODEL, u"");
        actuator.SetAnswer(STROKES_OBJECT, ActuatorAnswer::Normal);
        return provider.IsOnline();
    };
    EXPECT_TRUE(fail(ActuatorAnswer::CommunicationError));
    // An answered read of another object ends the count, so the silent read that follows is again
    // the first.
    EXPECT_EQ(service.FMSReadFromMIB(271, 0).size(), 32u);
    // Each round has one silent read and then two with an answer. The answers reset the count, so
    // the silent reads of the three rounds never add up to two in a row.
    for (const auto answer : {ActuatorAnswer::Refused, ActuatorAnswer::Short, ActuatorAnswer::Closed}) {
        EXPECT_TRUE(fail(ActuatorAnswer::CommunicationError));
        EXPECT_TRUE(fail(answer));
        EXPECT_TRUE(fail(answer));
    }
    // Two silent reads in succession: the first is tolerated, the second closes the connection.
    EXPECT_TRUE(fail(ActuatorAnswer::CommunicationError));
    EXPECT_FALSE(fail(ActuatorAnswer::CommunicationError));
    // The next request begins anew.
    Execute(1);
    // The count started again with the new connection, so one silent read is not enough to close
    // it.
    EXPECT_TRUE(fail(ActuatorAnswer::CommunicationError));
    EXPECT_EQ(Text(STROKES), "100000");
}

TEST_F(FFCommunicationThreads, NeverCountAFailedWriteAsDone) {
    actuator.SetAnswer(STROKES_OBJECT, ActuatorAnswer::CommunicationError);
    EXPECT_THROW(Execute(2), CBaseException);
    EXPECT_EQ(model.notification.TakeErrors(), Texts{NO_ANSWER});
    EXPECT_EQ(TakeNotices().back(), "all 1 <DTMInfo isCommunicating='0' />");
    EXPECT_FALSE(dtm.IsModifiedInDevice());
    // Drops the failed write, so that the last check sees what the wrong calls below have sent.
    TakeAccesses();

    // A number without any command is treated as a read.
    EXPECT_ERROR(Execute(77), ERROR_DEVICE_MODEL, u"No read command 77");
    EXPECT_ERROR(service.ExecuteWriteCommand({1, 0}), ERROR_DEVICE_MODEL, u"No write command 1");
    // Command 2 exists, but it has just transaction 0.
    EXPECT_ERROR(service.ExecuteWriteCommand({2, 1}), ERROR_DEVICE_MODEL, u"No write command 2");
    // Its subindex would be that of the whole array.
    EXPECT_ERROR(service.WriteArrayElement({3, 0}, 255, u"0001", [] {}), ERROR_DEVICE_MODEL,
                 u"Element 255 of 3");
    // All four calls were rejected before anything was sent. Element 255 would need subindex 256,
    // which is 0 in eight bits.
    EXPECT_EQ(TakeAccesses(), Texts{});
}

TEST_F(FFCommunicationThreads, AskTheManagementOfTheDevice) {
    EXPECT_EQ(service.FMSGetOd({.vfdTag = u"VALVE_ACTUATOR", .index = 416}).numberOfObjectDescriptions, 1);
    EXPECT_EQ(service.SMFindTag(CSmQueryFB{u"TRANSDUCER"})->index, 477u);
    // A tag that is not found gives an empty result and is no error: the list of errors below
    // holds just the refused read.
    EXPECT_FALSE(service.SMFindTag(CSmQueryPhysicalDevice{u"V-102"}));
    // A refused read returns no bytes and notes the error, whereas a missing answer, as tested
    // below, throws as well. No parameters are named, as no command is involved.
    EXPECT_TRUE(service.FMSReadFromMIB(9999, 0).empty());
    EXPECT_EQ(model.notification.TakeErrors(),
              Texts{"The device refused to read. Error class 6, error code 7, index 9999"});
    actuator.SetAnswer(271, ActuatorAnswer::CommunicationError);
    EXPECT_ERROR(service.FMSReadFromMIB(271, 0), ERROR_DEVICE_MODEL,
                 u"Error during communication with synchronizer!");
    EXPECT_EQ(model.notification.TakeErrors(), Texts{NO_ANSWER});
}

TEST_F(FFCommunicationThreads, HandResponsesToTheUserInterfacesAsTheyCame) {
    // The number in a notice tells the kind of response, and two requests share 604. A negative
    // answer, as for the unknown tag V-102, is handed on like any other.
    const struct {
        std::function<void()> request;
        std::string notice;
        std::string response;
    } cases[] = {
        {[&] { service.FMSStatusRaw(u"VALVE_ACTUATOR"); }, "all 602 ", "physicalStatus="},
        {[&] { service.FMSIdentifyRaw(u"VALVE_ACTUATOR"); }, "all 603 ", "fdt:vendor="},
        {[&] { service.FMSGetOdRaw({.vfdTag = u"VALVE_ACTUATOR", .index = 416}); }, "all 604 ", "byteArray="},
        {[&] { service.SMIdentifyRaw(); }, "all 604 ", "SmIdentifyResponseEntry"},
        {[&] { service.SMFindTagRaw(CSmQueryPhysicalDevice{u"V-102"}); }, "all 605 ", "reasonCode="},
    };
    for (const auto& [request, notice, response] : cases) {
        TakeNotices();
        request();
        const Texts notices = TakeNotices();
        // Unlike a command, a raw request sends a single notice and does not announce the start or
        // end of communication.
        ASSERT_EQ(notices.size(), 1u) << notice;
        EXPECT_TRUE(notices[0].starts_with(notice)) << notices[0];
        EXPECT_NE(notices[0].find(response), std::string::npos) << notices[0];
    }
    EXPECT_EQ(model.notification.TakeErrors(), Texts{});

    actuator.SetAccepting(false);
    // What the provider reports as a denied request reaches the caller here as a missing response,
    // and the user interfaces get nothing.
    EXPECT_ERROR(service.SMIdentifyRaw(), ERROR_NO_RESPONSE_AVAILABLE, u"");
    EXPECT_EQ(TakeNotices(), Texts{});
    EXPECT_EQ(model.notification.TakeErrors(), Texts{NO_ANSWER});
}

}  // namespace
