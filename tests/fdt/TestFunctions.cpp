/*
 * Checks the function manager of a DTM: the XML list of functions it gives the frame, when a
 * function is enabled, which ActiveX control belongs to it, and how it is run or printed. The
 * fixture registers two standard functions and one with a control of its own, then sets the state
 * to Configured. Most requests take the ways a frame would use, through Call and the _ methods of
 * CDTMBase. Running a function depends on the list having been built before.
 */
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "platform/Registry.h"
#include "tests/support/ExpectError.h"
#include "tests/support/FrameFixture.h"
#include "tests/support/TestRegistry.h"

namespace {

// Hands the work to a function that the test can exchange. The base callback's text argument is
// not passed on.
class DtmWithFunctions : public BareDtm {
public:
    bool Callback_ExecuteFunction(std::int32_t id, const _bstr_t&, bool& signalsLater) override {
        return execute(id, signalsLater);
    }
    std::function<bool(std::int32_t id, bool& signalsLater)> execute;
};

class Functions : public FrameFixture<DtmWithFunctions> {
protected:
    Functions() : manager(dtm.GetFunctionManager()) {
        GetXMLLoader().CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\Fdt1.2.1", true);
        // The first number is the function's id, the second selects its application id: in the
        // document 10 becomes fdtOfflineParameterize and 12 becomes fdtOnlineParameterize.
        manager.AddStandardFunction(2, 10, u"Offline.View", AVAILABLE_ALWAYS, true);
        manager.AddStandardFunction(3, 12, u"Online.View", AVAILABLE_WITH_COMMUNICATION, true);
        manager.AddActiveXFunction(10, u"ABOUT", u"About.Box", AVAILABLE_ALWAYS, false);
        // Configured counts as being without communication, so function 3 starts disabled.
        dtm.SetState(DTMState::Configured, true);
    }

    // The function ids with their "enabled" attributes, as "2:1 3:0".
    std::string ReadEnabled() {
        // Goes through the DTM and not straight to the manager. The request also builds the list
        // that ExecuteFunction relies on, which one test uses on purpose.
        const _bstr_t text = Call(&CDTMBase::_GetFunctions, engineering).value;
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, true, g_nullNamespaceManager);
        std::string enabled;
        // Matches by attribute and so finds StandardFunction and Function elements alike, in
        // document order.
        for (const XMLNodePtr function : document->selectNodes(u"//*[@functionId]"))
            enabled += function->selectSingleNode(u"./@functionId")->text().ToUtf8() + ":" +
                       function->selectSingleNode(u"./Status/@enabled")->text().ToUtf8() + " ";
        return enabled;
    }
    // The id is inserted as text, so that values which are no number, such as "3x", can be tried
    // too.
    static _bstr_t CallOf(const _bstr_t& id) {
        return u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:f='x-schema:DTMFunctionsSchema.xml'>"
               u"<FDTFunctionCall f:functionId='" +
               id + u"'/></FDT>";
    }

    const _bstr_t engineering =
        u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml'><FDTOperationPhase operationPhase='engineering'/>"
        u"</FDT>";
    CFunctionManagerImpl& manager;
};

TEST_F(Functions, StandInTheDocument) {
    // The function was added under the key ABOUT before this text existed, yet the document shows
    // the text: labels are looked up when the document is built.
    GetLanguageSupport().SetText(u"ABOUT", u"About this DTM");
    const _bstr_t expected =
        uR"(<FDT xmlns="x-schema:DTMFunctionsSchema.xml" xmlns:fdt="x-schema:FDTDataTypesSchema.xml" )"
        uR"(xmlns:appId="x-schema:FDTApplicationIdSchema.xml"><Functions label="---" fdt:name="" help="">)"
        uR"(<StandardFunction fdt:name="2" help="" printableStandardFunction="1" functionId="2">)"
        uR"(<Status toggle="0" checked="0" hidden="0" enabled="1" separator="0"/>)"
        uR"(<appId:ApplicationId applicationId="fdtOfflineParameterize"/></StandardFunction>)"
        uR"(<StandardFunction fdt:name="3" help="" printableStandardFunction="1" functionId="3">)"
        uR"(<Status toggle="0" checked="0" hidden="0" enabled="0" separator="0"/>)"
        uR"(<appId:ApplicationId applicationId="fdtOnlineParameterize"/></StandardFunction>)"
        uR"(<Function fdt:name="10" help="" printable="0" label="About this DTM" hasGUI="1" resizable="1" )"
        uR"(functionId="10"><Status toggle="0" checked="0" hidden="0" enabled="1" separator="0"/></Function>)"
        uR"(</Functions></FDT>)";
    EXPECT_EQ(Call(&CDTMBase::_GetFunctions, engineering).value, expected);
    EXPECT_EQ(TakeProblems(), Texts{});

    // A phase document is required: empty text throws, and one without the operation phase schema
    // is refused with that schema's name.
    EXPECT_ANY_THROW(manager.GetXML(u""));
    EXPECT_ERROR(manager.GetXML(u"<FDT/>"), ERROR_INVALID_XML_FORMAT,
                 u"x-schema:FDTOperationPhaseSchema.xml");
    manager.Clear();
    // Clear takes away the list itself, so even a valid request fails until the manager is filled
    // again.
    EXPECT_ERROR(manager.GetXML(engineering), ERROR_NOT_INITIALIZED, u"");
}

