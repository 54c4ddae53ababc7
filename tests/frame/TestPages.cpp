// What the user does on the DTM's pages, from the edit to the stored data and to the device.
#include <algorithm>

#include "fdt/PageProgIds.h"
#include "fdt/PageRequests.h"
#include "fdt/UIEvents.h"
#include "foundation/Conversions.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"

namespace {

using Texts = std::vector<std::string>;

// 40 to 100 percent, the last one to 101: no limit.
constexpr std::uint32_t OPENING_TORQUE = 0x114E000;
constexpr std::uint32_t CLOSING_TORQUE = 0x114D000;
constexpr std::uint32_t BREAKOUT_TORQUE = 0x114C000;
constexpr std::uint32_t NO_LIMIT_CHECKBOX = 0x40;
constexpr std::uint32_t VALVE_CLOSED = 0xCCCC0001;  // a bit of the device's first inputs
constexpr std::uint32_t UNKNOWN = 0x7777;

// Takes bits 12 to 19 of the id: 0x114E000 gives 0x4E, which is 78, and so object 555. Higher bits
// are ignored, so the result means something only for ids of the 0x114 block.
constexpr std::uint16_t GetIndex(std::uint32_t id) {
    return static_cast<std::uint16_t>(477 + (id >> 12 & 0xFF));
}

// The values go to the DTM as page numbers, and it answers with the same numbers when asked for a
// kind of user interface. Keep the order.
enum Page { DEVICE, OFFLINE, ONLINE };

class PagesThreads : public DtmWithActuator {
protected:
    // As the page shows it; an edit that is not applied ends with a star.
    std::string GetValue(Page page, std::uint32_t id) {
        std::int32_t type = 0;
        BSTR text = nullptr;
        EXPECT_EQ(S_OK, GetPages()->GetParameterDescription(page, id, &type, &text));
        const XMLDocumentPtr description = CreateDOMDocument();
        // The caller owns a BSTR that a COM method hands out; adopting it avoids a copy and a
        // leak.
        EXPECT_TRUE(description->loadXML(_bstr_t::Adopt(text)));
        const auto read = [&](const _bstr_t& name) {
            return description->selectSingleNode(u"/ControlData/@" + name)->text().ToUtf8();
        };
        return read(u"value") + (read(u"modified") == "1" ? "*" : "");
    }
    // Returns the reason for a refusal, or an empty text if the edit was taken. A refused value
    // leaves an earlier edit as it was.
    std::string Edit(Page page, std::uint32_t id, const _bstr_t& value) {
        return Ask(*GetPages(), &IParameterAccess::SetEngineeringValue, page, id, value).value.ToUtf8();
    }
    // The answer has two parts: tests look at the result to see whether an apply worked, and at
    // the value to see whether a request was accepted.
    ComAnswer<bool> Manage(Page page, std::int32_t kind, const _bstr_t& text = {}) {
        return Ask(*GetPages(), &IParameterAccess::ManageEditSession, page, kind, text);
    }
    // The id is written in decimal, 0x114E000 as 18145280. The value goes into the attribute
    // unescaped, so it must not contain quotes or markup. True does not mean that the value was
    // accepted: a refusal shows as an error call to the frame.
    bool ApplyValue(std::uint32_t id, const _bstr_t& value) {
        return Manage(OFFLINE, EDIT_APPLY_VALUE,
                      u"<ApplyData parameterId='" + CConversions::to_string(id) + u"' newValue='" + value +
                          u"'/>")
                   .result == S_OK;
    }
    bool RequestRead(std::uint32_t id, const _bstr_t& key = {}) {
        return Ask(*GetPages(), &IParameterAccess::RequestParameterRead, DEVICE, key, id, false).value;
    }
    // Takes all calls from the frame and keeps the errors, so the rest is lost to later checks.
    // Tests also call it just to clear the list before the step that counts.
    Texts TakeErrors() {
        Texts calls = frame.TakeCalls();
        std::erase_if(calls, [](const std::string& call) { return call.find("OnError") == call.npos; });
        return calls;
    }
    void GoOnline() {
        EXPECT_TRUE(Connect());
        EXPECT_TRUE(Manage(DEVICE, EDIT_PREPARE_ONLINE).value);
        // The answer to the request comes before the preparation has ended; without this wait its
        // reads would mix with those of the test.
        EXPECT_TRUE(Await([&] { return GetItem(u"IsConsistencyUploadNeeded") == u"0"; }));
    }

