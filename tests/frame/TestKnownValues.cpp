// The online page shows a value as the valve's only when this valve has sent or accepted it on this
// connection.
#include "dtm/DtmSpecific/ParameterIds.h"
#include "fdt/PageRequests.h"
#include "frame/Page.h"
#include "platform/Clock.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/StoredBytes.h"

namespace {

constexpr std::uint32_t openingTorque = TB_OPENING_TORQUE_SETTING;
// The page speaks of the parameter id, the simulated valve of object 555, and both mean the same
// value. The valve keeps it as hexadecimal text, one byte in percent, so "3C" shows as 60 %, "28"
// as 40 % and "32" as 50 %.
constexpr std::uint16_t openingTorqueObject = 555;
// Enter returns this text when it refuses an entry and an empty string when it takes one. The
// tests get it for an entry equal to what the page last had while that value is not known. A
// different entry is taken even unread, such as the 50 in AWaitingWriteDoesNotReachTheNextValve,
// where the project has 40.
constexpr const OLECHAR* notRead = u"The value must be read from the device before it can be set to this";

// Drives one online page against a simulated valve and looks at both ends: what the page shows,
// through IsKnown and Show, and what reaches the valve, through TakeWrites and Write. Requests run
// in the background, so Write and Download return only after something later has shown that their
// work is done. A test that makes a request itself needs such a wait too, before it looks at the
// valve.
class KnownValuesThreads : public DtmWithActuator {
protected:
    KnownValuesThreads() {
        frame.On("IDtmEvents::OnDownloadFinished", [this](FrameCall&) { ++downloads; });
    }

    bool IsKnown(std::uint32_t id = openingTorque) const { return page.Get(id).isKnown; }
    // True means that the read was carried out, not that there is a value now. EndWithARefusedRead
    // gets true for a refused object as well, and only IsKnown tells the difference.
    bool Read(std::uint32_t id = openingTorque) { return page.Read({&id, 1}); }
    // Older than any value that pages show.
    static void LetValuesAge() { SteppedClock().Step(301'000); }
    // An unknown value becomes "-", so a single comparison checks both that the value is known and
    // what it is.
    _bstr_t Show() const {
        const PageField field = page.Get(openingTorque);
        return field.isKnown ? field.text : _bstr_t(u"-");
    }
    // Taking the requests also empties the valve's record, so reads are dropped here and cannot be
    // looked at afterwards. "read 556" and "write 555 32" give "write 555 32;", and no write gives
    // an empty string.
    std::string TakeWrites() {
        std::string writes;
        for (const std::string& request : actuator->TakeRequests()) {
            if (request.starts_with("write"))
                writes += request + ";";
        }
        return writes;
    }
    // What reaches the valve when the page asks for a write.
    std::string Write(std::uint32_t id) {
        // Drops what was recorded before, so that the result covers this write alone.
        TakeWrites();
        // Success here means only that the request was accepted. Tests that expect no write at all
        // pass this check too.
        EXPECT_TRUE(Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::RequestParameterWrite, 2,
                        _bstr_t(), id, false)
                        .value);
        // The write is carried out later than it is requested. A read that is requested after it
        // and waited for shows that the write has been dealt with, and TakeWrites leaves that read
        // out of the result.
        EXPECT_TRUE(Read(TB_CLOSING_TORQUE_SETTING));
        return TakeWrites();
    }
    void Download() {
        // Taken before the request, so that a download which finishes before the wait begins is
        // noticed all the same.
        const int before = downloads;
        EXPECT_TRUE(Ask(*dtm.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::DownloadRequest,
                        _bstr_t(u"id"), _bstr_t())
                        .value);
        // The event says that the download is over, not that it succeeded.
        // FollowADownloadThatFails relies on this wait ending as well.
        EXPECT_TRUE(Await([&] { return downloads != before; }));
    }
    _bstr_t Document() {
        return Ask(*dtm.Query<IDtmDocumentation>(), &IDtmDocumentation::GetDocumentation,
                   u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
                   u"xmlns:func='x-schema:DTMFunctionsSchema.xml'><FDTFunctionCall "
                   u"func:functionId='3'/></FDT>")
            .value;
    }

    int downloads = 0;
    // Built on the DTM of the base class, which outlives it because members of the derived class
    // are destroyed first.
    CPage page{dtm, CPage::Kind::Online};
};

}  // namespace

TEST_F(KnownValuesThreads, EndWithTheConnection) {
    // The second valve has the address of the first but another value, so a value kept from the
    // round before would show as 60 % instead of 40 %. The third changes the address as well.
    const struct {
        const char* inValve;
        const OLECHAR* text;
        const OLECHAR* address;
    } valves[] = {{"3C", u"60 %", u"20"}, {"28", u"40 %", u"20"}, {"32", u"50 %", u"21"}};
    for (const auto& valve : valves) {
        SCOPED_TRACE(valve.inValve);
        actuator->SetObject("", openingTorqueObject, valve.inValve);
        // One side is a string object so that the characters are compared and not two pointers.
        actuator->SetNodeAddress(valve.address == std::u16string(u"21") ? 21 : 20);
        EXPECT_TRUE(SetAddress(valve.address));
        EXPECT_EQ(Show(), u"-");
        EXPECT_TRUE(Connect());
        // Connecting alone makes nothing known; it takes a read.
        EXPECT_EQ(Show(), u"-");
        EXPECT_TRUE(Read());
        EXPECT_EQ(Show(), valve.text);
        Disconnect();
        EXPECT_EQ(Show(), u"-");
    }
}

// The address changes, or the connection breaks, while the page is open.
TEST_F(KnownValuesThreads, AreNotThoseOfTheFormerValve) {
    // Whenever the state turns to anything but "yes", the value must be gone already while the
    // frame is being told, not some time afterwards.
    frame.On("IDtmEvents::OnOnlineStateChanged", [&](FrameCall& call) {
        EXPECT_TRUE(call.arguments.back() == u"yes" || Show() == u"-") << "from the first moment";
    });
    EXPECT_TRUE(Connect());
    // The first round moves to address 21, and the second breaks the connection there.
    for (const bool isBroken : {false, true}) {
        SCOPED_TRACE(isBroken);
        actuator->SetObject("", openingTorqueObject, "32");
        EXPECT_TRUE(Read());
        EXPECT_EQ(Show(), u"50 %");
        // The valve now has 40 % while the page has read 50 %, so a value that outlives the change
        // can be told from the present one.
        actuator->SetObject("", openingTorqueObject, "28");
        if (isBroken) {
            actuator->BreakConnection();
        } else {
            actuator->SetNodeAddress(21);
            EXPECT_TRUE(SetAddress(u"21"));
        }
        EXPECT_TRUE(Await([&] { return Show() == u"-"; }));
        // 50 is what the page read last, so entering it would look like no change and seem to
        // succeed, although the valve has 40 % by now. After the next read the same entry is an
        // edit and is written as 32.
        EXPECT_EQ(page.Enter(openingTorque, u"50"), notRead);
        EXPECT_TRUE(Read());
        EXPECT_EQ(page.Enter(openingTorque, u"50"), u"");
        EXPECT_EQ(Write(openingTorque), "write 555 32;");
        // There is no new read here: a value counts as the valve's once the valve has accepted it.
        EXPECT_EQ(Show(), u"50 %");
    }
}

TEST_F(KnownValuesThreads, AreNotThoseOfTheProject) {
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read());
    Disconnect();
    // The project is saved after a read, so the value goes into it. A second DTM that loads it may
    // show the value offline, but its online page must not take it for one that a valve has sent.
    const ComPtr<IStream> project = CreateStreamWith("");
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(project.Get(), true));
    const ComPtr<IDtm> opened = Create();
    EXPECT_EQ(S_OK,
              opened.Query<IPersistStreamInit>()->Load(CreateStreamWith(ReadWholeStream(project)).Get()));
    // The second DTM gets a name of its own in the same frame and has to be released by the test
    // at the end.
    EXPECT_TRUE(Ask(*opened, &IDtm::Environment, _bstr_t(u"OTHER"), frame.GetContainer()).value);
    EXPECT_TRUE(Configure(opened, u"planningEngineer"));
    EXPECT_FALSE(CPage(opened, CPage::Kind::Online).Get(openingTorque).isKnown);
    EXPECT_TRUE(CPage(opened, CPage::Kind::Offline).Get(openingTorque).isKnown);
    EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
}

