// What the device manages of its place on the bus: the records that the DTM keeps, and how these and the
// values of the capabilities file are shown in the bus-management document. All places are below its element
// H1NmaVfd.
#pragma once

#include <iterator>
#include <optional>

#include "DeviceModel/ParameterTypes.h"
#include "FF/CffTables.h"

// How a value of the capabilities file is written.
enum class ManagementForm : std::uint8_t {
    // The form of a row that names none, such as MaxDlsapAddressesSupported.
    Number,
    Flag,     // 0 or 1
    Hex,      // lower-case, with all digits
    // Only FmsFeaturesSupported has this form; the other hexadecimal values are single numbers.
    HexPair,  // both numbers of the value
    Text,
};

// ---- From the capabilities file

struct CCapabilityValue {
    // The path starts below H1NmaVfd, with its steps parted by slashes. Several rows can name the
    // same section, and each then adds one element to it.
    const OLECHAR* section;
    // Carries its namespace prefix where it has one, as fftypes:SmSupport does. The prefix is part
    // of the name and cannot be left out.
    const OLECHAR* element;
    // Cannot be derived from the element: Version and IecVersion both keep their value in
    // fftypes:versionNumber.
    const OLECHAR* attribute;
    // The spelling in the file can differ from that in the document. MaxDlsapAddressesSupported is
    // read from MaxDlsapAddressSupported, and NumOfChannels from NumberOfChannels, so a change on
    // one side must not be copied to the other.
    CCffField field;
    ManagementForm form = ManagementForm::Number;
    // Set for the rows of ListCharacteristics and for MaxSchedulingOverhead. Their sections are
    // filled from two sides: the records VCR_LIST_CHARACTERISTICS and LINK_MASTER_INFO supply the
    // other values there.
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

// One value of a record. Records come from the device as the fields follow each other, numbers with their
// most significant byte first.
struct CManagementField {
    // Ids do not repeat between the records listed in RECORDS, and the highest is 191, so a byte
    // is enough. The numbers 85 to 95, 111 and 121 belong to no field.
    std::uint8_t id;  // of the parameter that keeps the value; 0: none does
    // Also settles how many bytes a number takes from the record, and so where the next field
    // begins. A wrong type here shifts all the fields behind it.
    DataType type;
    // With neither element nor attribute the field is not shown, but it must stay in its record,
    // because its bytes lie in front of the next field. With an attribute alone, as in
    // SCHEDULE_DOMAIN, the value goes to the entry itself.
    const OLECHAR* element = nullptr;  // what shows the value in the document
    // An element without an attribute, as in STACK_CAPABILITIES, only gives the field a name.
    const OLECHAR* attribute = nullptr;
    // Of texts and octets; 0 octets: all that is left. Of an array it is that of an element: it has eight,
    // and the parameter in front of it is their pattern.
    std::uint8_t length = 0;
    // The number of digits follows from the type: a TYPE_UINT16 of 18 is 0012, and a TYPE_UINT32
    // has eight digits.
    bool isVersion = false;  // shown with all hexadecimal digits
};
using CManagementRecord = std::span<const CManagementField>;

// Multiplies the length of an array field: MAX_TOKEN_HOLD_TIME has 8 elements of 64 octets, 512 in
// all, and CHANNEL_STATES has 8 of one octet.
inline constexpr std::uint8_t ARRAY_ELEMENTS = 8;

namespace ManagementTables {

// clang-format off
inline constexpr CManagementField STACK_CAPABILITIES[] = {  // known by name, not shown
    {1, TYPE_OCTET_STRING, u"FasArTypeAndRoleSupported", nullptr, 4},
    {2, TYPE_UINT16, u"MaxDlsapAddressesSupported"},
    {3, TYPE_UINT16, u"MaxDlcepAddressesSupported"},
    {4, TYPE_UINT8, u"DlcepDeliveryFeaturesSupported"},
    {5, TYPE_UINT16, u"VersionOfNmSpecSupported"},
    {6, TYPE_UINT16, u"AgentFunctionsSupported"},
    {7, TYPE_BIT_STRING, u"FmsFeaturesSupported", nullptr, 8},
};
// A record of a single field, because the object at offset 0 of the list holds nothing but this
// number.
inline constexpr CManagementField VCR_LIST_CONTROL[] = {{66, TYPE_UINT8, u"ListControl", u"listControl"}};
// The four fields without names are shown from CAPABILITIES instead, yet they hold the places of
// the others: Version takes bytes 0 to 3 and the two numbers behind it bytes 4 to 7, so
// NumCurrentlyConfigured begins at byte 8. The fields 21 and 25 are also the counts that
// NUMBER_OF_VCRS and NUMBER_OF_VCR_STATISTICS point to.
inline constexpr CManagementField VCR_LIST_CHARACTERISTICS[] = {
    {18, TYPE_UINT32, u"Version", u"fftypes:versionNumber", 0, true},
    {19, TYPE_UINT16},
    {20, TYPE_UINT16},
    {21, TYPE_UINT16, u"NumCurrentlyConfigured", u"numCurrentlyConfigured"},
    {22, TYPE_UINT16, u"FirstUnconfiguredEntry", u"firstUnconfiguredEntry"},
    {23, TYPE_BOOLEAN},
    {24, TYPE_OCTET_STRING, nullptr, nullptr, 1},
    {25, TYPE_UINT16, u"NumOfStatisticsEntries", u"numOfStatisticsEntries"},
};
// The same record serves every entry of STATIC_VCRS. FasArTypeAndRole and FasDllTimelinessClass
// need their length of 1: with 0 they would take all the octets that are left, and nothing would
// remain for the fields behind them.
inline constexpr CManagementField VCR_STATIC_ENTRY[] = {
    {135, TYPE_OCTET_STRING, u"FasArTypeAndRole", u"fasArTypeAndRole", 1},
    {136, TYPE_UINT32, u"FasDllLocalAddr", u"fasDllLocalAddr"},
    {137, TYPE_UINT32, u"FasDllConfiguredRemoteAddr", u"fasDllConfiguredRemoteAddr"},
    {138, TYPE_UINT8, u"FasDllSDAP", u"fasDllSDAP"},
    {139, TYPE_UINT16, u"FasDllMaxConfirmDelayOnConnect", u"fasDllMaxConfirmDelayOnConnect"},
    {140, TYPE_UINT16, u"FasDllMaxConfirmDelayOnData", u"fasDllMaxConfirmDelayOnData"},
    {141, TYPE_UINT16, u"FasDllMaxDlsduSize", u"fasDllMaxDlsduSize"},
    {142, TYPE_BOOLEAN, u"FasDllResidualActivitySupported", u"fasDllResidualActivitySupported"},
    {143, TYPE_OCTET_STRING, u"FasDllTimelinessClass", u"fasDllTimelinessClass", 1},
    {144, TYPE_UINT16, u"FasDllPublisherTimeWindowSize", u"fasDllPublisherTimeWindowSize"},
    {145, TYPE_UINT32, u"FasDllPublisherSynchronizingDlcep", u"fasDllPublisherSynchronizingDlcep"},
    {146, TYPE_UINT16, u"FasDllSubscriberTimeWindowSize", u"fasDllSubscriberTimeWindowSize"},
    {147, TYPE_UINT32, u"FasDllSubscriberSynchronizingDlcep", u"fasDllSubscriberSynchronizingDlcep"},
    {148, TYPE_UINT32, u"FmsVfdId", u"fmsVfdId"},
    {149, TYPE_UINT8, u"FmsMaxOutstandingServicesCalling", u"fmsMaxOutstandingServicesCalling"},
    {150, TYPE_UINT8, u"FmsMaxOutstandingServicesCalled", u"fmsMaxOutstandingServicesCalled"},
    {151, TYPE_BIT_STRING, u"FmsFeaturesSupported", u"fftypes:fmsFeaturesSupported", 64},
};
// Belongs to the entries of DYNAMIC_VCRS, which are made when the document lacks them. The order
// of the fields is therefore both that of the bytes and that of the new elements.
inline constexpr CManagementField VCR_DYNAMIC_ENTRY[] = {
    {152, TYPE_UINT8, u"FmsState", u"fmsState"},
    {153, TYPE_UINT8, u"FmsActualMaxOutstandingServicesCalling", u"fmsActualMaxOutstandingServicesCalling"},
    {154, TYPE_UINT8, u"FmsActualMaxOutstandingServicesCalled", u"fmsActualMaxOutstandingServicesCalled"},
    {155, TYPE_UINT8, u"FmsOutstandingServicesCounterCalling", u"fmsOutstandingServicesCounterCalling"},
    {156, TYPE_UINT8, u"FmsOutstandingServicesCounterCalled", u"fmsOutstandingServicesCounterCalled"},
    {157, TYPE_UINT8, u"FasState", u"fasState"},
    {158, TYPE_UINT32, u"FasDllActualRemoteAddress", u"fasDllActualRemoteAddress"},
    {159, TYPE_UINT8, u"FasDllMaxSendingQueueDepth", u"fasDllMaxSendingQueueDepth"},
    {160, TYPE_UINT8, u"FasDllMaxReceivingQueueDepth", u"fasDllMaxReceivingQueueDepth"},
};
// The first field shows its value in fdt:index, not in an attribute named after the element, so
// the names must be given in pairs.
inline constexpr CManagementField VCR_STATISTICS_ENTRY[] = {
    {161, TYPE_UINT16, u"VcrStaticEntryOdIndex", u"fdt:index"},
    {162, TYPE_BOOLEAN, u"ClearVcrStatistics", u"clearVcrStatistics"},
    {163, TYPE_UINT16, u"FasNumOfAbortsCtr", u"fasNumOfAbortsCtr"},
    {164, TYPE_BOOLEAN, u"FasLocallyGeneratedLastAborted", u"fasLocallyGeneratedLastAborted"},
    {165, TYPE_UINT16, u"FasReasonLastAborted", u"fasReasonLastAborted"},
    {166, TYPE_UINT16, u"DllNumOfDtPdusSent", u"dllNumOfDtPdusSent"},
    {167, TYPE_UINT16, u"DllNumOfDtPdusReceived", u"dllNumOfDtPdusReceived"},
    {168, TYPE_UINT16, u"DllNumOfDlDataTransferTimeoutFailures", u"dllNumOfDlDataTransferTimeoutFailures"},
    {169, TYPE_UINT16, u"DllNumOfRcvrQuFullDlDataFailures", u"dllNumOfRcvrQuFullDlDataFailures"},
};
// Kept but not shown from here: no row of OBJECTS reads this record, and those of its group begin
// at offset 1. The section DlmeBasicCharacteristics gets its four values from CAPABILITIES.
inline constexpr CManagementField DLME_BASIC_CHARACTERISTICS[] = {
    {67, TYPE_UINT8},
    {68, TYPE_BOOLEAN},
    {69, TYPE_UINT8},
    {70, TYPE_OCTET_STRING, nullptr, nullptr, 4},
};
// The fields are 12 bytes together. SlotTime takes two and the next three fields one each, so
// ThisLink begins at byte 5. LINK_SETTINGS has many of the same names in another order, and
// neither record can stand in for the other.
inline constexpr CManagementField DLME_BASIC_INFO[] = {
    {8, TYPE_UINT16, u"SlotTime", u"slotTime"},
    {9, TYPE_UINT8, u"PerDlpduPhlOverhead", u"perDlpduPhlOverhead"},
    {10, TYPE_UINT8, u"MaxResponseDelay", u"maxResponseDelay"},
    {11, TYPE_UINT8, u"ThisNode", u"thisNode"},
    {12, TYPE_UINT16, u"ThisLink", u"thisLink"},
    {13, TYPE_UINT8, u"MinInterPduDelay", u"minInterPduDelay"},
    {14, TYPE_UINT8, u"TimeSyncClass", u"timeSyncClass"},
    {15, TYPE_UINT8, u"PreambleExtension", u"preambleExtension"},
    {16, TYPE_UINT8, u"PostTransGapExtension", u"postTransGapExtension"},
    {17, TYPE_UINT8, u"MaxInterChanSignalSkew", u"maxInterChanSignalSkew"},
};
// Five numbers of four bytes, 20 in all. The object is asked for only when the flag
// BasicStatisticsSupportedFlag of the capabilities file is set.
inline constexpr CManagementField DLME_BASIC_STATISTICS[] = {
    {71, TYPE_UINT32, u"NumOfDlpduTransmitted", u"numOfDlpduTransmitted"},
    {72, TYPE_UINT32, u"NumOfGoodDlpduReceived", u"numOfGoodDlpduReceived"},
    {73, TYPE_UINT32, u"NumOfPartialReceivedDlpdu", u"numOfPartialReceivedDlpdu"},
    {74, TYPE_UINT32, u"NumOfFcsFailures", u"numOfFcsFailures"},
    {75, TYPE_UINT32, u"NumOfNodeTimeOffsetDiscontinuousChanges", u"numOfNodeTimeOffsetDiscontinuousChanges"},
};
// Like DLME_BASIC_CHARACTERISTICS without a row in OBJECTS: the document shows
// DlmeLinkMasterCapabilities from the capabilities file. The same value there decides whether
// LINK_MASTER_STATISTICS and LAST_VALUES are read.
inline constexpr CManagementField LINK_MASTER_CAPABILITIES[] = {{76, TYPE_OCTET_STRING, nullptr, nullptr, 1}};
// This record and the three below it each describe an object of their own, at the offsets 2 to 5
// of the group, though all four are shown in the one section DlmeLinkMaster.
inline constexpr CManagementField PRIMARY_LINK_MASTER_FLAG[] = {{105, TYPE_BOOLEAN, u"PrimaryLinkMasterFlag", u"primaryLinkMasterFlag"}};
// The length is in octets, so the whole field has 256 bits.
inline constexpr CManagementField LIVE_LIST_STATUS[] = {{120, TYPE_OCTET_STRING, u"LiveListStatusArray", u"liveListStatusArray", 32}};
// The pattern of the elements is parameter 121, which for this reason appears in no record. The
// number in front of an array must stay free.
inline constexpr CManagementField MAX_TOKEN_HOLD_TIME[] = {{122, TYPE_FF_VALUE_ARRAY, u"MaxTokenHoldTime", u"maxTokenHoldTime", 64}};
inline constexpr CManagementField BOOT_FUNCTIONAL_CLASS[] = {{123, TYPE_UINT8, u"BootOperatFunctionalClass", u"bootOperatFunctionalClass"}};
// The first field is shown as MaxSchedulingOverhead from CAPABILITIES. It still takes byte 0, so
// DefMinTokenDelegTime begins at byte 1; without it each number of two bytes would be put together
// from halves of two neighbours.
inline constexpr CManagementField LINK_MASTER_INFO[] = {
    {77, TYPE_UINT8},
    {78, TYPE_UINT16, u"DefMinTokenDelegTime", u"defMinTokenDelegTime"},
    {79, TYPE_UINT16, u"DefTokenHoldTime", u"defTokenHoldTime"},
    {80, TYPE_UINT16, u"TargetTokenRotTime", u"targetTokenRotTime"},
    {81, TYPE_UINT16, u"LinkMaintTokHoldTime", u"linkMaintTokHoldTime"},
    {82, TYPE_UINT32, u"TimeDistributionPeriod", u"timeDistributionPeriod"},
    {83, TYPE_UINT16, u"MaximumInactivityToClaimLasDelay", u"maximumInactivityToClaimLasDelay"},
    {84, TYPE_UINT16, u"LasDatabaseStatusSpduDistributionPeriod", u"lasDatabaseStatusSpduDistributionPeriod"},
};
// Two rows of OBJECTS use this record, for the current settings at offset 6 and for the configured
// ones at offset 7. The layout and the ids 124 to 134 are the same for both; only the section
// tells them apart.
inline constexpr CManagementField LINK_SETTINGS[] = {
    {124, TYPE_UINT16, u"SlotTime", u"slotTime"},
    {125, TYPE_UINT8, u"PerDlpduPhlOverhead", u"perDlpduPhlOverhead"},
    {126, TYPE_UINT8, u"MaxResponseDelay", u"maxResponseDelay"},
    {127, TYPE_UINT8, u"FirstUnpolledNodeId", u"firstUnpolledNodeId"},
    {128, TYPE_UINT16, u"ThisLink", u"thisLink"},
    {129, TYPE_UINT8, u"MinInterPduDelay", u"minInterPduDelay"},
    {130, TYPE_UINT8, u"NumConsecUnpolledNodeId", u"numConsecUnpolledNodeId"},
    {131, TYPE_UINT8, u"PreambleExtension", u"preambleExtension"},
    {132, TYPE_UINT8, u"PostTransGapExtension", u"postTransGapExtension"},
    {133, TYPE_UINT8, u"MaxInterChanSignalSkew", u"maxInterChanSignalSkew"},
    {134, TYPE_UINT8, u"TimeSyncClass", u"timeSyncClass"},
};
// Read only when the capabilities of the link master have bit 1.
inline constexpr CManagementField LINK_MASTER_STATISTICS[] = {{104, TYPE_UINT16, u"NumLasRoleDelegOrClaimOrDelegTokenHoldTimeout", u"numLasRoleDelegOrClaimOrDelegTokenHoldTimeout"}};
// Four pairs of one octet and eight octets, from N back to N minus 3. A pair takes 9 bytes, so the
// second begins at byte 9 and the whole record has 36. Read only when the capabilities of the link
// master have bit 2.
inline constexpr CManagementField LAST_VALUES[] = {
    {96, TYPE_OCTET_STRING, u"FrameControlOctetN", u"frameControlOctetN", 1},
    {97, TYPE_OCTET_STRING, u"AddressSubfieldsN", u"addressSubfieldsN", 8},
    {98, TYPE_OCTET_STRING, u"FrameControlOctetNminus1", u"frameControlOctetNminus1", 1},
    {99, TYPE_OCTET_STRING, u"AddressSubfieldsNminus1", u"addressSubfieldsNminus1", 8},
    {100, TYPE_OCTET_STRING, u"FrameControlOctetNminus2", u"frameControlOctetNminus2", 1},
    {101, TYPE_OCTET_STRING, u"AddressSubfieldsNminus2", u"addressSubfieldsNminus2", 8},
    {102, TYPE_OCTET_STRING, u"FrameControlOctetNminus3", u"frameControlOctetNminus3", 1},
    {103, TYPE_OCTET_STRING, u"AddressSubfieldsNminus3", u"addressSubfieldsNminus3", 8},
};
inline constexpr CManagementField SCHEDULE_ACTIVATION[] = {{170, TYPE_UINT16, u"LinkScheduleActivation", u"fftypes:scheduleActivation"}};
// NumOfSchedules, parameter 171, is what NUMBER_OF_SCHEDULES points to. ActiveScheduleVersion is
// marked as a version and so has four hexadecimal digits, while ActiveScheduleOdIndex, of the same
// type, is shown as a plain number.
inline constexpr CManagementField SCHEDULE_LIST_CHARACTERISTICS[] = {
    {171, TYPE_UINT8, u"NumOfSchedules", u"numOfSchedules"},
    {172, TYPE_UINT8, u"NumOfSubSchedulesPerSchedule", u"numOfSubSchedulesPerSchedule"},
    {173, TYPE_UINT16, u"ActiveScheduleVersion", u"fftypes:versionNumber", 0, true},
    {174, TYPE_UINT16, u"ActiveScheduleOdIndex", u"fdt:index"},
    {175, TYPE_FF_TIME_VALUE, u"ActiveScheduleStartingTime", u"activeScheduleStartingTime"},
};
// The element has MacrocycleDuration and its attribute macroCycleDuration, with a different
// capital C. Both are names of the document and must be kept as they are written.
inline constexpr CManagementField SCHEDULE_DESCRIPTOR[] = {
    {176, TYPE_UINT16, u"Version", u"fftypes:versionNumber", 0, true},
    {177, TYPE_UINT32, u"fftypes:MacrocycleDuration", u"macroCycleDuration"},
    {178, TYPE_UINT16, u"TimeResolution", u"timeResolution"},
};
// Eight elements of one octet each. Their pattern is parameter 111, the free number between
// PLME_BASIC_CHARACTERISTICS and this field.
inline constexpr CManagementField CHANNEL_STATES[] = {{112, TYPE_FF_VALUE_ARRAY, u"ChannelStates", u"channelStates", 1}};
// Five fields without names, in the place of the five values that CAPABILITIES shows in
// PlmeBasicCharacteristics. The object is not in OBJECTS, where the rows of this group begin at
// offset 1.
inline constexpr CManagementField PLME_BASIC_CHARACTERISTICS[] = {
    {106, TYPE_OCTET_STRING, nullptr, nullptr, 1},
    {107, TYPE_OCTET_STRING, nullptr, nullptr, 8},
    {108, TYPE_UINT16},
    {109, TYPE_UINT8},
    {110, TYPE_UINT8},
};
// Seven single bytes, so the place of a field in the list is also its place in the record.
inline constexpr CManagementField PLME_BASIC_INFO[] = {
    {113, TYPE_UINT8, u"InterfaceMode", u"interfaceMode"},
    {114, TYPE_UINT8, u"LoopBackMode", u"loopBackMode"},
    {115, TYPE_UINT8, u"XmitEnabled", u"xmitEnabled"},
    {116, TYPE_UINT8, u"RcvEnabled", u"rcvEnabled"},
    {117, TYPE_UINT8, u"PreferredReceiveChannel", u"preferredReceiveChannel"},
    {118, TYPE_UINT8, u"MediaTypeSelected", u"mediaTypeSelected"},
    {119, TYPE_UINT8, u"ReceiveSelect", u"receiveSelect"},
};
// One record for each entry of WIRES. ChannelNumber comes first and takes one byte, so the
// counters of four bytes begin at byte 1 and byte 5.
inline constexpr CManagementField WIRE_STATISTICS[] = {
    {179, TYPE_UINT8, u"ChannelNumber", u"channelNumber"},
    {180, TYPE_UINT32, u"TotalGoodMsgsSent", u"totalGoodMsgsSent"},
    {181, TYPE_UINT32, u"TotalGoodMsgsRcvd", u"totalGoodMsgsRcvd"},
    {182, TYPE_UINT16, u"NumOfJabberFaults", u"numOfJabberFaults"},
    {183, TYPE_UINT16, u"NumOfInternAndJabberFaults", u"numOfInternAndJabberFaults"},
    {184, TYPE_UINT16, u"NumEndActivityBeforeEndData", u"numEndActivityBeforeEndData"},
};
// A time is kept as a value of its own type and not as a number, as are TIME_LAST_RECEIVED and
// ActiveScheduleStartingTime.
inline constexpr CManagementField CURRENT_TIME[] = {{185, TYPE_FF_TIME_VALUE, u"fftypes:CurrentTime", u"timeValue"}};
inline constexpr CManagementField TIME_LAST_RECEIVED[] = {{186, TYPE_FF_TIME_VALUE, u"TimeLastReceived", u"timeLastReceived"}};
// The text has a fixed length of 32 octets, as PD_TAG has.
inline constexpr CManagementField DEVICE_ID[] = {{187, TYPE_FF_VISIBLE_STRING, u"fftypes:DeviceId", u"devID", 32}};
inline constexpr CManagementField PD_TAG[] = {{188, TYPE_FF_VISIBLE_STRING, u"fftypes:PdTag", u"fdt:tag", 32}};
// One entry of BLOCK_STARTS. The names of the attributes again differ from those of the elements:
// FbObjectIndex is shown in fdt:index.
inline constexpr CManagementField BLOCK_START[] = {
    {189, TYPE_UINT32, u"StartTimeOffset", u"startTimeOffset"},
    {190, TYPE_UINT16, u"FbObjectIndex", u"fdt:index"},
    {191, TYPE_UINT32, u"fftypes:VfdRef", u"vfdRef"},
};
// None of these fields has a name, as the values are kept and not shown. The types still matter,
// above all the signed ones. The last nine fields are three times the same group: TYPE_UINT16,
// TYPE_INT16, TYPE_UINT32. Parameter 35, the first field of the first group, is the one that
// FIRST_DIRECTORY points to.
inline constexpr CManagementField DICTIONARY_DESCRIPTION[] = {  // object 0
    {26, TYPE_UINT16},
    {27, TYPE_UINT16},
    {28, TYPE_BOOLEAN},
    {29, TYPE_UINT8},
    {30, TYPE_BOOLEAN},
    {31, TYPE_INT16},
    {32, TYPE_UINT32},
    {33, TYPE_UINT16},
    {34, TYPE_UINT32},
    {35, TYPE_UINT16},
    {36, TYPE_INT16},
    {37, TYPE_UINT32},
    {38, TYPE_UINT16},
    {39, TYPE_INT16},
    {40, TYPE_UINT32},
    {41, TYPE_UINT16},
    {42, TYPE_INT16},
    {43, TYPE_UINT32},
};
// 22 numbers of two bytes, 44 bytes in all, with ids that follow each other from 44 to 65.
inline constexpr CManagementField MANAGEMENT_DIRECTORY[] = {
    {44, TYPE_UINT16},
    {45, TYPE_UINT16},
    {46, TYPE_UINT16},
    {47, TYPE_UINT16},
    {48, TYPE_UINT16},
    {49, TYPE_UINT16},
    {50, TYPE_UINT16},
    {51, TYPE_UINT16},
    {52, TYPE_UINT16},
    {53, TYPE_UINT16},
    {54, TYPE_UINT16},
    {55, TYPE_UINT16},
    {56, TYPE_UINT16},
    {57, TYPE_UINT16},
    {58, TYPE_UINT16},
    {59, TYPE_UINT16},
    {60, TYPE_UINT16},
    {61, TYPE_UINT16},
    {62, TYPE_UINT16},
    {63, TYPE_UINT16},
    {64, TYPE_UINT16},
    {65, TYPE_UINT16},
};

// Holds each record above whose fields have an id, also those that no object or list below shows.
// The records with id 0 are left out, since no parameter keeps their values. A new record with ids
// of its own belongs here, too.
inline constexpr CManagementRecord RECORDS[] = {
    STACK_CAPABILITIES, VCR_LIST_CONTROL, VCR_LIST_CHARACTERISTICS, VCR_STATIC_ENTRY, VCR_DYNAMIC_ENTRY, VCR_STATISTICS_ENTRY, DLME_BASIC_CHARACTERISTICS, DLME_BASIC_INFO, DLME_BASIC_STATISTICS, LINK_MASTER_CAPABILITIES, PRIMARY_LINK_MASTER_FLAG, LIVE_LIST_STATUS, MAX_TOKEN_HOLD_TIME, BOOT_FUNCTIONAL_CLASS, LINK_MASTER_INFO, LINK_SETTINGS, LINK_MASTER_STATISTICS, LAST_VALUES, SCHEDULE_ACTIVATION, SCHEDULE_LIST_CHARACTERISTICS, SCHEDULE_DESCRIPTOR, CHANNEL_STATES, PLME_BASIC_CHARACTERISTICS, PLME_BASIC_INFO, WIRE_STATISTICS, CURRENT_TIME, TIME_LAST_RECEIVED, DEVICE_ID, PD_TAG, BLOCK_START, DICTIONARY_DESCRIPTION, MANAGEMENT_DIRECTORY};

// What tells where other objects lie.
inline constexpr std::uint8_t NUMBER_OF_VCRS = 21;
// An id and not a count, like its three neighbours: the count itself is the value of parameter 25,
// NumOfStatisticsEntries. When the ids of the records change, these constants must change with
// them.
inline constexpr std::uint8_t NUMBER_OF_VCR_STATISTICS = 25;
// Points into DICTIONARY_DESCRIPTION, to its tenth field.
inline constexpr std::uint8_t FIRST_DIRECTORY = 35;
// The field NumOfSchedules of SCHEDULE_LIST_CHARACTERISTICS.
inline constexpr std::uint8_t NUMBER_OF_SCHEDULES = 171;

// Shown, but not kept.
inline constexpr CManagementField T1[] = {{0, TYPE_UINT32, u"T1", u"t1"}};
inline constexpr CManagementField T2[] = {{0, TYPE_UINT32, u"T2", u"t2"}};
inline constexpr CManagementField T3[] = {{0, TYPE_UINT32, u"T3", u"t3"}};
// Signed, unlike the numbers around it, because a difference can be below zero.
inline constexpr CManagementField LOCAL_TIME_DIFF[] = {{0, TYPE_INT32, u"LocalTimeDiff", u"localTimeDiff"}};
inline constexpr CManagementField CLOCK_SYNC_INTERVAL[] = {{0, TYPE_UINT8, u"ApplicationClockSyncInterval", u"applicationClockSyncInterval"}};
inline constexpr CManagementField PRIMARY_TIME_PUBLISHER[] = {{0, TYPE_UINT8, u"PrimaryApplicationTimePublisher", u"primaryApplicationTimePublisher"}};
inline constexpr CManagementField TIME_PUBLISHER_ADDRESS[] = {{0, TYPE_UINT8, u"TimePublisherAddress", u"timePublisherAddress"}};
// Has the same element and attribute as parameter 178 of SCHEDULE_DESCRIPTOR's group, but is shown
// in SyncAndScheduling and has no parameter.
inline constexpr CManagementField MACROCYCLE[] = {{0, TYPE_UINT32, u"fftypes:MacrocycleDuration", u"macroCycleDuration"}};
inline constexpr CManagementField OPERATIONAL_POWERUP[] = {{0, TYPE_BOOLEAN, u"fftypes:OperationalPowerup", u"operationalPowerup"}};
// The length stays 0, so the value is the whole object, however many octets the device sends.
inline constexpr CManagementField BLOCK_SCHEDULE_VERSION[] = {{0, TYPE_OCTET_STRING, u"Version", u"fftypes:versionNumber"}};
// The length is 0 here as well, so one entry holds the complete domain. Without an element of its
// own the value becomes the attribute fftypes:domain of ScheduleDomain.
inline constexpr CManagementField SCHEDULE_DOMAIN[] = {
    {0, TYPE_OCTET_STRING, nullptr, u"fftypes:domain"}};  // of the entry itself
// clang-format on

}  // namespace ManagementTables

// One object of the device and where it is shown. A field that the device does not send keeps the value that
// the document has.
struct CManagementObject {
    // Several objects can share a section: T1, T2 and T3 are three objects that all go to
    // SMIB/SmAgent.
    const OLECHAR* section;
    CCffField start;  // where the file says that the objects of the group begin; 0: there are none
    // Added to the number that start gives. If the file says 300 for VcrListOdIndex,
    // VCR_LIST_CONTROL is object 300 and VCR_LIST_CHARACTERISTICS object 301. Offsets may be left
    // out, as 6 is in SyncAndScheduling.
    std::uint8_t offset;
    // Must not fall from one row of OBJECTS to the next, or the progress would run backwards. The
    // rows go from 1 to 80, which leaves the last part for work outside this table.
    std::uint8_t progress;  // of the whole build, in percent, when the object has been read
    // Describes the bytes of the object from its start. It is only a view, so the array behind it
    // must live as long as the table does; those used here are constants of the program.
    CManagementRecord record;
    // Only for devices whose capability has one of these bits. Their sections are made when they are missing.
    std::optional<CCffField> condition{};
    // A mask, of which one common bit is enough. With capabilities of 3 both
    // LINK_MASTER_STATISTICS (1) and LAST_VALUES (2) are read, with 1 only the first. Stays 0
    // where there is no condition.
    std::uint8_t conditionBits = 0;
};

// Entries are numbered objects, too. Their elements are made in this order.
struct CManagementList {
    // The element that holds the entries, not an entry itself.
    const OLECHAR* section;
    const OLECHAR* entry;
    // One record describes all the entries of the list, each of which is an object of its own.
    CManagementRecord record;
    // Set for the dynamic and statistics entries of the VCRs and for the wire statistics.
    bool isOptional = false;  // made when it is missing
};

namespace ManagementTables {

// These fields are only the keys under which the capabilities file keeps the numbers. The numbers
// differ from device to device, so no object number is fixed in this file. The keys of the SMIB
// sections lie in SmOdDirectory, those of the NMIB sections in NmOdDirectory.
inline constexpr CCffField SM_AGENT{SmOdDirectory, u"SmAgentStartingOdIndex"};
inline constexpr CCffField SM_SCHEDULING{SmOdDirectory, u"SyncAndSchedulingStartingOdIndex"};
inline constexpr CCffField SM_ADDRESS{SmOdDirectory, u"AddressAssignmentStartingOdIndex"};
inline constexpr CCffField SM_BLOCK_SCHEDULE{SmOdDirectory, u"FbScheduleStartingOdIndex"};
// The number of entries, not a place as the keys around it are.
inline constexpr CCffField BLOCK_START_COUNT{SmOdDirectory, u"NumberOfFbScheduleObjects"};
inline constexpr CCffField VCR_LIST{NmOdDirectory, u"VcrListOdIndex"};
inline constexpr CCffField DLME_BASIC{NmOdDirectory, u"DlmeBasicOdIndex"};
inline constexpr CCffField LINK_MASTER{NmOdDirectory, u"DlmeLinkMasterOdIndex"};
inline constexpr CCffField LINK_SCHEDULE{NmOdDirectory, u"LinkScheduleListOdIndex"};
inline constexpr CCffField PLME_BASIC{NmOdDirectory, u"PlmeBasicOdIndex"};

// The same value that CAPABILITIES shows as a flag. It is 0 or 1, so its condition tests bit 1.
inline constexpr CCffField BASIC_STATISTICS{NmRestrictions, u"BasicStatisticsSupportedFlag"};
// The same value that CAPABILITIES shows as DlmeLinkMasterCapabilities. Here its bits are tested
// one by one.
inline constexpr CCffField LINK_MASTER_ABILITIES{NmRestrictions, u"DlmeLinkMasterCapabilitiesVariable"};

// clang-format off
inline constexpr CManagementObject OBJECTS[] = {
    {u"SMIB/SmAgent", SM_AGENT, 1, 1, T1},
    {u"SMIB/SmAgent", SM_AGENT, 2, 1, T2},
    {u"SMIB/SmAgent", SM_AGENT, 3, 10, T3},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 0, 10, CURRENT_TIME},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 1, 10, LOCAL_TIME_DIFF},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 2, 10, CLOCK_SYNC_INTERVAL},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 3, 10, TIME_LAST_RECEIVED},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 4, 10, PRIMARY_TIME_PUBLISHER},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 5, 10, TIME_PUBLISHER_ADDRESS},
    {u"SMIB/SyncAndScheduling", SM_SCHEDULING, 7, 10, MACROCYCLE},
    {u"SMIB/AddressAssignment", SM_ADDRESS, 0, 10, DEVICE_ID},
    {u"SMIB/AddressAssignment", SM_ADDRESS, 1, 10, PD_TAG},
    {u"SMIB/AddressAssignment", SM_ADDRESS, 2, 20, OPERATIONAL_POWERUP},
    {u"SMIB/FbSchedule", SM_BLOCK_SCHEDULE, 0, 30, BLOCK_SCHEDULE_VERSION},
    {u"NMIB/VcrList", VCR_LIST, 0, 50, VCR_LIST_CONTROL},
    {u"NMIB/VcrList/ListCharacteristics", VCR_LIST, 1, 50, VCR_LIST_CHARACTERISTICS},
    {u"NMIB/DlmeBasic/DlmeBasicInfo", DLME_BASIC, 1, 60, DLME_BASIC_INFO},
    {u"NMIB/DlmeBasic/DlmeBasicStatistics", DLME_BASIC, 2, 60, DLME_BASIC_STATISTICS, BASIC_STATISTICS, 1},
    {u"NMIB/DlmeLinkMaster/DlmeLinkMasterInfo", LINK_MASTER, 1, 60, LINK_MASTER_INFO},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 2, 60, PRIMARY_LINK_MASTER_FLAG},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 3, 60, LIVE_LIST_STATUS},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 4, 60, MAX_TOKEN_HOLD_TIME},
    {u"NMIB/DlmeLinkMaster", LINK_MASTER, 5, 60, BOOT_FUNCTIONAL_CLASS},
    {u"NMIB/DlmeLinkMaster/DlmeCurrentLinkSettings/DlmeLinkSettings", LINK_MASTER, 6, 60, LINK_SETTINGS},
    {u"NMIB/DlmeLinkMaster/DlmeConfiguredLinkSettings/DlmeLinkSettings", LINK_MASTER, 7, 60, LINK_SETTINGS},
    {u"NMIB/DlmeLinkMaster/DlmeLinkMasterStatistics", LINK_MASTER, 8, 60, LINK_MASTER_STATISTICS, LINK_MASTER_ABILITIES, 1},
    {u"NMIB/DlmeLinkMaster/LastValues", LINK_MASTER, 9, 60, LAST_VALUES, LINK_MASTER_ABILITIES, 2},
    {u"NMIB/LinkScheduleList", LINK_SCHEDULE, 0, 60, SCHEDULE_ACTIVATION},
    {u"NMIB/LinkScheduleList/LinkScheduleListCharacteristics", LINK_SCHEDULE, 1, 80, SCHEDULE_LIST_CHARACTERISTICS},
    {u"NMIB/PlmeBasic", PLME_BASIC, 1, 80, CHANNEL_STATES},
    {u"NMIB/PlmeBasic/PlmeBasicInfo", PLME_BASIC, 2, 80, PLME_BASIC_INFO},
};

