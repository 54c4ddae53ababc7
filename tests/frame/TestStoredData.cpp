// Page, project and valve agree, or the difference shows: who may change the stored data, and what of it gets
// into the project.
#include "dtm/DtmSpecific/ParameterIds.h"
#include "fdt/PageRequests.h"
#include "foundation/Conversions.h"
#include "frame/Page.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/StoredBytes.h"

namespace {

// The valve's objects are addressed by index, and the content of this one is hexadecimal text:
// "32" is 50 %, "3C" is 60 % and "4B" is 75 %.
constexpr std::uint16_t openingTorque = 555;
constexpr std::uint16_t closingTorque = 554;  // the next one in a transfer

// Keeps apart the three places that hold the opening torque: the valve behind the actuator, the
// DTM under test, and the bytes in project as a frame would store them. A save request is answered
// at once by writing these bytes, and a test opens them in a second DTM to see what was stored. A
// transfer runs while the test goes on: During holds it halfway, and an AwaitEnd has to follow,
// which tells how the transfer ended and removes the hook.
class StoredDataThreads : public DtmWithActuator {
protected:
    StoredDataThreads() {
        // The DTM is saved inside its own request, so project is up to date once the call that led
        // to the request has returned.
        frame.On("IFdtContainer::SaveRequest", [this](FrameCall&) { Save(); });
        // Both events tell in their last argument how the transfer went; AwaitEnd compares it with
        // "yes".
        for (const char* method : {"IDtmEvents::OnUploadFinished", "IDtmEvents::OnDownloadFinished"})
            frame.On(method, [this](FrameCall& call) { end = call.arguments.back().ToUtf8(); });
        // The valve gets 75 % while the stored data have 40 %, so a value seen later shows which
        // of the two it came from.
        actuator->SetObject("", openingTorque, "4B");
        // Gives project its content before a test opens it; otherwise it would stay empty until
        // the DTM first asks for a save.
        Save();
        frame.TakeCalls();
    }
    // The release may still have something to save.
    ~StoredDataThreads() override {
        // The handler from the constructor writes to project, a member that is destroyed before
        // the base class's destructor runs. An empty handler takes its place, so that a late
        // request touches nothing of this class.
        frame.On("IFdtContainer::SaveRequest", [](FrameCall&) {});
    }

    // Passing true clears the dirty state, as when a frame really stores the data. The member
    // project is replaced only after the DTM's Save has returned, so if another save runs inside
    // that call, the outer one, with the older state, is what remains.
    void Save() {
        const ComPtr<IStream> stream = CreateStreamWith("");
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(stream.Get(), true));
        project = ReadWholeStream(stream);
    }
    // The second DTM shares the frame with the first: its calls go into the same list, and a save
    // request from it would meet a handler that saves the member dtm. Tests that change an opened
    // DTM therefore swap it into dtm first.
    ComPtr<IDtm> Open(const std::string& dataSet) { return InstalledDtm::Open(dataSet, frame, u"OTHER"); }
    // The tag and the opening torque, as the project holds them.
    std::string ReadProject() {
        // A new DTM that knows nothing but the stored bytes gives the answer, so values held only
        // in the memory of dtm cannot slip in. The result looks like "V-1 40 %"; tests to which
        // the tag does not matter compare just the end.
        const ComPtr<IDtm> opened = Open(project);
        const std::string content = GetTag(opened).ToUtf8() + " " + Show(CPage(opened, CPage::Kind::Offline));
        EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
        return content;
    }
    // Input that has not been applied is marked, so 60 typed over a stored 40 shows as "60 %
    // (edited)" and cannot be taken for a stored value.
    static std::string Show(const CPage& page) {
        const PageField field = page.Get(TB_OPENING_TORQUE_SETTING);
        return field.text.ToUtf8() + (field.isEdited ? " (edited)" : "");
    }
    // Taking the calls empties the whole list, so those that are no errors are lost with it. Tests
    // also call this just to drop older errors before the step they want to judge.
    std::string TakeErrors() {
        std::string errors;
        for (const std::string& call : frame.TakeCalls()) {
            if (call.find("OnError") != call.npos)
                errors += call;
        }
        return errors;
    }

