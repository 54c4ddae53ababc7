/*
 * Builds the offline and the online menu tree from constant tables. AddMenus starts each tree and
 * hands its root row to BuildMenu, which goes through the menus depth first and skips those in
 * which HasContent finds nothing to show. AddElement turns each remaining element into calls on
 * the builder. The builder takes columns, rows and nested menus from the sequence of calls, so the
 * order of the tables is the order on the page and every BeginMenu needs its EndMenu.
 */
#include <algorithm>

#include "DeviceModel/IMenuBuilder.h"
#include "dtm/DtmSpecific/ActuatorDescription.h"
#include "dtm/DtmSpecific/MenuTable.h"
#include "dtm/DtmSpecific/ParameterIds.h"
#include "dtm/DtmSpecific/ParameterTable.h"
#include "fdt/PageProgIds.h"

namespace {

using enum MenuElementKind;

// The parameter id stays 0. IsInDevice therefore lets a caption through, but HasContent does not
// count it, so a caption alone does not keep a menu alive.
constexpr MenuElement Title(const OLECHAR* textKey) {
    return {.kind = Caption, .textKey = textKey};
}
constexpr MenuElement Flag(std::uint32_t parameterId) {
    return {.kind = Bit, .parameterId = parameterId, .bitMask = 0x1};
}
// The same bit as the entry that AlarmFlag in ParameterTable.cpp makes.
constexpr MenuElement Alarm(std::uint32_t parameterId) {
    return {.kind = Bit, .parameterId = parameterId, .bitMask = 0x80};
}

// clang-format off
constexpr MenuElement commands[] = {
    Title(u"{Commands_menu_Label}"),
    {Parameter, TB_AUX1_SETUP},
    {Parameter, TB_AUX2_SETUP},
    {Parameter, TB_NO_LOCAL_STOP},
    {Parameter, TB_LOCAL_STOP},
    {Parameter, TB_OPEN_PRIORITY},
    {Parameter, TB_CLOSE_PRIORITY},
    {Parameter, TB_PARTIAL_STROKE},
    {Parameter, TB_PARTIAL_STROKE_START_POSITION},
};
// The offline tree shows this page. torqueWithMaxima picks its elements by position, so inserting
// or moving one here changes the online page too.
constexpr MenuElement torque[] = {
    Title(u"{Torque_menu_Label}"),
    {Parameter, TB_OPENING_TORQUE_SETTING},
    {Parameter, TB_CLOSING_TORQUE_SETTING},
    {Parameter, TB_CLOSE_TIGHT_TORQUE_SETTING},
    {Parameter, TB_BREAKOUT_TORQUE_SETTING},
    {Parameter, NO_LIMIT_CHECKBOX},
    {Parameter, TB_CLOSING_MODE},
};
// The online form of the torque page: torque[0] is the title and torque[1] to torque[6] are the
// settings, followed by the measured maxima. A setting appended to torque does not appear here
// until it is listed as well.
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
    {Parameter, TB_OPENING_MAX_TORQUE},
    {Parameter, TB_CLOSING_MAX_TORQUE},
    {Parameter, TB_CLOSE_TIGHT_MAX_TORQUE},
    {Parameter, TB_OP_BREAKOUT_MAX_TORQUE},
};
constexpr MenuElement dataSheet[] = {
    Title(u"{Data_sheet_menu_Label}"),
    {Parameter, VALVE_TAG_NO},
    {ReadOnlyParameter, ACT_NUMBER},
    {Parameter, PASSWRD},
    {ReadOnlyParameter, TB_OPERATING_CLASS},
    {ReadOnlyParameter, MFR_DATE},
    {ReadOnlyParameter, TB_MOTOR_SUPPLY_TYPE},
    {ReadOnlyParameter, TB_EXT_GEAR_RATIO},
    {ReadOnlyParameter, TB_NUT_THREAD},
    {ReadOnlyParameter, TB_STROKE},
    {ReadOnlyParameter, SOFTWARE_VER},
};
constexpr MenuElement positioner[] = {
    Title(u"{Positioner_menu_Label}"),
    {Parameter, TB_DEADBAND},
};
constexpr MenuElement timer[] = {
    Title(u"{Timer_menu_Label}"),
    {Parameter, TB_TIMING_CONTROL},
    {ReadOnlyParameter, TB_OPERATING_TIME},
    Title(u"{Opening_direction_group_Label}"),
    {Parameter, TB_OPEN_TIME_EXPECTED},
    {Parameter, TB_START_OPEN_TEMP_ZONE},
    {Parameter, TB_END_OPEN_TEMP_ZONE},
    Title(u"{Closing_direction_group_Label}"),
    {Parameter, TB_CLOSE_TIME_EXPECTED},
    {Parameter, TB_START_CLOSE_TEMP_ZONE},
    {Parameter, TB_END_CLOSE_TEMP_ZONE},
};
constexpr MenuElement fieldbus[] = {
    Title(u"{FF_menu_Label}"),
    {Parameter, TB_FAIL_SAFE_POSITION},
};
constexpr MenuElement activity[] = {
    Title(u"{Activity_menu_Label}"),
    {ReadOnlyParameter, TB_TOT_NO_O_STARTS},
    {ReadOnlyParameter, TB_TOT_RUN_TIME},
    {ReadOnlyParameter, TB_PART_NO_O_STARTS},
    {ReadOnlyParameter, TB_PART_RUN_TIME},
    {ReadOnlyParameter, TB_NO_O_STARTS_12_HOUR},
};
// CUSTOM_SELECTOR_STATE and CUSTOM_ACTUATOR_OPERATION need no ReadOnlyParameter, because their
// rows in CustomParameters.cpp already carry READ_ONLY.
constexpr MenuElement status[] = {
    {NoDivider},
    Title(u"{Status_menu_Label}"),
    {FloatBar, TB_PRIMARY_VALUE_POSITION_VALUE},
    {FloatBar, TB_PRIMARY_VALUE_TORQUE_VALUE},
    Flag(CUSTOM_VALVE_OPEN),
    Flag(CUSTOM_VALVE_CLOSED),
    {Parameter, CUSTOM_SELECTOR_STATE},
    {Parameter, CUSTOM_ACTUATOR_OPERATION},
    Flag(CUSTOM_ESD_COMMAND),
    Flag(CUSTOM_HANDWHEEL_ACTION),
    Flag(CUSTOM_TORQUE_LIMIT_OPEN),
    Flag(CUSTOM_TORQUE_LIMIT_CLOSE),
    {Parameter, TB_OPENING_MAX_TORQUE},
    {Parameter, TB_CLOSING_MAX_TORQUE},
    {Parameter, TB_CLOSE_TIGHT_MAX_TORQUE},
    {Parameter, TB_OP_BREAKOUT_MAX_TORQUE},
    {NewRow},
    {Parameter, TB_PARTIAL_STROKE_IN_PROGRESS},
    {Parameter, TB_HANDWHEEL_ACTION},
};
constexpr MenuElement alarms[] = {
    {NoDivider},
    Flag(CUSTOM_FAULT_SIGNALING),
    Alarm(TB_POSITION_SENSOR),
    Alarm(TB_TORQUE_SENSOR),
    Alarm(TB_LOCKED_MOTOR_OPEN),
    Alarm(TB_LOCKED_MOTOR_CLOSE),
    Alarm(TB_THERMAL_OVERLOAD),
    Alarm(TB_LOST_PHASE),
    Alarm(TB_OVERTRAVEL),
    Alarm(TB_OPENING_DIRECTION_DISCREPANCY),
    Alarm(TB_CLOSING_DIRECTION_DISCREPANCY),
    {NextColumn},
    Flag(CUSTOM_BATTERY_LOW),
    Flag(CUSTOM_JAMMED_VALVE),
    Alarm(TB_AUX_24V),
    Alarm(TB_TOO_MANY_STARTS),
    Alarm(TB_PUMPING),
    Alarm(TB_CONFIG_MEMORY),
    Alarm(TB_ACTIVITY_MEMORY),
    Alarm(TB_BASE_MEMORY),
    {NewRow},
    {Parameter, TB_PARTIAL_STROKE_FAULT},
    {Parameter, TB_HANDWHEEL_ACTION},
};
// The picture is the only element with a parameter id, so the whole menu stands or falls with the
// substitute id that IsInDevice tests for it.
constexpr MenuElement deviceStatus[] = {
    Title(u"{Namur_NE107_Label}"),
    {Parameter, NE107_IMAGE},
};
constexpr MenuElement priority[] = {
    Title(u"{Priority_Label}"),
    {NewRow},
    {Parameter, RB_FD_MAINT_PRI},
    {Parameter, RB_FD_OFFSPEC_PRI},
    {NextColumn},
    {Parameter, RB_FD_CHECK_PRI},
    {Parameter, RB_FD_FAIL_PRI},
};
constexpr MenuElement simulation[] = {
    Title(u"{Simulate_alerts_Label}"),
    {Parameter, RB_ENABLE_DISABLE},
    Title(u"{Select_alerts_to_simulate_Label}"),
    {NewRow},
    {ConditionBits, RB_DIAGNOSTIC_SIMULATE_VALUE},
};
// clang-format on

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

