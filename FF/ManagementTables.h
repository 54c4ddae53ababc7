// How the device's place on the bus is described: which values of the capabilities file and which objects of
// the device go where in the bus-management document. All places are below its element H1NmaVfd.
#pragma once

#include <iterator>
#include <optional>

#include "FF/CffTables.h"

enum class ManagementForm : std::uint8_t {
    Skip,
    Number,
    SignedNumber,
    Flag,     // 0 or 1; every byte but 0 is true
    Hex,      // a number, lower-case, with all its digits
    HexPair,  // both numbers of a value of the capabilities file
    Octets,   // upper-case
    Text,     // up to the first NUL character
};

// ---- From the capabilities file
// ----------------------------------------------------------------------------

struct CCapabilityValue {
    const OLECHAR* section;
    const OLECHAR* element;
    const OLECHAR* attribute;
    CCffField field;
    ManagementForm form = ManagementForm::Number;
    bool onlyWithDevice = false;  // goes together with values that the device alone knows
};

namespace ManagementTables {

using enum ManagementForm;
using enum CffSection;

// clang-format off
inline constexpr CCapabilityValue CAPABILITIES[] = {
    {u"SMIB/SmAgent", u"fftypes:SmSupport", u"smSupport", {SmCapability, u"SM_SUPPORT"}, Hex},
    {u"NMIB/StackMgmt/StackCapabilities", u"FasArTypesAndRolesSupported", u"fasArTypesAndRolesSupported", {NmRestrictions, u"FasArTypesAndRolesSupported"}, Hex},
    {u"NMIB/StackMgmt/StackCapabilities", u"MaxDlsapAddressesSupported", u"maxDlsapAddressesSupported", {NmRestrictions, u"MaxDlsapAddressSupported"}},
    {u"NMIB/StackMgmt/StackCapabilities", u"MaxDlcepAddressesSupported", u"maxDlcepAddressesSupported", {NmRestrictions, u"MaxDlcepAddressSupported"}},
    {u"NMIB/StackMgmt/StackCapabilities", u"DlcepDeliveryFeaturesSupported", u"dlcepDeliveryFeaturesSupported", {NmRestrictions, u"DlcepDeliveryFeaturesSupported"}},
    {u"NMIB/StackMgmt/StackCapabilities", u"VersionOfNmSpecSupported", u"fftypes:versionNumber", {NmRestrictions, u"VersionOfNmSpecSupported"}, Hex},
    {u"NMIB/StackMgmt/StackCapabilities", u"AgentFunctionsSupported", u"agentFunctionsSupported", {NmRestrictions, u"AgentFunctionsSupported"}},
    {u"NMIB/StackMgmt/StackCapabilities", u"FmsFeaturesSupported", u"fftypes:fmsFeaturesSupported", {NmRestrictions, u"FmsFeaturesSupported"}, HexPair},
    {u"NMIB/VcrList/ListCharacteristics", u"MaxEntries", u"maxEntries", {NmRestrictions, u"MaxEntries"}, Number, true},
    {u"NMIB/VcrList/ListCharacteristics", u"NumPermanentEntries", u"numPermanentEntries", {NmRestrictions, u"NumPermanentEntries"}, Number, true},
    {u"NMIB/VcrList/ListCharacteristics", u"DynamicsSupportedFlag", u"dynamicsSupportedFlag", {NmRestrictions, u"DynamicsSupportedFlag"}, Flag, true},
    {u"NMIB/VcrList/ListCharacteristics", u"StatisticsSupported", u"statisticsSupported", {NmRestrictions, u"StatisticsSupported"}, Number, true},
    {u"NMIB/DlmeBasic/DlmeBasicCharacteristics", u"Version", u"fftypes:versionNumber", {NmRestrictions, u"Version"}, Hex},
    {u"NMIB/DlmeBasic/DlmeBasicCharacteristics", u"BasicStatisticsSupportedFlag", u"basicStatisticsSupportedFlag", {NmRestrictions, u"BasicStatisticsSupportedFlag"}, Flag},
    {u"NMIB/DlmeBasic/DlmeBasicCharacteristics", u"DlOperatFunctionalClass", u"dlOperatFunctionalClass", {NmRestrictions, u"DlOperatFunctionalClass"}},
    {u"NMIB/DlmeBasic/DlmeBasicCharacteristics", u"DlDeviceConformance", u"dlDeviceConformance", {NmRestrictions, u"DlDeviceConformance"}, Hex},
    {u"NMIB/DlmeLinkMaster", u"DlmeLinkMasterCapabilities", u"dlmeLinkMasterCapabilities", {NmRestrictions, u"DlmeLinkMasterCapabilitiesVariable"}},
    {u"NMIB/DlmeLinkMaster/DlmeLinkMasterInfo", u"MaxSchedulingOverhead", u"maxSchedulingOverhead", {NmRestrictions, u"MaximumSchedulingOverhead"}, Number, true},
    {u"NMIB/PlmeBasic/PlmeBasicCharacteristics", u"ChannelStatisticsSupported", u"channelStatisticsSupported", {NmRestrictions, u"ChannelStatisticsSupported"}},
    {u"NMIB/PlmeBasic/PlmeBasicCharacteristics", u"MediumAndDataRatesSupported", u"mediumAndDataRatesSupported", {NmRestrictions, u"MediumAndDataRatesSupported"}, Text},
    {u"NMIB/PlmeBasic/PlmeBasicCharacteristics", u"IecVersion", u"fftypes:versionNumber", {NmRestrictions, u"IecVersion"}, Hex},
    {u"NMIB/PlmeBasic/PlmeBasicCharacteristics", u"NumOfChannels", u"numOfChannels", {NmRestrictions, u"NumberOfChannels"}},
    {u"NMIB/PlmeBasic/PlmeBasicCharacteristics", u"PowerMode", u"powerMode", {NmRestrictions, u"PowerMode"}},
};
// clang-format on

}  // namespace ManagementTables