// What the valve has accepted before the download broke off is there; the rest is as it was.
TEST_F(KnownValuesThreads, FollowADownloadThatFails) {
    EXPECT_TRUE(Connect());
    for (const std::uint32_t id :
         {TB_OPENING_TORQUE_SETTING, TB_CLOSING_TORQUE_SETTING, TB_CLOSE_TIGHT_TORQUE_SETTING})
        EXPECT_TRUE(Read(id));
    const _bstr_t tight = page.Get(TB_CLOSE_TIGHT_TORQUE_SETTING).text;
    // Three different values tell the sources apart: the page has read 60 %, the valve is changed
    // to 75 %, and the project has 40 %. If 40 % shows afterwards, it can only come from the write
    // that the valve accepted.
    actuator->SetObject("", openingTorqueObject, "4B");
    // Object 555 is written before this one and 554 would follow. So one value is accepted, one is
    // in doubt because its answer was lost, and the last is not reached and keeps what was read.
    actuator->SetAnswer("write 556", ActuatorAnswer::CommunicationError);
    Download();
    EXPECT_EQ(Show(), u"40 %") << "the project's";
    EXPECT_EQ(actuator->GetObject("", openingTorqueObject), "28");
    EXPECT_FALSE(IsKnown(TB_CLOSING_TORQUE_SETTING)) << "it may have come through";
    EXPECT_EQ(page.Get(TB_CLOSE_TIGHT_TORQUE_SETTING).text, tight);
}

TEST_F(KnownValuesThreads, FollowADownloadThatIsCancelled) {
    EXPECT_TRUE(Connect());
    for (const std::uint32_t id : {TB_OPENING_TORQUE_SETTING, TB_CLOSING_TORQUE_SETTING})
        EXPECT_TRUE(Read(id));
    const _bstr_t closing = page.Get(TB_CLOSING_TORQUE_SETTING).text;
    const auto online = dtm.Query<IDtmOnlineParameter>();
    // Shared between the test and the thread on which the valve handles an access, hence atomic.
    std::atomic<bool> isReached = false, isCancelled = false;
    // Holds the download at its first value until the cancellation has been accepted. Without this
    // the download could be over before CancelAction is called.
    actuator->SetAccessHook([&](std::uint16_t object) {
        if (object != openingTorqueObject)
            return;
        isReached = true;
        while (!isCancelled)
            Sleep(1);
    });
    EXPECT_TRUE(Ask(*online, &IDtmOnlineParameter::DownloadRequest, _bstr_t(u"id"), _bstr_t()).value);
    EXPECT_TRUE(Await([&] { return isReached.load(); }));
    EXPECT_TRUE(Ask(*online, &IDtmOnlineParameter::CancelAction, _bstr_t(u"id")).value);
    isCancelled = true;
    // Waits until the cancelled download has ended. Only then can the valve be looked at and the
    // hook be taken away, which refers to variables of this test.
    EXPECT_TRUE(Read(TB_CLOSE_TIGHT_TORQUE_SETTING));
    actuator->SetAccessHook({});
    // The write that was under way still arrives, 28 being the project's 40 %, and the page
    // follows it. The closing torque, which would have been next, stays as it was read.
    EXPECT_EQ(actuator->GetObject("", openingTorqueObject), "28");
    EXPECT_EQ(Show(), u"40 %");
    EXPECT_EQ(page.Get(TB_CLOSING_TORQUE_SETTING).text, closing);
    // A cancelled download must not block what comes after it: 60 is entered, applied and arrives
    // as 3C.
    EXPECT_EQ(page.Enter(openingTorque, u"60"), u"");
    EXPECT_TRUE(page.Apply());
    EXPECT_EQ(actuator->GetObject("", openingTorqueObject), "3C");
}

