// The diagnostics of the resource block, by the four categories of NAMUR NE
// 107.
#include "dtm/DtmSpecific/ParameterTable.h"
#include "dtm/DtmSpecific/Updaters.h"

namespace {

constexpr EntryRow conditionBits[] = {
    {0x1, u"namur_check_label"},
    {0x2, u"namur_partial_stroke_fault_label"},
    {0x4, u"namur_activity_memory_fault_label"},
    {0x8, u"namur_handwheel_action_label"},
    {0x10, u"namur_too_many_starts_label"},
    {0x20, u"namur_lost_25v_aux_label"},
    {0x40, u"namur_battery_low_label"},
    {0x80, u"namur_overtravel_alarm_label"},
    {0x100, u"namur_configuration_memory_fault_label"},
    {0x200, u"namur_base_memory_fault_label"},
    {0x400, u"namur_valve_jammed_label"},
    {0x800, u"namur_actuator_hunting_label"},
    {0x1000, u"namur_no_ff_command_label"},
    {0x2000, u"namur_actuator_fault_signaling_label"},
    {0x4000, u"namur_motor_thermal_relay_has_tripped_label"},
    {0x8000, u"namur_torque_sensor_fault_label"},
    {0x10000, u"namur_position_sensor_fault_label"},
    {0x20000, u"namur_motor_locked_alarm_in_opening_direction_label"},
    {0x40000, u"namur_motor_locked_alarm_in_closing_direction_label"},
    {0x80000, u"namur_closing_direction_of_rotation_discrepant_label"},
    {0x100000, u"namur_opening_direction_of_rotation_discrepant_label"},
    {0x200000, u"namur_lost_phase_label"},
    {0x400000, u"namur_quorra_communication_fault_label"},
};
constexpr EntryRow acknowledgementStates[] = {
    {0, u"uninitialized", u"uninitialized_help"},
    {1, u"acknowledged", u"acknowledged_help"},
    {2, u"unacknowledged", u"unacknowledged_help"},
};
constexpr EntryRow alarmStates[] = {
    {0, u"uninitialized", u"uninitialized_help"}, {1, u"alarm_state_1", u"alarm_state_1_help"},
    {2, u"alarm_state_2", u"alarm_state_2_help"}, {3, u"alarm_state_3", u"alarm_state_3_help"},
    {4, u"alarm_state_4", u"alarm_state_4_help"},
};
constexpr EntryRow recommendedActions[] = {
    {0, u"no_act_label", u"no_act_help"},
    {1, u"no_act_required_label", u"no_act_required_help"},
    {2, u"See_alarm_bit_and_or_user_manual_label"},
};
constexpr EntryRow simulationStates[] = {
    {0, u"uninitialized", u"uninitialized_help"},
    {1, u"simulate_disabled", u"simulate_disabled_help"},
    {2, u"simulate_active", u"simulate_active_help"},
};

constexpr ParameterRow parameters[] = {
    {0x2100001, u"RB__FD_VER", Unlimited(TYPE_UINT16), READ_ONLY, u"", u"fd_ver_label"},
    {0x2100002, u"RB__FD_FAIL_ACTIVE", Bits32(Listed<conditionBits>).UpdatedBy<CUpdater_NE_107>(), READ_ONLY,
     u"blank", u"fd_fail_active_label"},
    {0x2100003, u"RB__FD_OFFSPEC_ACTIVE", Bits32(Listed<conditionBits>).UpdatedBy<CUpdater_NE_107>(),
     READ_ONLY, u"blank", u"fd_offspec_active_label"},
    {0x2100004, u"RB__FD_MAINT_ACTIVE", Bits32(Listed<conditionBits>).UpdatedBy<CUpdater_NE_107>(), READ_ONLY,
     u"blank", u"fd_maint_active_label"},
    {0x2100005, u"RB__FD_CHECK_ACTIVE", Bits32(Listed<conditionBits>).UpdatedBy<CUpdater_NE_107>(), READ_ONLY,
     u"blank", u"fd_check_active_label"},
    {0x2100006, u"RB__FD_FAIL_MAP", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_fail_map_label"},
    {0x2100007, u"RB__FD_OFFSPEC_MAP", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_offspec_map_label"},
    {0x2100008, u"RB__FD_MAINT_MAP", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_maint_map_label"},
    {0x2100009, u"RB__FD_CHECK_MAP", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_check_map_label"},
    {0x210000A, u"RB__FD_FAIL_MASK", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_fail_mask_label"},
    {0x210000B, u"RB__FD_OFFSPEC_MASK", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_offspec_mask_label"},
    {0x210000C, u"RB__FD_MAINT_MASK", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_maint_mask_label"},
    {0x210000D, u"RB__FD_CHECK_MASK", Bits32(Listed<conditionBits>), READ_WRITE, u"blank",
     u"fd_check_mask_label"},
    {0x210001C, u"RB__UNACKNOWLEDGED_FAIL", Enum8(Listed<acknowledgementStates>, 0), REFRESHING, u"blank",
     u"unacknowledged"},
    {0x210001D, u"RB__ALARM_STATE_FAIL", Enum8(Listed<alarmStates>), READ_ONLY | REFRESHING, u"blank",
     u"alarm_state"},
    {0x210001E, u"RB__TIME_STAMP_FAIL", DateAndTime(), READ_ONLY | REFRESHING, u"blank", u"time_stamp"},
    {0x210001F, u"RB__SUB_CODE_32_FAIL", Unlimited(TYPE_UINT32), READ_ONLY | REFRESHING, u"blank",
     u"sub_code"},
    {0x2100020, u"RB__ALM_VALUE_FAIL", Unlimited(TYPE_UINT8), READ_ONLY | REFRESHING, u"", u"value_label",
     u"alm_value_help"},
    {0x2100022, u"RB__UNACKNOWLEDGED_OFFSPEC", Enum8(Listed<acknowledgementStates>, 0), REFRESHING, u"blank",
     u"unacknowledged"},
    {0x2100023, u"RB__ALARM_STATE_OFFSPEC", Enum8(Listed<alarmStates>), READ_ONLY | REFRESHING, u"blank",
     u"alarm_state"},
    {0x2100024, u"RB__TIME_STAMP_OFFSPEC", DateAndTime(), READ_ONLY | REFRESHING, u"blank", u"time_stamp"},
    {0x2100025, u"RB__SUB_CODE_32_OFFSPEC", Unlimited(TYPE_UINT32), READ_ONLY | REFRESHING, u"blank",
     u"sub_code"},
    {0x2100026, u"RB__ALM_VALUE_OFFSPEC", Unlimited(TYPE_UINT8), READ_ONLY | REFRESHING, u"", u"value_label",
     u"alm_value_help"},
    {0x2100028, u"RB__UNACKNOWLEDGED_MAINT", Enum8(Listed<acknowledgementStates>, 0), REFRESHING, u"blank",
     u"unacknowledged"},
    {0x2100029, u"RB__ALARM_STATE_MAINT", Enum8(Listed<alarmStates>), READ_ONLY | REFRESHING, u"blank",
     u"alarm_state"},
    {0x210002A, u"RB__TIME_STAMP_MAINT", DateAndTime(), READ_ONLY | REFRESHING, u"blank", u"time_stamp"},
    {0x210002B, u"RB__SUB_CODE_32_MAINT", Unlimited(TYPE_UINT32), READ_ONLY | REFRESHING, u"blank",
     u"sub_code"},
    {0x210002C, u"RB__ALM_VALUE_MAINT", Unlimited(TYPE_UINT8), READ_ONLY | REFRESHING, u"", u"value_label",
     u"alm_value_help"},
    {0x210002E, u"RB__UNACKNOWLEDGED_CHECK", Enum8(Listed<acknowledgementStates>, 0), REFRESHING, u"blank",
     u"unacknowledged"},
    {0x210002F, u"RB__ALARM_STATE_CHECK", Enum8(Listed<alarmStates>), READ_ONLY | REFRESHING, u"blank",
     u"alarm_state"},
    {0x2100030, u"RB__TIME_STAMP_CHECK", DateAndTime(), READ_ONLY | REFRESHING, u"blank", u"time_stamp"},
    {0x2100031, u"RB__SUB_CODE_32_CHECK", Unlimited(TYPE_UINT32), READ_ONLY | REFRESHING, u"blank",
     u"sub_code"},
    {0x2100032, u"RB__ALM_VALUE_CHECK", Unlimited(TYPE_UINT8), READ_ONLY | REFRESHING, u"", u"value_label",
     u"alm_value_help"},
    {0x2100013, u"RB__FD_FAIL_PRI", UInt8(0, 15, 0), READ_WRITE, u"blank", u"fd_fail_pri_label"},
    {0x2100014, u"RB__FD_OFFSPEC_PRI", UInt8(0, 15, 0), READ_WRITE, u"blank", u"fd_offspec_pri_label"},
    {0x2100015, u"RB__FD_MAINT_PRI", UInt8(0, 15, 0), READ_WRITE, u"blank", u"fd_maint_pri_label"},
    {0x2100016, u"RB__FD_CHECK_PRI", UInt8(0, 15, 0), READ_WRITE, u"blank", u"fd_check_pri_label"},
    {0x2100017, u"RB__DIAGNOSTIC_SIMULATE_VALUE", Bits32(Listed<conditionBits>), REFRESHING, u"",
     u"diagnostic_simulate_value_label"},
    {0x2100018, u"RB__DIAGNOSTIC_VALUE", Bits32(Listed<conditionBits>), READ_ONLY | REFRESHING, u"",
     u"diagnostic_value_label"},
    {0x2100019, u"RB__ENABLE_DISABLE", Enum8(Listed<simulationStates>, 1), REFRESHING | KEEPS_ZERO, u"blank",
     u"enable_disable_label"},
    {0x210001A, u"RB__FD_RECOMMEN_ACT", Enum16(Listed<recommendedActions>), READ_ONLY, u"",
     u"fd_recommended_action_label"},
};

}  // namespace

std::span<const ParameterRow> GetResourceBlockParameters() {
    return parameters;
}
