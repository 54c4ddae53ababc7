/*
 * Checks how the DTM asks its container for services: locking, user interfaces, dialogs and the
 * topology. The fixture's frame records the calls it gets as text and can be told to answer,
 * refuse, fail or withhold an interface. Many services report trouble through a false or empty
 * result and a logged problem, while GetChildren, CreateChild and DeleteChild raise an error.
 * TakeCalls and TakeProblems empty what they return, so each comparison covers what happened since
 * the one before.
 */
#include "tests/support/ChildDtm.h"
#include "tests/support/ExpectError.h"
#include "tests/support/FrameFixture.h"

namespace {

using ContainerServices = FrameFixture<>;

TEST_F(ContainerServices, TakeOnlyAClearYesForALock) {
    const std::string method = "IFdtContainer::LockDataSet";
    EXPECT_TRUE(dtm.LockDataSet());
    EXPECT_TRUE(dtm.UnlockDataSet());
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IFdtContainer::LockDataSet(SYS)", "IFdtContainer::UnlockDataSet(SYS)"}));
    EXPECT_EQ(TakeProblems(), Texts());

    const Texts refused{"Cannot lock DTM dataset: "};
    // True is -1 for a COM VARIANT_BOOL, so 1 is not the clear yes that a lock needs. It is
    // treated like a failed call or a missing container, with the same problem text.
    frame.On(method, [](FrameCall& call) { call.accepted = 1; });
    EXPECT_FALSE(dtm.LockDataSet());
    EXPECT_EQ(TakeProblems(), refused);
    frame.Fail(method);
    EXPECT_FALSE(dtm.LockDataSet());
    EXPECT_EQ(TakeProblems(), refused);
    dtm.SetContainer({});
    EXPECT_FALSE(dtm.LockDataSet());
    EXPECT_EQ(TakeProblems(), refused);
}

TEST_F(ContainerServices, AreRefusedWhereTheFdtVersionForbidsThem) {
    dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    EXPECT_FALSE(dtm.UnlockDataSet());
    EXPECT_EQ(dtm.UserDialog(u"question"), u"");
    EXPECT_FALSE(dtm.OpenActiveXRequest(u"call"));
    EXPECT_EQ(frame.TakeCalls(), Texts());
    const Texts problems = TakeProblems();
    // Three refused services leave four problems, because UnlockDataSet logs both the forbidden
    // call and its own failure. None of them reaches the frame.
    ASSERT_EQ(problems.size(), 4u);
    EXPECT_NE(problems[0].find("IFdtContainer::UnlockDataSet [State:Up]"), std::string::npos);
    EXPECT_EQ(problems[1], "UnlockDataSet failed!: ");
}

TEST_F(ContainerServices, OpenAndCloseUserInterfaces) {
    EXPECT_TRUE(dtm.OpenActiveXRequest(u"call"));
    EXPECT_TRUE(dtm.CloseActiveXRequest(u"ID", false));
    EXPECT_EQ(frame.TakeCalls(), (Texts{"IFdtActiveX::OpenActiveXControlRequest(SYS, call)",
                                        "IFdtActiveX::CloseActiveXControlRequest(ID)"}));
    frame.Refuse("IFdtActiveX::CloseActiveXControlRequest");
    EXPECT_FALSE(dtm.CloseActiveXRequest(u"ID", false));
    EXPECT_EQ(TakeProblems(), Texts{"IFdtActiveX::CloseActiveXControlRequest failed!: 0"});
    // A missing interface gives false without a problem, whereas the refusal above was logged with
    // its result.
    frame.Withhold<IFdtActiveX>();
    EXPECT_FALSE(dtm.OpenActiveXRequest(u"call"));
    EXPECT_FALSE(dtm.CloseActiveXRequest(u"ID", false));
    EXPECT_EQ(TakeProblems(), Texts());
}

TEST_F(ContainerServices, DecoupleCloseRequests) {
    auto* const decoupler = new CMessageDecoupler;
    decoupler->Create(&dtm);
    dtm.SetWindow(decoupler->GetWindow());
    // With true as second argument the request goes through the window of the decoupler. It
    // reports success before the frame has been asked, and the frame hears of it when the message
    // loop below dispatches the messages, A before B.
    EXPECT_TRUE(dtm.CloseActiveXRequest(u"A", true));
    EXPECT_TRUE(dtm.CloseActiveXRequest(u"B", true));
    EXPECT_EQ(frame.TakeCalls(), Texts());
    MSG message;
    while (PeekMessageW(message))
        DispatchMessageW(message);
    EXPECT_EQ(frame.TakeCalls(), (Texts{"IFdtActiveX::CloseActiveXControlRequest(A)",
                                        "IFdtActiveX::CloseActiveXControlRequest(B)"}));

    DestroyWindow(decoupler->GetWindow());
    // Without its window the request can no longer be queued, so it fails at once.
    EXPECT_FALSE(dtm.CloseActiveXRequest(u"C", true));
}

TEST_F(ContainerServices, AskTheUser) {
    frame.AnswerText("IFdtDialog::UserDialog", u"answer");
    EXPECT_EQ(dtm.UserDialog(u"question"), u"answer");
    EXPECT_EQ(frame.TakeCalls(), Texts{"IFdtDialog::UserDialog(SYS, question)"});
    frame.Withhold<IFdtDialog>();
    EXPECT_EQ(dtm.UserDialog(u"question"), u"");
    EXPECT_EQ(TakeProblems(), Texts{"UserDialog failed!: "});
}

TEST_F(ContainerServices, FallBackToTheOldestFdtVersion) {
    dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    EXPECT_EQ(dtm.GetFdtVersion(), FdtVersion::Fdt_1_2_1);
    // The version 7 is unknown, and the result is 1.2 rather than the 1.2.1 that was set before.
    dtm.SetFdtVersion(FdtVersion(7));
    EXPECT_EQ(dtm.GetFdtVersion(), FdtVersion::Fdt_1_2);
    EXPECT_EQ(TakeProblems(), Texts{"Unknown Fdt Version, fall back to 1.2: "});
}

TEST_F(ContainerServices, KnowWhatProtocolsAChildRequires) {
    const auto child = [](const _bstr_t& type) {
        return MakeComObject<ChildDtm>(
            u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            u"<fdt:DtmDeviceType><fdt:BusCategories><fdt:BusCategory busCategory='ABC' busCategoryName='bus'>"
            u"<fdt:CommunicationTypeEntry communicationType='" +
            type + u"'/></fdt:BusCategory></fdt:BusCategories></fdt:DtmDeviceType></FDT>");
    };
    const ComPtr<IUnknown> channel = QueryOptional<IUnknown>(dtm.GetChannelCollection());
    // The category of the child is ABC. The case of the protocol does not matter but its whole
    // length does, so abc matches and abcd does not. A protocol that is merely supported is not
    // required.
    const std::tuple<ComPtr<IUnknown>, const OLECHAR*, bool> cases[] = {
        {QueryOptional<IUnknown>(child(u"required")), u"abc", true},
        {QueryOptional<IUnknown>(child(u"required")), u"abcd", false},
        {QueryOptional<IUnknown>(child(u"supported")), u"ABC", false},
        {channel, u"ABC", false},  // no DTM at all
    };
    for (const auto& [object, protocol, isRequired] : cases) {
        frame.On("IFdtTopology::GetDtmForSystemTag", [&](FrameCall& call) { call.object = object; });
        EXPECT_EQ(dtm.IsProtocolRequired(u"CHILD", protocol), isRequired);
        // The object is given back in every case, even when it turns out not to be a DTM.
        EXPECT_EQ(frame.TakeCalls(), (Texts{"IFdtTopology::GetDtmForSystemTag(CHILD)",
                                            "IFdtTopology::ReleaseDtmForSystemTag(CHILD)"}));
    }
    TakeProblems();
    frame.Fail("IFdtTopology::GetDtmForSystemTag");
    EXPECT_FALSE(dtm.IsProtocolRequired(u"CHILD", u"ABC"));
    // Nothing was handed out, so there must be no release.
    EXPECT_EQ(frame.TakeCalls(), Texts{"IFdtTopology::GetDtmForSystemTag(CHILD)"});
    EXPECT_EQ(TakeProblems(), Texts{"SystemTag not found!: "});
}

TEST_F(ContainerServices, ListTheDTMsBelow) {
    frame.AnswerText("IFdtTopology::GetChildNodes",
                     u"<FDT><DtmSystemTag systemTag='a'/><DtmSystemTag/><DtmSystemTag systemTag='b'/></FDT>");
    // The node without a systemTag attribute is skipped. GetLinkedDTMs passes on the tag and path
    // it is given, while GetChildren uses the tag of this DTM and the path of the named channel.
    const std::vector<_bstr_t> expected{u"a", u"b"};
    EXPECT_EQ(dtm.GetLinkedDTMs(u"OTHER", u"PLACE"), expected);
    EXPECT_EQ(dtm.GetChildren(u"CHANNEL"), expected);
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IFdtTopology::GetChildNodes(OTHER, PLACE)", "IFdtTopology::GetChildNodes(SYS, PATH)"}));
    frame.Fail("IFdtTopology::GetChildNodes");
    TakeProblems();
    EXPECT_TRUE(dtm.GetLinkedDTMs(u"OTHER", u"PLACE").empty());
    // The number is E_FAIL, 0x80004005, printed as a signed value. The same failure is a logged
    // problem with an empty list here and an error in GetChildren.
    EXPECT_EQ(TakeProblems(), Texts{"IFdtContainer::GetChildNodes failed!: -2147467259"});
    EXPECT_ERROR(dtm.GetChildren(u"CHANNEL"), ERROR_FRAME_CALL_FAILED,
                 u"IFdtTopology::GetChildren hr=-2147467259");
    frame.Withhold<IFdtTopology>();
    EXPECT_TRUE(dtm.GetLinkedDTMs(u"OTHER", u"PLACE").empty());
    EXPECT_EQ(TakeProblems(), Texts{"Container application does not suppoert IFdtTopology: "});
    EXPECT_ERROR(dtm.GetChildren(u"CHANNEL"), ERROR_INTERFACE_NOT_SUPPORTED, u"IFdtTopology");
}

TEST_F(ContainerServices, CreateAndDeleteChildren) {
    frame.AnswerText("IFdtTopology::CreateChild", u"NEW");
    EXPECT_EQ(dtm.CreateChild(u"CHANNEL", u"child"), u"NEW");
    dtm.DeleteChild(u"CHANNEL", u"child");
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IFdtTopology::CreateChild(child, PATH)", "IFdtTopology::DeleteChild(child, PATH)"}));
    frame.Refuse("IFdtTopology::CreateChild");
    // The result is 0 because the call itself succeeded and the frame merely said no; both count
    // as a failed call.
    EXPECT_ERROR(dtm.CreateChild(u"CHANNEL", u"child"), ERROR_FRAME_CALL_FAILED,
                 u"IFdtTopology::CreateChild hr=0");
    frame.Refuse("IFdtTopology::DeleteChild");
    EXPECT_ERROR(dtm.DeleteChild(u"CHANNEL", u"child"), ERROR_FRAME_CALL_FAILED,
                 u"IFdtTopology::DeleteChild hr=0");
    frame.TakeCalls();
    // The channel is looked up first, so an unknown one ends the request before the frame is
    // called.
    EXPECT_ERROR(dtm.DeleteChild(u"OTHER", u"child"), ERROR_CHANNEL_NOT_FOUND, u"");
    EXPECT_EQ(frame.TakeCalls(), Texts());
}

}  // namespace