    // The device answers when somebody lets it. It may still do so after the test.
    struct Hold {
        std::atomic<bool> isOn = true, isReached = false;
    };
    // The hook shares ownership of the flags, because the device may still be in the loop when the
    // test's own pointer is gone. A test must switch isOn off at its end, or the device never
    // leaves the loop. From then on accesses pass at once.
    std::shared_ptr<Hold> HoldDevice() {
        const auto hold = std::make_shared<Hold>();
        actuator->SetAccessHook([hold](std::uint16_t) {
            hold->isReached = true;
            while (hold->isOn)
                Sleep(1);
        });
        return hold;
    }

    ComPtr<IParameterAccess> GetPages() { return dtm.Query<IParameterAccess>(); }
};

}  // namespace

TEST_F(PagesThreads, OfflineEditsAreStoredWhenTheyAreApplied) {
    EXPECT_EQ(Edit(OFFLINE, OPENING_TORQUE, u"75"), "");
    EXPECT_EQ(Edit(OFFLINE, OPENING_TORQUE, u"30"), "The value is out of range. Allowed: 40 to 100");
    EXPECT_NE(Edit(OFFLINE, UNKNOWN, u"30"), "");
    EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), "75*");

    // The DTM keeps the lock until the frame has saved what changed.
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(CreateStreamWith("").Get(), true));
    frame.Refuse("IFdtContainer::LockDataSet");
    TakeErrors();
    EXPECT_EQ(Manage(OFFLINE, EDIT_APPLY).result, E_FAIL);
    EXPECT_EQ(TakeErrors().size(), 1u);
    EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), "75*");

    // Replaces the refusal by a handler that changes nothing, so the lock is granted and the edit
    // that was kept can be stored.
    frame.On("IFdtContainer::LockDataSet", [](FrameCall&) {});
    EXPECT_EQ(Manage(OFFLINE, EDIT_APPLY).result, S_OK);
    EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), "75");
    const Texts calls = frame.TakeCalls();
    EXPECT_TRUE(std::ranges::any_of(
        calls, [](const std::string& call) { return call.find("SaveRequest") != call.npos; }));
}

TEST_F(PagesThreads, ASingleValueIsAppliedWithoutOtherEdits) {
    Edit(OFFLINE, OPENING_TORQUE, u"75");
    // 101 is one above the highest limit of 100 and stands for no limit, so the checkbox must turn
    // to 1 although nobody edited it.
    EXPECT_TRUE(ApplyValue(BREAKOUT_TORQUE, u"101"));
    EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), "75*");
    EXPECT_EQ(GetValue(OFFLINE, BREAKOUT_TORQUE), "101");
    EXPECT_EQ(GetValue(OFFLINE, NO_LIMIT_CHECKBOX), "1") << "follows the torque";

    TakeErrors();
    // 30 is below the minimum of 40. The call itself succeeds, the frame hears one error, and the
    // stored 40 remains.
    EXPECT_TRUE(ApplyValue(CLOSING_TORQUE, u"30"));
    EXPECT_EQ(TakeErrors().size(), 1u);
    EXPECT_EQ(GetValue(OFFLINE, CLOSING_TORQUE), "40");
}

TEST_F(PagesThreads, TheUserDecidesAboutOpenEditsOfAPageThatCloses) {
    const struct {
        const OLECHAR* button;
        const char* value;
    } cases[] = {{u"nobutton", "75*"}, {u"buttonNo", "40"}, {u"buttonYes", "75"}};
    frame.TakeCalls();
    EXPECT_TRUE(Manage(OFFLINE, EDIT_CLOSING).value);
    EXPECT_EQ(frame.TakeCalls(), Texts{}) << "nothing to ask";
    // The order matters: the answer "yes" stores 75, after which discarding an edit could no
    // longer bring back the 40. An answer without a known button leaves the edit open.
    for (const auto& each : cases) {
        Edit(OFFLINE, OPENING_TORQUE, u"75");
        frame.AnswerText("IFdtDialog::UserDialog",
                         u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessageResponse "
                         u"resultMessage='" +
                             _bstr_t(each.button) + u"'/></FDT>");
        EXPECT_TRUE(Manage(OFFLINE, EDIT_CLOSING).value);
        EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), each.value);
    }
}

