/*
 * Checks the file logger and the system name that it writes into its header. A logger refuses
 * records until Initialize has read an XML configuration with file, level, size limit and
 * truncation; it then writes the header and appends records that its level admits. The tests read
 * the file back and match it against patterns that begin with the common prefix. Others cover two
 * loggers on one file, several threads on one logger, and system names made from version data that
 * the test sets.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <regex>
#include <thread>

#include "foundation/DefaultLogger.h"
#include "foundation/OperatingSystemInfo.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// Time stamp and thread number in front of each record. The first digit of the hour may be a
// blank.
const std::string prefix = R"(\[\d{4}-\d\d-\d\d [ \d]\d:\d\d:\d\d\.\d{3}\] \[TID=\d+\] )";

class Logger : public testing::Test {
protected:
    // The attributes are pasted into the element as they are, so callers supply complete
    // name='value' pairs.
    _bstr_t Configuration(const _bstr_t& attributes = {}) const {
        return u"<Configuration outFile='" + m_folder.DrivePath("log.txt") + u"' " + attributes + u"/>";
    }
    std::string Content() const { return m_folder.Read("log.txt"); }

    TemporaryFolder m_folder;
    CDefaultLogger m_logger;
};

TEST_F(Logger, WritesHeaderAndRecords) {
    EXPECT_FALSE(m_logger.Log(LOG_LEVEL_ERROR, {}, {}, {}, {}));
    EXPECT_FALSE(m_logger.Write(u"too early"));
    ASSERT_TRUE(m_logger.Initialize(Configuration()));
    EXPECT_TRUE(m_logger.Log(LOG_LEVEL_ERROR, u"Valve 7", u"Outer\nInner", u"Zu heiß", u"98 °C"));
    // Without a logLevel the limit is 2, so an information record is refused, and the return value
    // says so.
    EXPECT_FALSE(m_logger.Log(LOG_LEVEL_INFO, {}, {}, u"not wanted", {}));
    EXPECT_TRUE(m_logger.Log(LOG_LEVEL_WARNING, {}, u"Place", u"Message", {}));
    // The pattern must match the whole file, so a refused record that was written after all would
    // fail it. [^]* skips the other header lines, which a dot could not, since it does not match
    // line ends. Line feeds inside a record come out as \r\n, an empty source drops the comma
    // after the level, and empty details leave an empty line.
    const std::regex expected(prefix + "OS Name:                  Microsoft Windows 7 .*, 64-bit.*\r\n" +
                              prefix + R"(OS Version:               6\.1\.7601 build 7601)" + "\r\n" +
                              "[^]*" + prefix + "<Configuration outFile=.*/>\r\n" + prefix +
                              "Level: 1, Valve 7\r\nOuter\r\nInner\r\nZu heiß\r\n98 °C\r\n" + prefix +
                              "Level: 2\r\nPlace\r\nMessage\r\n\r\n");
    EXPECT_TRUE(std::regex_match(Content(), expected)) << Content();
}

TEST_F(Logger, TakesTheLevelByNameOrNumber) {
    // A missing attribute gives 2, but a number out of range or an unknown word gives 1, which
    // admits errors alone.
    const std::pair<const OLECHAR*, std::int32_t> levels[] = {
        {u"", 2},
        {u"logLevel='LOG_LEVEL_INFO'", 3},
        {u"logLevel='4'", 4},
        {u"logLevel='7'", 1},
        {u"logLevel='loud'", 1},
    };
    for (const auto& [attribute, highest] : levels) {
        CDefaultLogger logger;
        ASSERT_TRUE(logger.Initialize(Configuration(attribute)));
        // The levels are tried upwards from 1 and are admitted up to the limit, so the number of
        // written records equals the highest admitted level.
        std::int32_t written = 0;
        for (std::int32_t level = LOG_LEVEL_ERROR; level <= LOG_LEVEL_LIBRARY_TRACE; ++level)
            written += logger.Log(level, {}, {}, {}, {}) ? 1 : 0;
        EXPECT_EQ(written, highest) << _bstr_t(attribute);
    }
}

TEST_F(Logger, StaysWithinItsSize) {
    // One byte over the limit: Initialize still succeeds, but not even the header is added.
    m_folder.Write("log.txt", std::string(101, 'x'));
    ASSERT_TRUE(m_logger.Initialize(Configuration(u"maxSize='100'")));
    EXPECT_FALSE(m_logger.Write(u"one more"));
    EXPECT_EQ(Content(), std::string(101, 'x'));

    // The size is checked before a record is written, not after. At exactly 100 bytes one more
    // line goes in, takes the file over the limit and stops the rest of the header.
    m_folder.Write("log.txt", std::string(100, 'x'));
    CDefaultLogger last;
    ASSERT_TRUE(last.Initialize(Configuration(u"maxSize='100'")));
    EXPECT_EQ(std::ranges::count(Content(), '\n'), 1);

    CDefaultLogger truncating;
    ASSERT_TRUE(truncating.Initialize(Configuration(u"truncate='1'")));
    // The content begins with the bracket of a time stamp, so the old text is gone.
    EXPECT_TRUE(Content().starts_with('['));
}

