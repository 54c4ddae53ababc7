/*
 * Writes small configurations to a temporary XML file, loads them and checks which fields of
 * CDTMSettings changed. The test puts one entry in front of the same two others, so the fields of
 * those two show whether reading went on past it.
 */
#include <gtest/gtest.h>

#include <tuple>

#include "dtm/DTMSettings.h"
#include "tests/support/TemporaryFolder.h"

namespace {

CDTMSettings Load(const std::string& entries) {
    const TemporaryFolder folder;
    CDTMSettings settings;
    settings.Load(folder.Write("settings.xml", "<configuration>" + entries + "</configuration>"));
    return settings;
}

}  // namespace

TEST(DTMSettings, ReadingStopsAtTheFirstWrongValue) {
    // Both values differ from what the settings hold otherwise (true and 8000), so an entry that
    // was skipped can be told from one that was read.
    const std::string rest =
        "<add key='DispatchMessageOnWaitForResponse' TurnedOn='false'/>"
        "<add key='WaitingTimeAfterWritingParametersToDevice' TimeInterval='7'/>";
    // An absent entry keeps 10000 and lets reading go on, while one that is present without a
    // usable number also keeps 10000 but ends it.
    const std::tuple<std::string, std::uint32_t, bool> cases[] = {
        {"<add key='CyclicParameterReading' TimeInterval='5000'/>", 5000, true},
        {"", 10000, true},
        {"<add key='CyclicParameterReading' TimeInterval='-5'/>", 10000, false},
        {"<add key='CyclicParameterReading' TimeInterval='12 ms'/>", 10000, false},
        {"<add key='CyclicParameterReading'/>", 10000, false},
        {"<add key='Logger' LogLevel='3' LogFilename='a'/>", 10000, false},
    };
    for (const auto& [entry, interval, readsRest] : cases) {
        const CDTMSettings settings = Load(entry + rest);
        EXPECT_EQ(interval, settings.cyclicTimeInterval) << entry;
        EXPECT_EQ(!readsRest, settings.dispatchMessageOnWait) << entry;
        EXPECT_EQ(readsRest ? 7 : 8000, settings.waitingTimeAfterWriting) << entry;
    }
    // What was read before the stop stays: the log level is already 3, while the folder keeps its
    // default.
    const CDTMSettings partly = Load("<add key='Logger' LogLevel='3' LogFilename='a'/>");
    EXPECT_EQ(u"3", partly.logLevel);
    EXPECT_EQ(u"Pellmark\\DTMlogging", partly.logFolder);
    EXPECT_EQ(u"", partly.defaultEntryCode) << "files of earlier versions have none";
}