// The child menus of one alert page, used once for the maps and once for the masks. The four ids
// have the same type, so swapping two of them compiles and puts conditions under the wrong
// category. As variable templates, the element tables have static lifetime, which the spans in the
// rows rely on.
template <HelpTopic Help, std::uint32_t Maintenance, std::uint32_t OffSpecification, std::uint32_t Check,
          std::uint32_t Failure>
constexpr MenuRow categories[] = {
    {u"{Maintenance_Label}", conditionsOfMaintenance<Maintenance>, Help},
    {u"{Off_specification_Label}", conditionsOffSpecification<OffSpecification>, Help},
    {u"{Check_function_Label}", conditionsOfCheck<Check>, Help},
    {u"{Failed_Label}", conditionsOfFailure<Failure>, Help},
};

// The page of the parent menu holds just this caption; the menu appears only because HasContent
// also looks into the children.
constexpr MenuElement mapTitle[] = {Title(u"{Map_alerts_Label}")};
constexpr MenuElement maskTitle[] = {Title(u"{Mask_alerts_Label}")};

// The menus that both trees use are defined once, from here to priorityMenu, so a change to one
// shows offline and online.
constexpr MenuRow commandsMenu{u"{Commands_menu_Label}", commands, HelpTopic::Commands};
constexpr MenuRow dataSheetMenu{u"{Data_sheet_menu_Label}", dataSheet, HelpTopic::DataSheet};
constexpr MenuRow positionerMenu{u"{Positioner_menu_Label}", positioner, HelpTopic::Positioner};
constexpr MenuRow timerMenu{u"{Timer_menu_Label}", timer, HelpTopic::Timer};
constexpr MenuRow fieldbusMenu{u"{FF_menu_Label}", fieldbus, HelpTopic::Fieldbus};
constexpr MenuRow mapMenu{
    u"{Map_alerts_Label}", mapTitle, HelpTopic::AssignAlerts,
    categories<HelpTopic::AssignAlerts, RB_FD_MAINT_MAP, RB_FD_OFFSPEC_MAP, RB_FD_CHECK_MAP, RB_FD_FAIL_MAP>};
