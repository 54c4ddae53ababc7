/*
 * Checks what the Signal methods of a DTM send to its frame and how they behave when the frame
 * fails, refuses, lacks an interface or is absent. The fixture's frame records incoming calls as
 * text, which TakeCalls hands over and clears; TakeProblems does the same for the problems
 * reported meanwhile. Tables of lambdas put many methods through the same steps, and further tests
 * cover scan responses, audit trail events, printing and calls from another thread.
 */
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "tests/support/ComThread.h"
#include "tests/support/FrameFixture.h"

namespace {

using FrameNotifications = FrameFixture<>;

TEST_F(FrameNotifications, ReachTheFrame) {
    struct Case {
        std::function<void()> notify;
        std::string method;
        // The arguments as the frame records them, with booleans as yes or no.
        std::string arguments;
    };
    const Case cases[] = {
        {[&] { dtm.SignalParameterChanged(); }, "OnParameterChanged", "SYS, "},
        {[&] { dtm.SignalFunctionChanged(); }, "OnFunctionChanged", "SYS"},
        {[&] { dtm.SignalFunctionFinished(u"ID", true); }, "OnInvokedFunctionFinished", "ID, yes"},
        {[&] { dtm.SignalApplicationClosed(u"ID"); }, "OnApplicationClosed", "ID"},
        {[&] { dtm.SignalPreparedToRelease(); }, "OnPreparedToRelease", "SYS"},
        {[&] { dtm.SignalError(u"text"); }, "OnErrorMessage", "SYS, text"},
        {[&] { dtm.SignalOnlineStateChanged(true); }, "OnOnlineStateChanged", "SYS, yes"},
        {[&] { dtm.SignalPreparedToReleaseCommunication(); }, "OnPreparedToReleaseCommunication", "SYS"},
        {[&] { dtm.SignalProgress(u"title", 50, false); }, "OnProgress", "SYS, title, 50, no"},
        {[&] { dtm.SignalUploadFinished(u"ID", false); }, "OnUploadFinished", "ID, no"},
        {[&] { dtm.SignalDownloadFinished(u"ID", false); }, "OnDownloadFinished", "ID, no"},
    };
    for (const Case& test : cases) {
        const std::string method = "IDtmEvents::" + test.method;
        const Texts expected{method + "(" + test.arguments + ")"};
        test.notify();
        EXPECT_EQ(frame.TakeCalls(), expected);
        EXPECT_EQ(TakeProblems(), Texts());
        // From here on the method reports failure. The number in the expected problem,
        // -2147467259, is E_FAIL (0x80004005) read as a signed value.
        frame.Fail(method);
        test.notify();
        // The failing call arrives once: it is not repeated, and the error ends as a reported
        // problem instead of an exception.
        EXPECT_EQ(frame.TakeCalls(), expected);
        EXPECT_EQ(TakeProblems(), Texts{test.method + " failed!: -2147467259"});
    }
    // A frame without IDtmEvents, and then no frame at all, are ordinary conditions: the
    // notifications are dropped and no problem is reported.
    frame.Withhold<IDtmEvents>();
    for (const Case& test : cases)
        test.notify();
    dtm.SetContainer({});
    for (const Case& test : cases)
        test.notify();
    EXPECT_EQ(frame.TakeCalls(), Texts());
    EXPECT_EQ(TakeProblems(), Texts());
}

TEST_F(FrameNotifications, AnswerWhetherTheFrameAgrees) {
    struct Case {
        std::function<bool()> ask;
        std::string method;
        // The problem reported when the frame answers no, which differs from the text for a call
        // that fails.
        std::string refused;
    };
    const Case cases[] = {
        {[&] { return dtm.SignalSaveRequest(); }, "IFdtContainer::SaveRequest",
         "SaveRequest was not accepted!: "},
        {[&] { return dtm.SignalAuditTrailTransaction(true); }, "IDtmAuditTrailEvents::OnStartTransaction",
         "OnStartTransaction failed!: 0"},
        {[&] { return dtm.SignalAuditTrailTransaction(false); }, "IDtmAuditTrailEvents::OnEndTransaction",
         "OnEndTransaction failed!: 0"},
    };
    for (const Case& test : cases) {
        // Drops the calls that the refused and failed questions of the previous case left behind.
        frame.TakeCalls();
        EXPECT_TRUE(test.ask());
        EXPECT_EQ(frame.TakeCalls(), Texts{test.method + "(SYS)"});
        frame.Refuse(test.method);
        EXPECT_FALSE(test.ask());
        EXPECT_EQ(TakeProblems(), Texts{test.refused});
        // Failure takes precedence over the refusal set above, as the expected text changes to the
        // failure text.
        frame.Fail(test.method);
        EXPECT_FALSE(test.ask());
        // Cuts off the interface name: "IFdtContainer::SaveRequest" is reported as "SaveRequest
        // failed!".
        EXPECT_EQ(TakeProblems(),
                  Texts{test.method.substr(test.method.find("::") + 2) + " failed!: -2147467259"});
    }
    dtm.SetContainer({});
    // Unlike a refusal, a missing frame gives false without a problem.
    for (const Case& test : cases)
        EXPECT_FALSE(test.ask());
    EXPECT_EQ(TakeProblems(), Texts());
}

TEST_F(FrameNotifications, GiveScanResponsesToTheInterfaceThatKnowsThem) {
    const _bstr_t topology = u"<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml'/>";
    // The document decides the way: a TopologyScan of the FDT schema goes to IDtmEvents, while
    // anything else goes to IScanResponseEvents, even text that is no XML.
    dtm.SignalScanResponse(u"ID", topology);
    dtm.SignalScanResponse(u"ID", u"<Other/>");
    dtm.SignalScanResponse(u"ID", u"no XML");
    EXPECT_EQ(frame.TakeCalls(), (Texts{"IDtmEvents::OnScanResponse(ID, " + topology.ToUtf8() + ")",
                                        "IScanResponseEvents::OnScanResponse(ID, <Other/>)",
                                        "IScanResponseEvents::OnScanResponse(ID, no XML)"}));

    // Without that interface, a frame of the older version at least hears that the scan is over.
    frame.Withhold<IScanResponseEvents>();
    dtm.SignalScanResponse(u"ID", u"<Other/>");
    const Texts calls = frame.TakeCalls();
    ASSERT_EQ(calls.size(), 1u);
    // The frame gets a substitute TopologyScan document here, not the <Other/> that was handed in.
    EXPECT_NE(calls[0].find("IDtmEvents::OnScanResponse(ID, <?xml version='1.0'?>"), std::string::npos);
    EXPECT_NE(calls[0].find("</TopologyScan>"), std::string::npos);
    dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    dtm.SignalScanResponse(u"ID", u"<Other/>");
    // For a 1.2.1 frame there is no substitute: the response is dropped without a problem.
    EXPECT_EQ(frame.TakeCalls(), Texts());
    EXPECT_EQ(TakeProblems(), Texts());
}

TEST_F(FrameNotifications, SendNoAuditTrailEventThatTheSchemasRefuse) {
    // The refusal below rests on these schemas, so the test stops here if they cannot be loaded.
    ASSERT_TRUE(
        GetXMLLoader().CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\Fdt1.2.1", true));
    dtm.SignalAuditTrailEvent(u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml'><Unknown/></FDT>");
    EXPECT_EQ(frame.TakeCalls(), Texts());
    EXPECT_EQ(TakeProblems().size(), 1u);
    // Names no schema, and is passed on as it stands.
    dtm.SignalAuditTrailEvent(u"<Event/>");
    EXPECT_EQ(frame.TakeCalls(), Texts{"IDtmAuditTrailEvents::OnAuditTrailEvent(SYS, <Event/>)"});
}

TEST_F(FrameNotifications, PrintOnlyWhatCanBePrinted) {
    dtm.GetFunctionManager().AddFunction(5, u"plain", AVAILABLE_ALWAYS, false);
    // Function 5 was added with false as its last argument. Asked for with true it is held back
    // and leaves one problem; asked for with false the same function goes out.
    dtm.SignalPrint(5, true);
    EXPECT_EQ(frame.TakeCalls(), Texts());
    EXPECT_EQ(TakeProblems().size(), 1u);
    dtm.SignalPrint(5, false);
    const Texts calls = frame.TakeCalls();
    ASSERT_EQ(calls.size(), 1u);
    // Position 0 means that the call starts with this text.
    EXPECT_EQ(calls[0].find("IDtmEvents::OnPrint(SYS, <"), 0u);
    EXPECT_NE(calls[0].find("functionId=\"5\""), std::string::npos);
}

TEST_F(FrameNotifications, TellTheExplorerOfTheFrame) {
    dtm.SignalExplorerNotice1(u"a", u"b");
    dtm.SignalExplorerNotice3(u"a", u"b");
    dtm.SignalExplorerNotice4(u"a", u"b");
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IExplorerViewEvents::OnNotice1(a, b)", "IExplorerViewEvents::OnNotice3(a, b)",
                     "IExplorerViewEvents::OnNotice4(a, b)"}));
}

using FrameNotificationThreads = FrameFixture<>;

TEST_F(FrameNotificationThreads, ReachTheFrameOnItsOwnThread) {
    const std::thread::id framesThread = std::this_thread::get_id();
    // The handler runs while the frame is being called, so it sees the thread on which the call
    // arrives.
    frame.On("IDtmEvents::OnErrorMessage",
             [&](FrameCall&) { EXPECT_TRUE(std::this_thread::get_id() == framesThread); });
    ComThread worker;
    worker.Run([&] { dtm.SignalError(u"text"); });
    // Needed besides the check in the handler, which would say nothing if the message never
    // arrived.
    EXPECT_EQ(frame.TakeCalls(), Texts{"IDtmEvents::OnErrorMessage(SYS, text)"});
}

}  // namespace
