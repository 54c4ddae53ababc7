#include <gtest/gtest.h>

#include <thread>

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

TEST(StringObjectThreads, IsReadWhileItIsReplaced) {
    const _bstr_t values[] = {std::u16string(40, u'a'), std::u16string(90, u'b')};
    CStringObject object;
    object.SetValue(values[0]);
    std::thread writer([&] {
        for (int i = 0; i < 2000; ++i)
            object.SetValue(values[i % 2]);
    });
    for (int i = 0; i < 2000; ++i) {
        const _bstr_t read = object.WriteToXML();
        EXPECT_TRUE(read == values[0] || read == values[1]);
    }
    writer.join();
}
