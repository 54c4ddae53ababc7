// What the device's capabilities file may hold. The file is text: headers in brackets, each followed by lines
// of a key, "=" and a value.
#pragma once

#include <iterator>
#include <span>

#include "platform/BStr.h"

// A word in place of a number. Several are joined with "+"; each sets its own bits.
struct CCffKeyword {
    const OLECHAR* word;
    // Zero is a legal value: a word like NOBYPASS adds no bits but may still be written beside
    // others.
    std::uint32_t value;
};

// Tells how the text behind the "=" is to be understood. The enum is unscoped so that the tables
// below can write the bare names.
enum CffValueKind : std::uint8_t {
    CFF_NUMBER,    // decimal, with "0x" hexadecimal, or keywords
    CFF_PAIR,      // one such number, or two with a comma between them
    CFF_FLAG,      // 1 and 255 are true, and so is "true"
    CFF_TEXT,      // without the quotes around it
    CFF_HEX_TEXT,  // digits of any number, without "0x"
};

struct CCffKey {
    const OLECHAR* name;  // in whatever case
    CffValueKind kind = CFF_NUMBER;
    // Width of the number in bits: 8, 16 or 32 in the tables below. It stays 0 for the two text
    // kinds, which hold no number.
    std::uint8_t bits = 0;
    // Empty where the key has no words of its own. The span does not own them, so it must point at
    // an array with static storage, like those in CffKeywords.
    std::span<const CCffKeyword> keywords{};
};

