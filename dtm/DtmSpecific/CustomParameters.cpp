// What only the DTM knows: states that follow from the discrete inputs, and the device's address.
#include "dtm/DtmSpecific/ParameterIds.h"
#include "dtm/DtmSpecific/ParameterTable.h"
#include "foundation/Conversions.h"

namespace {

// The same number as the status that AlarmFlag in ParameterTable.cpp gives its entry, so failures
// worked out by the DTM carry the same status as that alarm.
constexpr std::int32_t failureStatus = 7;

// Makes one entry for each number from First to Last, both included, with the label key built from
// the whole row name: States<0, 2> on CUSTOM_ACTUATOR_OPERATION yields
// CUSTOM_ACTUATOR_OPERATION_0, _1 and _2. Renaming a row therefore changes the keys under which
// its texts are looked up. The help key stays empty.
template <std::uint32_t First, std::uint32_t Last, std::int32_t Status = 0>
PossibleEnumValues States(const ParameterRow& row) {
    PossibleEnumValues result;
    for (std::uint32_t state = First; state <= Last; ++state)
        result.push_back({state, _bstr_t(row.name) + u"_" + CConversions::to_string(state), {}, Status});
    return result;
}
// The single entry has the value 1, the same bit as the mask 0x1 that Flag in Menus.cpp puts on
// the pages; change both together.
constexpr EntryList Flag = States<1, 1>;
constexpr EntryList FailureFlag = States<1, 1, failureStatus>;

// Stored projects depend on number and order of these rows; see ParameterTable.h.
constexpr ParameterRow parameters[] = {
    {CUSTOM_VALVE_CLOSED, u"CUSTOM_VALVE_CLOSED", Bits8(FailureFlag), READ_ONLY | REFRESHING | DTM_ONLY, u"",
     nullptr, u""},
    {CUSTOM_VALVE_OPEN, u"CUSTOM_VALVE_OPEN", Bits8(Flag), READ_ONLY | REFRESHING | DTM_ONLY, u"", nullptr,
     u""},
    {CUSTOM_ACTUATOR_OPERATION, u"CUSTOM_ACTUATOR_OPERATION", Enum8(States<0, 2>),
     READ_ONLY | REFRESHING | DTM_ONLY, u"", nullptr, u""},
    {CUSTOM_SELECTOR_STATE, u"CUSTOM_SELECTOR_STATE", Enum8(States<0, 3>), READ_ONLY | REFRESHING | DTM_ONLY,
     u"", nullptr, u""},
    {CUSTOM_FAULT_SIGNALING, u"CUSTOM_FAULT_SIGNALING", Bits8(FailureFlag), READ_ONLY | REFRESHING | DTM_ONLY,
     u"", nullptr, u""},
    {CUSTOM_ESD_COMMAND, u"CUSTOM_ESD_COMMAND", Bits8(Flag), READ_ONLY | REFRESHING | DTM_ONLY, u"", nullptr,
     u""},
    {CUSTOM_JAMMED_VALVE, u"CUSTOM_JAMMED_VALVE", Bits8(FailureFlag), READ_ONLY | REFRESHING | DTM_ONLY, u"",
     nullptr, u""},
    {CUSTOM_TORQUE_LIMIT_OPEN, u"CUSTOM_TORQUE_LIMIT_OPEN", Bits8(Flag), READ_ONLY | REFRESHING | DTM_ONLY,
     u"", nullptr, u""},
    {CUSTOM_TORQUE_LIMIT_CLOSE, u"CUSTOM_TORQUE_LIMIT_CLOSE", Bits8(Flag), READ_ONLY | REFRESHING | DTM_ONLY,
     u"", nullptr, u""},
    {CUSTOM_BATTERY_LOW, u"CUSTOM_BATTERY_LOW", Bits8(FailureFlag), READ_ONLY | REFRESHING | DTM_ONLY, u"",
     nullptr, u""},
    {CUSTOM_HANDWHEEL_ACTION, u"CUSTOM_HANDWHEEL_ACTION", Bits8(Flag), READ_ONLY | REFRESHING | DTM_ONLY, u"",
     nullptr, u""},
    {NODE_ADDRESS, u"NodeIDParameter", UInt8(0), READ_ONLY | DTM_ONLY, u"", u"NodeAddressParameter_Label",
     u"NodeIDParameter_Help"},
};

}  // namespace

// The view points to a constant table with static lifetime, so callers may keep it.
std::span<const ParameterRow> GetCustomParameters() {
    return parameters;
}