TEST_F(Functions, AreEnabledWhenTheyCanRun) {
    // The counterpart of function 3: one of the two is enabled at a time, depending on
    // communication.
    manager.AddFunction(11, u"Offline only", AVAILABLE_WITHOUT_COMMUNICATION, true);
    EXPECT_EQ(ReadEnabled(), "2:1 3:0 10:1 11:1 ");
    // All four states count as having communication, GoingOffline included.
    for (const DTMState state :
         {DTMState::CommunicationSet, DTMState::GoingOnline, DTMState::Online, DTMState::GoingOffline}) {
        dtm.SetState(state, true);
        EXPECT_EQ(ReadEnabled(), "2:1 3:1 10:1 11:0 ");
    }
    // While a control with the ProgId of function 3 is registered, that function is disabled
    // although communication is there. Function 2 has another ProgId and stays enabled.
    dtm.GetUIManager().RegisterControl(u"Online.View", u"ID", {});
    EXPECT_EQ(ReadEnabled(), "2:1 3:0 10:1 11:0 ");
    dtm.GetUIManager().UnregisterControl(u"ID");
    EXPECT_EQ(ReadEnabled(), "2:1 3:1 10:1 11:0 ");
}

TEST_F(Functions, HaveEachTheirOwnId) {
    const _bstr_t before = manager.GetXML(engineering);
    EXPECT_ERROR(manager.AddFunction(3, u"Again", AVAILABLE_ALWAYS, true), ERROR_INVALID_KEY, u"");
    // The refused duplicate must leave no trace: the document is unchanged, and id 3 still leads
    // to its first control.
    EXPECT_EQ(manager.GetXML(engineering), before);
    EXPECT_EQ(manager.FindActiveXProgId(CallOf(u"3")), u"Online.View");
}

TEST_F(Functions, FillADocumentOfTheDtmsOwn) {
    EXPECT_ANY_THROW(manager.LoadTemplate(u"<FDT>"));
    // A template that cannot be parsed leaves the functions added so far in place.
    EXPECT_EQ(ReadEnabled(), "2:1 3:0 10:1 ");
    GetLanguageSupport().SetText(u"TITLE", u"Title");
    // A loaded template replaces the standard layout, so functions 2 and 3 no longer appear.
    // {TITLE} is exchanged for its text, function 10 gets its label and visible="1", and function
    // 4, which the manager does not know, stays as written.
    manager.LoadTemplate(
        u"<FDT><Functions label='{TITLE}'><Function functionId='10' label=''>"
        u"<Status visible='0'/></Function><Function functionId='4'/></Functions></FDT>");
    EXPECT_EQ(manager.GetXML(engineering),
              uR"(<FDT><Functions label="Title"><Function functionId="10" label="ABOUT">)"
              uR"(<Status visible="1"/></Function><Function functionId="4"/></Functions></FDT>)");
}

TEST_F(Functions, NameTheirUserControls) {
    const TestRegistry registry;
    // A control's class is found through the CLSID key under its ProgId. About.Box gets one here;
    // Online.View does not.
    ChangeRegistry([](RegistryKeys& keys) {
        keys.SetValue(u"About.Box\\CLSID", {}, u"{7E5F98D0-6E2C-4090-9739-BDB3552AE239}");
        return S_OK;
    });
    const auto askClass = [&](const _bstr_t& id) {
        return Call(&CDTMBase::_GetActiveXGuid, CallOf(id)).value;
    };
    // The registry holds the class in braces, the answer comes without them.
    EXPECT_EQ(askClass(u"10"), u"7E5F98D0-6E2C-4090-9739-BDB3552AE239");
    EXPECT_EQ(TakeProblems(), Texts{});
    EXPECT_EQ(askClass(u"3"), u"");
    EXPECT_EQ(TakeProblems(), Texts{"The ActiveX ProgId is not valid: Online.View"});
    // The ProgId comes from the manager alone, so it is known even where the class is not.
    EXPECT_EQ(Call(&CDTMBase::_GetActiveXProgId, CallOf(u"3")).value, u"Online.View");

    manager.AddFunction(11, {}, AVAILABLE_ALWAYS, true);
    // Function 4 does not exist and 11 has no control; both end in the same error, with the whole
    // call as details.
    for (const OLECHAR* id : {u"4", u"11"})
        EXPECT_ERROR(manager.FindActiveXProgId(CallOf(id)), ERROR_FUNCTION_NOT_FOUND, CallOf(id));
    EXPECT_ANY_THROW(manager.FindActiveXProgId(CallOf(u"3x")));
    EXPECT_ANY_THROW(manager.FindActiveXProgId(engineering));
}