TEST_F(Logger, SharesATruncatedFileWithAnotherProgram) {
    CDefaultLogger other;
    ASSERT_TRUE(m_logger.Initialize(Configuration(u"truncate='1'")));
    ASSERT_TRUE(other.Initialize(Configuration(u"truncate='1'")));
    // The loggers take turns. One that wrote at a position of its own would overwrite what the
    // other had added, and fewer than six records would be found.
    for (int record = 0; record < 3; ++record) {
        EXPECT_TRUE(m_logger.Write(u"first"));
        EXPECT_TRUE(other.Write(u"second"));
    }
    const std::string content = Content();
    const std::regex record(prefix + "(first|second)\r\n");
    EXPECT_EQ(std::distance(std::sregex_iterator(content.begin(), content.end(), record), {}), 6) << content;
}

// A failed Initialize, whether through bad XML or through a folder that does not exist, leaves the
// logger closed but ready for another try.
TEST_F(Logger, CanBeConfiguredAgainAfterAFailure) {
    EXPECT_FALSE(m_logger.Initialize(u"no XML"));
    EXPECT_FALSE(m_logger.Initialize(u"<Configuration outFile='Z:\\no\\such\\folder\\log.txt'/>"));
    EXPECT_FALSE(m_logger.Write(u"lost"));
    EXPECT_TRUE(m_logger.Initialize(Configuration()));
    EXPECT_TRUE(m_logger.Write(u"kept"));
}

TEST(LoggerThreads, DoNotMixTheirRecords) {
    const TemporaryFolder folder;
    CDefaultLogger logger;
    const _bstr_t configuration = u"<Configuration outFile='" + folder.DrivePath("log.txt") + u"'/>";
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) {
        threads.emplace_back([&] {
            // All four threads initialize the same logger with the same configuration; a late call
            // must not disturb records that others are already writing.
            logger.Initialize(configuration);
            for (int record = 0; record < 200; ++record)
                logger.Log(LOG_LEVEL_ERROR, {}, u"Place", u"Message", u"Details");
        });
    }
    // The file is complete only when the threads have ended, so it is read after the joins.
    for (std::thread& thread : threads)
        thread.join();
    const std::string content = folder.Read("log.txt");
    const std::regex record(prefix + "Level: 1\r\nPlace\r\nMessage\r\nDetails\r\n");
    // The pattern takes whole records only. Four threads with 200 records make 800; lines of two
    // records that got mixed would lower the count.
    EXPECT_EQ(std::distance(std::sregex_iterator(content.begin(), content.end(), record), {}), 800);
}

TEST(OperatingSystemInfo, NamesTheSystem) {
    struct Case {
        OperatingSystemVersion version;
        const OLECHAR* name;
    };
    const OLECHAR* other = u"Microsoft OS other than Windows 2000, XP, 2003 Server, 2008 Server, Vista, 7";
    // Members left out keep the defaults of the structure: the first row comes out as 64-bit,
    // while the Intel architecture in the second gives 32-bit. A service pack is added behind a
    // comma.
    const Case cases[] = {
        {{.majorVersion = 6, .minorVersion = 0, .servicePack = {}, .productType = 3, .edition = 7},
         u"Microsoft Windows Server 2008 Server Standard Edition (full installation), 64-bit"},
        {{.majorVersion = 5,
          .minorVersion = 2,
          .servicePack = u"SP2",
          .productType = 3,
          .isServerR2 = true,
          .processorArchitecture = PROCESSOR_ARCHITECTURE_INTEL},
         u"Microsoft Windows Server 2003 R2, 32-bit,SP2"},
        {{.majorVersion = 5, .minorVersion = 0, .servicePack = {}}, u"Microsoft Windows 2000 Professional"},
        {{.majorVersion = 10, .minorVersion = 0, .servicePack = {}}, u"Microsoft "},
        {{.majorVersion = 4, .servicePack = {}}, other},
        {{.isKnown = false}, u""},
    };
    for (const Case& expected : cases) {
        SetOperatingSystemVersion(expected.version);
        EXPECT_EQ(COperatingSystemInfo().GetName(), expected.name);
    }
    // The version holds for the whole program, and the header test expects the default, Windows 7,
    // so it is put back.
    SetOperatingSystemVersion({});
}

}  // namespace
