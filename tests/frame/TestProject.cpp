/*
 * Checks that a CProject keeps each device's data set under its tag, case included, and that a
 * second object on the same path reads what a first one stored. Each test first enters COM and
 * makes a folder of its own. A store that fails must leave the former data set readable.
 */
#include "frame/Project.h"

#include <gtest/gtest.h>

#include "platform/Apartment.h"
#include "platform/ComError.h"
#include "tests/support/TemporaryFolder.h"

TEST(Project, KeepsWhatAnEarlierVersionStoredInOneFile) {
    const ComScope com;
    const TemporaryFolder folder;
    const _bstr_t file = folder.Write("plant.xml",
                                      "<Project><Device systemTag='Unit 1/V-1'>01ff</Device>"
                                      "<Device systemTag='Unit 1/V-2'>02</Device></Project>");
    {
        CProject project(file);
        EXPECT_TRUE(project.StoreDataSet(u"Unit 1/V-1", "changed"));
        EXPECT_TRUE(project.StoreDataSet(u"unit 1/v-1", "another device"));
    }
    // The first project is gone by now, so the answers come from what it left on disk, not from
    // its memory.
    const CProject project(file);
    EXPECT_EQ("changed", project.GetDataSet(u"Unit 1/V-1"));
    EXPECT_EQ("another device", project.GetDataSet(u"unit 1/v-1"));
    EXPECT_EQ("\x02", project.GetDataSet(u"Unit 1/V-2"));
    EXPECT_FALSE(project.GetDataSet(u"Unit 1/V-3"));
}

TEST(Project, KeepsADeviceUnderATagOfAnyLength) {
    const ComScope com;
    const TemporaryFolder folder;
    const _bstr_t file = folder.DrivePath("plant.xml");
    std::vector<_bstr_t> tags;
    // The longest tag is far beyond the 255 characters that Windows allows for one file name.
    for (const std::size_t length : {1, 122, 123, 126, 2000})
        tags.push_back(std::u16string(length, u'v'));
    {
        CProject project(file);
        for (const _bstr_t& tag : tags)
            EXPECT_TRUE(project.StoreDataSet(tag, std::to_string(tag.length()))) << tag.length();
    }
    const CProject project(file);
    for (const _bstr_t& tag : tags)
        EXPECT_EQ(std::to_string(tag.length()), project.GetDataSet(tag));
}

TEST(Project, KeepsADataSetThatCannotBeReplaced) {
    const ComScope com;
    const TemporaryFolder folder;
    CProject project(folder.DrivePath("plant.xml"));
    EXPECT_TRUE(project.StoreDataSet(u"V-1", "old"));
    // With a file in the place of the folder the next store has to fail, while the project is
    // still open.
    std::filesystem::remove_all(folder.Path() / "plant.xml.devices");
    folder.Write("plant.xml.devices", "a file where the folder was");
    EXPECT_FALSE(project.StoreDataSet(u"V-1", "new"));
    EXPECT_EQ("old", project.GetDataSet(u"V-1"));
}
