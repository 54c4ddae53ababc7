/*
 * Checks how paths are joined, made absolute against the folder of the module, created as folders,
 * and derived from the environment.
 */
#include <gtest/gtest.h>

#include "foundation/Paths.h"
#include "tests/support/TemporaryFolder.h"

TEST(Paths, AreBuiltFromTheirParts) {
    const _bstr_t library = GetModuleDirectory();
    EXPECT_TRUE(FileExists(library + u"test_foundation")) << library;
    const struct {
        _bstr_t expected, actual;
    } cases[] = {
        {u".\\x.xml", CombinePath(u"", u"x.xml")},
        {u"C:\\A\\x.xml", CombinePath(u"C:\\A\\", u"x.xml")},
        {u"C:\\A\\x.xml", CombinePath(u"C:\\A", u"x.xml")},
        {u"D:\\data\\file.xml", MakeAbsolutePath(u"D:\\data\\file.xml")},
        {library + u".\\XML\\file.xml", MakeAbsolutePath(u".\\XML\\file.xml")},
        {library + u"\\\\server\\file.xml", MakeAbsolutePath(u"\\\\server\\file.xml")},
        {u"a/b", JoinWithSlash(u"a/", u"b")},
        {u"a/b", JoinWithSlash(u"a", u"b")},
        {u"/b", JoinWithSlash(u"", u"b")},
    };
    for (const auto& [expected, actual] : cases)
        EXPECT_EQ(expected, actual);
}

TEST(Paths, CreatesAFolderWithItsParentsOnce) {
    const TemporaryFolder folder;
    EXPECT_TRUE(CreateDirectoryTree(folder.DrivePath("a\\b") + u"\\"));
    EXPECT_TRUE(FileExists(folder.DrivePath("a\\b")));
    // The result tells whether something was created, so a folder that exists gives false.
    EXPECT_FALSE(CreateDirectoryTree(folder.DrivePath("a\\b")));
}

TEST(Paths, UserDataFollowsTheEnvironment) {
    const char* old = getenv("XDG_DATA_HOME");
    // Copied because setenv may invalidate the pointer that getenv returned.
    const std::string before = old != nullptr ? old : "";
    setenv("XDG_DATA_HOME", "/home/x/data/", 1);
    // The Unix path appears below drive Z: and loses its closing slash.
    EXPECT_EQ(_bstr_t(u"Z:\\home\\x\\data"), GetAppDataFolder());
    // A variable that was not set is removed again instead of being left empty.
    old != nullptr ? setenv("XDG_DATA_HOME", before.c_str(), 1) : unsetenv("XDG_DATA_HOME");
}