    // Runs the body while the transfer has passed the opening torque, and no further.
    void During(HRESULT (IDtmOnlineParameter::*method)(BSTR, BSTR, VARIANT_BOOL*),
                const std::function<void()>& body) {
        // The transfer before has left both flags set. They are reset before the hook is
        // installed, or it would let the new transfer run through.
        isReached = mayGoOn = false;
        actuator->SetAccessHook([this](std::uint16_t index) {
            if (index != closingTorque || mayGoOn)
                return;
            // The hook runs in another thread than the test. It reports that the opening torque is
            // through, then holds that thread until the body has finished.
            isReached = true;
            while (!mayGoOn)
                Sleep(1);
        });
        // Must be empty before the request, or AwaitEnd would return at once with the result of
        // the transfer before.
        end.clear();
        EXPECT_TRUE(Ask(*dtm.Query<IDtmOnlineParameter>(), method, _bstr_t(u"id"), _bstr_t()).value);
        EXPECT_TRUE(Await([&] { return isReached.load(); }));
        body();
        // Only lets the transfer go on. It is still running when During returns, so the result has
        // to be fetched with AwaitEnd.
        mayGoOn = true;
    }
    bool AwaitEnd() {
        EXPECT_TRUE(Await([&] { return !end.empty(); }));
        // The hook stays until the end has been told, as the transfer may still be passing it;
        // with mayGoOn set it no longer holds anything up.
        actuator->SetAccessHook({});
        return end == "yes";
    }

    // Written by one thread and read by the other while the transfer is held, hence atomic.
    std::atomic<bool> isReached = false;
    std::atomic<bool> mayGoOn = false;
    // The bytes of the last completed save, which is all that Open and ReadProject get to see.
    std::string project;
    // Empty from the request until the transfer has finished, then the last argument of the event
    // that told so.
    std::string end;
};

}  // namespace

// Half of a valve's values would be a configuration that nobody has made.
TEST_F(StoredDataThreads, AreThoseFromBeforeWhileAnUploadRuns) {
    const CPage page(dtm, CPage::Kind::Offline);
    EXPECT_TRUE(Connect());
    std::optional<_bstr_t> document;
    // Asks for a document at the worst moment, when the page already shows the valve's 75 % but
    // the upload has not ended. The optional makes sure that this happens just once.
    frame.On("IDtmEvents::OnProgress", [&](FrameCall&) {
        if (document || Show(page) != "75 %")
            return;
        document.emplace();  // making it tells its progress, too
        document = Document(u"2");
    });
    During(&IDtmOnlineParameter::UploadRequest, [&] {
        // Changing the tag makes the DTM ask for a save in the middle of the upload. The new tag
        // has to get into the project, but together with the old 40 %, although 75 % has been read
        // already.
        EXPECT_TRUE(SetTag(dtm, u"V-1"));
        EXPECT_EQ(ReadProject(), "V-1 40 %");
        // Set while the transfer is held just before this object, so the upload fails after it has
        // read the opening torque.
        actuator->SetAnswer(closingTorque, ActuatorAnswer::Refused);
    });
    EXPECT_FALSE(AwaitEnd());
    // The handler refers to local variables and would otherwise answer the progress of the second
    // upload, too.
    frame.On("IDtmEvents::OnProgress", [](FrameCall&) {});
    // An optional without a value is not equal to an empty text, so this also fails if the handler
    // never got to ask.
    EXPECT_EQ(document, u"") << "half of the values would be the valve's";
    // The page showed 75 % during the upload; the failure has to bring back the value from before.
    EXPECT_EQ(Show(page), "40 %");
    EXPECT_EQ(ReadProject(), "V-1 40 %");

    actuator->SetAnswer(closingTorque, ActuatorAnswer::Normal);
    // The same once more with an upload that succeeds: the tag set meanwhile and the valve's value
    // must both be stored.
    During(&IDtmOnlineParameter::UploadRequest, [&] { EXPECT_TRUE(SetTag(dtm, u"V-2")); });
    EXPECT_TRUE(AwaitEnd());
    EXPECT_EQ(Show(page), "75 %");
    EXPECT_EQ(ReadProject(), "V-2 75 %");
}