constexpr MenuRow maskMenu{u"{Mask_alerts_Label}", maskTitle, HelpTopic::SuppressAlerts,
                           categories<HelpTopic::SuppressAlerts, RB_FD_MAINT_MASK, RB_FD_OFFSPEC_MASK,
                                      RB_FD_CHECK_MASK, RB_FD_FAIL_MASK>};
constexpr MenuRow priorityMenu{u"{Priority_Label}", priority, HelpTopic::AlertPriorities};

// Without the pages for activity, status, alarms, device status and simulation, which stand only
// in the online tree.
constexpr MenuRow offlineMenus[] = {
    commandsMenu,  {u"{Torque_menu_Label}", torque, HelpTopic::Torque},
    dataSheetMenu, positionerMenu,
    timerMenu,     fieldbusMenu,
    mapMenu,       maskMenu,
    priorityMenu,
};
// Three menus have a fixed id and a name; BuildMenu opens these with the other form of BeginMenu.
// Fixed ids must differ from one another. The remaining rows leave the id at 0 and get a free one.
constexpr MenuRow onlineMenus[] = {
    commandsMenu,
    {u"{Activity_menu_Label}", activity, HelpTopic::Activity},
    {u"{Status_menu_Label}", status, HelpTopic::Status, {}, 1234567, u"status_menu"},
    {u"{Alarms_menu_Label}", alarms, HelpTopic::Alarms, {}, 1234568, u"alarms_menu"},
    {u"{Torque_menu_Label}", torqueWithMaxima, HelpTopic::Torque},
    dataSheetMenu,
    positionerMenu,
    timerMenu,
    fieldbusMenu,
    {u"{Namur_NE107_Label}", deviceStatus, HelpTopic::DeviceStatus, {}, 0x2300001, u"NE 107"},
    mapMenu,
    maskMenu,
    priorityMenu,
    {u"{Simulate_alerts_Label}", simulation, HelpTopic::SimulateAlerts},
};
constexpr MenuElement offlineTitle[] = {Title(u"{Offline_root_menu_Label}")};
constexpr MenuElement onlineTitle[] = {Title(u"{Online_root_menu_Label}")};