TEST_F(KnownValuesThreads, EndWithARefusedRead) {
    constexpr std::uint32_t torqueCurve = OPENING_TORQUE;
    constexpr std::uint16_t torqueCurveObject = 569;
    EXPECT_TRUE(Connect());
    for (const auto& [id, object] :
         {std::pair(openingTorque, openingTorqueObject), std::pair(torqueCurve, torqueCurveObject)}) {
        SCOPED_TRACE(object);
        // The second round starts with a value that is known from the first, so its refusal has to
        // take the value away again and not merely fail to provide one.
        for (int round = 0; round < 2; ++round) {
            for (const bool isRefused : {true, false}) {
                actuator->SetAnswer(object, isRefused ? ActuatorAnswer::Refused : ActuatorAnswer::Normal);
                EXPECT_TRUE(Read(id));
                EXPECT_EQ(IsKnown(id), !isRefused);
            }
        }
    }
    actuator->SetAnswer(openingTorqueObject, ActuatorAnswer::Refused);
    const std::string document = Document().ToUtf8();
    const std::size_t variable = document.find("Opening torque");
    ASSERT_NE(variable, std::string::npos);
    // Cuts out the text from the name of the variable to its end tag, because "not read" or "Unit"
    // may well occur elsewhere in the document.
    const std::string shown =
        document.substr(variable, document.find("</DocumentVariable>", variable) - variable);
    EXPECT_NE(shown.find("not read"), std::string::npos) << shown;
    EXPECT_EQ(shown.find("Unit"), std::string::npos) << shown;
}

TEST_F(KnownValuesThreads, NothingIsWrittenThatNobodyEntered) {
    std::string errors;
    frame.On("IDtmEvents::OnErrorMessage",
             [&](FrameCall& call) { errors += call.arguments.back().ToUtf8(); });
    EXPECT_TRUE(Connect());
    // Nothing has been read or entered yet, so what the DTM holds is only the project's value.
    // Sending it would change the valve without anybody having asked for that.
    EXPECT_EQ(Write(openingTorque), "");
    EXPECT_EQ(Write(PASSWRD), "") << "the entry code";
    EXPECT_NE(errors.find(_bstr_t(notRead).ToUtf8()), std::string::npos) << errors;
    EXPECT_TRUE(Read());
    EXPECT_EQ(Write(openingTorque), "write 555 3C;") << "a known value may be sent again";
}

TEST_F(KnownValuesThreads, OnlyWhatTheValveTakesCanBeEntered) {
    EXPECT_TRUE(Connect());
    const struct {
        std::uint32_t id;
        const OLECHAR* value;
        bool isTaken;
    } cases[] = {
        {TB_EXT_GEAR_RATIO, u"7", false},           // gear ratio
        {TB_TRANSDUCER_DIRECTORY, u"7", false},     // no command writes it
        {CUSTOM_VALVE_CLOSED, u"1", false},         // follows from a discrete input
        {NO_LIMIT_CHECKBOX, u"1", true},            // no limit
        {TB_BREAKOUT_TORQUE_SETTING, u"75", true},  // breakout torque
    };
    for (const auto& each : cases) {
        EXPECT_EQ(page.Enter(each.id, each.value).empty(), each.isTaken) << std::hex << each.id;
        // The answer to the entry and the state of the field must agree: an entry that was turned
        // down leaves no edit behind.
        EXPECT_EQ(page.Get(each.id).isEdited, each.isTaken) << std::hex << each.id;
        // Needed between the cases, since the box for no limit and the breakout torque are two
        // views of one value, and the edit of one would show in the other.
        page.Discard();
    }
}

// The worker is still busy with the page's read, and waits for the frame, when the address changes.
TEST_F(KnownValuesThreads, AWaitingWriteDoesNotReachTheNextValve) {
    EXPECT_TRUE(Connect());
    // The parameters with the new address are prepared before anything is requested, so that a
    // single call can change the address while the write is still waiting.
    const XMLDocumentPtr parameters = GetParameters(dtm);
    FindAddress(parameters)->setNodeValue(u"21");
    const ComPtr<IParameterAccess> pages = dtm.Query<IParameterAccess>();
    // Not waited for, so that the write requested next has to queue behind it.
    Ask(*pages, &IParameterAccess::RequestParameterRead, 2, _bstr_t(),
        std::uint32_t{TB_CLOSING_TORQUE_SETTING}, false);
    EXPECT_EQ(page.Enter(openingTorque, u"50"), u"");
    EXPECT_TRUE(
        Ask(*pages, &IParameterAccess::RequestParameterWrite, 2, _bstr_t(), openingTorque, false).value);
    EXPECT_TRUE(
        Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters->xml())
            .value);
    actuator->SetNodeAddress(21);
    // By the time this read is answered, the waiting write has had its turn. It was meant for the
    // valve at the former address, so it is dropped together with its edit.
    EXPECT_TRUE(Read());
    EXPECT_EQ(TakeWrites(), "");
    EXPECT_FALSE(page.Get(openingTorque).isEdited);
}

TEST_F(KnownValuesThreads, TheStatusPictureIsThatOfTheValve) {
    constexpr std::uint16_t maintenance = 451, functionCheck = 452;
    // The page may still hear of a refusal before.
    const auto shows = [&](const _bstr_t& picture) {
        return Await([&] { return Read(NE107_IMAGE), page.Get(NE107_IMAGE).text == picture; });
    };
    EXPECT_TRUE(page.Get(NE107_IMAGE).isRefreshing);
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(shows(u"NE107NoAlerts.png"));
    actuator->SetObject("", maintenance, "00004000");
    EXPECT_TRUE(shows(u"NE107Maintenance.png"));
    // With one source refused the picture depends on the rest. An alert that is known to be active
    // is enough for the maintenance picture, but without one nobody can say that there are no
    // alerts, so the picture becomes the unknown one.
    actuator->SetAnswer(functionCheck, ActuatorAnswer::Refused);
    EXPECT_TRUE(Await([&] { return Read(NE107_IMAGE), !IsKnown(RB_FD_CHECK_ACTIVE); }));
    EXPECT_TRUE(shows(u"NE107Maintenance.png")) << "known, whatever else there may be";
    actuator->SetObject("", maintenance, "00000000");
    EXPECT_TRUE(shows(u"NE107Unknown.png"));
    actuator->SetAnswer(functionCheck, ActuatorAnswer::Normal);
    EXPECT_TRUE(shows(u"NE107NoAlerts.png"));
    LetValuesAge();
    EXPECT_EQ(page.Get(NE107_IMAGE).text, u"NE107Unknown.png");
    // Printing reads the values from the valve, and the page profits from it: the picture is right
    // again without a read by the page.
    Document();
    EXPECT_EQ(page.Get(NE107_IMAGE).text, u"NE107NoAlerts.png");
}