TEST_F(StoredDataThreads, AreNotChangedByUsersDuringATransfer) {
    // The offline page shows the stored data and the online page those of the valve, so after a
    // transfer each side can be checked by itself.
    CPage page(dtm, CPage::Kind::Offline);
    CPage online(dtm, CPage::Kind::Online);
    EXPECT_TRUE(Connect());
    frame.AnswerText("IFdtDialog::UserDialog",
                     u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessageResponse "
                     u"resultMessage='buttonYes'/></FDT>");
    // What a page can ask for through ManageEditSession. The last one brings its own value, so it
    // has to be refused even though it does not depend on what has been typed.
    const std::pair<std::int32_t, _bstr_t> waysToApply[] = {
        {EDIT_APPLY, {}},
        {EDIT_CLOSING, {}},
        {EDIT_APPLY_VALUE, u"<ApplyData parameterId='" + CConversions::to_string(TB_OPENING_TORQUE_SETTING) +
                               u"' newValue='60'/>"},
    };
    // The order counts. The upload brings the valve's 75 % into the project; the end of that round
    // applies 50 %, which the download then writes to the valve as "32".
    const struct {
        HRESULT (IDtmOnlineParameter::*method)(BSTR, BSTR, VARIANT_BOOL*);
        const char* stored;
    } cases[] = {{&IDtmOnlineParameter::UploadRequest, "75 %"},
                 {&IDtmOnlineParameter::DownloadRequest, "50 %"}};
    for (const auto& each : cases) {
        During(each.method, [&] {
            TakeErrors();
            // Nothing has been typed yet, and still the page must not apply while a transfer runs.
            EXPECT_FALSE(page.Apply()) << "what is typed may be what the transfer has just put there";
            EXPECT_NE(TakeErrors().find("when that has ended"), std::string::npos);
            // Typing remains possible, as an empty answer means that there is no objection. Only
            // applying has to wait.
            EXPECT_EQ(page.Enter(TB_OPENING_TORQUE_SETTING, u"60"), u"");
            for (const auto& [kind, text] : waysToApply) {
                SCOPED_TRACE(kind);
                TakeErrors();
                // The answer itself is not looked at. What counts is that the user gets the
                // message and that the input is still there, not applied.
                Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 1, kind, text);
                EXPECT_NE(TakeErrors().find("when that has ended"), std::string::npos);
                EXPECT_EQ(Show(page), "60 % (edited)");
            }
        });
        EXPECT_TRUE(AwaitEnd());
        // The end of the transfer must neither apply the 60 % nor throw it away, although the
        // value beneath it may have changed.
        EXPECT_EQ(Show(page), "60 % (edited)");
        EXPECT_EQ(Show(online), each.stored) << "what the valve holds";
        EXPECT_TRUE(ReadProject().ends_with(each.stored));
        EXPECT_EQ(actuator->GetObject("", openingTorque), each.stored == std::string("75 %") ? "4B" : "32");

        // After the transfer the same page works again without being opened anew. The 50 %
        // replaces the input left over and is the starting point of the next round.
        EXPECT_EQ(page.Enter(TB_OPENING_TORQUE_SETTING, u"50"), u"");
        EXPECT_TRUE(page.Apply());
        EXPECT_TRUE(ReadProject().ends_with("50 %"));
    }
}

