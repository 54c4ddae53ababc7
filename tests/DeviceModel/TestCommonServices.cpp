#include <gtest/gtest.h>

#include "DeviceModel/CommonServices.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"

namespace {

TEST(DeviceModelLogger, GivesRecordsItsContextAndLevel) {
    const CapturedLog log;
    {
        CDeviceModelLogger logger;
        for (const std::int32_t severity : {0, 1, 2, 7})
            logger.Log(severity, u"Message", u"Details");
    }
    const std::vector<std::string> records = log.Records();
    ASSERT_EQ(records.size(), 6u);
    const char* const levels[] = {"Level: 3", "Level: 1", "Level: 2", "Level: 3", "Level: 4", "Level: 3"};
    for (std::size_t i = 0; i < records.size(); ++i)
        EXPECT_EQ(records[i].find(levels[i] + std::string(", >>DeviceModel<<")), 0u) << records[i];
    EXPECT_NE(records[1].find("Message\nDetails"), std::string::npos) << records[1];
}

TEST(LookupService, KeepsFirstNamesAndIdentifiers) {
    CLookupService names;
    names.AddName(1, u"A");
    names.AddName(1, u"B");
    names.AddName(2, u"A");
    EXPECT_EQ(names.GetName(1), u"A");
    EXPECT_EQ(names.GetName(2), u"A");
    EXPECT_EQ(names.GetIDForName(u"A"), 1u);
    EXPECT_EQ(names.GetIDForName(u"B"), 1u);
    EXPECT_FALSE(names.HasName(u"C"));
    EXPECT_EQ(names.GetName(0xFFFFFFFF), u"No name for -1");
    EXPECT_ERROR(names.GetIDForName(u"a"), ERROR_NOT_SPECIFIED, u"");
}

}  // namespace