TEST_F(KnownValuesThreads, DerivedValuesAreAsKnownAsTheirSource) {
    const std::pair<std::uint32_t, std::uint32_t> cases[] = {
        {CUSTOM_VALVE_CLOSED, TB_PRIMARY_VALUE_DI1_VALUE}, {NO_LIMIT_CHECKBOX, TB_BREAKOUT_TORQUE_SETTING}};
    // Only the source is read, never the derived value itself, so the derived one can become known
    // or lapse only along with it.
    for (const auto& [id, source] : cases) {
        SCOPED_TRACE(id);
        EXPECT_FALSE(IsKnown(id));
        EXPECT_TRUE(Connect());
        EXPECT_TRUE(Read(source));
        EXPECT_TRUE(IsKnown(id));
        LetValuesAge();
        EXPECT_FALSE(IsKnown(id));
        EXPECT_TRUE(Read(source));
        EXPECT_TRUE(IsKnown(id));
        // The next case expects its value to be unknown at first, which needs a new connection.
        Disconnect();
    }
}

// Somebody has changed the valve since the page read it.
TEST_F(KnownValuesThreads, EnteringAnOldValueAgainIsNoSuccess) {
    constexpr std::uint16_t breakoutTorqueObject = 553;
    const struct {
        // The entered id and the written one differ for the box: setting it to 1 means a breakout
        // torque of 101, which is 65 in the valve.
        std::uint32_t id, written;
        const OLECHAR* value;
        std::uint16_t object;
        const char *former, *present;
    } cases[] = {{openingTorque, openingTorque, u"60", openingTorqueObject, "3C", "28"},
                 {NO_LIMIT_CHECKBOX, TB_BREAKOUT_TORQUE_SETTING, u"1", breakoutTorqueObject, "65", "28"}};
    EXPECT_TRUE(Connect());
    for (const auto& each : cases) {
        SCOPED_TRACE(each.id);
        actuator->SetObject("", each.object, each.former);
        EXPECT_TRUE(Read(each.written));
        EXPECT_EQ(page.Enter(each.id, each.value), u"");
        actuator->SetObject("", each.object, each.present);
        LetValuesAge();
        // The entry equals what the page read before, so it would pass as no change, yet the valve
        // has 28 by now. It is turned down, and nothing is written until the value has been read
        // again.
        EXPECT_EQ(page.Enter(each.id, each.value), notRead);
        EXPECT_EQ(Write(each.written), "");
        EXPECT_TRUE(Read(each.written));
        EXPECT_EQ(page.Enter(each.id, each.value), u"");
        EXPECT_NE(Write(each.written), "");
        // Once the page knows the present value, the same entry is a real change and puts the
        // former value back.
        EXPECT_EQ(actuator->GetObject("", each.object), each.former);
    }
}

TEST_F(KnownValuesThreads, ATorqueThatWasNeverSetUpIsNoEdit) {
    // The project's 40 % stands in for a breakout torque of 00, as the next test shows. That
    // difference must not count as an edit, or Apply would send a torque that nobody has entered.
    actuator->SetObject("", 553, "00");
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read(TB_BREAKOUT_TORQUE_SETTING));
    EXPECT_FALSE(page.Get(TB_BREAKOUT_TORQUE_SETTING).isEdited);
    EXPECT_EQ(page.Enter(openingTorque, u"75"), u"");
    TakeWrites();
    EXPECT_TRUE(page.Apply());
    // Only the entered 75 % goes out, as 4B, and nothing for object 553.
    EXPECT_EQ(TakeWrites(), "write 555 4B;");
}

TEST_F(KnownValuesThreads, TheBoxForNoLimitFollowsTheTorqueOfTheValve) {
    // Both views of the torque in one text, with a star for an edited field: "75 %*;no*;" is an
    // entered 75 % with the box cleared.
    const auto show = [&] {
        std::string shown;
        for (const std::uint32_t id : {TB_BREAKOUT_TORQUE_SETTING, NO_LIMIT_CHECKBOX}) {
            const PageField field = page.Get(id);
            shown += field.text.ToUtf8() + (field.isEdited ? "*;" : ";");
        }
        return shown;
    };
    EXPECT_TRUE(Connect());
    const struct {
        const char *inValve, *cleared;
    } cases[] = {{"4B", "75 %*;no*;"}, {"00", "40 %*;no*;"}};  // one that was never set up is not set either
    for (const auto& each : cases) {
        actuator->SetObject("", 553, each.inValve);
        EXPECT_TRUE(Read(TB_BREAKOUT_TORQUE_SETTING));
        EXPECT_EQ(page.Enter(NO_LIMIT_CHECKBOX, u"1"), u"");
        // The box is written as a torque of 101, which is 65. Clearing it afterwards has to bring
        // back a usable torque: the 75 % that was there before or, where the valve had 00, the 40
        // % of the project. Both are edits, since the valve has 101 by now.
        EXPECT_EQ(Write(TB_BREAKOUT_TORQUE_SETTING), "write 553 65;");
        EXPECT_EQ(page.Enter(NO_LIMIT_CHECKBOX, u"0"), u"");
        EXPECT_EQ(show(), each.cleared);
        page.Discard();
    }
    Disconnect();
    // The last round has left 101 in the valve. The entry of 50 makes an edit, and setting the box
    // leads back to the valve's own value, so no star remains.
    EXPECT_EQ(page.Enter(TB_BREAKOUT_TORQUE_SETTING, u"50"), u"");
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read(TB_BREAKOUT_TORQUE_SETTING));
    EXPECT_EQ(page.Enter(NO_LIMIT_CHECKBOX, u"1"), u"");
    EXPECT_EQ(show(), "101 %;yes;") << "as in the valve";
}