// Behind the next connection there may be another valve.
TEST_F(StoredDataThreads, PassOverOneConnection) {
    const CPage page(dtm, CPage::Kind::Offline);
    EXPECT_TRUE(Connect());
    // Connect is called once, before the loop, so the second transfer has to get going after the
    // first has lost its connection.
    for (const auto method : {&IDtmOnlineParameter::UploadRequest, &IDtmOnlineParameter::DownloadRequest}) {
        TakeErrors();
        During(method, [&] { actuator->BreakConnection(); });
        EXPECT_FALSE(AwaitEnd());
        EXPECT_NE(TakeErrors(), "");
        // The upload had already read 75 % when the connection broke, and none of it may stay,
        // neither on the page nor in the project.
        EXPECT_EQ(Show(page), "40 %");
        EXPECT_TRUE(ReadProject().ends_with("40 %"));
    }

    CPage online(dtm, CPage::Kind::Online);
    const std::uint32_t ids[] = {TB_OPENING_TORQUE_SETTING, TB_CLOSING_TORQUE_SETTING};
    EXPECT_TRUE(online.Read(ids));
    for (const std::uint32_t id : ids)
        EXPECT_EQ(online.Enter(id, u"60"), u"");
    // Installed after the values have been read, as it breaks the connection at the next access to
    // the opening torque, which is then the one made by Apply.
    actuator->SetAccessHook([this](std::uint16_t index) {
        if (index == openingTorque)
            actuator->BreakConnection();
    });
    EXPECT_FALSE(online.Apply());
    actuator->SetAccessHook({});
    // "3C" is 60 %: the first value did reach the valve, and Apply must still report a failure
    // because the second did not get through.
    EXPECT_EQ(actuator->GetObject("", openingTorque), "3C");
    EXPECT_EQ(actuator->GetObject("", openingTorque + 1), "28");
    // The value that was not written stays as input, so the user sees what is missing and can
    // apply it again.
    EXPECT_TRUE(online.Get(TB_CLOSING_TORQUE_SETTING).isEdited);
}

TEST_F(StoredDataThreads, AreTheDevicesUntilThatIsChanged) {
    const auto getState = [this] {
        return GetParameters(dtm)->selectSingleNode(u"//@fdt:dataSetState")->text();
    };
    // An online page writes to the valve itself. After the upload the stored data count as those
    // of the device, and this change has to end that.
    CPage page(dtm, CPage::Kind::Online);
    EXPECT_TRUE(Connect());
    // With an empty body this is just an upload that succeeds from beginning to end.
    During(&IDtmOnlineParameter::UploadRequest, [] {});
    EXPECT_TRUE(AwaitEnd());
    EXPECT_EQ(getState(), u"allDataLoaded");
    EXPECT_EQ(page.Enter(TB_OPENING_TORQUE_SETTING, u"60"), u"");
    EXPECT_TRUE(page.Apply());
    EXPECT_EQ(getState(), u"validModified");
}

TEST_F(StoredDataThreads, AreNotChangedWhileSomebodyElseHasThem) {
    const ComPtr<IFdtEvents> events = dtm.Query<IFdtEvents>();
    // No device is named here, and the DTM has to take the notice as meant for itself.
    EXPECT_EQ(S_OK, events->OnLockDataSet(nullptr, nullptr));
    CPage page(dtm, CPage::Kind::Offline);
    page.Enter(TB_OPENING_TORQUE_SETTING, u"60");
    EXPECT_FALSE(page.Apply());
    EXPECT_EQ(Show(page), "60 % (edited)");
    Ask(*events, &IFdtEvents::OnUnlockDataSet, _bstr_t(), _bstr_t());
    // The input has survived the refusal, so the same page can apply it after the unlock without
    // anything being typed again.
    EXPECT_TRUE(page.Apply());
    EXPECT_TRUE(ReadProject().ends_with("60 %"));
}

