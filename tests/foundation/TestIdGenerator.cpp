/*
 * Checks that NewGuidString gives lowercase GUIDs without braces, with version digit 4 and a
 * variant digit from 8 to b, and that two calls differ.
 */
#include <gtest/gtest.h>

#include <regex>

#include "foundation/IdGenerator.h"

TEST(IdGenerator, MakesGuidsThatNeverRepeat) {
    const std::string first = CIdGenerator::NewGuidString().ToUtf8();
    const std::regex form("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}");
    EXPECT_TRUE(std::regex_match(first, form)) << first;
    EXPECT_NE(CIdGenerator::NewGuidString().ToUtf8(), first);
}