TEST_F(Functions, RunWhenTheFrameInvokesThem) {
    // A function that brings its own code and reports its own end. The "!" added to the id shows
    // that the message came from here and not from the DTM's callback.
    class Command : public CFunctionBase, public IFunctionCommand {
    public:
        using CFunctionBase::CFunctionBase;
        void Execute(const _bstr_t& invokeId, IDTMNotification* notification) override {
            notification->SignalFunctionFinished(invokeId + u"!", true);
        }
    };
    manager.AddFunction(11, {}, AVAILABLE_ALWAYS, true);
    manager.AddFunction(12, {}, AVAILABLE_WITH_COMMUNICATION, true);
    struct Case {
        const OLECHAR* id;
        std::function<bool(bool& signalsLater)> work;
        // Tells whether the request was accepted, not whether the work succeeded: work that
        // returns false was still accepted.
        bool isAccepted;
        Texts calls;
        Texts problems;
    };
    // Work that sets signalsLater is accepted without a finished event. Work that throws is not
    // accepted, but the frame still hears that it ended, with no. Functions 12 and 3 need
    // communication, and 2 is a user interface, so the request fails before any work; their work
    // is empty and could not be called.
    const Case cases[] = {
        {u"11", [](bool&) { return true; }, true, {"IDtmEvents::OnInvokedFunctionFinished(ID, yes)"}, {}},
        {u"11", [](bool&) { return false; }, true, {"IDtmEvents::OnInvokedFunctionFinished(ID, no)"}, {}},
        {u"11", [](bool& signalsLater) { return signalsLater = true; }, true, {}, {}},
        {u"11",
         [](bool&) -> bool { throw _bstr_t(u"broken"); },
         false,
         {"IDtmEvents::OnInvokedFunctionFinished(ID, no)"},
         {"broken: "}},
        {u"12", {}, false, {}, {"Function not found: 12"}},
        {u"3", {}, false, {}, {"Function not found: 3"}},
        {u"2", {}, false, {}, {"Function not found: 2 (is user interface!)"}},
    };
    // Function 11 is known and available, but cannot be run before the list has been built.
    EXPECT_ERROR(manager.ExecuteFunction(u"ID", CallOf(u"11")), ERROR_FUNCTION_NOT_FOUND, u"11");
    // Called for its effect and not for its result: it builds the list, and the same call is
    // accepted from then on.
    ReadEnabled();
    for (const Case& test : cases) {
        SCOPED_TRACE(_bstr_t(test.id));
        // Refers to the current case, so it must be set anew in each round.
        dtm.execute = [&](std::int32_t, bool& signalsLater) { return test.work(signalsLater); };
        EXPECT_EQ(Call(&CDTMBase::_InvokeFunctionRequest, _bstr_t(u"ID"), CallOf(test.id)).value,
                  test.isAccepted);
        EXPECT_EQ(frame.TakeCalls(), test.calls);
        EXPECT_EQ(TakeProblems(), test.problems);
    }

    manager.LoadTemplate(u"<FDT><Function functionId='13'><Status enabled='1'/></Function></FDT>");
    // The manager takes ownership. The template loaded before it already lists id 13 as enabled.
    manager.RegisterFunction(std::make_unique<Command>(13, dtm));
    manager.ExecuteFunction(u"ID", CallOf(u"13"));
    EXPECT_EQ(frame.TakeCalls(), Texts{"IDtmEvents::OnInvokedFunctionFinished(ID!, yes)"});
}

TEST_F(Functions, ArePrintedByTheFrame) {
    const _bstr_t call = manager.BuildPrintFunctionCall(2, true);
    EXPECT_TRUE(GetXMLLoader().IsValid({}, call, true));
    // Reads the id back from the built call, so both directions must agree.
    EXPECT_EQ(CFunctionManagerImpl::GetFunctionId(call), 2);
    EXPECT_NE(call.str().find(uR"(<FDTFunctionCall func:functionId="2" ops:operationPhase="notSupported"/>)"),
              _bstr_t::npos);
    // Function 10 was added with false as its last argument and cannot be printed this way.
    EXPECT_ERROR(manager.BuildPrintFunctionCall(10, true), ERROR_FUNCTION_NOT_FOUND, u"10");
    EXPECT_ERROR(manager.BuildFunctionCall(2, true), ERROR_FUNCTION_NOT_FOUND, u"2");

    // The 4 becomes the operation phase "service" and the 12 an application id, as with
    // AddStandardFunction; the print call above carries "notSupported" as its phase.
    const _bstr_t full = manager.BuildFunctionCall(3, false, 4, 12);
    EXPECT_TRUE(GetXMLLoader().IsValid({}, full, true));
    EXPECT_NE(
        full.str().find(uR"(ops:operationPhase="service"><appId:ApplicationId applicationId="fdtOnline)"),
        _bstr_t::npos);
}

}  // namespace