// However the frame writes its documents.
TEST_F(StoredDataThreads, HoldAllThatTheFrameSetsAndNothingElse) {
    const auto set = [this](const std::string& parameters) {
        return Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"),
                   _bstr_t::FromUtf8(parameters))
            .value;
    };
    const auto getParameters = [](const ComPtr<IDtm>& of) { return GetParameters(of)->xml().ToUtf8(); };
    frame.TakeCalls();
    // The DTM gets back its own document, which must neither lead to a save request nor make it
    // dirty.
    EXPECT_TRUE(set(getParameters(dtm)));
    for (const std::string& call : frame.TakeCalls())
        EXPECT_EQ(call.find("SaveRequest"), call.npos) << "nothing has changed";
    EXPECT_EQ(S_FALSE, dtm.Query<IPersistStreamInit>()->IsDirty());

    const auto replace = [](std::string text, const std::string& part, const std::string& replacement) {
        EXPECT_NE(text.find(part), text.npos) << part;
        // The search goes on behind the replacement, because that may contain the part itself.
        // Further down, timeValue=" becomes timeValue="0; starting again at the same place would
        // find it forever.
        for (std::size_t place = 0; (place = text.find(part, place)) != text.npos;
             place += replacement.size())
            text.replace(place, part.size(), replacement);
        return text;
    };
    EXPECT_TRUE(set(replace(getParameters(dtm), "thisLink=\"0\"", "thisLink=\"7\"")));
    // The changed link has to be in the stored bytes, not just in the DTM that was given it.
    ComPtr<IDtm> opened = Open(project);
    EXPECT_NE(getParameters(opened).find("thisLink=\"7\""), std::string::npos);
    EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);

    // Two entries that exchange their values.
    EXPECT_TRUE(Connect());
    std::string swapped = getParameters(dtm);
    const std::string offset = "startTimeOffset=\"";
    const std::size_t first = swapped.find(offset + "4000\"");
    const std::size_t second = swapped.find(offset + "8000\"");
    ASSERT_TRUE(first != swapped.npos && second != swapped.npos);
    // Only the first digit is exchanged, which turns 4000 into 8000 and the reverse. The text
    // keeps its length, so the second position is still right after the first change.
    swapped[first + offset.size()] = '8';
    swapped[second + offset.size()] = '4';
    EXPECT_TRUE(set(swapped));
    // The entry with 8000 now has to come first, as in the document that was set; putting the
    // entries in order would lose the exchange.
    EXPECT_LT(getParameters(dtm).find(offset + "8000"), getParameters(dtm).find(offset + "4000"));
    frame.TakeCalls();
    // A leading zero changes the text but not the number, so this must not count as a change.
    EXPECT_TRUE(set(replace(swapped, "timeValue=\"", "timeValue=\"0")));
    EXPECT_EQ(S_FALSE, dtm.Query<IPersistStreamInit>()->IsDirty());

    Disconnect();

    // The same namespaces under other names.
    std::string foreign = replace(getParameters(dtm), "fdt:", "ns0:");
    foreign = replace(foreign, "xmlns:fdt=", "xmlns:ns0=");
    foreign = replace(foreign, "ns0:tag=\"" + GetTag(dtm).ToUtf8(), "ns0:tag=\"V-3");
    foreign = replace(foreign, "thisNode=\"20\"", "thisNode=\"21\"");
    EXPECT_TRUE(set(foreign));
    EXPECT_EQ(GetTag(dtm), u"V-3");
    EXPECT_EQ(GetAddress(), u"21");
}

