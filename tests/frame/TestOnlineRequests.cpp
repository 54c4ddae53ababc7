// What the online page asks of the device beside values, from its request to the answer that it sees.
#include "fdt/PageProgIds.h"
#include "foundation/Conversions.h"
#include "foundation/GIT.h"
#include "tests/support/DtmWithActuator.h"

namespace {

using Texts = std::vector<std::string>;

// The kinds of requests, as user controls know them.
enum Kind : std::int32_t {
    // The values without a number count on from 18, so FMS_IDENTIFY is 22. A new name in between
    // would shift those behind it.
    APPLY = 2,
    READ_PARAMETER = 4,
    WRITE_PARAMETER = 5,
    SM_IDENTIFY = 18,
    SM_FIND_TAG,
    FMS_STATUS,
    FMS_GET_OD,
    FMS_IDENTIFY,
};

// Bits 12 to 19 select the object that the actuator sees: 0x4C is 76, and 477 + 76 gives the 553
// in the write requests below.
constexpr std::uint32_t breakoutTorque = 0x114C000;
constexpr std::uint32_t openingTorque = 0x114E000;

class OnlineRequestsThreads : public DtmWithActuator {
protected:
    OnlineRequestsThreads() {
        EXPECT_TRUE(Connect());
        // A COM pointer must not simply be carried into another apartment, so the code that runs
        // for the control fetches the interface by its cookie. The cookie is a member with an
        // initializer and therefore exists already.
        control.Run([&] {
            EXPECT_TRUE(Ask(*GetGIT().GetInterfaceFromGlobal<IDTMBaseServices>(cookie),
                            &IDTMBaseServices::RegisterActiveXControl, _bstr_t(ONLINE_PAGE), _bstr_t(u"1"),
                            control.GetObject(), false)
                            .value);
        });
    }
    // The cookie goes last because unregistering the page still needs it.
    ~OnlineRequestsThreads() override {
        Disconnect();
        control.Run([&] {
            Ask(*GetGIT().GetInterfaceFromGlobal<IDTMBaseServices>(cookie),
                &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"1"), false);
        });
        GetGIT().RevokeInterface(cookie);
    }

    // Hides the base class's function of the same name. True means only that the request was
    // accepted; what came of it arrives later as an event of the control.
    bool Request(std::int32_t kind, const _bstr_t& text) {
        return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 2, kind, text).value;
    }
    void Enter(std::uint32_t parameterId, const _bstr_t& value) {
        // The answer is an error text, so an empty one means that the edit was taken.
        EXPECT_EQ(
            Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::SetEngineeringValue, 2, parameterId, value)
                .value,
            u"");
    }
    // What has passed since the last call with this beginning.
    Texts TakeRequests(const std::string& beginning) {
        // This empties the actuator's whole list. Requests with another beginning are lost too,
        // and a second call cannot ask for them.
        Texts requests = actuator->TakeRequests();
        std::erase_if(requests, [&](const std::string& request) { return !request.starts_with(beginning); });
        return requests;
    }
    // Events are collected over the polls, so the expected one may come among others. Clear the
    // member before waiting for the same text again, or the old event is found.
    bool AwaitEvent(const std::string& expected) {
        return Await([&] {
            events += control.TakeEvents();
            return events.find(expected) != std::string::npos;
        });
    }

    TestControl control;
    std::string events;
    const DWORD cookie =
        GetGIT().RegisterInterface(dtm.Query<IDTMBaseServices>().Get(), IDTMBaseServices::iid);
};

}  // namespace