// The valve closes one of its connections, and another valve may take its place before the next one opens.
TEST_F(KnownValuesThreads, EndWhenAnotherValveAnswersOnTheSameChannel) {
    constexpr std::uint16_t deviceId = 270;
    const std::string identity = actuator->GetObject("MIB", deviceId);
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read(TB_CLOSE_TIGHT_TORQUE_SETTING));
    for (const bool isExchanged : {false, true}) {
        SCOPED_TRACE(isExchanged);
        EXPECT_EQ(page.Enter(openingTorque, isExchanged ? u"40" : u"50"), u"");
        // The valve closes the connection once, at the write. The request was sent but got no
        // answer, so the entry stays an edit that a later write may still deliver.
        actuator->SetAnswer("write 555", ActuatorAnswer::Closed, 1);
        EXPECT_NE(Write(openingTorque), "");
        EXPECT_TRUE(page.Get(openingTorque).isEdited);
        actuator->SetAnswer(556, ActuatorAnswer::Closed, 1);
        // The result is not checked, because this read runs into a connection that the valve
        // closes.
        Read(TB_CLOSING_TORQUE_SETTING);
        // Two hexadecimal digits are one byte: the first byte of the identifier is replaced and
        // the rest kept, which makes it another valve at the same address.
        if (isExchanged)
            actuator->SetObject("MIB", deviceId, "31" + identity.substr(2));
        // The waiting entry goes to the valve that comes back, but not to one with another
        // identifier. The values read before follow the same rule.
        EXPECT_EQ(Write(openingTorque), isExchanged ? "" : "write 555 32;");
        EXPECT_FALSE(page.Get(openingTorque).isEdited) << "nobody has entered it for the other valve";
        EXPECT_EQ(IsKnown(TB_CLOSE_TIGHT_TORQUE_SETTING), !isExchanged);
    }
}

TEST_F(KnownValuesThreads, EditsAreNotForTheValveThatTakesItsPlace) {
    EXPECT_TRUE(Connect());
    const struct {
        const char* firstByte;  // of the identifier
        const OLECHAR* entry;
        // A round is an exchange if its first byte differs from that of the round before. The
        // third repeats "32", so the same valve returns and takes the entry, 50 % as 32.
        bool isExchanged;
    } cases[] = {{"31", u"75", true}, {"32", u"75", true}, {"32", u"50", false}};
    Transfer(&IDtmOnlineParameter::UploadRequest);  // the DTM knows the first valve from this alone
    const auto exchange = [&](const std::string& firstByte) {
        actuator->SetObject("MIB", 270, firstByte + actuator->GetObject("MIB", 270).substr(2));
    };
    exchange("33");
    actuator->SetNodeAddress(21);
    EXPECT_TRUE(SetAddress(u"21"));
    EXPECT_EQ(page.Enter(openingTorque, u"45"), u"");
    EXPECT_EQ(Write(openingTorque), "write 555 2D;") << "entered for the valve at the new address";

    for (const auto& [firstByte, entry, isExchanged] : cases) {
        SCOPED_TRACE(std::string(firstByte) + (isExchanged ? " exchanged" : " stays"));
        EXPECT_EQ(page.Enter(openingTorque, entry), u"");
        exchange(firstByte);
        actuator->BreakConnection();
        // The entry has to be older than the exchange, so the test waits here until the page has
        // noticed the broken connection before it applies anything.
        EXPECT_TRUE(Await([&] { return !IsKnown(TB_CLOSING_TORQUE_SETTING); }));
        TakeWrites();
        EXPECT_EQ(page.Apply(), !isExchanged);
        EXPECT_EQ(TakeWrites(), isExchanged ? "" : "write 555 32;");
        if (isExchanged) {
            // Makes the closing torque known again. Otherwise the wait in the next round would end
            // at once, before the page has noticed anything.
            EXPECT_TRUE(Read(TB_CLOSING_TORQUE_SETTING));
        }
    }
}

// There was nothing to discard.
TEST_F(KnownValuesThreads, AnotherValveIsNoFailureWhenNothingWasEntered) {
    std::string errors;
    frame.On("IDtmEvents::OnErrorMessage",
             [&](FrameCall& call) { errors += call.arguments.back().ToUtf8(); });
    for (const char* firstByte : {"31", "32"}) {
        EXPECT_TRUE(Connect());
        EXPECT_TRUE(Read());
        Disconnect();
        actuator->SetObject("MIB", 270, firstByte + actuator->GetObject("MIB", 270).substr(2));
        EXPECT_TRUE(Connect());
        if (firstByte == std::string("31")) {
            EXPECT_TRUE(page.Apply());
            EXPECT_EQ(errors, "");
        } else {
            EXPECT_EQ(Write(openingTorque), "");
            // The first round has left the text empty, so the comparison also shows that this is
            // the one message, and none about another device.
            EXPECT_EQ(errors, _bstr_t(notRead).ToUtf8()) << "the user hears why nothing is written";
        }
        Disconnect();
    }
}

