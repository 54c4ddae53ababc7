/*
 * Builds menu trees through IMenuBuilder and compares the XML that CMenuBuilder makes of them.
 * StartMenuTree opens the tree of a control, begin and end calls nest the menus, and the add calls
 * fill the one that is open. From the tree, GetLayoutDescription writes the navigation entries,
 * GetLayoutDescriptionEx the controls of one view, and BuildNavigationLayout the states of the
 * views. Values come from the test model and method buttons from the methods stored in the
 * environment. The last tests open everything for one data set, and then for two at once from two
 * threads.
 */
#include <gtest/gtest.h>

#include <thread>

#include "DeviceModel/BrandingManager.h"
#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/Operations.h"
#include "fdt/UserInfo.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "platform/Clock.h"
#include "tests/support/TestDeviceModel.h"

namespace {

constexpr const OLECHAR* controlId = u"Test.UICtrl";
// The answer for a view that does not exist or was dropped: view 0 without controls. Tests compare
// the whole text, so the tab character before the view is part of it.
constexpr const OLECHAR* emptyLayout =
    u"<UILayoutDescription><NavigationArea/><ApplicationArea enableIconTooltip='1'>\t"
    u"<GenericView viewId='0' layoutManager='SingleColumnLayout'/></ApplicationArea></UILayoutDescription>";

// A method that is on offer but does nothing. Its button text is the one answer a test varies; it
// decides between a labelled button and a plain one.
class OfferedMethod : public IMethod {
public:
    explicit OfferedMethod(const _bstr_t& buttonText) : m_buttonText(buttonText) {}
    void Execute(const _bstr_t&) override {}
    void Cancel() override {}
    void OnResponse(const _bstr_t&) override {}
    bool RefusesCancel() const override { return false; }
    _bstr_t GetLabel() const override { return {}; }
    _bstr_t GetHelp() const override { return {}; }
    bool IsOffered() const override { return true; }
    _bstr_t GetIcon() const override { return {}; }
    _bstr_t GetButtonText() const override { return m_buttonText; }

private:
    _bstr_t m_buttonText;
};

// The base is built first and then pointed at the services. Only their address is kept, so the
// model has to outlive the environment.
struct TestEnvironment : CMethodEnvironment {
    explicit TestEnvironment(ICommonServices& services) { commonServices = &services; }
};

class MenuBuilderTest : public testing::Test {
protected:
    // The tree is started here, before a test begins its first menu, because menus begun without a
    // tree are dropped.
    MenuBuilderTest() {
        branding.Initialize(u".\\XML\\DTMInfo.xml");
        builder.SetBrandingManager(&branding);
        menus.StartMenuTree(controlId, false);
    }

    _bstr_t GetViewLayout(std::int32_t viewId) {
        return builder.GetLayoutDescriptionEx(nullptr, controlId, DATA_SET_ONLINE, viewId);
    }

    // What the view of one menu holds.
    std::string GetView(std::int32_t viewId) {
        const XMLDocumentPtr layout =
            GetXMLLoader().LoadFromString(GetViewLayout(viewId), false, g_nullNamespaceManager);
        // For a view that does not exist, the last child is the empty view 0, so the result is an
        // empty string and not a failure.
        const XMLNodePtr view = layout->selectSingleNode(u"//ApplicationArea")->lastChild();
        std::string xml;
        for (const XMLNodePtr control : view->childNodes())
            xml += control->xml().ToUtf8();
        return xml;
    }

    // The control that the entry gives in a menu of its own.
    std::string GetControl(const std::function<void()>& addEntry) {
        // Counting up from 100 gives each call a fresh identifier, the first being 101, so
        // controls of earlier calls stay out of the view.
        menus.BeginMenu(++menuId, u"Menu", u"Menu");
        addEntry();
        // The reference writes no control itself. Without it, a menu whose entry is left out would
        // show the picture of the device.
        menus.AddParameterReference(POSITION);  // no menu with a caption alone
        menus.EndMenu();
        return GetView(menuId);
    }

