#include "DeviceModel/OnlineConsistencyService.h"

#include <gtest/gtest.h>

#include "tests/support/TestDeviceModel.h"

namespace {

using Notices = std::vector<std::string>;

class OnlineConsistencyTest : public testing::Test {
protected:
    OnlineConsistencyTest() {
        for (const std::uint32_t id : {POSITION, RUNNING_TIME, TORQUE})
            model.Online(id).AddUpdater(std::make_unique<CUpdaterBase>(model.online, nullptr));
    }
    // Without those about single parameters and the connection.
    Notices TakeNotices() {
        Notices notices = model.userInterfaces.Take();
        std::erase_if(notices, [](const std::string& notice) { return !notice.starts_with("all 14"); });
        return notices;
    }

    TestDeviceModel model;
    COnlineConsistencyService service{model.device, model.online, model.notification, model.userInterfaces};
};

TEST_F(OnlineConsistencyTest, ReadsTheParametersThatOthersAreDerivedFrom) {
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
    EXPECT_TRUE(service.IsDataSetConsistent());
    EXPECT_EQ(model.Online(POSITION).GetEngineeringValue(), u"50");
    EXPECT_EQ(model.Online(SLOPE).GetEngineeringValue(), u"0");
    EXPECT_EQ(TakeNotices(), (Notices{"all 141 ", "all 140 0", "all 140 33", "all 140 66", "all 140 100",
                                      "all 140 100", "all 142 success"}));
    service.SetReadMode(READ_ALL_PARAMETERS);
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
    EXPECT_EQ(model.Online(SLOPE).GetEngineeringValue(), u"-200");
}

TEST_F(OnlineConsistencyTest, KeepsAnEditThatIsStillToBeWritten) {
    _bstr_t error;
    model.Online(POSITION).SetFromEngineeringValue(u"42", error);
    model.device.SetAccessHook([&](std::uint16_t) {
        model.Online(SLOPE).SetFromEngineeringValue(u"42", error);
        model.Online(LOCAL_NOTE).SetFromEngineeringValue(u"derived", error);
    });
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
    EXPECT_EQ(model.online.GetModifiedParameters(), (std::vector<std::uint32_t>{POSITION, SLOPE}));
    EXPECT_EQ(model.Online(POSITION).GetEngineeringValue(), u"42");
    EXPECT_EQ(model.Online(POSITION).GetRawValue(), std::vector<std::uint8_t>{50});
}

TEST_F(OnlineConsistencyTest, AbortAndFailureEndTheRun) {
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
    model.online.ForgetValues();
    EXPECT_FALSE(service.IsDataSetConsistent());
    model.device.TakeAccesses();
    TakeNotices();
    service.RequestAbort();
    EXPECT_FALSE(service.CreateConsistentOnlineDataSet());
    EXPECT_FALSE(service.IsDataSetConsistent());
    EXPECT_EQ(TakeNotices(), (Notices{"all 140 100", "all 142 canceled"}));
    EXPECT_TRUE(model.device.TakeAccesses().empty());

    model.device.SetAccessHook([this](std::uint16_t) { service.RequestAbort(); });
    EXPECT_FALSE(service.CreateConsistentOnlineDataSet());
    EXPECT_EQ(model.device.TakeAccesses(), Notices{"read 10"});
    EXPECT_EQ(TakeNotices().back(), "all 142 canceled");

    model.device.SetAccessHook({});
    model.device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_SILENT);
    EXPECT_FALSE(service.CreateConsistentOnlineDataSet());
    EXPECT_EQ(TakeNotices().back(), "all 142 error");

    model.device.SetAnswer(GetObjectIndex(RUNNING_TIME), ANSWER_NORMAL);
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
}

}  // namespace