TEST_F(KnownValuesThreads, EditsAreForTheValveThatATransferHasMet) {
    const auto exchange = [&](const std::string& firstByte) {
        actuator->SetObject("MIB", 270, firstByte + actuator->GetObject("MIB", 270).substr(2));
    };
    const struct {
        const char* firstByte;
        bool isDownload, changesAddress;
    } cases[] = {{"31", false, false}, {"32", true, false}, {"33", true, true}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.firstByte);
        EXPECT_TRUE(Connect());
        EXPECT_TRUE(Read());
        Disconnect();
        exchange(each.firstByte);
        EXPECT_TRUE(Connect());
        if (each.isDownload)
            Download();
        else
            Transfer(&IDtmOnlineParameter::UploadRequest);
        // The last case moves on to another address after its download and meets the valve there
        // through an upload, so the entry belongs to that valve.
        if (each.changesAddress) {
            actuator->SetNodeAddress(21);
            EXPECT_TRUE(SetAddress(u"21"));
            Transfer(&IDtmOnlineParameter::UploadRequest);
        }
        // Changed without the page reading it. In the second round the page has read 75 already,
        // so the same entry is taken only because the download has made the value known.
        actuator->SetObject("", openingTorqueObject, "37");
        EXPECT_EQ(page.Enter(openingTorque, u"75"), u"");
        EXPECT_EQ(Write(openingTorque), "write 555 4B;");
        Disconnect();
    }
}

TEST_F(KnownValuesThreads, EditsAreForTheValveThatIsBeingPrepared) {
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read());
    Disconnect();
    actuator->SetObject("MIB", 270, "31" + actuator->GetObject("MIB", 270).substr(2));
    EXPECT_TRUE(Connect());
    std::atomic<bool> isPreparing = false, isEntered = false;
    actuator->SetAccessHook([&](std::uint16_t object) {
        // The identifier is object 270 and passes, so the preparation is held only when it goes on
        // to the objects from 400 upwards. The entry below is thus made in the middle of it.
        if (object < 400)
            return;
        isPreparing = true;
        while (!isEntered)
            Sleep(1);
    });
    EXPECT_TRUE(Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 2,
                    EDIT_PREPARE_ONLINE, _bstr_t())
                    .value);
    EXPECT_TRUE(Await([&] { return isPreparing.load(); }));
    EXPECT_EQ(page.Enter(openingTorque, u"75"), u"");
    isEntered = true;
    EXPECT_EQ(Write(openingTorque), "write 555 4B;");
    // The hook refers to variables of this test, so it goes before they do.
    actuator->SetAccessHook({});
}

// Until he hears of the exchange, the user means the valve from before.
TEST_F(KnownValuesThreads, EditsAreForTheFormerValveUntilTheUserHearsOfTheExchange) {
    // A message to it is answered when the frame's thread waits again.
    struct CFrameThread : WindowProcedure {
        // The window belongs to the thread that creates it, here that of the test. A message sent
        // from another thread blocks the sender until this thread handles messages again.
        ~CFrameThread() { DestroyWindow(window); }
        bool ProcessWindowMessage(UINT message, WPARAM, LPARAM, LRESULT&) override {
            return message == WM_APP;
        }
        void OnFinalMessage() override {}
        const HWND window = CreateHiddenWindow(*this);
    } frameThread;
    int messages = 0;
    const auto pages = dtm.Query<IParameterAccess>();
    const auto requestWrite = [&](std::uint32_t id) {
        EXPECT_TRUE(Ask(*pages, &IParameterAccess::RequestParameterWrite, 2, _bstr_t(), id, false).value);
    };
    // It may have waited for the user's last entry.
    frame.On("IDtmEvents::OnErrorMessage", [&](FrameCall& call) {
        const _bstr_t message = call.arguments.back();
        EXPECT_TRUE(message.str().starts_with(u"Another device is connected now")) << message;
        ++messages;
        // Even while the message is on display, a new entry is turned down with the same words,
        // and the write requested along with it must not cause a second message.
        EXPECT_EQ(page.Enter(openingTorque, u"85"), message);
        requestWrite(openingTorque);
    });
    const struct {
        const char* firstByte;  // of the identifier
        bool isUpload;
        std::uint32_t entered;
        // Tells whether the edits go out through Apply, which must then fail, or through a write
        // requested while the transfer is held. An entered id of 0 means that nothing is entered
        // meanwhile.
        bool isApplied;
    } cases[] = {{"31", true, openingTorque, false},
                 {"32", false, TB_CLOSE_TIGHT_TORQUE_SETTING, false},
                 {"33", false, TB_CLOSE_TIGHT_TORQUE_SETTING, true},
                 {"34", true, 0, true}};
    EXPECT_TRUE(Connect());
    for (const auto& each : cases) {
        SCOPED_TRACE(each.firstByte);
        EXPECT_TRUE(Read(TB_CLOSE_TIGHT_TORQUE_SETTING));
        EXPECT_EQ(page.Enter(openingTorque, u"50"), u"");
        actuator->SetObject("MIB", 270, each.firstByte + actuator->GetObject("MIB", 270).substr(2));
        actuator->BreakConnection();
        EXPECT_TRUE(Await([&] { return !IsKnown(TB_CLOSE_TIGHT_TORQUE_SETTING); }));
        std::atomic<bool> isIdentified = false, mayGoOn = false;
        actuator->SetAccessHook([&](std::uint16_t object) {
            // Objects below 400, the identifier among them, pass and leave the flag alone. The
            // exchange returns the former flag, so just the first access beyond them is held and
            // later ones go through.
            if (object < 400 || isIdentified.exchange(true))
                return;
            while (!mayGoOn)
                Sleep(1);
            // Keeps the worker back until the test's thread waits again, so that the user cannot
            // have heard of the exchange before the entries and requests of this round are made.
            SendMessageW(frameThread.window, WM_APP, 0, 0);
        });
        messages = 0;
        TakeWrites();
        EXPECT_TRUE(
            each.isUpload
                ? Request(&IDtmOnlineParameter::UploadRequest)
                : Ask(*pages, &IParameterAccess::ManageEditSession, 2, EDIT_PREPARE_ONLINE, _bstr_t()).value);
        EXPECT_TRUE(Await([&] { return isIdentified.load(); }));
        if (each.entered != 0) {
            EXPECT_EQ(page.Enter(each.entered, u"80"), u"");
        }
        if (!each.isApplied)
            requestWrite(each.entered);
        mayGoOn = true;
        if (each.isApplied) {
            EXPECT_FALSE(page.Apply());
        }
        EXPECT_TRUE(Read(TB_CLOSING_TORQUE_SETTING));
        actuator->SetAccessHook({});
        EXPECT_EQ(messages, 1);
        EXPECT_EQ(TakeWrites(), "");
        // The entry from before the exchange and the one made during it were both meant for the
        // former valve, so both are gone.
        EXPECT_FALSE(page.Get(openingTorque).isEdited || page.Get(TB_CLOSE_TIGHT_TORQUE_SETTING).isEdited);
        EXPECT_TRUE(Read());
        EXPECT_EQ(page.Enter(openingTorque, u"70"), u"");
        EXPECT_EQ(Write(openingTorque), "write 555 46;") << "entered for the present one";
    }
}

