#include "DeviceModel/IMenuBuilder.h"
#include "dtm/DtmSpecific/ActuatorDescription.h"
#include "dtm/DtmSpecific/MenuTable.h"
#include "dtm/DtmSpecific/ParameterTable.h"
#include "fdt/PageProgIds.h"

namespace {

using enum MenuElementKind;

constexpr MenuElement Title(const OLECHAR* textKey) {
    return {.kind = Caption, .textKey = textKey};
}
constexpr MenuElement Flag(std::uint32_t parameterId) {
    return {.kind = Bit, .parameterId = parameterId, .bitMask = 0x1};
}
constexpr MenuElement Alarm(std::uint32_t parameterId) {
    return {.kind = Bit, .parameterId = parameterId, .bitMask = 0x80};
}

constexpr MenuElement commands[] = {
    Title(u"{Commands_menu_Label}"), {Parameter, 0x1138000},  // TB__AUX1_SETUP
    {Parameter, 0x1139000},                                   // TB__AUX2_SETUP
    {Parameter, 0x1144000},                                   // TB__NO_LOCAL_STOP
    {Parameter, 0x113A000},                                   // TB__LOCAL_STOP
    {Parameter, 0x1146000},                                   // TB__OPEN_PRIORITY
    {Parameter, 0x1147000},                                   // TB__CLOSE_PRIORITY
    {Parameter, 0x115E000},                                   // TB__PARTIAL_STROKE
    {Parameter, 0x115F000},                                   // TB__PARTIAL_STROKE_START_POSITION
};
constexpr MenuElement torque[] = {
    Title(u"{Torque_menu_Label}"),
    {Parameter, 0x114E000},  // TB__OPENING_TORQUE_SETTING
    {Parameter, 0x114F000},  // TB__CLOSING_TORQUE_SETTING
    {Parameter, 0x114D000},  // TB__CLOSE_TIGHT_TORQUE_SETTING
    {Parameter, 0x114C000},  // TB__BREAKOUT_TORQUE_SETTING
    {Parameter, 0x40},       // No_Limit_Checkbox
    {Parameter, 0x115A000},  // TB__CLOSING_MODE
};
constexpr MenuElement torqueWithMaxima[] = {
    torque[0],
    Title(u"{Torque_menu_Setting_Label}"),
    torque[1],
    torque[2],
    torque[3],
    torque[4],
    torque[5],
    torque[6],
    Title(u"{Torque_menu_Measured_Label}"),
    {Parameter, 0x1121000},  // TB__OPENING_MAX_TORQUE
    {Parameter, 0x1122000},  // TB__CLOSING_MAX_TORQUE
    {Parameter, 0x1120000},  // TB__CLOSE_TIGHT_MAX_TORQUE
    {Parameter, 0x111F000},  // TB__OP_BREAKOUT_MAX_TORQUE
};
constexpr MenuElement dataSheet[] = {
    Title(u"{Data_sheet_menu_Label}"),
    {Parameter, 0x114B000},          // VALVE_TAG_NO
    {ReadOnlyParameter, 0x1154000},  // ACT_NUMBER
    {Parameter, 0x114A000},          // PASSWRD
    {ReadOnlyParameter, 0x1155000},  // TB__OPERATING_CLASS
    {ReadOnlyParameter, 0x1153000},  // MFR_DATE
    {ReadOnlyParameter, 0x1158000},  // TB__MOTOR_SUPPLY_TYPE
    {ReadOnlyParameter, 0x1150000},  // TB__EXT_GEAR_RATIO
    {ReadOnlyParameter, 0x1156000},  // TB__NUT_THREAD
    {ReadOnlyParameter, 0x1151000},  // TB__STROKE
    {ReadOnlyParameter, 0x1152000},  // SOFTWARE_VER
};
constexpr MenuElement positioner[] = {
    Title(u"{Positioner_menu_Label}"), {Parameter, 0x113B000},  // TB__DEADBAND
};
constexpr MenuElement timer[] = {
    Title(u"{Timer_menu_Label}"),
    {Parameter, 0x113C000},          // TB__TIMING_CONTROL
    {ReadOnlyParameter, 0x1143000},  // TB__OPERATING_TIME
    Title(u"{Opening_direction_group_Label}"),
    {Parameter, 0x1141000},  // TB__OPEN_TIME_EXPECTED
    {Parameter, 0x113F000},  // TB__START_OPEN_TEMP_ZONE
    {Parameter, 0x1140000},  // TB__END_OPEN_TEMP_ZONE
    Title(u"{Closing_direction_group_Label}"),
    {Parameter, 0x1142000},  // TB__CLOSE_TIME_EXPECTED
    {Parameter, 0x113D000},  // TB__START_CLOSE_TEMP_ZONE
    {Parameter, 0x113E000},  // TB__END_CLOSE_TEMP_ZONE
};
constexpr MenuElement fieldbus[] = {
    Title(u"{FF_menu_Label}"), {Parameter, 0x1145000},  // TB__FAIL_SAFE_POSITION
};
constexpr MenuElement activity[] = {
    Title(u"{Activity_menu_Label}"), {ReadOnlyParameter, 0x1124000},  // TB__TOT_NO_O_STARTS
    {ReadOnlyParameter, 0x1125000},                                   // TB__TOT_RUN_TIME
    {ReadOnlyParameter, 0x1126000},                                   // TB__PART_NO_O_STARTS
    {ReadOnlyParameter, 0x1127000},                                   // TB__PART_RUN_TIME
    {ReadOnlyParameter, 0x1123000},                                   // TB__NO_O_STARTS_12_HOUR
};
constexpr MenuElement status[] = {
    {NoDivider},
    Title(u"{Status_menu_Label}"),
    {FloatBar, 0x111800F},    // TB__PRIMARY_VALUE_POSITION__VALUE
    {FloatBar, 0x111900F},    // TB__PRIMARY_VALUE_TORQUE__VALUE
    Flag(0xCCCC0002),         // CUSTOM_VALVE_OPEN
    Flag(0xCCCC0001),         // CUSTOM_VALVE_CLOSED
    {Parameter, 0xCCCC0005},  // CUSTOM_SELECTOR_STATE
    {Parameter, 0xCCCC0004},  // CUSTOM_ACTUATOR_OPERATION
    Flag(0xCCCC0007),         // CUSTOM_ESD_COMMAND
    Flag(0xCCCC000C),         // CUSTOM_HANDWHEEL_ACTION
    Flag(0xCCCC0009),         // CUSTOM_TORQUE_LIMIT_OPEN
    Flag(0xCCCC000A),         // CUSTOM_TORQUE_LIMIT_CLOSE
    {Parameter, 0x1121000},   // TB__OPENING_MAX_TORQUE
    {Parameter, 0x1122000},   // TB__CLOSING_MAX_TORQUE
    {Parameter, 0x1120000},   // TB__CLOSE_TIGHT_MAX_TORQUE
    {Parameter, 0x111F000},   // TB__OP_BREAKOUT_MAX_TORQUE
    {NewRow},
    {Parameter, 0x2200002},  // TB__PARTIAL_STROKE_IN_PROGRESS
    {Parameter, 0x2200004},  // TB__HANDWHEEL_ACTION
};
constexpr MenuElement alarms[] = {
    {NoDivider},
    Flag(0xCCCC0006),  // CUSTOM_FAULT_SIGNALING
    Alarm(0x112B000),  // TB__POSITION_SENSOR
    Alarm(0x112A000),  // TB__TORQUE_SENSOR
    Alarm(0x1128000),  // TB__LOCKED_MOTOR_OPEN
    Alarm(0x1129000),  // TB__LOCKED_MOTOR_CLOSE
    Alarm(0x1132000),  // TB__THERMAL_OVERLOAD
    Alarm(0x1130000),  // TB__LOST_PHASE
    Alarm(0x112E000),  // TB__OVERTRAVEL
    Alarm(0x112D000),  // TB__OPENING_DIRECTION_DISCREPANCY
    Alarm(0x112C000),  // TB__CLOSING_DIRECTION_DISCREPANCY
    {NextColumn},
    Flag(0xCCCC000B),  // CUSTOM_BATTERY_LOW
    Flag(0xCCCC0008),  // CUSTOM_JAMMED_VALVE
    Alarm(0x1137000),  // TB__AUX_24V
    Alarm(0x112F000),  // TB__TOO_MANY_STARTS
    Alarm(0x1133000),  // TB__PUMPING
    Alarm(0x1134000),  // TB__CONFIG_MEMORY
    Alarm(0x1135000),  // TB__ACTIVITY_MEMORY
    Alarm(0x1136000),  // TB__BASE_MEMORY
    {NewRow},
    {Parameter, 0x2200001},  // TB__PARTIAL_STROKE_FAULT
    {Parameter, 0x2200004},  // TB__HANDWHEEL_ACTION
};
constexpr MenuElement deviceStatus[] = {
    Title(u"{Namur_NE107_Label}"),
    {Parameter, PARAMETER_NE107_IMAGE},
};
constexpr MenuElement priority[] = {
    Title(u"{Priority_Label}"),
    {NewRow},
    {Parameter, 0x2100015},  // RB__FD_MAINT_PRI
    {Parameter, 0x2100014},  // RB__FD_OFFSPEC_PRI
    {NextColumn},
    {Parameter, 0x2100016},  // RB__FD_CHECK_PRI
    {Parameter, 0x2100013},  // RB__FD_FAIL_PRI
};
constexpr MenuElement simulation[] = {
    Title(u"{Simulate_alerts_Label}"),
    {Parameter, 0x2100019},  // RB__ENABLE_DISABLE
    Title(u"{Select_alerts_to_simulate_Label}"),
    {NewRow},
    {ConditionBits, 0x2100017},  // RB__DIAGNOSTIC_SIMULATE_VALUE
};

// The conditions that raise the alerts of one category, or those that are kept from it.
template <std::uint32_t ParameterId>
constexpr MenuElement conditionsOfMaintenance[] = {
    Title(u"{Maintenance_Label}"), {NewRow}, {ConditionBits, ParameterId}};
template <std::uint32_t ParameterId>
constexpr MenuElement conditionsOffSpecification[] = {
    Title(u"{Off_specification_Label}"), {NewRow}, {ConditionBits, ParameterId}};
template <std::uint32_t ParameterId>
constexpr MenuElement conditionsOfCheck[] = {
    Title(u"{Check_function_Label}"), {NewRow}, {ConditionBits, ParameterId}};
template <std::uint32_t ParameterId>
constexpr MenuElement conditionsOfFailure[] = {
    Title(u"{Failed_Label}"), {NewRow}, {ConditionBits, ParameterId}};

template <std::uint32_t Maintenance, std::uint32_t OffSpecification, std::uint32_t Check,
          std::uint32_t Failure>
constexpr MenuRow categories[] = {
    {u"{Maintenance_Label}", conditionsOfMaintenance<Maintenance>},
    {u"{Off_specification_Label}", conditionsOffSpecification<OffSpecification>},
    {u"{Check_function_Label}", conditionsOfCheck<Check>},
    {u"{Failed_Label}", conditionsOfFailure<Failure>},
};

constexpr MenuElement mapTitle[] = {Title(u"{Map_alerts_Label}")};
constexpr MenuElement maskTitle[] = {Title(u"{Mask_alerts_Label}")};

constexpr MenuRow commandsMenu{u"{Commands_menu_Label}", commands};
constexpr MenuRow dataSheetMenu{u"{Data_sheet_menu_Label}", dataSheet};
constexpr MenuRow positionerMenu{u"{Positioner_menu_Label}", positioner};
constexpr MenuRow timerMenu{u"{Timer_menu_Label}", timer};
constexpr MenuRow fieldbusMenu{u"{FF_menu_Label}", fieldbus};
constexpr MenuRow mapMenu{u"{Map_alerts_Label}", mapTitle,
                          categories<0x2100008, 0x2100007, 0x2100009, 0x2100006>};
constexpr MenuRow maskMenu{u"{Mask_alerts_Label}", maskTitle,
                           categories<0x210000C, 0x210000B, 0x210000D, 0x210000A>};
constexpr MenuRow priorityMenu{u"{Priority_Label}", priority};

constexpr MenuRow offlineMenus[] = {
    commandsMenu,  {u"{Torque_menu_Label}", torque},
    dataSheetMenu, positionerMenu,
    timerMenu,     fieldbusMenu,
    mapMenu,       maskMenu,
    priorityMenu,
};
constexpr MenuRow onlineMenus[] = {
    commandsMenu,
    {u"{Activity_menu_Label}", activity},
    {.labelKey = u"{Status_menu_Label}", .elements = status, .id = 1234567, .name = u"status_menu"},
    {.labelKey = u"{Alarms_menu_Label}", .elements = alarms, .id = 1234568, .name = u"alarms_menu"},
    {u"{Torque_menu_Label}", torqueWithMaxima},
    dataSheetMenu,
    positionerMenu,
    timerMenu,
    fieldbusMenu,
    {.labelKey = u"{Namur_NE107_Label}", .elements = deviceStatus, .id = 0x2300001, .name = u"NE 107"},
    mapMenu,
    maskMenu,
    priorityMenu,
    {u"{Simulate_alerts_Label}", simulation},
};
constexpr MenuElement offlineTitle[] = {Title(u"{Offline_root_menu_Label}")};
constexpr MenuElement onlineTitle[] = {Title(u"{Online_root_menu_Label}")};

void AddConditionBits(IMenuBuilder& builder, std::uint32_t parameterId) {
    constexpr unsigned conditionCount = 23;
    constexpr unsigned firstOfSecondColumn = 12;
    for (unsigned bit = 0; bit < conditionCount; ++bit) {
        if (bit == firstOfSecondColumn)
            builder.NextColumn();
        builder.AddBitParameter(parameterId, 1u << bit);
    }
}

void AddElement(IMenuBuilder& builder, const MenuElement& element) {
    switch (element.kind) {
        case Caption:
            return builder.AddCaption(element.textKey);
        case Parameter:
            return builder.AddParameter(element.parameterId);
        case ReadOnlyParameter:
            return builder.AddParameter(element.parameterId, {.isReadOnly = true});
        case Bit:
            return builder.AddBitParameter(element.parameterId, element.bitMask);
        case FloatBar:
            return builder.AddFloatBar(element.parameterId, true);
        case ConditionBits:
            return AddConditionBits(builder, element.parameterId);
        case NextColumn:
            return builder.NextColumn();
        case NewRow:
            return builder.NewRow();
        case NoDivider:
            return builder.SetVerticalDivider(false);
    }
}

void BuildMenu(IMenuBuilder& builder, const MenuRow& menu) {
    if (menu.id != 0)
        builder.BeginMenu(menu.id, menu.name, menu.labelKey);
    else
        builder.BeginMenu(menu.labelKey, menu.name);
    for (const MenuElement& element : menu.elements)
        AddElement(builder, element);
    for (const MenuRow& child : menu.children)
        BuildMenu(builder, child);
    builder.EndMenu();
}

}  // namespace

void BuildMenuTree(IMenuBuilder& builder, const _bstr_t& progId, const MenuRow& root) {
    builder.StartMenuTree(progId, false);
    BuildMenu(builder, root);
}

void CActuatorDescription::AddMenus(IMenuBuilder& menus) {
    BuildMenuTree(menus, OFFLINE_PAGE, {u"{Offline_root_menu_Label}", offlineTitle, offlineMenus});
    BuildMenuTree(menus, ONLINE_PAGE, {u"{Online_root_menu_Label}", onlineTitle, onlineMenus});
}
