/*
 * Checks that the UI service answers layout requests from an XML file, and that a missing file is
 * reported once by the constructor and leaves later answers empty.
 */
#include <gtest/gtest.h>

#include "DeviceModel/UIService.h"
#include "tests/support/TemporaryFolder.h"
#include "tests/support/TestDeviceModel.h"

namespace {

TEST(UIServiceTest, TakesLayoutsFromTheFile) {
    TestDeviceModel model;
    const TemporaryFolder folder;
    CUIService service(model.parameters, model.services, nullptr, model.notification,
                       folder.Write("Layout.xml",
                                    "<Layouts><UILayoutDescription progId='A' n='1'/>"
                                    "<UILayoutDescription progId='B' n='2'/></Layouts>"));
    // The description is chosen by progId and written anew from the parsed document, hence the
    // double quotes where the file has single ones.
    EXPECT_EQ(service.GetLayoutDescription(nullptr, u"B", DATA_SET_ONLINE),
              u"<UILayoutDescription progId=\"B\" n=\"2\"/>");
    // 7 is not a data set, and the request fails although layout B exists.
    EXPECT_ANY_THROW(service.GetLayoutDescription(nullptr, u"B", 7));
    EXPECT_TRUE(model.notification.TakeErrors().empty());
}

TEST(UIServiceTest, AnswersEmptyWithoutTheFile) {
    TestDeviceModel model;
    const TemporaryFolder folder;
    CUIService service(model.parameters, model.services, nullptr, model.notification,
                       folder.DrivePath("None.xml"));
    EXPECT_EQ(model.notification.TakeErrors(),
              std::vector<std::string>{"Error Loading UI Description! DTM's User Interfaces won't work!"});
    // The service stays usable and answers with empty elements instead of throwing.
    EXPECT_EQ(service.GetLayoutDescription(nullptr, u"A", DATA_SET_ONLINE), u"<UILayoutDescription />");
    EXPECT_EQ(service.GetViewData(DATA_SET_ONLINE, u"<ListOfControls/>"), u"<ViewData />");
}

}  // namespace