namespace CffKeywords {

// clang-format off
inline constexpr CCffKeyword FILE_TYPES[] = {
    {u"CapabilitiesFile", 1}, {u"DownloadFile", 2}, {u"AddressFile", 3}, {u"UploadRequestfile", 4},
    {u"UploadFile", 5},
};
// One bit each, so a sum of words can be taken apart again: QUB_SERVER+QUB_CLIENT is 0x4000000 +
// 0x2000000 = 0x6000000. Not to be confused with FAS_AR_TYPE_AND_ROLE, whose words share bits.
inline constexpr CCffKeyword FAS_AR_TYPES_AND_ROLES[] = {
    {u"QUB_SERVER", 0x4000000}, {u"QUB_CLIENT", 0x2000000}, {u"QUB_PEER", 0x1000000},
    {u"QUU_SINK", 0x100000}, {u"QUU_SOURCE", 0x80000}, {u"BNU_SUBSCRIBER", 0x4000},
    {u"BNU_PUBLISHER", 0x2000},
};
// The S_ words fill the upper four bits and the R_ words the lower four, in the same order, so
// S_ORDERED+R_ORDERED is 0x22. All eight together are 0xFF, just what the 8 bits of the key hold.
inline constexpr CCffKeyword DELIVERY_FEATURES[] = {
    {u"S_CLASSICAL", 0x80}, {u"S_DISORDERED", 0x40}, {u"S_ORDERED", 0x20}, {u"S_UNORDERED", 0x10},
    {u"R_CLASSICAL", 0x8}, {u"R_DISORDERED", 0x4}, {u"R_ORDERED", 0x2}, {u"R_UNORDERED", 0x1},
};
// ALL_FMS is the sum of the words from GET_OD (0x80000000) down to GEN_DOWNLOAD (0x80). It does
// not contain 0x40, so NFO_REPORT_ON_CHANGE has to be added to it; together they give 0xFFFFFFC0.
inline constexpr CCffKeyword FMS_FEATURES[] = {
    {u"NONE", 0}, {u"GET_OD", 0x80000000}, {u"STATUS", 0x40000000}, {u"PUT_OD", 0x20000000},
    {u"DOWNLOAD", 0x10000000}, {u"UPLOAD", 0x8000000}, {u"REQUEST_DOWN", 0x4000000},
    {u"REQUEST_UP", 0x2000000}, {u"CREATE_PI", 0x1000000}, {u"START", 0x800000}, {u"KILL", 0x400000},
    {u"READ", 0x200000}, {u"WRITE", 0x100000}, {u"READ_W_TYPE", 0x80000}, {u"WRITE_W_TYPE", 0x40000},
    {u"PHY_READ", 0x20000}, {u"PHY_WRITE", 0x10000}, {u"INFO_REPORT", 0x8000}, {u"INF_REP_W_TYPE", 0x4000},
    {u"VAR_LIST", 0x2000}, {u"EVENT", 0x1000}, {u"EVENT_W_TYPE", 0x800}, {u"ACK_EVENT", 0x400},
    {u"ALTER_EVENT", 0x200}, {u"ADDR_W_NAME", 0x100}, {u"GEN_DOWNLOAD", 0x80},
    {u"NFO_REPORT_ON_CHANGE", 0x40}, {u"ALL_FMS", 0xFFFFFF80},
};
inline constexpr CCffKeyword AGENT_FUNCTIONS[] = {
    {u"LAS_SCHEDULES_SUPPORTED", 0x10}, {u"LAS_SCHEDULE_UPLOADABLE", 0x8},
    {u"INDIVIDUAL_VCR_ENTRY_DOWNLOADABLE", 0x4}, {u"LAS_SCHEDULE_DOWNLOADABLE", 0x2},
    {u"VCR_LIST_DOWNLOADABLE", 0x1},
};
// Numbers, not bits, so a value takes just one of them: BASIC+LINKMASTER would come out as 3,
// which is BRIDGE. DeviceClass and DlOperatFunctionalClass both use this list.
inline constexpr CCffKeyword DEVICE_CLASSES[] = {
    {u"BASIC", 1}, {u"LINKMASTER", 2}, {u"BRIDGE", 3},
};
// HALF_DUPLEX is 0, which is also what CCffExtractor::GetNumber returns when the file does not
// say; a caller cannot tell the two apart. The same holds for BUS_POWERED below.
inline constexpr CCffKeyword INTERFACE_MODES[] = {
    {u"HALF_DUPLEX", 0}, {u"FULL_DUPLEX", 1},
};
inline constexpr CCffKeyword POWER_MODES[] = {
    {u"BUS_POWERED", 0}, {u"SELF_POWERED", 1},
};
inline constexpr CCffKeyword COMM_CLASSES[] = {
    {u"Class11", 0x1}, {u"Class21", 0x2}, {u"Class22", 0x4}, {u"Class23", 0x8}, {u"Class24", 0x10},
    {u"Class31", 0x20}, {u"Class32", 0x40}, {u"Class33", 0x80}, {u"Class34", 0x100}, {u"Class35", 0x200},
};
// The Class2 words take the low byte and the Class3 words start at 0x100, so a mask separates the
// two groups: Class2Publisher+Class3Publisher is 0x101.
inline constexpr CCffKeyword COMM_SUB_CLASSES[] = {
    {u"Class2Publisher", 0x1}, {u"Class2Subscriber", 0x2}, {u"Class2Source", 0x4}, {u"Class2Sink", 0x8},
    {u"Class2Client", 0x10}, {u"Class2Server", 0x20}, {u"Class2LinkMaster", 0x40},
    {u"Class2TimePublisher", 0x80}, {u"Class3Publisher", 0x100}, {u"Class3Subscriber", 0x200},
    {u"Class3Client", 0x400}, {u"Class3LinkMaster", 0x800}, {u"Class3TimePublisher", 0x1000},
};
// Three fields in one byte: the upper four bits hold the role, 0x6 the type and 0x1 the bypass.
// One word of each may be joined, so CLIENT+QUB+NOBYPASS is 0xA0 + 0x2 + 0 = 0xA2. Two words of
// one field would blur: QUB+QUU equals BNU.
inline constexpr CCffKeyword FAS_AR_TYPE_AND_ROLE[] = {
    {u"INITIATOR", 0x90}, {u"RESPONDER", 0x10}, {u"CLIENT", 0xA0}, {u"SERVER", 0x30}, {u"SOURCE", 0x40},
    {u"SINK", 0x50}, {u"PUBLISHER", 0x60}, {u"SUBSCRIBER", 0x70}, {u"QUB", 0x2}, {u"QUU", 0x4},
    {u"BNU", 0x6}, {u"BYPASS", 0x1}, {u"NOBYPASS", 0},
};
inline constexpr CCffKeyword RESIDUAL_ACTIVITY[] = {
    {u"NORESIDUAL", 0}, {u"RESIDUAL", 1}, {u"TRUE", 1}, {u"FALSE", 0}, {u"NONE", 0},
};
// Packs four choices into one byte: 0x3 for the first three words, 0xC for the AUTH_ words, 0x30
// for the ordering and 0x80 for SCHEDULED. NORMAL+AUTH_SOURCE+ORDERED+SCHEDULED is 0x2 + 0x8 +
// 0x10 + 0x80 = 0x9A. Join one word from each group at most, as URGENT+NORMAL would read as
// TIMEAVAILABLE.
inline constexpr CCffKeyword SDAP[] = {
    {u"URGENT", 0x1}, {u"NORMAL", 0x2}, {u"TIMEAVAILABLE", 0x3}, {u"AUTH_ORDINARY", 0},
    {u"AUTH_SOURCE", 0x8}, {u"AUTH_MAXIMAL", 0xC}, {u"UNORDERED", 0}, {u"ORDERED", 0x10},
    {u"DISORDERED", 0x20}, {u"CLASSICAL", 0x30}, {u"NONSCHEDULED", 0}, {u"SCHEDULED", 0x80},
};
// The SUB_ words lie in the low three bits, duplication in 0x8 and the PUB_ words in 0x70, so
// SUB_UPDATE+DUPLICATION+PUB_UPDATE is 0x2 + 0x8 + 0x20 = 0x2A. Within a group the values are
// numbers: SUB_RESIDENCE+SUB_UPDATE equals SUB_SYNC.
inline constexpr CCffKeyword TIMELINESS_CLASS[] = {
    {u"NONE", 0}, {u"SUB_RESIDENCE", 0x1}, {u"SUB_UPDATE", 0x2}, {u"SUB_SYNC", 0x3}, {u"SUB_TRANS", 0x4},
    {u"NODUPLICATION", 0}, {u"DUPLICATION", 0x8}, {u"PUB_RESIDENCE", 0x10}, {u"PUB_UPDATE", 0x20},
    {u"PUB_SYNC", 0x30}, {u"PUB_TRANS", 0x40},
};
inline constexpr CCffKeyword SM_SUPPORT[] = {
    {u"SET_PDTAG_AGENT", 0x80000000}, {u"SET_ADDR_AGENT", 0x40000000}, {u"CLR_ADDR_AGENT", 0x20000000},
    {u"IDENTIFY_AGENT", 0x10000000}, {u"LOC_FB_AGENT", 0x8000000}, {u"SET_PDTAG_MGR", 0x4000000},
    {u"SET_ADDR_MGR", 0x2000000}, {u"CLR_ADDR_MGR", 0x1000000}, {u"IDENTIFY_MGR", 0x800000},
    {u"LOC_FB_MGR", 0x400000}, {u"FMS_SERVER", 0x200000}, {u"TIME_SLAVE", 0x100000},
    {u"SCHEDULE_FB", 0x80000}, {u"TIME_PUBLISHER", 0x40000}, {u"SOFTWARE_DOWNLOAD", 0x10000},
};
inline constexpr CCffKeyword FREE_ADDRESS[] = {
    {u"FREE", 0},
};
// Unlike a CFF_FLAG, the keys with this list have no word for true; anything but FALSE is written
// as a number.
inline constexpr CCffKeyword FALSE_ONLY[] = {
    {u"FALSE", 0},
};
// clang-format on

}  // namespace CffKeywords