TEST_F(PagesThreads, OnlineEditsReachTheExpectedDeviceOnly) {
    const std::uint16_t index = GetIndex(OPENING_TORQUE);
    // 32 is hexadecimal for 50, which differs from the edited 75, or 4B, so any write would show.
    actuator->SetObject("", index, "32");
    GoOnline();
    Edit(ONLINE, OPENING_TORQUE, u"75");
    // A failed apply must leave both sides alone: the device keeps its value and the page keeps
    // the edit with its star, ready for another attempt.
    const auto expectNothingWritten = [&](const char* reason) {
        EXPECT_EQ(Manage(ONLINE, EDIT_APPLY).result, E_FAIL) << reason;
        EXPECT_EQ(actuator->GetObject("", index), "32") << reason;
        EXPECT_EQ(GetValue(ONLINE, OPENING_TORQUE), "75*") << reason;
    };
    actuator->SetAnswer(index, ActuatorAnswer::Refused);
    expectNothingWritten("refused");
    // Back to normal before the connection ends, so that each failure has a single cause.
    actuator->SetAnswer(index, ActuatorAnswer::Normal);
    Disconnect();
    expectNothingWritten("not connected");
    // The DTM still expects its device at address 20.
    actuator->SetNodeAddress(30);
    EXPECT_TRUE(Connect());
    expectNothingWritten("another device");
    Disconnect();

    actuator->SetNodeAddress(20);
    EXPECT_TRUE(Connect());
    // The edit entered at the start has outlasted three failures and two disconnections and is now
    // written without being entered again.
    EXPECT_EQ(Manage(ONLINE, EDIT_APPLY).result, S_OK);
    EXPECT_EQ(actuator->GetObject("", index), "4B");
    EXPECT_EQ(GetValue(ONLINE, OPENING_TORQUE), "75");
}

// Pages show the progress until they hear of the end.
TEST_F(PagesThreads, HearOnceThatTheirEditsHaveBeenDealtWith) {
    std::atomic<int> ends = 0;
    // The comparison adds one for the event awaited and nothing for others. The counter is atomic
    // since events may come on another thread.
    TestControl control([&](std::int32_t eventId) { ends += eventId == UI_EVENT_WRITE_ENDED; });
    Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::RegisterActiveXControl, _bstr_t(ONLINE_PAGE),
        _bstr_t(u"1"), control.GetObject(), false);
    const auto expectEnd = [&](const char* attempt, HRESULT result) {
        // Reset before the apply, because the event may arrive while the call is still waiting. If
        // two ends arrive together the count skips 1 and the wait fails.
        ends = 0;
        EXPECT_EQ(Manage(ONLINE, EDIT_APPLY).result, result) << attempt;
        EXPECT_TRUE(Await([&] { return ends == 1; })) << attempt;
    };
    Edit(ONLINE, OPENING_TORQUE, u"75");
    expectEnd("not connected", E_FAIL);
    actuator->SetNodeAddress(30);
    EXPECT_TRUE(Connect());
    expectEnd("nobody at the address", E_FAIL);
    // The connection stays open here; it is enough that the device is back at its address.
    actuator->SetNodeAddress(20);
    expectEnd("done", S_OK);
    // The device's rest is not work.
    const DWORD start = GetTickCount();
    EXPECT_NE(Document(u"2"), u"");
    EXPECT_TRUE(SetAddress(u"21"));
    EXPECT_LT(GetTickCount() - start, 7000u);
    Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"1"), false);
}

TEST_F(PagesThreads, WriteTheDocumentThatIsPrintedNext) {
    EXPECT_TRUE(Manage(OFFLINE, EDIT_USER_DOCUMENTATION,
                       u"<UserDocumentation functionId='2'><DocumentationData>&lt;Text/&gt;"
                       u"</DocumentationData></UserDocumentation>")
                    .value);
    // The function id 2 links the text to this document. The escaped brackets arrive as plain text
    // after parsing, so they come out as an element.
    EXPECT_EQ(Document(u"2"), u"<Text/>");
}