// The number of entries comes from the capabilities file through BLOCK_START_COUNT, whereas the
// lists of VCRs and schedules have theirs in records of the device.
inline constexpr CManagementList BLOCK_STARTS{u"SMIB/FbSchedule/ListOfFbStartEntries", u"FbStartEntry", BLOCK_START};
inline constexpr CManagementList STATIC_VCRS{u"NMIB/VcrList/ListOfVcrStaticEntries", u"VcrStaticEntry", VCR_STATIC_ENTRY};
inline constexpr CManagementList DYNAMIC_VCRS{u"NMIB/VcrList/ListOfVcrDynamicEntries", u"VcrDynamicEntry", VCR_DYNAMIC_ENTRY, true};
inline constexpr CManagementList STATISTICS_VCRS{u"NMIB/VcrList/ListOfVcrStatisticsEntries", u"VcrStatisticsEntry", VCR_STATISTICS_ENTRY, true};
inline constexpr CManagementList SCHEDULES{u"NMIB/LinkScheduleList/ListOfScheduleDescriptors", u"ScheduleDescriptor", SCHEDULE_DESCRIPTOR};
// The entries have no elements below them, since the only field of SCHEDULE_DOMAIN is an attribute
// of the entry.
inline constexpr CManagementList SCHEDULE_DOMAINS{u"NMIB/LinkScheduleList/ListOfScheduleDomains", u"ScheduleDomain", SCHEDULE_DOMAIN};
// Lies directly below NMIB and not in PlmeBasic.
inline constexpr CManagementList WIRES{u"NMIB/ListOfMmeWireStatistics", u"MmeWireStatistics", WIRE_STATISTICS, true};
// clang-format on

}  // namespace ManagementTables
