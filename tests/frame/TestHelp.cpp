// The online help as a viewer finds it: every page leads to the topic that explains it.
#include <chm_lib.h>

#include <cstring>

#include "fdt/PageProgIds.h"
#include "foundation/Conversions.h"
#include "platform/Files.h"
#include "platform/HtmlHelp.h"
#include "tests/support/DtmWithActuator.h"

namespace {

// Owns an open help file and looks up one title at a time: the number of a topic leads to a place
// among the names, the name leads to a page, and the page's heading is the title. Copying is ruled
// out because the destructor closes the handle.
class HelpFile {
public:
    explicit HelpFile(const _bstr_t& path) : m_file(chm_open(NativePath(path).c_str())) {}
    ~HelpFile() { chm_close(m_file); }
    HelpFile(const HelpFile&) = delete;
    HelpFile& operator=(const HelpFile&) = delete;

    // Empty when there is none.
    std::string FindTitle(std::uint32_t contextId) const {
        const std::string topics = Read("/#IVB");  // its size, then pairs of a number and a name's place
        // Skips the four bytes of the size and then takes eight bytes at a time. With 20 bytes the
        // entries at 4 and 12 are read, and at 20 the loop ends; an incomplete entry at the end is
        // left out.
        for (std::size_t i = 4; i + 8 <= topics.size(); i += 8) {
            std::uint32_t topic[2];
            std::memcpy(topic, topics.data() + i, sizeof topic);
            if (topic[0] != contextId)
                continue;
            // The second number is an offset into the block of names. Each name there ends with a
            // zero, so a string built from that address stops at the right place.
            const std::string text = Read("/" + std::string(Read("/#STRINGS").c_str() + topic[1]));
            // The 4 is the length of the opening tag, so the title begins right behind it.
            const std::size_t begin = text.find("<h1>") + 4;
            return text.substr(begin, text.find("</h1>") - begin);
        }
        return {};
    }

private:
    std::string Read(const std::string& name) const {
        chmUnitInfo info{};
        EXPECT_EQ(chm_resolve_object(m_file, name.c_str(), &info), CHM_RESOLVE_SUCCESS) << name;
        std::string content(info.length, '\0');
        const auto read = chm_retrieve_object(m_file, &info, reinterpret_cast<unsigned char*>(content.data()),
                                              0, static_cast<LONGINT64>(info.length));
        EXPECT_EQ(read, static_cast<LONGINT64>(info.length)) << name;
        return content;
    }

    chmFile* const m_file;
};

// The DTM asks for help through a viewer that this fixture supplies. Instead of opening a window,
// the viewer looks the topic up in the real file and leaves its heading in title, where the test
// finds it after setting ShowHelp.
class OnlineHelp : public DtmWithActuator {
protected:
    OnlineHelp() {
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrivateDialogEnabled, VARIANT_TRUE).value);
        SetHtmlHelpViewer([this](HWND, const _bstr_t& file, UINT, std::uintptr_t contextId) {
            title = HelpFile(file).FindTitle(static_cast<std::uint32_t>(contextId));
            // A null window reports that the topic was not found. Otherwise any handle that is not
            // null will do, and the address of the fixture serves as one.
            return title.empty() ? HWND{} : reinterpret_cast<HWND>(this);
        });
    }
    // The viewer holds a pointer to this fixture, so it must be gone before the fixture is.
    ~OnlineHelp() override { SetHtmlHelpViewer({}); }

    XMLDocumentPtr Load(const ComAnswer<_bstr_t>& layout) {
        const XMLDocumentPtr document = CreateDOMDocument();
        EXPECT_TRUE(document->loadXML(layout.value));
        return document;
    }

    std::string title;
};

}  // namespace

TEST_F(OnlineHelp, HasATopicForEachPage) {
    const auto pages = dtm.Query<IParameterAccess>();
    int found = 0;
    for (const auto& [control, dataSource] : {std::pair(OFFLINE_PAGE, 1), std::pair(ONLINE_PAGE, 2)}) {
        const XMLDocumentPtr navigation =
            Load(Ask(*pages, &IParameterAccess::GetLayoutDescription, _bstr_t(control), dataSource));
        // Matches entries at every depth below the first, so the pages of the categories are found
        // together with those above them.
        for (const XMLNodePtr page : navigation->selectNodes(u"//Entry/Entry")) {
            const XMLDocumentPtr view = Load(
                Ask(*pages, &IParameterAccess::GetLayoutDescriptionEx, _bstr_t(control), dataSource,
                    CConversions::to_int(page->selectSingleNode(u"@assignedApplicationViewId")->text())));
            const XMLNodePtr topic = view->selectSingleNode(u"//GenericView/@helpContextId");
            ASSERT_TRUE(topic) << view->xml();
            // The viewer must have been called by the time this returns, because title is compared
            // right after it.
            EXPECT_TRUE(SetItem(u"ShowHelp", _variant_t(topic->text())));
            // The pages of the alerts' categories share the topic of the one above them.
            const bool isCategory = bool(page->selectSingleNode(u"../../@label"));
            // A category lies one level deeper, which shows in a label two levels above it. Its
            // title is then that of its parent, while other pages are compared with their own
            // label.
            EXPECT_EQ(title, page->selectSingleNode(isCategory ? u"../@label" : u"@label")->text().ToUtf8());
            ++found;
        }
    }
    // Adds up to 39 pages. Without this count the test would also pass if the navigation were
    // empty and the loop never ran.
    EXPECT_EQ(found, 9 + 14 + 4 * 4);
    EXPECT_TRUE(SetItem(u"ShowHelp", _variant_t(u"99")));
    EXPECT_EQ(title, "Valve actuator") << "an unknown topic leads to the first one";
}
