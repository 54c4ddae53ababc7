/*
 * Checks the reader of capabilities files, from the installed file down to small texts written for
 * one rule each. A test passes its content to Read, which stores it in a temporary folder and lets
 * the extractor read it, and then asks for numbers, texts and block indexes. The log is captured
 * from the start, since the reader reports there what it skips or refuses. Two kinds of trouble
 * are told apart: some make Read return false and leave the former content, others cost a single
 * line or section.
 */
#include "FF/CffExtractor.h"
#include "foundation/Paths.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/TemporaryFolder.h"

namespace {

using enum CffSection;
using Indexes = std::vector<std::uint16_t>;

class CapabilitiesFile : public testing::Test {
protected:
    // Every content goes through the same file name and the same extractor, so a test can read
    // several in a row and see what is left of the one before.
    bool Read(const std::string& content) { return file.Read(m_folder.Write("Device.cff", content)); }
    // How many records hold the text.
    std::size_t CountLogged(std::string_view text) const {
        // Counts records and not occurrences: a text that appears twice in one record counts once.
        const std::vector<std::string> records = log.Records();
        return std::count_if(records.begin(), records.end(), [&](const std::string& record) {
            return record.find(text) != std::string::npos;
        });
    }

    const CapturedLog log;
    CCffExtractor file;

private:
    const TemporaryFolder m_folder;
};

TEST_F(CapabilitiesFile, IsInstalledForTheActuator) {
    ASSERT_TRUE(file.Read(GetModuleDirectory() + u"CFF\\ValveActuator.cff"));
    // The streamed part is evaluated only when the check fails, so front() is not called on an
    // empty list.
    EXPECT_TRUE(log.Records().empty()) << log.Records().front();
    EXPECT_EQ(u"MIB", file.GetVfdTag(1));
    EXPECT_EQ(u"VALVE_ACTUATOR", file.GetVfdTag(2));
    EXPECT_EQ(2, file.GetDeviceType());
    EXPECT_EQ(406, file.GetResourceBlock());
    EXPECT_EQ(Indexes{477}, file.GetBlockIndexes(TransducerBlock));
    EXPECT_EQ((Indexes{580, 621, 662, 696, 724, 752, 780, 808, 836, 866, 896, 926, 956}),
              file.GetBlockIndexes(FunctionBlock));
    EXPECT_EQ(350u, file.GetNumber({NmOdDirectory, u"DlmeBasicOdIndex"}));
}

struct Line {
    const char* text;
    CCffField field;
    std::uint32_t number;
    // Some fields hold two numbers, separated by a comma in the file. GET_OD, READ + WRITE gives
    // 0x80000000 first and 0x300000 second. Other fields leave the second at 0.
    std::uint32_t second = 0;
};

// The lines cover comments, blanks, letter case of the keys, and words joined by a plus. A
// backslash continues the value on the next line that has content, so Class11 and Class32 combine
// to 0x41 across a blank line and a comment. A flag given as 0xFF is reduced to 1.
TEST_F(CapabilitiesFile, HoldsNumbersAndWords) {
    const Line lines[] = {
        {"[NM Restrictions]\n SlotTime\t=  12 // in octets\r\n", {NmRestrictions, u"SlotTime"}, 12},
        {"[SM Capability]\nsm_support = 0xF8000000", {SmCapability, u"SM_SUPPORT"}, 0xF8000000},
        {"[Device Header]\nCommClass = Class11+\\\n\n // more\n  Class32",
         {DeviceHeader, u"CommClass"},
         0x41},
        {"[NM Restrictions]\nFmsFeaturesSupported = ALL_FMS+NFO_REPORT_ON_CHANGE",
         {NmRestrictions, u"FmsFeaturesSupported"},
         0xFFFFFFC0},
        {"[NM Restrictions]\nFmsFeaturesSupported = GET_OD, READ + WRITE",
         {NmRestrictions, u"FmsFeaturesSupported"},
         0x80000000,
         0x300000},
        {"[NM VCR Usage 0]\nFasArTypeAndRole = QUB+CLIENT+NOBYPASS", {NmVcrUsage, u"FasArTypeAndRole"}, 0xA2},
        {"[NM VCR Usage 3]\nFasDllLocalAddr = FREE", {NmVcrUsage, u"FasDllLocalAddr"}, 0},
        {"[NM Restrictions]\nDynamicsSupportedFlag = 0xFF", {NmRestrictions, u"DynamicsSupportedFlag"}, 1},
        {"[NM Restrictions]\nDynamicsSupportedFlag = False", {NmRestrictions, u"DynamicsSupportedFlag"}, 0},
        {"[NM Restrictions]\nStatisticsSupported = FALSE", {NmRestrictions, u"StatisticsSupported"}, 0},
    };
    for (const Line& line : lines) {
        // A device header is accepted only after a file header that names the right type, so these
        // lines get one put in front.
        const bool isDevice = line.field.section == DeviceHeader;
        EXPECT_TRUE(
            Read((isDevice ? "[File Header]\nFileType=CapabilitiesFile\n" : "") + std::string(line.text)));
        EXPECT_EQ(line.number, file.GetNumber(line.field)) << line.text;
        EXPECT_EQ(line.second, file.GetSecondNumber(line.field)) << line.text;
    }
    EXPECT_TRUE(log.Records().empty()) << log.Records().front();
}

TEST_F(CapabilitiesFile, HoldsTexts) {
    ASSERT_TRUE(
        Read("[File Header]\nDescription = \"http://a = b [Function Block] \x80\" // a comment\n"
             "[NM Restrictions]\nMediumAndDataRatesSupported = 0x49ab\n"));
    // Inside quotes neither the slashes nor the section name in brackets have a meaning. The byte
    // 0x80 becomes the euro sign, as in the Windows code page 1252.
    EXPECT_EQ(u"http://a = b [Function Block] \u20AC", file.GetText({FileHeader, u"Description"}));
    // A bit string written as a number comes back as hex digits in capitals, without the 0x.
    EXPECT_EQ(u"49AB", file.GetText({NmRestrictions, u"MediumAndDataRatesSupported"}));
}

TEST_F(CapabilitiesFile, ThatCannotBeUsedLeavesTheLastOne) {
    // Each content has one reason to be refused as a whole: a wrong file type, headers in the
    // wrong order, a quoted number, 65536 where 16 bits end at 65535, a missing value, and a
    // misspelt word.
    const char* const contents[] = {
        "[File Header]\nFileType = DownloadFile\n[Device Header]\n",
        "[Device Header]\n[File Header]\nFileType = CapabilitiesFile\n",
        "[VFD 2 Resource Block]\nBlock_Index = \"406\"\n",
        "[VFD 2 Resource Block]\nBlock_Index = 65536\n",
        "[NM OD Directory]\nVcrListOdIndex =\n",
        "[NM VCR Usage 1]\nFasArTypeAndRole = QUB+CLEINT\n",
    };
    // Sets the state that every refused file below has to leave intact.
    ASSERT_TRUE(Read("[VFD 2 Resource Block]\nBlock_Index = 406\n"));
    std::size_t reasons = 0;
    for (const char* content : contents) {
        EXPECT_FALSE(Read(content)) << content;
        // Exactly one more record for each file, so a refusal is neither silent nor reported
        // twice.
        EXPECT_EQ(++reasons, log.Records().size());
        EXPECT_EQ(406, file.GetResourceBlock());
    }
    EXPECT_FALSE(file.Read(u"Z:\\missing.cff"));
}

// Here the file as a whole is usable, and each doubtful line or section is skipped with one
// record.
TEST_F(CapabilitiesFile, KeepsWhatItCanOfDoubtfulSections) {
    ASSERT_TRUE(
        Read("SlotTime = 1\n"
             "[SM VFD 2]\nVFD_TAG = first\nVFD_TAGS = other\nVFD_REF\n"
             "[SM VFD 1]\n[SM VFD 2]\nVFD_TAG = second\n"
             "[nm restrictions]\nSlotTime = 2\nVersion = 3\n"
             "[NM Restrictions]\nMaxEntries = 256\nPowerRequired = 7\n"
             "[SM Capability]\nSM_SUPPORT = FMS_SERVER + TELEPORTER\n"
             "[VFD 2 Resource Block Defaults]\nDEV_TYPE = two\nDD_REV = 1 + \\"));
    // The first section of a name wins, and the repeated one is dropped together with its tag.
    EXPECT_EQ(u"first", file.GetVfdTag(2));
    // Section names are compared with their case, unlike keys, so [nm restrictions] is unknown and
    // its slot time is not taken. A number that is not there reads as 0.
    EXPECT_EQ(0u, file.GetNumber({NmRestrictions, u"SlotTime"}));
    EXPECT_EQ(0u, file.GetNumber({NmRestrictions, u"MaxEntries"}));
    EXPECT_EQ(7u, file.GetNumber({NmRestrictions, u"PowerRequired"}));
    // The known word keeps its bit although its neighbour is not understood.
    EXPECT_EQ(0x200000u, file.GetNumber({SmCapability, u"SM_SUPPORT"}));
    for (const char* skipped :
         {"SlotTime = 1", "VFD_TAGS = other", "VFD_REF", "VFD_TAG = second", "[nm restrictions]",
          "MaxEntries = 256", "TELEPORTER", "DEV_TYPE = two", "DD_REV"})
        EXPECT_EQ(1u, CountLogged(skipped)) << skipped;
    // Nine doubtful places and nine records: the lines inside a skipped section are not reported
    // on their own.
    EXPECT_EQ(9u, log.Records().size());
    // Unlike numbers, a missing tag, device type or resource block raises an error that names the
    // place in the file. The section for VFD 1 exists here, but it has no tag.
    EXPECT_ERROR(file.GetVfdTag(1), ERROR_INFORMATION_NOT_AVAILABLE, u"[SM VFD #] VFD_TAG");
    EXPECT_ERROR(file.GetDeviceType(), ERROR_INFORMATION_NOT_AVAILABLE,
                 u"[VFD # Resource Block Defaults] DEV_TYPE");
    EXPECT_ERROR(file.GetResourceBlock(), ERROR_INFORMATION_NOT_AVAILABLE,
                 u"[VFD # Resource Block] Block_Index");
}

// Sections that the reader has no use for and extra blanks within a section name are tolerated
// without a record.
TEST_F(CapabilitiesFile, AcceptsWhatOtherToolsWrite) {
    ASSERT_TRUE(
        Read("[VFD 2 Capability]\nCapabilityLevel = 1\n[VFD 2 Channels]\nChannel1 = \"position\"\n"
             "[VFD 2 Function Block 1 Defaults]\nBlock_Index = 700\n"
             "[ SM  VFD 2 ]\nVFD_TAG = \"BLOCKS\"\n"
             "[VFD 2  Resource Block]\nBlock_Index = 406\n"
             "[VFD 2 Transducer  Block  1]\nBlock_Index = 477\n"));
    EXPECT_EQ(u"BLOCKS", file.GetVfdTag(2));
    EXPECT_EQ(406, file.GetResourceBlock());
    EXPECT_EQ(Indexes{477}, file.GetBlockIndexes(TransducerBlock));
    EXPECT_TRUE(log.Records().empty()) << log.Records().front();
}

TEST_F(CapabilitiesFile, TakesTheBlocksOfTheSecondVfdOnly) {
    ASSERT_TRUE(
        Read("[VFD 1 Resource Block Defaults]\nDEV_TYPE = 7\n[VFD 1 Resource Block]\nBlock_Index = 300\n"
             "[VFD 1 Function Block 1]\nBlock_Index = 500\n"
             "[VFD 2 Resource Block Defaults]\nDEV_TYPE = 2\n[VFD 2 Resource Block]\nBlock_Index = 406\n"
             "[VFD 2 Function Block 1]\nBlock_Index = 500\n[VFD 3 Function Block 1]\nBlock_Index = 400\n"));
    EXPECT_EQ(2, file.GetDeviceType());
    EXPECT_EQ(406, file.GetResourceBlock());
    // 500 is also used in VFD 1 and must not count as taken there.
    EXPECT_EQ(Indexes{500}, file.GetBlockIndexes(FunctionBlock));
}

TEST_F(CapabilitiesFile, TellsBlocksApart) {
    ASSERT_TRUE(
        Read("[VFD 2 Function Block 11]\nBlock_Index = 500\n"
             "[VFD 2 Function Block 1]\nBlock_Index = 600\n"
             "[VFD 2 Function Block 2]\nBLOCK_TYPE = AI\n"
             "[VFD 2 Function Block 3]\nBlock_Index = 600\n"
             "[VFD 2 Function Block 1 Defaults]\nBlock_Index = 700\n"
             "[VFD 2 Transducer Block 1]\nBlock_Index = 500\n"));
    // Blocks 1 and 11 are kept apart, and the 700 from the defaults section is not taken for an
    // index.
    EXPECT_EQ((Indexes{500, 600}), file.GetBlockIndexes(FunctionBlock));
    EXPECT_EQ(Indexes(), file.GetBlockIndexes(TransducerBlock));
    // Three blocks are left out: function block 2 has no index, block 3 repeats 600, and the
    // transducer block repeats 500, which shows that an index must be unique across both kinds.
    EXPECT_EQ(3u, CountLogged("Block without an index of its own"));
}

}  // namespace