TEST_F(OnlineRequestsThreads, ReachTheDeviceAndAreAnswered) {
    // The request is the last one that the device must have received, or empty if the text is
    // turned down before anything is sent, as for a description without an index. The event is
    // just the beginning of what the page hears.
    const struct {
        Kind kind;
        const OLECHAR* text;
        const char* request;
        const char* event;
    } cases[] = {
        {SM_IDENTIFY, u"", "identify", "604<"},
        {SM_FIND_TAG, u"<SmQueryPhysicalDevice tag='V-101'/>", "find V-101", "605<"},
        {SM_FIND_TAG, u"<Q><SmQueryVFD tag='V-101' vfdtag='MIB'/><SmQueryFB tag='X'/></Q>", "find MIB",
         "605<"},
        {SM_FIND_TAG, u"<SmQueryFB tag='TRANSDUCER' elementID='7'/>", "find TRANSDUCER", "605<"},
        {SM_FIND_TAG, u"no document", "", "601 "},
        {FMS_STATUS, u"VALVE_ACTUATOR", "status", "602<"},
        {FMS_GET_OD, u"<FmsGetOdRequest vfdTag='MIB' allAttribute='true' bStartFlag='0' index='260'/>",
         "describe 260", "604<"},
        {FMS_GET_OD, u"<FmsGetOdRequest vfdTag='MIB' allAttribute='true' bStartFlag='0'/>", "", "601 "},
        {FMS_IDENTIFY, u"VALVE_ACTUATOR", "nameplate", "603<"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(_bstr_t(each.text).ToUtf8());
        events.clear();
        EXPECT_TRUE(Request(each.kind, each.text));
        EXPECT_TRUE(AwaitEvent(each.event)) << events;
        // Taken after the event, when the request must have gone out. Some kinds may ask for more
        // than one thing, so the last entry counts. Taking the list also clears it for the next
        // case.
        const Texts requests = actuator->TakeRequests();
        EXPECT_EQ(requests.empty() ? "" : requests.back(), each.request);
    }
}

// Positions are not to be believed, and nothing may be set, until the right device is there.
TEST_F(OnlineRequestsThreads, DoNotReachAnotherDevice) {
    // This object decides here whether the actuator passes for the right device: with 02 it does
    // not, with 01 below it does.
    actuator->SetObject("", 418, "02");
    Enter(breakoutTorque, u"75");
    EXPECT_TRUE(Request(WRITE_PARAMETER, CConversions::to_string(breakoutTorque)));
    EXPECT_TRUE(AwaitEvent("1512 "));
    // The refused write is over once its event has come. What it asked of the device is dropped,
    // so the check below sees later reads alone.
    actuator->TakeRequests();
    EXPECT_TRUE(Request(READ_PARAMETER, CConversions::to_string(breakoutTorque)));
    Request(APPLY, {});
    EXPECT_EQ(TakeRequests("read"), Texts{}) << "the user knows already";

    actuator->SetObject("", 418, "01");
    EXPECT_EQ(GetItem(u"IsIdentityCheckNeeded"), u"1");
    Request(APPLY, {});
    // The edit made before the device was right goes out without being entered again: 75 is 4B in
    // hexadecimal.
    EXPECT_EQ(TakeRequests("write"), Texts{"write 553 4B"}) << "the edit has waited";
}

TEST_F(OnlineRequestsThreads, EndWithAnErrorWhenNoAnswerComes) {
    EXPECT_TRUE(Request(SM_IDENTIFY, {}));
    // One answered request first shows that the device can be reached, so the errors below come
    // from its silence.
    EXPECT_TRUE(AwaitEvent("604<"));
    const std::pair<Kind, const OLECHAR*> requests[] = {
        {SM_FIND_TAG, u"<SmQueryPhysicalDevice tag='V-101'/>"},
        {FMS_GET_OD, u"<FmsGetOdRequest vfdTag='MIB' allAttribute='true' bStartFlag='0' index='260'/>"},
    };
    actuator->SetAccepting(false);
    for (const auto& [kind, text] : requests) {
        events.clear();
        EXPECT_TRUE(Request(kind, text));
        EXPECT_TRUE(AwaitEvent("601 ")) << events;
    }
    actuator->SetAccepting(true);
}

TEST_F(OnlineRequestsThreads, ReachADeviceThatWasSilentBefore) {
    // Two requests fail and the third is answered, as the events in the loop show. A failure must
    // not keep later requests from the device.
    actuator->SetAnswer(416, ActuatorAnswer::CommunicationError, 2);
    for (const char* event : {"601 ", "601 ", "604<"}) {
        events.clear();
        EXPECT_TRUE(Request(SM_IDENTIFY, {}));
        EXPECT_TRUE(AwaitEvent(event)) << events;
    }
}

// The memory holds a default then, and an equal value would count as no edit and never be written.
TEST_F(OnlineRequestsThreads, TellThatAnUnreadValueCannotBeKept) {
    // Enter would fail the test on an error text, and here the text itself is compared.
    const auto enter = [&](const _bstr_t& value) {
        return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::SetEngineeringValue, 2, openingTorque,
                   value)
            .value;
    };
    EXPECT_EQ(enter(u"75"), u"") << "an edit like any other";
    EXPECT_EQ(enter(u"40"), u"The value must be read from the device before it can be set to this");
}

TEST_F(OnlineRequestsThreads, WriteEditsThatTheDeviceTakes) {
    Enter(breakoutTorque, u"75");
    EXPECT_TRUE(Request(WRITE_PARAMETER, CConversions::to_string(breakoutTorque)));
    // The write has no event that is awaited here. The identification is requested after it, so
    // its answer shows that the worker has got past the write.
    EXPECT_TRUE(Request(SM_IDENTIFY, {}));
    EXPECT_TRUE(AwaitEvent("604<"));
    EXPECT_EQ(TakeRequests("write"), Texts{"write 553 4B"});
}