    // Members are built in this order, and it matters: the environment takes the services of the
    // model, the operations take the environment, and the builder takes the model and the
    // operations.
    TestDeviceModel model;
    TestEnvironment environment{model.services};
    COperations operations{environment};
    CBrandingManager branding;
    CMenuBuilder builder{model.parameters, model.services, &operations};
    IMenuBuilder& menus = builder;
    std::int32_t menuId = 100;
};

TEST_F(MenuBuilderTest, FindsMenusByNameAndIdentifier) {
    // A menu begun without an identifier gets one counted from 1000001 and can be looked up by a
    // name made from it: Top is MenuItem1000001, and Named gets 1000002.
    menus.BeginMenu(u"Top");
    menus.BeginMenu(7, u"Torque", u"first");
    menus.EndMenu();
    // Identifier 7 is used twice. GetMenuItem then gives the later menu, while the name Torque
    // still leads to the earlier one.
    menus.BeginMenu(7, u"Other", u"second");
    EXPECT_EQ(menus.FindMenuItem(ROLE_ALL, controlId, u"Torque"), nullptr);  // not closed yet
    menus.EndMenu();
    menus.EndMenu();
    // The surplus call must not close the root, or the next menu would have no place. The parent
    // with two children, Top and its neighbour, shows that the root stayed open.
    menus.EndMenu();  // one too many
    menus.BeginMenu(u"Next", u"Named");
    menus.EndMenu();
    // Starting the tree of the same control again keeps the menus it already has.
    menus.StartMenuTree(controlId, true);

    EXPECT_EQ(model.services.GetNameLookup().GetIDForName(u"MenuItem1000001"), 1000001u);
    const IMenuItem* next = menus.FindMenuItem(ROLE_MAINTENANCE, controlId, u"Named");
    ASSERT_NE(next, nullptr);
    EXPECT_EQ(next->GetId(), 1000002);
    EXPECT_EQ(next->GetParent()->GetChildCount(), 2);
    EXPECT_EQ(menus.GetMenuItem(7)->GetTag(), u"second");
    EXPECT_EQ(menus.FindMenuItem(ROLE_MAINTENANCE, controlId, u"Torque")->GetTag(), u"first");
    EXPECT_EQ(menus.FindMenuItem(ROLE_ALL, controlId, u"Other"), nullptr);
    EXPECT_EQ(menus.FindMenuItem(ROLE_ALL, u"None", u"Torque"), nullptr);
}

TEST_F(MenuBuilderTest, IgnoresWhatHasNoPlace) {
    // StartMenuTree is not called on this builder, so the calls below have nothing to act on and
    // pass without effect or failure.
    CMenuBuilder withoutTree(model.parameters, model.services, nullptr);
    IMenuBuilder& unused = withoutTree;
    unused.BeginMenu(u"Top");
    unused.AddParameter(POSITION);
    unused.NewRow();
    unused.SetVerticalDivider(true);
    unused.EndMenu();
    EXPECT_EQ(unused.GetMenuEntry(POSITION), nullptr);

    menus.BeginMenu(7, u"Menu", u"Menu");
    // A tab needs a tab container around it. Inside a plain menu the call is ignored, and both
    // parameters land in menu 7.
    menus.BeginTab(8, u"Tab", u"Tab");
    menus.AddParameter(POSITION);
    menus.AddParameter(POSITION, {.isReadOnly = true});
    EXPECT_EQ(menus.GetMenuItem(8), nullptr);
    EXPECT_EQ(menus.GetMenuItem(7)->GetEntryCount(), 2);
    // Both entries of the parameter are kept, and the lookup returns the later one.
    EXPECT_TRUE(menus.GetMenuEntry(POSITION)->options.isReadOnly);
}

TEST_F(MenuBuilderTest, WritesTheNavigationWithTheStateOfEachMenu) {
    // The key in braces is replaced by this text, whose ampersand has to come out escaped in the
    // XML.
    GetLanguageSupport().SetText(u"TOP_MENU", u"Top & more");
    menus.BeginMenu(7, u"Top", u"{TOP_MENU}");
    menus.AddParameter(RUNNING_TIME);
    menus.BeginMenu(8, u"Sub", u"Sub");
    menus.AddParameter(POSITION);
    menus.EndMenu();
    menus.BeginMenu(9, u"Hidden", u"Hidden", false);
    menus.EndMenu();
    menus.EndMenu();
    // No layout has been asked for and no parameter read yet, so there are no states to report.
    EXPECT_EQ(builder.BuildNavigationLayout(DATA_SET_ONLINE, controlId),
              u"<UILayoutDescription><NavigationArea/></UILayoutDescription>");

    model.device.ReadParameter(POSITION);
    model.device.ReadParameter(RUNNING_TIME);
    model.Online(POSITION).GetValueWrapper().SetUInt8(40);
    const _bstr_t layout = builder.GetLayoutDescription(nullptr, controlId, DATA_SET_ONLINE);
    EXPECT_NE(layout.str().find(
                  u"<UILayoutDescription progId=\"Test.UICtrl\"><NavigationArea hide=\"0\">"
                  u"<Entry label=\"Top &amp; more\" assignedApplicationViewId=\"7\" tag=\"RootItem\" "
                  u"dataStatus=\"0\" semanticError=\"\"><Entry label=\"Sub\" assignedApplicationViewId=\"8\" "
                  u"dataStatus=\"3\" semanticError=\"\"/></Entry></NavigationArea>"),
              _bstr_t::npos)
        << layout;
    // The sub menu is listed before the menu that holds it. Menu 9 was begun as not visible and is
    // missing here as well as in the layout.
    EXPECT_EQ(builder.BuildNavigationLayout(DATA_SET_ONLINE, controlId),
              u"<UILayoutDescription><NavigationArea>"
              u"<ApplicationView viewID=\"8\" state=\"3\" semanticError=\"\"/>"
              u"<ApplicationView viewID=\"7\" state=\"3\" semanticError=\"\"/>"
              u"</NavigationArea></UILayoutDescription>");

    // 101 lies above the limit of 100 for POSITION. The clock is moved on first, so that the
    // second read falls at a later time than the first.
    model.Online(POSITION).GetValueWrapper().SetUInt8(101);
    SteppedClock().Step(11'000);
    model.device.ReadParameter(POSITION);
    const _bstr_t states = builder.BuildNavigationLayout(DATA_SET_ONLINE, controlId);
    EXPECT_NE(states.str().find(u"viewID=\"8\" state=\"7\" semanticError=\"The value"), _bstr_t::npos)
        << states;
    // The bad value sits in menu 8. The menu above it takes over the state 7 but not the error
    // text, which stays with the menu that holds the parameter.
    EXPECT_NE(states.str().find(u"viewID=\"7\" state=\"7\" semanticError=\"\""), _bstr_t::npos) << states;

    // A control without a tree still gets a layout, but one without entries.
    EXPECT_EQ(builder.GetLayoutDescription(nullptr, u"None", DATA_SET_ONLINE).str().find(u"Entry"),
              _bstr_t::npos);
}

TEST_F(MenuBuilderTest, ShowsEachUserTheMenusOfHisRoles) {
    const std::pair<std::int32_t, std::uint32_t> items[] = {
        {1, ROLE_OBSERVER}, {2, ROLE_PLANNING_ENGINEER}, {3, ROLE_ADMINISTRATOR}, {4, ROLE_OEM_SERVICE}};
    for (const auto& [id, role] : items) {
        menus.BeginMenu(id, u"Menu", u"Menu");
        menus.GetMenuItem(id)->AddRoles(role);
        menus.EndMenu();
    }
    const auto getMenus = [&](const CUserInfo* user) {
        const _bstr_t layout = builder.GetLayoutDescription(user, controlId, DATA_SET_ONLINE);
        std::string ids;
        for (const auto& [id, role] : items) {
            // The capital V finds assignedApplicationViewId and passes over the viewId of the
            // application area. The pattern has no closing quote, so no identifier may begin with
            // another: 1 would also match 10.
            if (layout.str().find(u"ViewId=\"" + CConversions::to_string(id).str()) != _bstr_t::npos)
                ids += std::to_string(id);
        }
        return ids;
    };
    CUserInfo user;
    // No user at all and a user without loaded data both see what an observer sees.
    EXPECT_EQ(getMenus(nullptr), "1");
    EXPECT_EQ(getMenus(&user), "1");
    user.LoadFromXML(
        u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'>"
        u"<FDTUserInformation userLevel='planningEngineer' administrator='1'/></FDT>");
    // The two roles add up, but neither includes the observer, so menu 1 is gone.
    EXPECT_EQ(getMenus(&user), "23");
    EXPECT_ANY_THROW(user.LoadFromXML(u"<Other userLevel='observer'/>"));
    // The failed load has left the roles of the last good one in place.
    EXPECT_EQ(getMenus(&user), "23");
}

TEST_F(MenuBuilderTest, ChoosesTheControlByTheParameter) {
    // The casts go to references, so a parameter of another type throws std::bad_cast here instead
    // of giving a null pointer.
    const auto numeric = [&](TestParameterId id) -> CNumericParameter& {
        return dynamic_cast<CNumericParameter&>(model.Online(id));
    };
    const auto list = [&](TestParameterId id) -> CEntryListParameter& {
        return dynamic_cast<CEntryListParameter&>(model.Online(id));
    };
    numeric(TORQUE).SetEditFormat(u"%.1f");
    list(MODE).SetDisplayStyle(ENUM_STYLE_OPTION_BUTTONS);
    list(FIELDBUS_PROFILE).SetDisplayStyle(ENUM_STYLE_TEXT);
    list(WARNINGS).SetDisplayStyle(BIT_STYLE_LED);
    model.Online(ALARMS).SetHandling(HANDLING_READ);
    const struct {
        TestParameterId id;
        // An option is written only where the control has a use for it: autoSize leaves no trace
        // on TORQUE, but adds two attributes to DESCRIPTION. A width of 0 counts as given and is
        // written.
        CEntryOptions options;
        // A mask of 0 gives the ordinary control, so one call serves all cases. With 2, the list
        // holds just the ALARMS entry of that value. With 8, OPTIONS has no matching entry, and
        // the control is written with an empty list.
        std::uint32_t bitMask;
        const char* control;  // # stands for the identifier
    } cases[] = {
        {TORQUE,
         {.isReadOnly = true, .autoSize = true, .helpContextId = 5},
         0,
         "<FdtNumericControl tag=\"#\" enabled=\"0\" helpContextID=\"5\" showInstanceDatasetIcon=\"0\" "
         "editFormat=\"%.1f\"/>"},
        {DESCRIPTION,
         {.autoSize = true, .controlWidth = 0, .showInstanceDataSetIcon = true},
         0,
         "<FdtTextControl tag=\"#\" autoSize=\"1\" stringLength=\"10\" showInstanceDatasetIcon=\"1\">"
         "<OverwriteSize controlWidth=\"0\"/></FdtTextControl>"},
        {TORQUE_UNIT, {}, 0, "<FdtCustomComboBoxControl tag=\"#\" showInstanceDatasetIcon=\"0\"/>"},
        {FIELDBUS_PROFILE, {}, 0, "<FdtEnumTextControl tag=\"#\" showInstanceDatasetIcon=\"0\"/>"},
        {MODE,
         {.isReadOnly = true},
         0,
         "<FdtOptionControl tag=\"#\" enabled=\"0\" showInstanceDatasetIcon=\"0\" horizontal=\"0\" "
         "itemsEachLine=\"4294967295\"><ChoiceCollection><Choice caption=\"mode_0\" tag=\"0\"/>"
         "<Choice caption=\"mode_1\" tag=\"1\"/><Choice caption=\"mode_2\" tag=\"2\"/></ChoiceCollection>"
         "</FdtOptionControl>"},
        {ALARMS,
         {},
         2,
         "<FdtBitControl bitMask=\"2\" tag=\"#\" showInstanceDatasetIcon=\"0\"><BitEnumeratorList>"
         "<BitEnumerator label=\"alarms_2\" value=\"2\" tooltip=\"alarms_2\" status=\"ok\"/>"
         "</BitEnumeratorList></FdtBitControl>"},
        {OPTIONS,
         {},
         8,
         "<FdtBitCheckControl bitMask=\"8\" tag=\"#\" showInstanceDatasetIcon=\"0\"><BitEnumeratorList/>"
         "</FdtBitCheckControl>"},
        {HIDDEN_VALUE, {}, 0, ""},
    };
    for (const auto& [id, options, bitMask, control] : cases) {
        std::string expected = control;
        // One replacement is enough, since no text holds more than one #. The text for
        // HIDDEN_VALUE is empty and has none.
        if (const std::size_t place = expected.find('#'); place != expected.npos)
            expected.replace(place, 1, std::to_string(id));
        EXPECT_EQ(GetControl([&] { menus.AddBitParameter(id, bitMask, options); }), expected);
    }
    const std::string lights = GetControl([&] { menus.AddParameter(WARNINGS); });
    EXPECT_NE(lights.find("<FdtLEDControl tag="), lights.npos) << lights;
    EXPECT_NE(lights.find("value=\"4\""), lights.npos) << lights;
}

TEST_F(MenuBuilderTest, WritesTheOtherEntries) {
    CLookupService& names = model.services.GetNameLookup();
    // A button is asked for by name, and the name leads to the number of its method. Missing has a
    // number but no method behind it, so only the button is left out.
    names.AddName(500, u"Calibrate");
    names.AddName(501, u"Test");
    names.AddName(502, u"Missing");
    GetLanguageSupport().SetText(u"CALIBRATE_TEXT", u"Calibrate now");
    // The operations were built on this environment earlier, so methods added to its store
    // afterwards are found too.
    environment.methodStore->AddMethod(500, std::make_unique<OfferedMethod>(u"CALIBRATE_TEXT"));
    environment.methodStore->AddMethod(501, std::make_unique<OfferedMethod>(u""));

    const std::string position = std::to_string(POSITION);
    const std::string picture = "\" imagePath=\"" + GetModuleDirectory().ToUtf8() + "Picture.png\"/>";
    EXPECT_EQ(
        GetControl([&] { menus.AddFloatBar(POSITION, true); }),
        "<FdtFloatBarControl tag=\"" + position + "\" horizontalBar=\"1\" showInstanceDatasetIcon=\"0\"/>");
    // A bar needs a number; DESCRIPTION holds text, so nothing is written for it.
    EXPECT_EQ(GetControl([&] { menus.AddFloatBar(DESCRIPTION, true); }), "");
    EXPECT_EQ(GetControl([&] { menus.AddParameter(PICTURE); }),
              "<FdtImageControl tag=\"" + std::to_string(PICTURE) + picture);
    EXPECT_EQ(GetControl([&] { menus.AddStaticText(u"{POSITION}"); }),
              "<FdtStaticTextControl staticText=\"position\"/>");
    EXPECT_EQ(GetControl([&] { menus.AddCustomDialog(9); }), "<FdtCustomDialogControl tag=\"9\"/>");
    EXPECT_EQ(GetControl([&] { menus.AddMethodButton(u"Calibrate"); }),
              "<FdtLabelButtonControl tag=\"Calibrate\" buttonText=\"Calibrate now\" actionId=\"500\"/>");
    EXPECT_EQ(GetControl([&] { menus.AddMethodButton(u"Test"); }),
              "<FdtButtonControl tag=\"Test\" actionId=\"501\"/>");
    EXPECT_EQ(GetControl([&] { menus.AddMethodButton(u"Missing"); }), "");

    for (const std::function<void()>& addUnknown :
         {std::function<void()>([&] { menus.AddMethodButton(u"None"); }),
          std::function<void()>([&] { menus.AddParameter(12345); })}) {
        // The result is not needed. An unknown name or parameter costs the whole menu and not just
        // its entry, so even the reference added after it does not bring the view back.
        GetControl(addUnknown);
        EXPECT_EQ(GetViewLayout(menuId), emptyLayout);
    }
    EXPECT_EQ(GetViewLayout(12345), emptyLayout);
}

TEST_F(MenuBuilderTest, PlacesControlsInTwoColumns) {
    menus.BeginMenu(7, u"Menu", u"{POSITION}", true, 3);
    menus.AddStaticText(u"a");
    menus.AddStaticText(u"b");
    // This call gives the whole view two columns, and every control then gets a location,
    // including a and b from before it.
    menus.NextColumn();
    menus.AddStaticText(u"c");
    menus.NewRow();
    // The hidden entry writes no control and does not use up the new row. That passes on to d,
    // which starts again in column 0.
    menus.AddStaticText(u"hidden", false);
    menus.AddStaticText(u"d");
    menus.SetVerticalDivider(false);
    menus.EndMenu();
    const std::string layout = GetViewLayout(7).ToUtf8();
    EXPECT_NE(layout.find("<GenericView viewId=\"7\" label=\"position\" layoutManager=\"DoubleColumnLayout\" "
                          "verticalDivider=\"0\" helpContextId=\"3\">"),
              layout.npos)
        << layout;
    const auto control = [](const char* text, const char* newRow, const char* column) {
        return std::string("<FdtStaticTextControl staticText=\"") + text + "\"><Location newRow=\"" + newRow +
               "\" column=\"" + column + "\"/></FdtStaticTextControl>";
    };
    EXPECT_EQ(GetView(7), control("a", "1", "0") + control("b", "0", "0") + control("c", "0", "1") +
                              control("d", "1", "0"));
}

TEST_F(MenuBuilderTest, ShowsTheDeviceWhereAMenuHasNothingElse) {
    const std::string picture =
        "<FdtImageControl tag=\"\" imagePath=\"" + branding.GetLargeDevicePicturePath({}).ToUtf8() + "\"/>";
    menus.BeginMenu(7, u"A", u"A");
    menus.AddCaption(u"A");
    menus.EndMenu();
    menus.BeginMenu(8, u"B", u"B");
    menus.EndMenu();
    menus.BeginMenu(9, u"C", u"C");
    // A hidden caption acts unlike a visible one: menu 7 shows its caption and the picture, while
    // this menu shows neither.
    menus.AddCaption(u"C", false);
    menus.EndMenu();
    EXPECT_EQ(GetView(7), "<FdtCaptionControl label=\"A\"/>" + picture);
    EXPECT_EQ(GetView(8), picture);
    EXPECT_EQ(GetView(9), "");
}

TEST_F(MenuBuilderTest, ShowsTabsInsideTheirContainer) {
    menus.BeginTabContainer(7, u"Tabs", u"Tabs");
    // Text outside a tab has no view to go to and is dropped. Tab 9, begun as not visible, is
    // missing from the container as well.
    menus.AddStaticText(u"nowhere");
    for (const std::int32_t id : {8, 9}) {
        menus.BeginTab(id, u"Tab", u"{POSITION}", id == 8);
        menus.AddStaticText(u"text");
        menus.EndTab();
    }
    menus.EndMenu();
    const std::string layout = GetViewLayout(7).ToUtf8();
    EXPECT_NE(layout.find("<TabbedContainer viewId=\"7\"><GenericView viewId=\"8\" label=\"position\" "
                          "layoutManager=\"SingleColumnLayout\"><FdtStaticTextControl staticText=\"text\"/>"
                          "</GenericView></TabbedContainer>"),
              layout.npos)
        << layout;
    // A tab is written only as part of its container; asked for by its own identifier, it gives
    // the empty layout.
    EXPECT_EQ(GetViewLayout(8), emptyLayout);
}

// All parameters in two menus, opened as user controls do it.
class MenuBuilderThreads : public MenuBuilderTest {
protected:
    MenuBuilderThreads() {
        menus.BeginMenu(7, u"Top", u"{Torque_menu_Label}");
        menus.AddCaption(u"{Torque_menu_Label}");
        for (const std::uint32_t id : model.online.GetParameterIds())
            menus.AddParameter(id);
        menus.BeginMenu(8, u"Sub", u"{Timer_menu_Label}");
        menus.AddBitParameter(OPTIONS, 4);
        menus.EndMenu();
        menus.EndMenu();
    }

    // All layouts with the data of their controls.
    std::string Open(std::int32_t dataSet) {
        std::string text = builder.GetLayoutDescription(nullptr, controlId, dataSet).ToUtf8();
        for (const std::int32_t viewId : {7, 8}) {
            const _bstr_t layout = builder.GetLayoutDescriptionEx(nullptr, controlId, dataSet, viewId);
            const XMLDocumentPtr document =
                GetXMLLoader().LoadFromString(layout, false, g_nullNamespaceManager);
            _bstr_t controls = u"<ListOfControls>";
            // Only direct children of a view that have a tag are asked for, so captions are passed
            // over. GetViewData then gets just the controls that this layout shows.
            for (const XMLNodePtr tag : document->selectNodes(u"//GenericView/*/@tag"))
                controls += u"<Control tag='" + tag->text() + u"'/>";
            text += layout.ToUtf8() + builder.GetViewData(dataSet, controls + u"</ListOfControls>").ToUtf8() +
                    "\n";
        }
        return text;
    }
};

TEST_F(MenuBuilderThreads, ShowTranslatedTextsOnly) {
    const std::string text = Open(DATA_SET_ONLINE);
    // An empty answer would pass the two checks below, so data has to be there first. A key that
    // was not replaced would keep its opening brace.
    EXPECT_NE(text.find("<ControlData"), text.npos) << text;
    EXPECT_EQ(text.find("##"), text.npos) << text.substr(text.find("##") - 100, 200);
    EXPECT_EQ(text.find("{"), text.npos) << text;
}

TEST_F(MenuBuilderThreads, AnswerAlikeWhileAnotherDataSetIsShownAndEdited) {
    // Taken before the worker starts, so no edit runs beside it. The edits go to the online data
    // set and must not show in any offline answer, although both threads use the same builder.
    const std::string expected = Open(DATA_SET_OFFLINE);
    std::thread worker([&] {
        for (int i = 0; i < 20; ++i)
            EXPECT_EQ(Open(DATA_SET_OFFLINE), expected);
    });
    for (int i = 0; i < 20; ++i) {
        // The values 0 to 19 lie within the limits of POSITION, so each edit is accepted with an
        // empty message.
        EXPECT_EQ(builder.SetEngineeringValue(DATA_SET_ONLINE, POSITION, CConversions::to_string(i)), u"");
        Open(DATA_SET_ONLINE);
    }
    // The worker uses the expected text and the fixture by reference, so it has to end before they
    // go.
    worker.join();
}

}  // namespace