TEST_F(PagesThreads, AreRefusedBeforeTheDeviceIsStarted) {
    // This DTM has been created but not initialized, unlike the fixture's own. After InitNew the
    // same kind of request is accepted.
    const ComPtr<IDtm> other = CreateInFrame();
    const auto pages = other.Query<IParameterAccess>();
    for (const std::int32_t kind : {EDIT_DISCARD, EDIT_CANCEL_READS, EDIT_PREPARE_ONLINE})
        EXPECT_EQ(Ask(*pages, &IParameterAccess::ManageEditSession, DEVICE, kind, _bstr_t()).result, E_FAIL);
    EXPECT_TRUE(Ask(*other, &IDtm::InitNew, GetDeviceType(other)).value);
    EXPECT_TRUE(
        Ask(*pages, &IParameterAccess::ManageEditSession, DEVICE, EDIT_CANCEL_READS, _bstr_t()).value);
    EXPECT_TRUE(Ask(*other, &IDtm::PrepareToRelease).value);
}

TEST_F(PagesThreads, EditsForOneDeviceDoNotReachAnother) {
    GoOnline();
    Edit(OFFLINE, OPENING_TORQUE, u"75");
    Edit(ONLINE, OPENING_TORQUE, u"75");
    actuator->SetNodeAddress(21);
    EXPECT_TRUE(SetAddress(u"21"));
    const std::string former = actuator->GetObject("", GetIndex(OPENING_TORQUE));
    // The online edit was dropped when the address changed, so the apply succeeds with nothing to
    // write and the object keeps its value.
    EXPECT_EQ(Manage(ONLINE, EDIT_APPLY).result, S_OK);
    EXPECT_EQ(actuator->GetObject("", GetIndex(OPENING_TORQUE)), former);
    EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), "75*") << "is for whatever device stands there";
}

// An entry code that nobody can enter at the actuator would lock its users out.
TEST_F(PagesThreads, AnInvalidEntryCodeIsNotApplied) {
    constexpr std::uint32_t entryCode = 0x114A000;
    GoOnline();
    const std::string former = actuator->GetObject("", GetIndex(entryCode));
    // Both pages must apply the good edit and keep the bad one, so the apply reports a failure
    // although the torque has gone through.
    for (const Page page : {ONLINE, OFFLINE}) {
        Edit(page, entryCode, u"1a");
        Edit(page, OPENING_TORQUE, u"75");
        EXPECT_EQ(Manage(page, EDIT_APPLY).result, E_FAIL);
        EXPECT_EQ(GetValue(page, entryCode), "1a*");
        EXPECT_EQ(GetValue(page, OPENING_TORQUE), "75") << "the others are";
        EXPECT_EQ(actuator->GetObject("", GetIndex(entryCode)), former);
        Edit(page, entryCode, u"123");
        EXPECT_EQ(Manage(page, EDIT_APPLY).result, S_OK);
        EXPECT_EQ(GetValue(page, entryCode), "123");
        // The online round has written 123 to the device. The offline round compares with the
        // former code again, which it must not touch.
        actuator->SetObject("", GetIndex(entryCode), former);
    }
    TakeErrors();
    ApplyValue(entryCode, u"12");
    EXPECT_EQ(TakeErrors().size(), 1u);
    // Unlike a torque out of range, a refused code applied by itself stays on the page as an open
    // edit.
    EXPECT_EQ(GetValue(OFFLINE, entryCode), "12*");
}

TEST_F(PagesThreads, ValuesAreReadOnce) {
    EXPECT_FALSE(RequestRead(OPENING_TORQUE)) << "not online";
    EXPECT_FALSE(Manage(OFFLINE, EDIT_READ_PARAMETER, u"18145280").value) << "nobody would read it";
    GoOnline();
    // An unknown id, a checkbox that is derived from a torque and the inputs' id without a bit:
    // none can be read by itself, while 0xCCCC0001 below can.
    for (const std::uint32_t id : {UNKNOWN, NO_LIMIT_CHECKBOX, 0xCCCC0000u})
        EXPECT_FALSE(RequestRead(id));

    // The worker gets stuck in the first read, so that the following ones stay in the queue where
    // they can be compared and cancelled.
    const auto hold = HoldDevice();
    EXPECT_TRUE(RequestRead(VALVE_CLOSED));
    EXPECT_TRUE(Await([&] { return hold->isReached.load(); }));
    actuator->TakeRequests();
    EXPECT_TRUE(RequestRead(OPENING_TORQUE, u"a"));
    EXPECT_FALSE(RequestRead(OPENING_TORQUE, u"a")) << "waits already";
    EXPECT_TRUE(RequestRead(CLOSING_TORQUE, u"b"));
    // Cancels by key: the opening torque under "a" goes, the closing torque under "b" stays. The
    // device then sees one read, of object 477 + 77 = 554, and its 37 is shown as 55.
    EXPECT_TRUE(Ask(*GetPages(), &IParameterAccess::CancelParameterReads, _bstr_t(u"a"), false).value);
    actuator->SetObject("", GetIndex(CLOSING_TORQUE), "37");
    hold->isOn = false;
    EXPECT_TRUE(Await([&] { return GetValue(ONLINE, CLOSING_TORQUE) == "55"; }));
    EXPECT_EQ(actuator->TakeRequests(), Texts{"read " + std::to_string(GetIndex(CLOSING_TORQUE))});
    // The value is there a moment before the request is over.
    bool isQueued = false;
    // Remembers the first success, since a repeated request would be refused while that one waits.
    EXPECT_TRUE(Await([&] { return isQueued = isQueued || RequestRead(CLOSING_TORQUE); })) << "and again";
}