TEST_F(KnownValuesThreads, EditsAreNotForAnotherValveAfterAVisitElsewhere) {
    int messages = 0;
    frame.On("IDtmEvents::OnErrorMessage", [&](FrameCall& call) {
        messages += call.arguments.back().str().starts_with(u"Another device is connected now");
    });
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read());
    for (const std::uint16_t address : {21, 20}) {
        actuator->SetNodeAddress(address);
        EXPECT_TRUE(SetAddress(address == 21 ? u"21" : u"20"));
        // Only the valve at 21 is read. After the return to 20 there is no read before the entry,
        // so the DTM has to tell the exchange from what it learned at 20 before the visit.
        if (address == 21) {
            EXPECT_TRUE(Read());
        }
    }
    EXPECT_EQ(page.Enter(openingTorque, u"77"), u"");
    actuator->SetObject("MIB", 270, "31" + actuator->GetObject("MIB", 270).substr(2));
    EXPECT_EQ(Write(openingTorque), "");
    EXPECT_FALSE(page.Get(openingTorque).isEdited);
    EXPECT_EQ(messages, 1);
}

// The connection to its blocks stays open meanwhile, and is closed by the valve afterwards.
TEST_F(KnownValuesThreads, AWriteAfterAVisitElsewhereDoesNotReachAnotherValve) {
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read());
    actuator->SetNodeAddress(21);
    EXPECT_TRUE(SetAddress(u"21"));
    GetParameters(dtm);  // from the management
    actuator->SetNodeAddress(20);
    EXPECT_TRUE(SetAddress(u"20"));
    EXPECT_TRUE(Read());
    EXPECT_EQ(page.Enter(openingTorque, u"77"), u"");
    // The valve closes the connection once, and the read still succeeds. The exchange follows
    // after that, so the DTM must not rely on having found the right valve at the read.
    actuator->SetAnswer(556, ActuatorAnswer::Closed, 1);
    EXPECT_TRUE(Read(TB_CLOSING_TORQUE_SETTING));
    actuator->SetObject("MIB", 270, "31" + actuator->GetObject("MIB", 270).substr(2));
    EXPECT_EQ(Write(openingTorque), "");
    EXPECT_FALSE(page.Get(openingTorque).isEdited);
}

// Its answer was lost, so it is entered still.
TEST_F(KnownValuesThreads, AValueThatTheValveHasTakenIsApplied) {
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read(TB_BREAKOUT_TORQUE_SETTING));
    EXPECT_EQ(page.Enter(NO_LIMIT_CHECKBOX, u"1"), u"");
    actuator->SetAnswer("write 553", ActuatorAnswer::CommunicationError, 1);
    // With the status lost as well, the first Apply has no confirmation and must fail, and the
    // entry stays.
    actuator->SetAnswer("status", ActuatorAnswer::CommunicationError, 1);
    EXPECT_FALSE(page.Apply());
    // Puts the value into the valve as if the write had arrived and only its answer had been lost;
    // 65 is the 101 that stands for no limit. The second Apply finds it there and succeeds.
    actuator->SetObject("", 553, "65");
    EXPECT_TRUE(page.Apply());
}

TEST_F(KnownValuesThreads, AWriteRecoversFromALostConnectionAtANewAddress) {
    EXPECT_TRUE(Connect());
    GetParameters(dtm);  // from the management of the former valve
    actuator->SetNodeAddress(21);
    EXPECT_TRUE(SetAddress(u"21"));
    EXPECT_TRUE(Read());
    actuator->Restart();
    EXPECT_EQ(page.Enter(openingTorque, u"50"), u"");
    // The first write after the restart is lost, and the valve keeps 3C. The entry outlives it, so
    // the second write delivers 50 % as 32 without a new entry.
    for (const char* inValve : {"3C", "32"}) {
        Write(openingTorque);
        EXPECT_EQ(actuator->GetObject("", openingTorqueObject), inValve);
    }
}