// A valve's clock and counters go on all the time.
TEST_F(StoredDataThreads, AreNotChangedByLookingAtTheValve) {
    // Connects, reads parameters and a page, disconnects, and returns what the DTM asked of the
    // container meanwhile. An empty text means that looking has changed nothing worth storing.
    const auto look = [this] {
        frame.TakeCalls();
        EXPECT_TRUE(Connect());
        GetParameters(dtm);
        const std::uint32_t ids[] = {TB_OPENING_TORQUE_SETTING};
        EXPECT_TRUE(CPage(dtm, CPage::Kind::Online).Read(ids));
        Disconnect();
        std::string calls;
        for (const std::string& call : frame.TakeCalls()) {
            if (call.starts_with("IFdtContainer::"))
                calls += call + " ";
        }
        return calls;
    };
    // One save within one lock, in this order. The blank at the end is there because look puts one
    // behind each call.
    const std::string saved =
        "IFdtContainer::LockDataSet(SYS) IFdtContainer::SaveRequest(SYS) IFdtContainer::UnlockDataSet(SYS) ";
    EXPECT_EQ(look(), saved) << "the project does not know the valve yet";

    // The last field says whether a new value of that object has to be stored. For the others, a
    // save at every look would change the project without need.
    const struct {
        std::uint16_t index;
        const char* object;
        bool counts;
    } cases[] = {
        {262, "01 02 03 04 05 06 07 08", false},                       // the time
        {265, "01 02 03 04 05 06 07 09", false},                       // that of the last telegram with it
        {304, "02 00 01 00 00 03 00001002 05 05", false},              // an open connection
        {352, "00012D4D 0000FA11 00000000 00000002 00000001", false},  // telegrams
        {363, "0003", false},                                          // lost tokens
        {390, "01 00012D4D 0000FA11 0000 0000 0001", false},           // messages on the wire
        {276, "00000001 0296 00000002", true},                         // the start of a function block
        {271, "V-102:32", true},                                       // the tag V-102
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.index);
        actuator->SetObject("MIB", each.index, each.object);
        EXPECT_EQ(look(), each.counts ? saved : "");
        // A second look finds the same values, so even those that count are stored just once.
        EXPECT_EQ(look(), "");
    }

    // The project now says that the tag is not known.
    EXPECT_TRUE(SetTag(dtm, u"V-1"));
    EXPECT_EQ(look(), "");
    ComPtr<IDtm> opened = Open(project);
    // look works on the member dtm, so the newly opened DTM takes its place for a while. It must
    // find nothing new either, which shows that what the valve told is in the stored bytes.
    std::swap(dtm, opened);
    EXPECT_EQ(look(), "");
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    std::swap(dtm, opened);

    // The frame writes back what the valve has told. That is not the tag which the DTM shows by now.
    const auto getTag = [](const ComPtr<IDtm>& of) {
        return GetParameters(of)->selectSingleNode(u"//fftypes:PdTag/@fdt:tag")->text();
    };
    EXPECT_TRUE(Connect());
    // One document is taken with a connection and one without. The second calls the tag unknown,
    // as V-1 was set in the meantime, and yet writing back either must bring V-102 into the
    // project.
    const _bstr_t told = GetParameters(dtm)->xml();
    Disconnect();
    const _bstr_t later = GetParameters(dtm)->xml();
    EXPECT_EQ(getTag(dtm), u"Unknown PD Tag");
    for (const _bstr_t& parameters : {told, later}) {
        EXPECT_TRUE(
            Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), parameters)
                .value);
        EXPECT_EQ(getTag(dtm), u"V-102");
        opened = Open(project);
        EXPECT_EQ(getTag(opened), u"V-102");
        EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
    }
    EXPECT_EQ(look(), "");
}

TEST_F(StoredDataThreads, AreNotChangedByADocumentThatSaysTheSame) {
    const auto getTag = [](const XMLDocumentPtr& parameters) {
        return parameters->selectSingleNode(u"//fftypes:PdTag/@fdt:tag")->text();
    };
    EXPECT_TRUE(Connect());
    const XMLDocumentPtr told = GetParameters(dtm);
    Disconnect();
    frame.TakeCalls();
    // The second round comes after another connection, so reading the valve again must not turn
    // the document into a change either.
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(
            Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), told->xml())
                .value);
        // Neither a save nor a notice of a change may come from a document that tells nothing new.
        for (const std::string& call : frame.TakeCalls())
            EXPECT_TRUE(call.find("SaveRequest") == call.npos && call.find("Changed") == call.npos) << call;
        EXPECT_EQ(getTag(GetParameters(dtm)), u"V-101");
        EXPECT_TRUE(Connect());
        Disconnect();
        frame.TakeCalls();
    }
    EXPECT_TRUE(
        Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::SetParameters, _bstr_t(u"FDT"), told->xml()).value);
    // Setting a document that says the same does not ask for a save. The tag does, and that save
    // has to bring along what the document said.
    EXPECT_TRUE(SetTag(dtm, u"V-1"));
    const ComPtr<IDtm> opened = Open(project);
    EXPECT_EQ(getTag(GetParameters(opened)), u"V-101") << "stored with the change";
    EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
}

