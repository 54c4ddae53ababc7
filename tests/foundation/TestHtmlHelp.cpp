/*
 * Checks that ShowHtmlHelp hands file, command and topic to the viewer that is set, and returns
 * null without one.
 */
#include <gtest/gtest.h>

#include "foundation/HtmlHelp.h"

TEST(HtmlHelp, AsksTheViewerForTheTopic) {
    EXPECT_EQ(ShowHtmlHelp(u"Z:\\help.chm", 7), nullptr);
    _bstr_t shown;
    SetHtmlHelpViewer([&](HWND, const _bstr_t& file, UINT command, std::uintptr_t topic) {
        EXPECT_EQ(command, 15u);
        EXPECT_EQ(topic, 7u);
        shown = file;
        return HWND{};
    });
    ShowHtmlHelp(u"Z:\\help.chm", 7);
    // The viewer refers to a local variable, so it must be removed before the test returns.
    SetHtmlHelpViewer({});
    EXPECT_EQ(shown, u"Z:\\help.chm");
}
