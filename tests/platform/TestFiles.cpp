/*
 * Drives the file functions with Windows-style paths while the files themselves lie in a temporary
 * folder on the native file system. A folder writes through its native path and hands out the
 * matching drive path, so both views meet on the same content. The tests cover how names are
 * matched, which drives exist, how paths are made full, which error numbers reading gives and how
 * the write modes differ.
 */
#include <gtest/gtest.h>

#include "platform/Files.h"
#include "tests/support/TemporaryFolder.h"

TEST(Files, FindsAFileHoweverItsPathIsWritten) {
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder.Path() / "Data");
    folder.Write("Data/Übersicht.xml", "text");
    // The spellings vary case (also of the non-ASCII Ü), the kind of slash and "." steps. The last
    // one yields three backslashes in a row after joining and leaves DATA again through "..".
    for (const char16_t* path : {u"Data\\Übersicht.xml", u"data\\ÜBERSICHT.XML", u".\\Data/.\\übersicht.xml",
                                 u"\\\\DATA\\..\\data\\übersicht.xml"}) {
        std::string content;
        EXPECT_EQ(0u, ReadWholeFile(folder.DrivePath() + u"\\" + path, content)) << _bstr_t(path);
        EXPECT_EQ("text", content);
    }
}

TEST(Files, TakesTheNameAsWrittenBeforeOneInAnotherCase) {
    const TemporaryFolder folder;
    folder.Write("a.txt", "small");
    // Both names can exist side by side only where the native file system tells case apart; an
    // exact match must then win.
    folder.Write("A.txt", "large");
    std::string content;
    ReadWholeFile(folder.DrivePath("a.txt"), content);
    EXPECT_EQ("small", content);
    ReadWholeFile(folder.DrivePath("A.txt"), content);
    EXPECT_EQ("large", content);
}

TEST(Files, OtherDrivesHoldNothing) {
    EXPECT_EQ(INVALID_FILE_ATTRIBUTES, GetFileAttributesW(u"C:\\"));
    // Other attribute bits may be set as well, hence the mask.
    EXPECT_EQ(FILE_ATTRIBUTE_DIRECTORY, GetFileAttributesW(u"Z:\\") & FILE_ATTRIBUTE_DIRECTORY);
    EXPECT_FALSE(OpenForWriting(u"C:\\file.txt", WriteMode::Truncate).is_open());
}

TEST(Files, MakesPathsFull) {
    // ".." takes back b and "." drops out, which leaves a\c\d.txt; a path without a drive lands on
    // Z:.
    EXPECT_EQ(_bstr_t(u"Z:\\a\\c\\d.txt"), GetFullPathNameW(u"/a/b/..\\.\\c\\d.txt"));
    // One ".." more than there are folders stays at the root.
    EXPECT_EQ(_bstr_t(u"Z:\\"), GetFullPathNameW(u"Z:\\a\\..\\.."));
    EXPECT_EQ(DrivePath(std::filesystem::current_path() / "x"), GetFullPathNameW(u".\\x"));
}

TEST(Files, ReadingReportsTheSystemsErrorNumber) {
    const TemporaryFolder folder;
    // The old content shows that failed reads leave the string empty. The numbers are the Windows
    // ones: 2 for a file not found, 5 for access denied, here because the path is a folder.
    std::string content = "old";
    EXPECT_EQ(2u, ReadWholeFile(folder.DrivePath("missing"), content));
    EXPECT_EQ(5u, ReadWholeFile(folder.DrivePath(), content));
    EXPECT_EQ("", content);
}

TEST(Files, WritesWhereItIsTold) {
    const TemporaryFolder folder;
    // The stream is a temporary, so it is closed at the end of the statement and its text is on
    // disk before the next line runs.
    OpenForWriting(folder.DrivePath("log.txt"), WriteMode::Append) << "a\n";
    // LOG.txt must find the existing log.txt instead of making a second file; the two entries
    // counted below confirm it.
    OpenForWriting(folder.DrivePath("LOG.txt"), WriteMode::Append) << "b\n";
    std::string content;
    ReadWholeFile(folder.DrivePath("log.txt"), content);
    EXPECT_EQ("a\nb\n", content);
    OpenForWriting(folder.DrivePath("log.txt"), WriteMode::Truncate) << "c";
    EXPECT_TRUE(ReplaceFileContent(folder.DrivePath("other.txt"), "d"));
    EXPECT_FALSE(ReplaceFileContent(folder.DrivePath("missing\\other.txt"), "d"));
    const std::vector<FileEntry> entries = ListFolder(folder.DrivePath());
    ASSERT_EQ(2u, entries.size());
    EXPECT_EQ(_bstr_t(u"log.txt"), entries[0].name);
    EXPECT_EQ(_bstr_t(u"other.txt"), entries[1].name);
}