// ---- From the device
// ---------------------------------------------------------------------------------------

// One value in the bytes of an object, and the element and attribute that show it. Numbers have their most
// significant byte first.
struct CManagementField {
    const OLECHAR* element = nullptr;
    const OLECHAR* attribute = nullptr;
    ManagementForm form = ManagementForm::Skip;
    std::uint8_t size = 0;  // 0: all that is left of the object
};

// The object and everything behind it that the device does not send keep what the document has.
struct CManagementObject {
    const OLECHAR* section;  // made when the document lacks it
    CCffField start;         // where the file says that the objects of the group begin; 0: there are none
    std::uint8_t offset;
    std::uint8_t progress;  // of the whole build, in percent, when the object has been read
    CManagementField fields[11];
    // Only for devices whose capability has one of these bits.
    std::optional<CCffField> condition{};
    std::uint8_t conditionBits = 0;
    std::uint8_t elements = 0;  // read one by one, by subindex, and shown as one value
};

// Entries are numbered objects, too. Their elements are made in this order.
struct CManagementList {
    const OLECHAR* section;
    const OLECHAR* entry;
    std::span<const CManagementField> fields;
};

namespace ManagementTables {

inline constexpr CCffField SM_AGENT{SmOdDirectory, u"SmAgentStartingOdIndex"};
inline constexpr CCffField SM_SCHEDULING{SmOdDirectory, u"SyncAndSchedulingStartingOdIndex"};
inline constexpr CCffField SM_ADDRESS{SmOdDirectory, u"AddressAssignmentStartingOdIndex"};
inline constexpr CCffField SM_BLOCK_SCHEDULE{SmOdDirectory, u"FbScheduleStartingOdIndex"};
inline constexpr CCffField VCR_LIST{NmOdDirectory, u"VcrListOdIndex"};
inline constexpr CCffField DLME_BASIC{NmOdDirectory, u"DlmeBasicOdIndex"};
inline constexpr CCffField LINK_MASTER{NmOdDirectory, u"DlmeLinkMasterOdIndex"};
inline constexpr CCffField LINK_SCHEDULE{NmOdDirectory, u"LinkScheduleListOdIndex"};
inline constexpr CCffField PLME_BASIC{NmOdDirectory, u"PlmeBasicOdIndex"};

inline constexpr CCffField BASIC_STATISTICS{NmRestrictions, u"BasicStatisticsSupportedFlag"};
inline constexpr CCffField LINK_MASTER_ABILITIES{NmRestrictions, u"DlmeLinkMasterCapabilitiesVariable"};

// clang-format off
inline constexpr CManagementObject OBJECTS[] = {
    {u"SMIB/SmAgent", SM_AGENT, 1, 1, {{u"T1", u"t1", Number, 4}}},
    {u"SMIB/SmAgent", SM_AGENT, 2, 1, {{u"T2", u"t2", Number, 4}}},
    {u"SMIB/SmAgent", SM_AGENT, 3, 10, {{u"T3", u"t3", Number, 4}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 0, 10, {{u"fftypes:CurrentTime", u"timeValue", Hex, 8}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 1, 10, {{u"LocalTimeDiff", u"localTimeDiff", SignedNumber, 4}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 2, 10, {{u"ApplicationClockSyncInterval", u"applicationClockSyncInterval", Number, 1}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 3, 10, {{u"TimeLastReceived", u"timeLastReceived", Hex, 8}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 4, 10, {{u"PrimaryApplicationTimePublisher", u"primaryApplicationTimePublisher", Number, 1}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 5, 10, {{u"TimePublisherAddress", u"timePublisherAddress", Number, 1}}},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 7, 10, {{u"fftypes:MacrocycleDuration", u"macroCycleDuration", Number, 4}}},
    {u"SMIB/AddressAssignment", SM_ADDRESS, 0, 10, {{u"fftypes:DeviceId", u"devID", Text, 32}}},
    {u"SMIB/AddressAssignment", SM_ADDRESS, 1, 10, {{u"fftypes:PdTag", u"fdt:tag", Text, 32}}},
    {u"SMIB/AddressAssignment", SM_ADDRESS, 2, 20, {{u"fftypes:OperationalPowerup", u"operationalPowerup", Flag, 1}}},
    {u"SMIB/FbSchedule", SM_BLOCK_SCHEDULE, 0, 30, {{u"Version", u"fftypes:versionNumber", Octets}}},

    {u"NMIB/VcrList", VCR_LIST, 0, 50, {{u"ListControl", u"listControl", Number, 1}}},
    {u"NMIB/VcrList/ListCharacteristics", VCR_LIST, 1, 50, {
        {u"Version", u"fftypes:versionNumber", Hex, 4},
        {nullptr, nullptr, Skip, 4},
        {u"NumCurrentlyConfigured", u"numCurrentlyConfigured", Number, 2},
        {u"FirstUnconfiguredEntry", u"firstUnconfiguredEntry", Number, 2},
        {nullptr, nullptr, Skip, 2},
        {u"NumOfStatisticsEntries", u"numOfStatisticsEntries", Number, 2}}},

    {u"NMIB/DlmeBasic/DlmeBasicInfo", DLME_BASIC, 1, 60, {
        {u"SlotTime", u"slotTime", Number, 2},
        {u"PerDlpduPhlOverhead", u"perDlpduPhlOverhead", Number, 1},
        {u"MaxResponseDelay", u"maxResponseDelay", Number, 1},
        {u"ThisNode", u"thisNode", Number, 1},
        {u"ThisLink", u"thisLink", Number, 2},
        {u"MinInterPduDelay", u"minInterPduDelay", Number, 1},
        {u"TimeSyncClass", u"timeSyncClass", Number, 1},
        {u"PreambleExtension", u"preambleExtension", Number, 1},
        {u"PostTransGapExtension", u"postTransGapExtension", Number, 1},
        {u"MaxInterChanSignalSkew", u"maxInterChanSignalSkew", Number, 1}}},
    {u"NMIB/DlmeBasic/DlmeBasicStatistics", DLME_BASIC, 2, 60, {
        {u"NumOfDlpduTransmitted", u"numOfDlpduTransmitted", Number, 4},
        {u"NumOfGoodDlpduReceived", u"numOfGoodDlpduReceived", Number, 4},
        {u"NumOfPartialReceivedDlpdu", u"numOfPartialReceivedDlpdu", Number, 4},
        {u"NumOfFcsFailures", u"numOfFcsFailures", Number, 4},
        {u"NumOfNodeTimeOffsetDiscontinuousChanges", u"numOfNodeTimeOffsetDiscontinuousChanges", Number, 4}},
        BASIC_STATISTICS, 1},

    {u"NMIB/DlmeLinkMaster/DlmeLinkMasterInfo", LINK_MASTER, 1, 60, {
        {nullptr, nullptr, Skip, 1},
        {u"DefMinTokenDelegTime", u"defMinTokenDelegTime", Number, 2},
        {u"DefTokenHoldTime", u"defTokenHoldTime", Number, 2},
        {u"TargetTokenRotTime", u"targetTokenRotTime", Number, 2},
        {u"LinkMaintTokHoldTime", u"linkMaintTokHoldTime", Number, 2},
        {u"TimeDistributionPeriod", u"timeDistributionPeriod", Number, 4},
        {u"MaximumInactivityToClaimLasDelay", u"maximumInactivityToClaimLasDelay", Number, 2},
        {u"LasDatabaseStatusSpduDistributionPeriod", u"lasDatabaseStatusSpduDistributionPeriod", Number, 2}}},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 2, 60, {{u"PrimaryLinkMasterFlag", u"primaryLinkMasterFlag", Flag, 1}}},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 3, 60, {{u"LiveListStatusArray", u"liveListStatusArray", Octets}}},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 4, 60, {{u"MaxTokenHoldTime", u"maxTokenHoldTime", Octets}}, {}, 0, 8},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 5, 60, {{u"BootOperatFunctionalClass", u"bootOperatFunctionalClass", Number, 1}}},
#define LINK_SETTINGS                                                  \
    {{u"SlotTime", u"slotTime", Number, 2},                            \
     {u"PerDlpduPhlOverhead", u"perDlpduPhlOverhead", Number, 1},      \
     {u"MaxResponseDelay", u"maxResponseDelay", Number, 1},            \
     {u"FirstUnpolledNodeId", u"firstUnpolledNodeId", Number, 1},      \
     {u"ThisLink", u"thisLink", Number, 2},                            \
     {u"MinInterPduDelay", u"minInterPduDelay", Number, 1},            \
     {u"NumConsecUnpolledNodeId", u"numConsecUnpolledNodeId", Number, 1}, \
     {u"PreambleExtension", u"preambleExtension", Number, 1},          \
     {u"PostTransGapExtension", u"postTransGapExtension", Number, 1},  \
     {u"MaxInterChanSignalSkew", u"maxInterChanSignalSkew", Number, 1}, \
     {u"TimeSyncClass", u"timeSyncClass", Number, 1}}
    {u"NMIB/DlmeLinkMaster/DlmeCurrentLinkSettings/DlmeLinkSettings", LINK_MASTER, 6, 60, LINK_SETTINGS},
    {u"NMIB/DlmeLinkMaster/DlmeConfiguredLinkSettings/DlmeLinkSettings", LINK_MASTER, 7, 60, LINK_SETTINGS},
#undef LINK_SETTINGS
    {u"NMIB/DlmeLinkMaster/DlmeLinkMasterStatistics", LINK_MASTER, 8, 60, {
        {u"NumLasRoleDelegOrClaimOrDelegTokenHoldTimeout", u"numLasRoleDelegOrClaimOrDelegTokenHoldTimeout", Number, 2}},
        LINK_MASTER_ABILITIES, 1},
    {u"NMIB/DlmeLinkMaster/LastValues", LINK_MASTER, 9, 60, {
        {u"FrameControlOctetN", u"frameControlOctetN", Octets, 1},
        {u"AddressSubfieldsN", u"addressSubfieldsN", Octets, 8},
        {u"FrameControlOctetNminus1", u"frameControlOctetNminus1", Octets, 1},
        {u"AddressSubfieldsNminus1", u"addressSubfieldsNminus1", Octets, 8},
        {u"FrameControlOctetNminus2", u"frameControlOctetNminus2", Octets, 1},
        {u"AddressSubfieldsNminus2", u"addressSubfieldsNminus2", Octets, 8},
        {u"FrameControlOctetNminus3", u"frameControlOctetNminus3", Octets, 1},
        {u"AddressSubfieldsNminus3", u"addressSubfieldsNminus3", Octets, 8}},
        LINK_MASTER_ABILITIES, 2},

    {u"NMIB/LinkScheduleList", LINK_SCHEDULE, 0, 60, {{u"LinkScheduleActivation", u"fftypes:scheduleActivation", Number, 2}}},
    {u"NMIB/LinkScheduleList/LinkScheduleListCharacteristics", LINK_SCHEDULE, 1, 80, {
        {u"NumOfSchedules", u"numOfSchedules", Number, 1},
        {u"NumOfSubSchedulesPerSchedule", u"numOfSubSchedulesPerSchedule", Number, 1},
        {u"ActiveScheduleVersion", u"fftypes:versionNumber", Hex, 2},
        {u"ActiveScheduleOdIndex", u"fdt:index", Number, 2},
        {u"ActiveScheduleStartingTime", u"activeScheduleStartingTime", Hex, 8}}},

    {u"NMIB/PlmeBasic", PLME_BASIC, 1, 80, {{u"ChannelStates", u"channelStates", Octets, 8}}},
    {u"NMIB/PlmeBasic/PlmeBasicInfo", PLME_BASIC, 2, 80, {
        {u"InterfaceMode", u"interfaceMode", Number, 1},
        {u"LoopBackMode", u"loopBackMode", Number, 1},
        {u"XmitEnabled", u"xmitEnabled", Number, 1},
        {u"RcvEnabled", u"rcvEnabled", Number, 1},
        {u"PreferredReceiveChannel", u"preferredReceiveChannel", Number, 1},
        {u"MediaTypeSelected", u"mediaTypeSelected", Number, 1},
        {u"ReceiveSelect", u"receiveSelect", Number, 1}}},
};

inline constexpr CManagementField BLOCK_START[] = {
    {u"StartTimeOffset", u"startTimeOffset", Number, 4},
    {u"FbObjectIndex", u"fdt:index", Number, 2},
    {u"fftypes:VfdRef", u"vfdRef", Number, 4},
};
inline constexpr CManagementField STATIC_VCR[] = {
    {u"FasArTypeAndRole", u"fasArTypeAndRole", Octets, 1},
    {u"FasDllLocalAddr", u"fasDllLocalAddr", Number, 4},
    {u"FasDllConfiguredRemoteAddr", u"fasDllConfiguredRemoteAddr", Number, 4},
    {u"FasDllSDAP", u"fasDllSDAP", Number, 1},
    {u"FasDllMaxConfirmDelayOnConnect", u"fasDllMaxConfirmDelayOnConnect", Number, 2},
    {u"FasDllMaxConfirmDelayOnData", u"fasDllMaxConfirmDelayOnData", Number, 2},
    {u"FasDllMaxDlsduSize", u"fasDllMaxDlsduSize", Number, 2},
    {u"FasDllResidualActivitySupported", u"fasDllResidualActivitySupported", Flag, 1},
    {u"FasDllTimelinessClass", u"fasDllTimelinessClass", Octets, 1},
    {u"FasDllPublisherTimeWindowSize", u"fasDllPublisherTimeWindowSize", Number, 2},
    {u"FasDllPublisherSynchronizingDlcep", u"fasDllPublisherSynchronizingDlcep", Number, 4},
    {u"FasDllSubscriberTimeWindowSize", u"fasDllSubscriberTimeWindowSize", Number, 2},
    {u"FasDllSubscriberSynchronizingDlcep", u"fasDllSubscriberSynchronizingDlcep", Number, 4},
    {u"FmsVfdId", u"fmsVfdId", Number, 4},
    {u"FmsMaxOutstandingServicesCalling", u"fmsMaxOutstandingServicesCalling", Number, 1},
    {u"FmsMaxOutstandingServicesCalled", u"fmsMaxOutstandingServicesCalled", Number, 1},
    {u"FmsFeaturesSupported", u"fftypes:fmsFeaturesSupported", Octets, 8},
};
inline constexpr CManagementField DYNAMIC_VCR[] = {
    {u"FmsState", u"fmsState", Number, 1},
    {u"FmsActualMaxOutstandingServicesCalling", u"fmsActualMaxOutstandingServicesCalling", Number, 1},
    {u"FmsActualMaxOutstandingServicesCalled", u"fmsActualMaxOutstandingServicesCalled", Number, 1},
    {u"FmsOutstandingServicesCounterCalling", u"fmsOutstandingServicesCounterCalling", Number, 1},
    {u"FmsOutstandingServicesCounterCalled", u"fmsOutstandingServicesCounterCalled", Number, 1},
    {u"FasState", u"fasState", Number, 1},
    {u"FasDllActualRemoteAddress", u"fasDllActualRemoteAddress", Number, 4},
    {u"FasDllMaxSendingQueueDepth", u"fasDllMaxSendingQueueDepth", Number, 1},
    {u"FasDllMaxReceivingQueueDepth", u"fasDllMaxReceivingQueueDepth", Number, 1},
};
inline constexpr CManagementField VCR_STATISTICS[] = {
    {u"VcrStaticEntryOdIndex", u"fdt:index", Number, 2},
    {u"ClearVcrStatistics", u"clearVcrStatistics", Flag, 1},
    {u"FasNumOfAbortsCtr", u"fasNumOfAbortsCtr", Number, 2},
    {u"FasLocallyGeneratedLastAborted", u"fasLocallyGeneratedLastAborted", Flag, 1},
    {u"FasReasonLastAborted", u"fasReasonLastAborted", Number, 2},
    {u"DllNumOfDtPdusSent", u"dllNumOfDtPdusSent", Number, 2},
    {u"DllNumOfDtPdusReceived", u"dllNumOfDtPdusReceived", Number, 2},
    {u"DllNumOfDlDataTransferTimeoutFailures", u"dllNumOfDlDataTransferTimeoutFailures", Number, 2},
    {u"DllNumOfRcvrQuFullDlDataFailures", u"dllNumOfRcvrQuFullDlDataFailures", Number, 2},
};
inline constexpr CManagementField SCHEDULE[] = {
    {u"Version", u"fftypes:versionNumber", Hex, 2},
    {u"fftypes:MacrocycleDuration", u"macroCycleDuration", Number, 4},
    {u"TimeResolution", u"timeResolution", Number, 2},
};
inline constexpr CManagementField SCHEDULE_DOMAIN[] = {{nullptr, u"fftypes:domain", Octets}};  // of the entry itself
inline constexpr CManagementField WIRE_STATISTICS[] = {
    {u"ChannelNumber", u"channelNumber", Number, 1},
    {u"TotalGoodMsgsSent", u"totalGoodMsgsSent", Number, 4},
    {u"TotalGoodMsgsRcvd", u"totalGoodMsgsRcvd", Number, 4},
    {u"NumOfJabberFaults", u"numOfJabberFaults", Number, 2},
    {u"NumOfInternAndJabberFaults", u"numOfInternAndJabberFaults", Number, 2},
    {u"NumEndActivityBeforeEndData", u"numEndActivityBeforeEndData", Number, 2},
};
// clang-format on

inline constexpr CManagementList BLOCK_STARTS{u"SMIB/FbSchedule/ListOfFbStartEntries", u"FbStartEntry",
                                              BLOCK_START};
inline constexpr CManagementList STATIC_VCRS{u"NMIB/VcrList/ListOfVcrStaticEntries", u"VcrStaticEntry",
                                             STATIC_VCR};
inline constexpr CManagementList DYNAMIC_VCRS{u"NMIB/VcrList/ListOfVcrDynamicEntries", u"VcrDynamicEntry",
                                              DYNAMIC_VCR};
inline constexpr CManagementList STATISTICS_VCRS{u"NMIB/VcrList/ListOfVcrStatisticsEntries",
                                                 u"VcrStatisticsEntry", VCR_STATISTICS};
inline constexpr CManagementList SCHEDULES{u"NMIB/LinkScheduleList/ListOfScheduleDescriptors",
                                           u"ScheduleDescriptor", SCHEDULE};
inline constexpr CManagementList SCHEDULE_DOMAINS{u"NMIB/LinkScheduleList/ListOfScheduleDomains",
                                                  u"ScheduleDomain", SCHEDULE_DOMAIN};
inline constexpr CManagementList WIRES{u"NMIB/ListOfMmeWireStatistics", u"MmeWireStatistics",
                                       WIRE_STATISTICS};

}  // namespace ManagementTables
