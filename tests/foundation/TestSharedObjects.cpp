/*
 * Checks that CSharedObjects hands out one object per name while somebody holds it, and builds a
 * new one afterwards.
 */
#include "foundation/SharedObjects.h"

#include <gtest/gtest.h>

#include <barrier>
#include <stdexcept>
#include <thread>

TEST(SharedObjects, LiveAsLongAsSomebodyUsesThem) {
    CSharedObjects objects;
    int built = 0;
    const auto get = [&](const _bstr_t& name) {
        return objects.Get<int>(name, [&] { return std::make_shared<int>(++built); });
    };
    auto first = get(u"A");
    EXPECT_EQ(first, get(u"A"));
    EXPECT_EQ(2, *get(u"B"));
    // Drops the last owner of object 1. B was number 2, so the next request for A builds number 3.
    first = nullptr;
    EXPECT_EQ(3, *get(u"A"));

    EXPECT_THROW(objects.Get<int>(u"A", []() -> std::shared_ptr<int> { throw std::runtime_error("no"); }),
                 std::runtime_error);
    // The builder that threw left nothing behind under the name, so the next request builds again.
    EXPECT_EQ(4, *get(u"A"));
}

TEST(SharedObjects, AreTheSameForThreadsThatBuildAtOnce) {
    CSharedObjects objects;
    std::barrier bothBuild(2);
    std::shared_ptr<const int> results[2];
    const auto get = [&](int index) {
        results[index] = objects.Get<int>(u"A", [&] {
            // Neither builder goes on before the other has started. If Get held a lock while it
            // builds, the test would hang here.
            bothBuild.arrive_and_wait();
            return std::make_shared<int>(index);
        });
    };
    std::thread other(get, 1);
    get(0);
    other.join();
    // Both threads have built an object, but both must be given the same one.
    EXPECT_EQ(results[0], results[1]);
}