namespace CffKeys {

// clang-format off
inline constexpr CCffKey FILE_HEADER[] = {
    {u"Description", CFF_TEXT}, {u"FileType", CFF_NUMBER, 32, CffKeywords::FILE_TYPES},
    {u"FileDate", CFF_TEXT}, {u"CffVersion", CFF_TEXT},
};
inline constexpr CCffKey DEVICE_HEADER[] = {
    {u"DeviceName", CFF_TEXT}, {u"CommGroup", CFF_NUMBER, 8},
    {u"CommClass", CFF_NUMBER, 16, CffKeywords::COMM_CLASSES},
    {u"CommSubClass", CFF_NUMBER, 16, CffKeywords::COMM_SUB_CLASSES},
    {u"DeviceClass", CFF_NUMBER, 8, CffKeywords::DEVICE_CLASSES},
};
inline constexpr CCffKey DEVICE_VFD[] = {
    {u"VendorName", CFF_TEXT}, {u"ModelName", CFF_TEXT}, {u"Revision", CFF_TEXT},
    {u"VersionOD", CFF_NUMBER, 8}, {u"ProfileNumber", CFF_NUMBER, 16},
};
// From StackMgtOdIndex on, the keys come in pairs: where a group of objects starts and how many
// there are. NumberOfCompositeListReferences ends in an s here, but not in the directories of SM
// and VFD, so the name cannot be carried over from one section to another.
inline constexpr CCffKey NM_OD_DIRECTORY[] = {
    {u"DirectoryRevisionNumber", CFF_NUMBER, 16}, {u"NumberOfDirectoryObjects", CFF_NUMBER, 16},
    {u"TotalNumberOfDirectoryEntries", CFF_NUMBER, 16},
    {u"DirectoryIndexOfFirstCompositeListReference", CFF_NUMBER, 16},
    {u"NumberOfCompositeListReferences", CFF_NUMBER, 16}, {u"StackMgtOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInStackManagement", CFF_NUMBER, 16}, {u"VcrListOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInVcrList", CFF_NUMBER, 16}, {u"DlmeBasicOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInDllBasic", CFF_NUMBER, 16}, {u"DlmeLinkMasterOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInDllLme", CFF_NUMBER, 16}, {u"LinkScheduleListOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInDllLinkSchedule", CFF_NUMBER, 16}, {u"DlmeBridgeOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInDllBridge", CFF_NUMBER, 16}, {u"PlmeBasicOdIndex", CFF_NUMBER, 16},
    {u"NumberOfObjectsInPhyLme", CFF_NUMBER, 16}, {u"ListOfMmeReferences", CFF_NUMBER, 16},
    {u"NumberOfMmeComposites", CFF_NUMBER, 16},
};
// FmsFeaturesSupported is a pair: "GET_OD+READ, NONE" gives 0x80200000 as the first number and 0
// as the second. MediumAndDataRatesSupported is text, since its digits may be more than a number
// can hold.
inline constexpr CCffKey NM_RESTRICTIONS[] = {
    {u"MaximumResponseDelaySlotTime", CFF_NUMBER, 16}, {u"MinimumInterPduDelay", CFF_NUMBER, 16},
    {u"SlotTime", CFF_NUMBER, 16},
    {u"FasArTypesAndRolesSupported", CFF_NUMBER, 32, CffKeywords::FAS_AR_TYPES_AND_ROLES},
    {u"MaxDlsapAddressSupported", CFF_NUMBER, 16}, {u"MaxDlcepAddressSupported", CFF_NUMBER, 16},
    {u"DlcepDeliveryFeaturesSupported", CFF_NUMBER, 8, CffKeywords::DELIVERY_FEATURES},
    {u"VersionOfNmSpecSupported", CFF_NUMBER, 16},
    {u"AgentFunctionsSupported", CFF_NUMBER, 8, CffKeywords::AGENT_FUNCTIONS},
    {u"FmsFeaturesSupported", CFF_PAIR, 32, CffKeywords::FMS_FEATURES}, {u"Version", CFF_NUMBER, 8},
    {u"BasicStatisticsSupportedFlag", CFF_FLAG, 8}, {u"DlDeviceConformance", CFF_NUMBER, 32},
    {u"DlOperatFunctionalClass", CFF_NUMBER, 8, CffKeywords::DEVICE_CLASSES},
    {u"MaxEntries", CFF_NUMBER, 8}, {u"NumPermanentEntries", CFF_NUMBER, 8},
    {u"DynamicsSupportedFlag", CFF_FLAG, 8},
    {u"StatisticsSupported", CFF_NUMBER, 8, CffKeywords::FALSE_ONLY},
    {u"MaximumNumberOfClientVcrs", CFF_NUMBER, 8}, {u"MaximumNumberOfServerVcrs", CFF_NUMBER, 8},
    {u"MaximumNumberOfSourceVcrs", CFF_NUMBER, 8}, {u"MaximumNumberOfSinkVcrs", CFF_NUMBER, 8},
    {u"MaximumNumberOfSubscriberVcrs", CFF_NUMBER, 8}, {u"MaximumNumberOfPublisherVcrs", CFF_NUMBER, 8},
    {u"MaximumSchedulingOverhead", CFF_NUMBER, 8}, {u"DlmeLinkMasterCapabilitiesVariable", CFF_NUMBER, 8},
    {u"NumOfElementsPerSequence", CFF_NUMBER, 16}, {u"NumOfSchedules", CFF_NUMBER, 16},
    {u"NumOfSubSchedulesPerSchedule", CFF_NUMBER, 16}, {u"NumOfSequencesPerSubSchedule", CFF_NUMBER, 16},
    {u"MaximumSingleLasScheduleSize", CFF_NUMBER, 16}, {u"PowerRequired", CFF_NUMBER, 16},
    {u"ChannelStatisticsSupported", CFF_NUMBER, 8, CffKeywords::FALSE_ONLY},
    {u"MediumAndDataRatesSupported", CFF_HEX_TEXT}, {u"IecVersion", CFF_NUMBER, 16},
    {u"NumberOfChannels", CFF_NUMBER, 8}, {u"PowerMode", CFF_NUMBER, 8, CffKeywords::POWER_MODES},
    {u"InterfaceMode", CFF_NUMBER, 8, CffKeywords::INTERFACE_MODES},
};
// Serves both [Client Restrictions] and [Server Restrictions]; the section, not the key, tells the
// two apart. NM_VCR_USAGE repeats the three keys with the same widths.
inline constexpr CCffKey SERVICE_RESTRICTIONS[] = {
    {u"FmsMaxOutstandingServicesCalling", CFF_NUMBER, 8},
    {u"FmsMaxOutstandingServicesCalled", CFF_NUMBER, 8}, {u"FasDllMaxDlsduSize", CFF_NUMBER, 16},
};
// Each number in the header has its own record of these keys. The two address keys accept FREE,
// which is 0, beside a number.
inline constexpr CCffKey NM_VCR_USAGE[] = {
    {u"FasArTypeAndRole", CFF_NUMBER, 8, CffKeywords::FAS_AR_TYPE_AND_ROLE},
    {u"FasDllLocalAddr", CFF_NUMBER, 32, CffKeywords::FREE_ADDRESS},
    {u"FasDllConfiguredRemoteAddr", CFF_NUMBER, 32, CffKeywords::FREE_ADDRESS},
    {u"FasDllSDAP", CFF_NUMBER, 8, CffKeywords::SDAP},
    {u"FasDllResidualActivitySupported", CFF_NUMBER, 8, CffKeywords::RESIDUAL_ACTIVITY},
    {u"FasDllTimelinessClass", CFF_NUMBER, 8, CffKeywords::TIMELINESS_CLASS},
    {u"FmsFeaturesSupported", CFF_PAIR, 32, CffKeywords::FMS_FEATURES},
    {u"FmsMaxOutstandingServicesCalling", CFF_NUMBER, 8},
    {u"FmsMaxOutstandingServicesCalled", CFF_NUMBER, 8}, {u"FasDllMaxDlsduSize", CFF_NUMBER, 16},
    {u"FmsVfdId", CFF_NUMBER, 32}, {u"FasDllPublisherTimeWindowSize", CFF_NUMBER, 16},
    {u"FasDllPublisherSynchronizingDlcep", CFF_NUMBER, 32},
    {u"FasDllSubscriberTimeWindowSize", CFF_NUMBER, 16},
    {u"FasDllSubscriberSynchronizingDlcep", CFF_NUMBER, 32},
    {u"FasDllMaxConfirmDelayOnConnect", CFF_NUMBER, 16}, {u"FasDllMaxConfirmDelayOnData", CFF_NUMBER, 16},
};
inline constexpr CCffKey SM_OD_DIRECTORY[] = {
    {u"DirectoryRevisionNumber", CFF_NUMBER, 16}, {u"NumberOfDirectoryObjects", CFF_NUMBER, 16},
    {u"TotalNumberOfDirectoryEntries", CFF_NUMBER, 16},
    {u"DirectoryIndexOfFirstCompositeListReference", CFF_NUMBER, 16},
    {u"NumberOfCompositeListReference", CFF_NUMBER, 16}, {u"SmAgentStartingOdIndex", CFF_NUMBER, 16},
    {u"NumberOfSmAgentObjects", CFF_NUMBER, 16}, {u"SyncAndSchedulingStartingOdIndex", CFF_NUMBER, 16},
    {u"NumberOfSyncAndSchedulingObjects", CFF_NUMBER, 16},
    {u"AddressAssignmentStartingOdIndex", CFF_NUMBER, 16},
    {u"NumberOfAddressAssignmentObjects", CFF_NUMBER, 16}, {u"VfdListStartingOdIndex", CFF_NUMBER, 16},
    {u"NumberOfVfdListObjects", CFF_NUMBER, 16}, {u"FbScheduleStartingOdIndex", CFF_NUMBER, 16},
    {u"NumberOfFbScheduleObjects", CFF_NUMBER, 16},
};
inline constexpr CCffKey SM_VFD[] = {
    {u"VFD_REF", CFF_NUMBER, 16}, {u"VFD_TAG", CFF_TEXT},
};
inline constexpr CCffKey SM_CAPABILITY[] = {
    {u"SM_SUPPORT", CFF_NUMBER, 32, CffKeywords::SM_SUPPORT},
};
// The spelling varies between Vfd and VFD, OdIndex and ODIndex. In the file case does not matter,
// but code that names a key through CCffField must copy the spelling exactly.
inline constexpr CCffKey VFD_OD_DIRECTORY[] = {
    {u"OdIndexForStartingActionObject", CFF_NUMBER, 16}, {u"NumberOfActionObjects", CFF_NUMBER, 16},
    {u"OdIndexOfTheStartingLinkObjectInTheVfd", CFF_NUMBER, 16},
    {u"NumberOfLinkObjectsInTheVfd", CFF_NUMBER, 16},
    {u"OdIndexOfTheStartingAlertObjectInTheVfd", CFF_NUMBER, 16},
    {u"NumberOfAlertObjectsInTheVfd", CFF_NUMBER, 16},
    {u"OdIndexOfTheStartingTrendObjectInTheVfd", CFF_NUMBER, 16},
    {u"NumberOfTrendObjectsInTheVfd", CFF_NUMBER, 16},
    {u"OdIndexOfTheStartingDomainObjectInTheVfd", CFF_NUMBER, 16},
    {u"NumberOfDomainObjectsInTheVfd", CFF_NUMBER, 16},
    {u"DirectoryIndexForTheResourceBlock", CFF_NUMBER, 16},
    {u"NumberOfResourceBlocksInTheVfd", CFF_NUMBER, 16},
    {u"DirectoryIndexForTheFirstTransducerBlockPointer", CFF_NUMBER, 16},
    {u"NumberOfTransducerBlocksInTheVfd", CFF_NUMBER, 16},
    {u"DirectoryIndexForTheFirstFunctionBlockPointer", CFF_NUMBER, 16},
    {u"NumberOfFunctionBlocksInTheVfd", CFF_NUMBER, 16}, {u"DirectoryRevisionNumber", CFF_NUMBER, 16},
    {u"NumberOfDirectoryObjects", CFF_NUMBER, 16}, {u"TotalNumberOfDirectoryEntries", CFF_NUMBER, 16},
    {u"DirectoryIndexOfFirstCompositeListReference", CFF_NUMBER, 16},
    {u"NumberOfCompositeListReference", CFF_NUMBER, 16},
    {u"ODIndexOfTheStartingMVCVariableListObjectInTheVFD", CFF_NUMBER, 16},
    {u"NumberOfMVCObjectsInTheVFD", CFF_NUMBER, 16},
    {u"ODIndexOfTheStartingMVCObjectInTheVFD", CFF_NUMBER, 16},
    {u"NumberOfMVCVariableListObjectsInTheVFD", CFF_NUMBER, 16},
};
// Shared by the resource, function and transducer blocks, so a key such as Block_Index has the
// same position in all three sections.
inline constexpr CCffKey BLOCK[] = {
    {u"BLOCK_TYPE", CFF_TEXT}, {u"DD_Item", CFF_NUMBER, 32}, {u"Block_Index", CFF_NUMBER, 16},
    {u"Profile", CFF_NUMBER, 16}, {u"Profile_Revision", CFF_NUMBER, 16}, {u"Num_Of_Parms", CFF_NUMBER, 16},
    {u"Views_Index", CFF_NUMBER, 16}, {u"Number_View_3", CFF_NUMBER, 16},
    {u"Number_View_4", CFF_NUMBER, 16}, {u"Execution_Time", CFF_NUMBER, 16},
};
inline constexpr CCffKey RESOURCE_BLOCK_DEFAULTS[] = {
    {u"MANUFAC_ID", CFF_NUMBER, 32}, {u"DEV_TYPE", CFF_NUMBER, 16}, {u"DD_REV", CFF_NUMBER, 8},
    {u"DEV_REV", CFF_NUMBER, 8}, {u"DD_RESOURCE", CFF_TEXT}, {u"HARD_TYPES", CFF_NUMBER, 16},
    {u"FEATURES", CFF_NUMBER, 16}, {u"CYCLE_TYPES", CFF_NUMBER, 16}, {u"MIN_CYCLE_T", CFF_NUMBER, 32},
    {u"MEMORY_SIZE", CFF_NUMBER, 16}, {u"NV_CYCLE_T", CFF_NUMBER, 32}, {u"MAX_NOTIFY", CFF_NUMBER, 8},
    {u"ITK_VER", CFF_NUMBER, 16},
};
// clang-format on

}  // namespace CffKeys