// Adds 23 boxes with the masks 1 << 0 to 1 << 22. The first 12 fill the current column; before bit
// 12, mask 0x1000, the next column begins and takes the other 11. The tables put a NewRow in front
// of each ConditionBits, so that the columns start side by side below the caption.
void AddConditionBits(IMenuBuilder& builder, std::uint32_t parameterId) {
    constexpr unsigned conditionCount = 23;
    constexpr unsigned firstOfSecondColumn = 12;
    for (unsigned bit = 0; bit < conditionCount; ++bit) {
        if (bit == firstOfSecondColumn)
            builder.NextColumn();
        builder.AddBitParameter(parameterId, 1u << bit);
    }
}

// There is no default label, so that the compiler can warn about a new kind without a case; until
// it has one, such an element adds nothing.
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

// Valves of the older kind have no field diagnostics.
bool IsInDevice(const MenuElement& element, const ParameterTest& isInDevice) {
    // The picture is drawn by the DTM and has no object of its own to ask for, so
    // RB_FD_FAIL_ACTIVE stands in for it.
    const bool isPicture = element.parameterId == NE107_IMAGE;
    const std::uint32_t id = isPicture ? RB_FD_FAIL_ACTIVE : element.parameterId;
    // The top byte of an id is the block number, as GetParameterId in CommandTable.h composes it:
    // name 5 of block 1 is 0x1105000, and shifting it by 24 gives 1.
    const std::uint32_t block = id >> 24;
    // Only ids of the transducer block, 1, and the resource block, 2, are put to the test.
    // Captions, column breaks and the like have id 0, thus block 0, and pass.
    const bool belongsToDtm = block != 1 && block != 2;
    return belongsToDtm || isInDevice(id);
}

// Looks through the elements and then, recursively, the children. any_of is false for an empty
// span, so a menu with neither has no content. If none of the four map parameters is in the
// device, each category fails, and with them the parent menu.
bool HasContent(const MenuRow& menu, const ParameterTest& isInDevice) {
    return std::ranges::any_of(menu.elements,
                               [&](const MenuElement& element) {
                                   // Without the test for 0, every caption would count as content,
                                   // since IsInDevice accepts it.
                                   return element.parameterId != 0 && IsInDevice(element, isInDevice);
                               }) ||
           std::ranges::any_of(menu.children,
                               [&](const MenuRow& child) { return HasContent(child, isInDevice); });
}

// Leaves before BeginMenu when there is nothing to show, so that begin and end stay paired.
// Elements are filtered one by one: a menu that is shown may still lack some of its parameters,
// while its captions and breaks remain.
void BuildMenu(IMenuBuilder& builder, const MenuRow& menu, const ParameterTest& isInDevice) {
    if (!HasContent(menu, isInDevice))
        return;
    // The two forms take name and label key in opposite order. Both are plain strings, so the
    // compiler does not notice a swap.
    if (menu.id != 0)
        builder.BeginMenu(menu.id, menu.name, menu.labelKey);
    else
        builder.BeginMenu(menu.labelKey, menu.name);
    // The number is also the position in HELP_FILES: HelpTopic::Torque is 2 and leads to
    // Torque.html.
    builder.SetHelpContextId(static_cast<std::int32_t>(menu.help));
    for (const MenuElement& element : menu.elements) {
        if (IsInDevice(element, isInDevice))
            AddElement(builder, element);
    }
    // Children are built before EndMenu closes this menu, which is what nests them in it.
    for (const MenuRow& child : menu.children)
        BuildMenu(builder, child, isInDevice);
    builder.EndMenu();
}

}  // namespace

// Each StartMenuTree must come directly before the BuildMenu that fills its tree. The root rows
// are temporaries; that is enough, because the builder receives only their literals and numbers
// and the spans point to constant tables.
void CActuatorDescription::AddMenus(IMenuBuilder& menus, const ParameterTest& isInDevice) {
    menus.StartMenuTree(OFFLINE_PAGE, false);
    BuildMenu(menus, {u"{Offline_root_menu_Label}", offlineTitle, HelpTopic::Start, offlineMenus},
              isInDevice);
    menus.StartMenuTree(ONLINE_PAGE, false);
    BuildMenu(menus, {u"{Online_root_menu_Label}", onlineTitle, HelpTopic::Start, onlineMenus}, isInDevice);
}
