/*
 * Checks that a CStringObject counts as modified when it is new and after SetValue brings a
 * different text, but not after reading or setting an equal one, and that it can be read while
 * another thread replaces its text.
 */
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
    // Long enough to be kept outside the object.
    const _bstr_t first = u"the first of two texts";
    const _bstr_t second = u"the second and rather longer one of the two texts";
    CStringObject object;
    object.SetValue(first);
    std::thread writer([&] {
        for (int i = 0; i < 2000; ++i)
            object.SetValue(i % 2 == 0 ? second : first);
    });
    for (int i = 0; i < 2000; ++i) {
        const _bstr_t read = object.WriteToXML();
        // The texts differ in length and content, so a value read in the middle of a replacement
        // would equal neither.
        EXPECT_TRUE(read == first || read == second);
    }
    writer.join();
}