// The frame saves something newer inside a save, and then keeps the older state.
TEST_F(StoredDataThreads, AreNotSavedByASaveInsideASave) {
    EXPECT_TRUE(Connect());
    for (const bool isAsked : {true, false}) {  // else the frame saves by itself, later
        SCOPED_TRACE(isAsked);
        bool mayUpload = isAsked;
        frame.On("IDtmEvents::OnParameterChanged", [&](FrameCall&) {
            // The permission is used up at the first notice. The upload reports changes too, and
            // would otherwise start the next upload from within itself.
            if (!std::exchange(mayUpload, false))
                return;
            // This upload is not started by During, so the result of an earlier one has to be
            // cleared here.
            end.clear();
            EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
            EXPECT_TRUE(AwaitEnd());
        });
        // Set before the page applies, so that 77 % stays in the DTM unsaved until the test saves
        // it by itself.
        if (!isAsked)
            frame.Refuse("IFdtContainer::SaveRequest");
        {
            CPage page(dtm, CPage::Kind::Offline);
            EXPECT_EQ(page.Enter(TB_OPENING_TORQUE_SETTING, u"77"), u"");
            EXPECT_TRUE(page.Apply());
        }
        frame.On("IFdtContainer::SaveRequest", [this](FrameCall&) { Save(); });
        if (!isAsked) {
            mayUpload = true;
            // While this save runs, the notice starts the upload, whose own save writes 75 %. Then
            // the outer save returns and puts its 77 % over it. So the DTM must remain dirty
            // although the save was to clear that, and the next change brings the 75 % into the
            // project.
            Save();
            EXPECT_TRUE(ReadProject().ends_with(" 77 %"));
            EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->IsDirty());
            EXPECT_TRUE(SetTag(dtm, u"OTHER"));
        }
        // Shows that the upload really took place inside the save.
        EXPECT_FALSE(mayUpload);
        EXPECT_TRUE(ReadProject().ends_with(" 75 %"));
        EXPECT_EQ(S_FALSE, dtm.Query<IPersistStreamInit>()->IsDirty());
    }
}

