#include <gtest/gtest.h>

#include "foundation/Persistence.h"

TEST(StringObject, OnlyAnotherValueModifiesIt) {
    CStringObject object;
    EXPECT_TRUE(object.IsModified());
    object.ReadFromXML(u"a");
    EXPECT_FALSE(object.IsModified());
    object.SetValue(u"a");
    EXPECT_FALSE(object.IsModified());
    object.SetValue(u"b");
    EXPECT_TRUE(object.IsModified());
    EXPECT_EQ(object.WriteToXML(), u"b");
}