// Not before the valve has accepted it.
TEST_F(KnownValuesThreads, AreNotWhatIsBeingWritten) {
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read());
    // Refused comes first and leaves 60 % in the valve, which the second round needs as its
    // starting point before it ends with 50 %.
    for (const auto answer : {ActuatorAnswer::Refused, ActuatorAnswer::Normal}) {
        std::atomic<bool> isReached = false, isDiscarded = false;
        actuator->SetAnswer("write 555", answer);
        actuator->SetAccessHook([&](std::uint16_t object) {
            if (object != openingTorqueObject)
                return;
            isReached = true;
            // Holds the write inside the valve, neither accepted nor refused, until the test has
            // looked at the page and discarded the edit.
            while (!isDiscarded)
                Sleep(1);
        });
        EXPECT_EQ(page.Enter(openingTorque, u"50"), u"");
        EXPECT_TRUE(Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::RequestParameterWrite, 2,
                        _bstr_t(), openingTorque, false)
                        .value);
        EXPECT_TRUE(Await([&] { return isReached.load(); }));
        EXPECT_TRUE(page.Get(openingTorque).isEdited);
        EXPECT_EQ(page.Enter(openingTorque, u"60"), notRead) << "it may be 50 in a moment";
        page.Discard();
        // Discarding takes the edit back at once, but cannot recall the write. The page shows 60 %
        // until the valve has answered, and 50 % afterwards if it accepted.
        EXPECT_EQ(Show(), u"60 %");
        isDiscarded = true;
        // The page may still hear of the refusal before.
        EXPECT_TRUE(Await([&] { return Read(TB_CLOSING_TORQUE_SETTING); }));
        actuator->SetAccessHook({});
        EXPECT_EQ(Show(), answer == ActuatorAnswer::Refused ? u"60 %" : u"50 %");
        EXPECT_FALSE(page.Get(openingTorque).isEdited);
        TakeWrites();
        EXPECT_TRUE(page.Apply());
        // Whatever the valve answered, the discarded entry must not be sent a second time.
        EXPECT_EQ(TakeWrites(), "");
    }

    // Nor while the frame shows why not.
    int refusals = 0;
    frame.On("IDtmEvents::OnErrorMessage", [&](FrameCall&) {
        ++refusals;
        // The fields are looked at while the message is being shown: an edit may end only when the
        // valve has accepted it.
        for (const std::uint32_t id : {openingTorque, std::uint32_t{NO_LIMIT_CHECKBOX}})
            EXPECT_TRUE(page.Get(id).isEdited) << id;
    });
    EXPECT_TRUE(Read(TB_BREAKOUT_TORQUE_SETTING));
    for (const char* request : {"write 553", "write 555"})
        actuator->SetAnswer(request, ActuatorAnswer::Refused);
    EXPECT_EQ(page.Enter(openingTorque, u"70"), u"");
    EXPECT_EQ(page.Enter(NO_LIMIT_CHECKBOX, u"1"), u"") << "an edit of the breakout torque";
    EXPECT_FALSE(page.Apply());
    // Without a refusal the checks in the handler would not have run at all, and the test would
    // prove nothing.
    EXPECT_NE(refusals, 0);
}

TEST_F(KnownValuesThreads, ASilentValveIsReportedOnEachConnectionAndAtEachAddress) {
    int reports = 0;
    frame.On("IFdtDialog::UserDialog", [&](FrameCall&) { ++reports; });
    // The simulated valve moves to address 30 while the DTM keeps its own, so connecting succeeds
    // but nobody answers.
    actuator->SetNodeAddress(30);
    EXPECT_TRUE(Connect());
    Document();
    Document();
    // Two documents on one connection give one report. A new connection and a new address each
    // allow one more.
    EXPECT_EQ(reports, 1);
    Disconnect();
    EXPECT_TRUE(Connect());
    Document();
    EXPECT_EQ(reports, 2);
    EXPECT_TRUE(SetAddress(u"21"));
    Document();
    EXPECT_EQ(reports, 3);
}

// A page reads its values again and again.
TEST_F(KnownValuesThreads, ARefusedOneIsReportedOnceAndKeepsNoOtherBack) {
    const std::vector<std::uint32_t> ids = {openingTorque, TB_CLOSING_TORQUE_SETTING,
                                            TB_CLOSE_TIGHT_TORQUE_SETTING};
    int reports = 0;
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Read(TB_CLOSE_TIGHT_TORQUE_SETTING));
    for (const std::uint16_t object : {555, 556})
        actuator->SetAnswer(object, ActuatorAnswer::Refused);
    frame.On("IDtmEvents::OnErrorMessage", [&](FrameCall&) { ++reports; });
    for (int cycle = 0; cycle < 3; ++cycle) {
        actuator->TakeRequests();
        // Requested one after the other without waiting, as a page does, so the refused reads are
        // still ahead of the one that must succeed.
        for (const std::uint32_t id : ids)
            Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::RequestParameterRead, 2, _bstr_t(), id,
                false);
        std::string requests;
        // Each call takes the new requests out of the valve's record, so they are collected across
        // the attempts until the last of the three has been seen.
        EXPECT_TRUE(Await([&] {
            for (const std::string& request : actuator->TakeRequests())
                requests += request + ";";
            return requests.ends_with("read 554;");
        }));
        EXPECT_EQ(requests, "read 555;read 556;read 554;");
        EXPECT_TRUE(Await([&] { return IsKnown(TB_CLOSE_TIGHT_TORQUE_SETTING); }));
        // Two refused values with two messages each make 4 in the first cycle, and the number must
        // stay there in the later ones.
        EXPECT_EQ(reports, 4) << "the device's words and the value, for each";
    }
    const auto print = [&] {
        reports = 0;
        EXPECT_NE(Document().ToUtf8().find("not read"), std::string::npos);
        return reports;
    };
    EXPECT_EQ(print(), 1) << "only that the document is not up to date";
    Disconnect();
    EXPECT_TRUE(Connect());
    // The four messages about the refused values come again after the new connection, along with
    // the one about the document.
    EXPECT_EQ(print(), 5) << "it may be another valve";
    EXPECT_EQ(print(), 1);
    Transfer(&IDtmOnlineParameter::UploadRequest);
    // The count still runs from the last print, which left it at 1, so anything above that comes
    // from the upload.
    EXPECT_GT(reports, 1) << "the upload fails for it";
}

// Neither out of the document nor, with one from which others are derived, off the page.
TEST_F(KnownValuesThreads, ARefusedOneKeepsNoOtherOutOfTheDocument) {
    const auto isPrinted = [&](const std::string& text) {
        return Document().ToUtf8().find(text) != std::string::npos;
    };
    for (const std::uint16_t object : {452, 555})
        actuator->SetAnswer(object, ActuatorAnswer::Refused);
    EXPECT_TRUE(Connect());
    // 53 is 83 % and 59 is 89 %. The second value shows that the document has the present one and
    // not that of the first print.
    for (const auto& [inValve, text] : {std::pair("53", "83"), std::pair("59", "89")}) {
        actuator->SetObject("", 556, inValve);
        EXPECT_TRUE(isPrinted(text));
    }
    LetValuesAge();
    // Unlike a refusal, a lost answer says nothing about the valve, and the 89 % has aged by now,
    // so it must not be printed as if it were current.
    actuator->SetAnswer(555, ActuatorAnswer::CommunicationError);
    EXPECT_FALSE(isPrinted("89")) << "nobody knows what it is by now";
}