// Each value is the index of its row in CFF_SECTIONS, so both lists must keep the same order. It
// also sorts the records, since RecordKey compares the section first and the numbers next.
enum class CffSection : std::uint8_t {
    FileHeader,
    DeviceHeader,
    DeviceVfd,
    NmOdDirectory,
    NmRestrictions,
    ClientRestrictions,
    ServerRestrictions,
    NmVcrUsage,
    SmOdDirectory,
    SmVfd,
    SmCapability,
    VfdOdDirectory,
    ResourceBlock,
    // Two numbers in the header: [VFD 2 Function Block 5] belongs to the record key with the
    // numbers {2, 5}.
    FunctionBlock,
    TransducerBlock,
    // Has to stay last: the assertion after CFF_SECTIONS takes its value, 15, plus one as the
    // number of rows.
    ResourceBlockDefaults,
};

struct CCffSectionType {
    const OLECHAR* header;  // "#" stands for a number; there is one record for each number or pair of them
    // The order of the keys fixes the place of each value in a CCffExtractor::Record. Several
    // sections may share one table.
    std::span<const CCffKey> keys;
    bool skipsBadValues = false;  // elsewhere a value that cannot be read makes the file unusable
};

// Sections that are not listed are skipped with all their lines.
inline constexpr CCffSectionType CFF_SECTIONS[] = {
    {u"[File Header]", CffKeys::FILE_HEADER, true},
    {u"[Device Header]", CffKeys::DEVICE_HEADER, true},
    {u"[Device VFD #]", CffKeys::DEVICE_VFD},
    {u"[NM OD Directory]", CffKeys::NM_OD_DIRECTORY},
    {u"[NM Restrictions]", CffKeys::NM_RESTRICTIONS, true},
    {u"[Client Restrictions]", CffKeys::SERVICE_RESTRICTIONS},
    {u"[Server Restrictions]", CffKeys::SERVICE_RESTRICTIONS},
    {u"[NM VCR Usage #]", CffKeys::NM_VCR_USAGE},
    {u"[SM OD Directory]", CffKeys::SM_OD_DIRECTORY},
    {u"[SM VFD #]", CffKeys::SM_VFD},
    {u"[SM Capability]", CffKeys::SM_CAPABILITY, true},
    {u"[VFD # OD Directory]", CffKeys::VFD_OD_DIRECTORY, true},
    {u"[VFD # Resource Block]", CffKeys::BLOCK},
    {u"[VFD # Function Block #]", CffKeys::BLOCK},
    {u"[VFD # Transducer Block #]", CffKeys::BLOCK},
    {u"[VFD # Resource Block Defaults]", CffKeys::RESOURCE_BLOCK_DEFAULTS, true},
};
// Catches a section added to one list only. It compares counts, 16 with 15 + 1, so two rows in the
// wrong order still pass and have to be checked by eye.
static_assert(std::size(CFF_SECTIONS) == static_cast<std::size_t>(CffSection::ResourceBlockDefaults) + 1);

constexpr const CCffSectionType& GetSectionType(CffSection section) {
    return CFF_SECTIONS[static_cast<std::size_t>(section)];
}

// Names a value of the file. A key that its section does not have does not compile.
struct CCffField {
    CffSection section;
    // Index into the keys of the section and likewise into a Record. One byte is enough: the
    // longest table, NM_RESTRICTIONS, has 38 keys.
    std::uint8_t position;

    // Runs in the compiler only, so both arguments must be constants.
    // CCffField(CffSection::DeviceHeader, u"CommClass") steps over DeviceName and CommGroup and
    // ends with position 2.
    consteval CCffField(CffSection ofSection, std::u16string_view key) : section(ofSection), position(0) {
        for (const CCffKey& candidate : GetSectionType(section).keys) {
            // Compares the characters, not the addresses, because key is a string view. Case
            // counts here.
            if (candidate.name == key)
                return;
            ++position;
        }
        // A throw that is reached cannot be part of a constant expression, so an unknown key stops
        // the build instead of raising anything at run time.
        throw "the section has no such key";
    }
    constexpr const CCffKey& GetKey() const { return GetSectionType(section).keys[position]; }
};