TEST_F(PagesThreads, AFullQueueStillLetsEditsAndCancelsPass) {
    GoOnline();
    // The read that the worker is busy with does not count. The second read fills the only place,
    // and the view request after it is refused.
    EXPECT_TRUE(SetItem(u"MaxNumberOfWorkerQueueItems", _variant_t(u"1")));
    const auto hold = HoldDevice();
    EXPECT_TRUE(RequestRead(CLOSING_TORQUE));
    EXPECT_TRUE(Await([&] { return hold->isReached.load(); }));
    EXPECT_TRUE(RequestRead(OPENING_TORQUE));
    EXPECT_FALSE(Manage(DEVICE, EDIT_READ_VIEW, u"1").value);
    Edit(OFFLINE, OPENING_TORQUE, u"75");
    EXPECT_EQ(Manage(OFFLINE, EDIT_APPLY).result, S_OK);
    EXPECT_EQ(GetValue(OFFLINE, OPENING_TORQUE), "75");
    EXPECT_TRUE(Manage(DEVICE, EDIT_CANCEL_READS).value);
    // This needs both a free place and no waiting request for the same value, so it shows that the
    // cancel has emptied the queue.
    EXPECT_TRUE(RequestRead(OPENING_TORQUE)) << "the earlier request is gone";
    // Without this the device would stay in the hook's loop.
    hold->isOn = false;
}

TEST_F(PagesThreads, KnowWhatToShow) {
    const auto getKind = [&](const OLECHAR* functionId) {
        return Ask(*GetPages(), &IParameterAccess::GetUserInterfaceKind,
                   u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
                   u"xmlns:func='x-schema:DTMFunctionsSchema.xml'><FDTFunctionCall " +
                       _bstr_t(functionId) + u"/></FDT>");
    };
    EXPECT_EQ(getKind(u"func:functionId='2'").value, OFFLINE);
    EXPECT_EQ(getKind(u"func:functionId='3'").value, ONLINE);
    EXPECT_EQ(getKind(u"func:functionId='10'").result, S_OK);
    EXPECT_EQ(getKind(u"").result, E_FAIL);

    const auto layout =
        Ask(*GetPages(), &IParameterAccess::GetLayoutDescription, _bstr_t(OFFLINE_PAGE), OFFLINE);
    EXPECT_NE(layout.value.ToUtf8().find("<Entry "), std::string::npos);
    std::atomic<bool> hasLayout = false;
    // Once set it stays set, so other events that follow do not undo it.
    TestControl control([&](std::int32_t eventId) { hasLayout = hasLayout || eventId == 131; });
    Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::RegisterActiveXControl, _bstr_t(OFFLINE_PAGE),
        _bstr_t(u"1"), control.GetObject(), false);
    Edit(OFFLINE, OPENING_TORQUE, u"75");
    EXPECT_TRUE(Await([&] { return hasLayout.load(); }));
    Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"1"), false);
}

TEST_F(PagesThreads, MethodsThatDoNotExistAreNotAccepted) {
    // With the device connected, the refusal below can be put down to the method's name.
    EXPECT_TRUE(Connect());
    const ComPtr<IMethodInteraction> methods = dtm.Query<IMethodInteraction>();
    EXPECT_FALSE(Ask(*methods, &IMethodInteraction::InvokeMethod, _bstr_t(u""), _bstr_t(u"Calibrate")).value);
    // Cancelling is accepted even though no method has been started.
    EXPECT_TRUE(Ask(*methods, &IMethodInteraction::CancelMethod, 0).value);
}
