// The way of a user control: navigation, layout of a view, the data of its controls, entered values.
#include "DeviceModel/MenuBuilder.h"
#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "tests/support/TestDeviceModel.h"

namespace {

// Both the menu tree in the fixture and the layout requests use this one name, so the requests
// find the tree that was built.
constexpr const OLECHAR* PROG_ID = u"Test.UICtrl";

XMLDocumentPtr Load(const _bstr_t& text) {
    return GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
}

// Nothing may be left that the user would see as a missing text.
void ExpectTranslated(const _bstr_t& document) {
    // An opening quote followed by a brace is an attribute that still holds a placeholder. If the
    // menu name {POSITION} came out as it was put in, the layout would contain "{POSITION} and
    // fail here.
    EXPECT_EQ(document.str().find(u"##"), std::u16string_view::npos) << document;
    EXPECT_EQ(document.str().find(u"\"{"), std::u16string_view::npos) << document;
}

class Views : public testing::Test {
protected:
    Views() {
        IMenuBuilder& menus = m_service;
        menus.StartMenuTree(PROG_ID, false);
        // Two parameters a menu.
        const std::vector<std::uint32_t> ids = m_model.online.GetParameterIds();
        // Even positions open a menu and odd ones close it, so the ids at 0 and 1 share the first
        // menu. The model needs an even number of parameters, or the last menu stays open.
        for (std::size_t i = 0; i < ids.size(); ++i) {
            if (i % 2 == 0)
                menus.BeginMenu(u"{POSITION}");
            menus.AddParameter(ids[i]);
            if (i % 2 == 1)
                menus.EndMenu();
        }
    }

    // The tags of all controls of a view.
    std::vector<_bstr_t> GetTags(const _bstr_t& viewId) {
        const _bstr_t layout = m_service.GetLayoutDescriptionEx(nullptr, PROG_ID, DATA_SET_ONLINE,
                                                                CConversions::to_long(viewId));
        ExpectTranslated(layout);
        std::vector<_bstr_t> tags;
        // Controls without a tag have no data to ask for and are passed over, so the result may be
        // shorter than the view.
        for (const XMLNodePtr control : Load(layout)->selectNodes(u"//GenericView/*")) {
            const _bstr_t tag = CXMLUtilities::GetAttributeValue(control, {}, u"tag");
            if (!tag.empty())
                tags.push_back(tag);
        }
        return tags;
    }

    // The tags are put into the request as they are, between single quotes, so they must not
    // contain quotes or markup.
    XMLNodeListPtr GetControlData(const std::vector<_bstr_t>& tags) {
        _bstr_t list = u"<ListOfControls>";
        for (const _bstr_t& tag : tags)
            list = list + u"<Control tag='" + tag + u"'/>";
        const _bstr_t view = m_service.GetViewData(DATA_SET_ONLINE, list + u"</ListOfControls>");
        ExpectTranslated(view);
        return Load(view)->selectNodes(u"/ViewData/ControlData");
    }

    TestDeviceModel m_model;
    // Built from parts of the model and therefore declared after it, which also means that it is
    // destroyed first.
    CMenuBuilder m_service{m_model.parameters, m_model.services, nullptr};
};

// Follows the way of the user: the navigation gives view ids, each view gives tags, and the tags
// give the data. The ids collected on the way must match those of the model in number and order,
// so a parameter that is missing, doubled or moved fails the test.
TEST_F(Views, ShowEveryParameterWithItsData) {
    const _bstr_t navigation = m_service.GetLayoutDescription(nullptr, PROG_ID, DATA_SET_ONLINE);
    ExpectTranslated(navigation);
    std::vector<std::uint32_t> described;
    for (const XMLNodePtr viewId : Load(navigation)->selectNodes(u"//Entry/@assignedApplicationViewId")) {
        const std::vector<_bstr_t> tags = GetTags(viewId->text());
        for (const XMLNodePtr control : GetControlData(tags))
            described.push_back(
                CConversions::to_ulong(CXMLUtilities::GetAttributeValue(control, {}, u"tag")));
    }
    std::vector<std::uint32_t> expected = m_model.online.GetParameterIds();
    // The hidden parameter belongs to the model but must not turn up in any view.
    std::erase(expected, HIDDEN_VALUE);
    EXPECT_EQ(described, expected);
}

TEST_F(Views, TakeValuesByTheirTags) {
    const std::vector<_bstr_t> tags = GetTags(u"1000001");
    ASSERT_EQ(tags.size(), 2u);
    const std::uint32_t position = CConversions::to_ulong(tags[0]);
    const struct {
        const OLECHAR* value;
        bool isTaken;
    } cases[] = {{u"50", true}, {u"101", false}, {u"half", false}, {u"", false}};
    // The accepted 50 has to come first. The later cases are refused, and the checks below then
    // show that 50 is still there and still marked as modified.
    for (const auto& [value, isTaken] : cases) {
        const _bstr_t error = m_service.SetEngineeringValue(DATA_SET_ONLINE, position, value);
        EXPECT_EQ(error.empty(), isTaken) << error;
        ExpectTranslated(error);
        // The data is expected in the order of the tags, so item 0 belongs to the position that
        // was just written.
        const XMLNodePtr control = GetControlData(tags)->item(0);
        EXPECT_EQ(CXMLUtilities::GetAttributeValue(control, {}, u"value"), u"50");
        EXPECT_EQ(CXMLUtilities::GetAttributeValue(control, {}, u"modified"), u"1");
    }
}

}  // namespace
