/*
 * Runs the user dialog against a test container that plays the frame, and loads user information
 * from good, malformed and foreign documents. For the dialog both directions count: the request
 * built from the arguments and the number made from the answer. For the information, a load either
 * replaces the whole state or leaves it as it was.
 */
#include "fdt/UserDialog.h"
#include "fdt/UserInfo.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/TestDtm.h"

namespace {

class UserDialog : public SchemaTest {
protected:
    std::int32_t Ask(std::int32_t buttons = BUTTONS_OK_CANCEL, std::int32_t defaultButton = DEFAULT_CANCEL) {
        return dialog.ShowDialog(MESSAGE_QUESTION, u"Title", u"Text", buttons, defaultButton);
    }
    // The frame's only request since the last time, without its root.
    std::string TakeRequest() {
        const std::vector<std::string> requests = container.TakeQuestions();
        EXPECT_EQ(requests.size(), 1u);
        // The expectation above does not end the test, so at() throws on an empty list instead of
        // reading past its end.
        const std::string& request = requests.at(0);
        // The cut runs from the message element up to the closing root tag, which keeps the root's
        // namespace declarations out of the comparison.
        const std::size_t start = request.find("<FDTUserMessage ");
        return request.substr(start, request.find("</FDT>") - start);
    }

    TestContainer container;
    CUserDialog dialog{container};
};

TEST_F(UserDialog, AsksWithTheButtonsOfTheCaller) {
    Ask();
    EXPECT_EQ(TakeRequest(),
              "<FDTUserMessage messageType=\"messageQuestion\" messageButtons=\"buttonsOkCancel\" "
              "messageDefault=\"buttonCancel\" title=\"Title\"><TextLine fdt:string=\"Text\"/>"
              "</FDTUserMessage>");
    // Any other text of the frame's schema would not be valid.
    for (std::int32_t buttons = BUTTONS_ABORT_RETRY_IGNORE; buttons <= BUTTONS_YES_NO_CANCEL; ++buttons)
        for (std::int32_t button = DEFAULT_ABORT; button <= DEFAULT_NO; ++button)
            Ask(buttons, button);
    // TakeRequest has already emptied the list, so 42 is just the product of the two loops.
    EXPECT_EQ(container.TakeQuestions().size(), 42u);
    // Type 7 comes out as messageInformation, and the buttons left out as OK alone. The double
    // quote and the ampersand are escaped, the apostrophe is not.
    dialog.ShowDialog(7, u"a<b", u"\"&'");
    EXPECT_EQ(TakeRequest(),
              "<FDTUserMessage messageType=\"messageInformation\" messageButtons=\"buttonsOk\" "
              "messageDefault=\"buttonOk\" title=\"a&lt;b\"><TextLine fdt:string=\"&quot;&amp;'\"/>"
              "</FDTUserMessage>");
}

TEST_F(UserDialog, TakesOnlyAButtonForAnAnswer) {
    // The last text differs from buttonOk only in its capital letter, so the comparison has to
    // respect case.
    const std::pair<const OLECHAR*, std::int32_t> answers[] = {
        {u"nobutton", PRESSED_NONE}, {u"buttonOk", PRESSED_OK},   {u"buttonCancel", PRESSED_CANCEL},
        {u"buttonNo", PRESSED_NO},   {u"ButtonOk", PRESSED_NONE},
    };
    for (const auto& [button, expected] : answers) {
        container.SetPressedButton(button);
        EXPECT_EQ(Ask(), expected) << _bstr_t(button);
    }
    const CapturedLog log;
    // The log may hold records from its start, so new ones are counted from here.
    const std::size_t header = log.Records().size();
    container.SetAnswer({});
    EXPECT_EQ(Ask(), PRESSED_NONE);
    container.SetAnswer(u"<FDT/>");
    EXPECT_EQ(Ask(), PRESSED_NONE);
    EXPECT_EQ(log.Records().size(), header + 2);
}

class UserInfo : public SchemaTest {
protected:
    // The attributes go into the document as they are, so the caller quotes them.
    void Load(const _bstr_t& attributes) {
        info.LoadFromXML(u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation " +
                         attributes + u"/></FDT>");
    }
    CUserInfo info;
};

TEST_F(UserInfo, IsThatOfTheLastGoodDocument) {
    // Before the first load the level has a default, while the two flags throw.
    EXPECT_EQ(info.GetUserLevel(), USER_LEVEL_OBSERVER);
    EXPECT_ERROR(info.IsAdministrator(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ERROR(info.IsOEMService(), ERROR_NOT_INITIALIZED, u"");

    Load(u"userLevel='planningEngineer' administrator='1' oemService='0'");
    const _bstr_t otherKind =
        u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        u"<FDTUserMessage messageType='messageStop' messageButtons='buttonsOk' messageDefault='buttonOk' "
        u"title=''><TextLine fdt:string=''/></FDTUserMessage></FDT>";
    // The message document is valid in itself, so its refusal below can only come from its kind.
    EXPECT_EQ(Check(otherKind), "");
    const _bstr_t refused[] = {
        u"no document",
        u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation "
        u"userLevel='Operator'/></FDT>",
        otherKind,
    };
    for (const _bstr_t& document : refused) {
        EXPECT_THROW(info.LoadFromXML(document), CBaseException) << document;
        // After each failed load the values of the document loaded first must still stand.
        EXPECT_EQ(info.GetUserLevel(), USER_LEVEL_PLANNING_ENGINEER);
        EXPECT_TRUE(info.IsAdministrator());
        EXPECT_FALSE(info.IsOEMService());
    }
    // The administrator attribute is missing here and must read as false; the 1 of the earlier
    // document may not survive.
    Load(u"userLevel='operator' oemService='1'");
    EXPECT_EQ(info.GetUserLevel(), USER_LEVEL_OPERATOR);
    EXPECT_FALSE(info.IsAdministrator());
    EXPECT_TRUE(info.IsOEMService());
}

}  // namespace