// The first page has the lock when it opens (1), the second one is refused (2). Pages also take a level (+)
// and give it back (-) by themselves, and close with "unlock" (A, B) or without (a, b).
TEST_F(StoredDataThreads, AreUnlockedWhenTheirPagesHaveClosed) {
    // The lock as the frame sees it, kept apart from whatever the DTM counts for its pages.
    bool isLocked = false;
    bool isRefused = false;
    frame.On("IFdtContainer::LockDataSet", [&](FrameCall& call) {
        isLocked = !isRefused;
        call.accepted = isRefused ? VARIANT_FALSE : VARIANT_TRUE;
    });
    frame.On("IFdtContainer::UnlockDataSet", [&](FrameCall&) { isLocked = false; });
    const ComPtr<IDTMBaseServices> services = dtm.Query<IDTMBaseServices>();
    const auto open = [&](const _bstr_t& id) {
        return Ask(*services, &IDTMBaseServices::RegisterActiveXControl, _bstr_t(u"Page"), id,
                   ComPtr<IUserControl>(), true)
            .value;
    };
    const auto close = [&](const _bstr_t& id, bool unlocks) {
        EXPECT_TRUE(Ask(*services, &IDTMBaseServices::UnregisterActiveXControl, id, unlocks).value);
    };
    const std::map<char, std::function<void()>> actions = {
        {'1', [&] { EXPECT_TRUE(open(u"first")); }},
        {'2',
         [&] {
             // Refused only while the second page opens, so that a later "+" can get the lock.
             isRefused = true;
             EXPECT_FALSE(open(u"second"));
             isRefused = false;
         }},
        {'+', [&] { EXPECT_TRUE(Ask(*services, &IDTMBaseServices::LockDataSet).value); }},
        {'-', [&] { EXPECT_TRUE(Ask(*services, &IDTMBaseServices::UnlockDataSet).value); }},
        {'A', [&] { close(u"first", true); }},
        {'a', [&] { close(u"first", false); }},
        {'B', [&] { close(u"second", true); }},
        {'b', [&] { close(u"second", false); }},
    };
    // In "1-2+a" the first page takes the lock and gives it back, the second is refused, the lock
    // is taken again, and the first page closes without unlocking. The second page is still open,
    // so the lock stays until "B" closes that one.
    const struct {
        const char* open;  // somebody may still have the lock after these
        const char* last;
    } cases[] = {
        {"1-a2+", "B"}, {"1-2+a", "B"}, {"1-2+B", "a"}, {"1-2+B", "A"},
        {"1-2+", "-"},  {"21B", "A"},   {"21B", "-"},   {"1-2+-b+", "A"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(std::string(each.open) + each.last);
        for (const char event : std::string(each.open))
            actions.at(event)();
        EXPECT_TRUE(isLocked);
        actions.at (*each.last)();
        EXPECT_FALSE(isLocked);
        // Closes whatever the case has left open, so that the next one starts without pages.
        // Closing an id that has been closed already must succeed as well.
        close(u"first", false);
        close(u"second", false);
    }
}

TEST_F(StoredDataThreads, AreMissedWhenTheFrameDoesNotSaveThem) {
    // Accepting the request is not enough: in the last case the frame says yes but has not saved
    // by the time of the release, and the user has to be told just as after a refusal.
    const struct {
        const char* name;
        std::function<void(FrameCall&)> onSaveRequest;
        bool isSaved;
    } cases[] = {
        {"saved", [this](FrameCall&) { Save(); }, true},
        {"refused", [](FrameCall& call) { call.accepted = VARIANT_FALSE; }, false},
        {"failed", [](FrameCall& call) { call.result = E_FAIL; }, false},
        {"postponed", [](FrameCall&) {}, false},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        ComPtr<IDtm> opened = Open(project);
        // Each case gets a DTM of its own, so unsaved changes of one do not reach the next. It has
        // to be the member dtm, since that is what Save stores.
        std::swap(dtm, opened);
        frame.On("IFdtContainer::SaveRequest", each.onSaveRequest);
        EXPECT_TRUE(SetTag(dtm, _bstr_t::FromUtf8(each.name)));
        // Drops what setting the tag may have reported, so that only errors told at the release
        // count.
        TakeErrors();
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        EXPECT_EQ(TakeErrors().empty(), each.isSaved);
        std::swap(dtm, opened);
    }

    // What the valve has told, it will tell again.
    for (const char* refused : {"IFdtContainer::LockDataSet", "IFdtContainer::SaveRequest"}) {
        SCOPED_TRACE(refused);
        ComPtr<IDtm> opened = Open(project);
        std::swap(dtm, opened);
        frame.Refuse(refused);
        EXPECT_TRUE(Connect());
        // Reading brings news of the valve that the frame then does not let the DTM store. Unlike
        // the user's tag above, they are no loss, so the release must stay silent.
        GetParameters(dtm);
        Disconnect();
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        EXPECT_EQ(TakeErrors(), "");
        frame.On(refused, [](FrameCall&) {});
        std::swap(dtm, opened);
    }
}

// A frame writes back what it was given: half a document could lead to a former valve.
TEST_F(StoredDataThreads, AreNotDescribedByHalfADocument) {
    std::string damaged = project;
    const std::string address = Text("thisNode=\"20\"").substr(4);
    const std::size_t place = damaged.find(address);
    ASSERT_NE(place, damaged.npos);
    // The damaged address has as many characters as the right one, so only one digit of the stored
    // data is wrong.
    damaged.replace(place, address.size(), Text("thisNode=\"2x\"").substr(4));
    const ComPtr<IDtm> opened = Open(damaged);
    // The damaged data can still be opened, but the DTM has to answer with no document at all
    // rather than with one that lacks the address.
    EXPECT_EQ(Ask(*opened.Query<IDtmParameter>(), &IDtmParameter::GetParameters, _bstr_t(u"FDT")).value, u"");
    EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
}
