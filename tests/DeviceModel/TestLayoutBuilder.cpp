/*
 * Loads layout files and looks up the layout of a control by its progId. A name without a match
 * gives no content, a successful load replaces the former layouts, and after a failed load the
 * lookup throws instead of answering from the old file.
 */
#include "DeviceModel/LayoutBuilder.h"

#include <gtest/gtest.h>

#include "foundation/Exception.h"
#include "tests/support/TemporaryFolder.h"

namespace {

TEST(LayoutBuilderTest, FindsTheLayoutOfAControl) {
    TemporaryFolder folder;
    CLayoutBuilder builder;
    builder.Load(folder.Write(
        "layouts.xml",
        "<L><UILayoutDescription/><UILayoutDescription progId='A'><V/></UILayoutDescription></L>"));
    EXPECT_NE(builder.GetLayout(u"A").ToUtf8().find("<V"), std::string::npos);
    // Put unescaped between quotes in an XPath comparison, the last name would match each entry,
    // including A.
    for (const _bstr_t name : {u"B", u"", u"x' or '1'='1"})
        EXPECT_EQ(builder.GetLayout(name).ToUtf8().find("<V"), std::string::npos) << name;
    builder.Load(folder.Write("none.xml", "<L/>"));
    EXPECT_EQ(builder.GetLayout(u"A"), u"<UILayoutDescription />");

    const _bstr_t missing = folder.DrivePath("missing.xml");
    try {
        builder.Load(missing);
        ADD_FAILURE() << "A missing file loads";
    } catch (const CBaseException& error) {
        EXPECT_NE(error.GetMessage().str().find(u" (" + missing.str() + u")"), std::u16string::npos);
    }
    EXPECT_THROW(builder.GetLayout(u"A"), _com_error);
}

}  // namespace
