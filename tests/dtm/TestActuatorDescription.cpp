/*
 * Builds the actuator's parameters and menus and checks how dependent values follow edits and
 * device data. Set writes an edit into the working copy, while Receive stores bytes as the
 * device's value; in both cases dependent parameters such as the states, the status picture and
 * the torque checkbox have to follow. Value reads the result with open edits included, and
 * GetModifiedParameters tells which values count as edits of the user. Further tests compare the
 * parameter table, texts and menus with what stored projects, the language file and the pages
 * need.
 */
#include <gtest/gtest.h>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/EntryListParameter.h"
#include "DeviceModel/ImageParameter.h"
#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/Operations.h"
#include "DeviceModel/Parameters.h"
#include "DeviceModel/VirtualMemory.h"
#include "dtm/DtmSpecific/ActuatorDescription.h"
#include "dtm/DtmSpecific/ParameterIds.h"
#include "dtm/DtmSpecific/ParameterTable.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "platform/Apartment.h"

namespace {

constexpr std::uint32_t torqueId = TB_BREAKOUT_TORQUE_SETTING;
constexpr std::uint32_t checkboxId = NO_LIMIT_CHECKBOX;
constexpr std::uint32_t entryCodeId = PASSWRD;

class ActuatorDescriptionTest : public testing::Test {
protected:
    struct Environment : CMethodEnvironment {
        explicit Environment(ICommonServices& services) { commonServices = &services; }
    };

    ActuatorDescriptionTest() {
        GetLanguageSupport().SetLanguageFromFile(GetModuleDirectory() + u"NLS\\Language.xml", u"1033", true);
        // The predicate accepts whatever id it is asked about, so MenusOfBothPages can compare the
        // complete list of menus.
        description.AddMenus(menus, [](std::uint32_t) { return true; });
        description.AddParameters(memory, &services, operations, menus);
        // From here on Set makes edits instead of changing the values themselves, and
        // DiscardWorkingCopy has something to go back to.
        memory.CreateWorkingCopy();
    }

    CPrimitiveParameter& Parameter(std::uint32_t id) { return memory.GetPrimitiveParameter(id); }
    std::uint32_t Value(std::uint32_t id) { return Parameter(id).GetValueWrapper().GetUInt32(); }
    void Set(std::uint32_t id, std::uint8_t value) { Parameter(id).GetValueWrapper().SetUInt8(value); }
    void Receive(std::uint32_t id, std::vector<std::uint8_t> bytes) { memory.StoreRawValue(id, bytes); }
    _bstr_t GetStatusPicture() {
        // A cast to a reference throws std::bad_cast if the parameter is of another class, so the
        // test fails instead of reading a wrong object.
        return dynamic_cast<CImageParameter&>(*memory.FindParameter(NE107_IMAGE)).GetImagePath();
    }

    // Members are built from top to bottom and destroyed in reverse. The COM scope comes first so
    // that it outlives everything below, and the services, environment and operations must exist
    // before the members that are given them.
    const ComScope com;
    CCommonServices services;
    CParameters parameters;
    Environment environment{services};
    COperations operations{environment};
    CMenuBuilder menus{parameters, services, &operations};
    CVirtualMemory memory{services, u"OnlineParameters", true};
    CActuatorDescription description;
};

}  // namespace

TEST_F(ActuatorDescriptionTest, ValuesStayWhereStoredProjectsHaveThem) {
    EXPECT_EQ(241u, memory.GetParameterCount());
    // Each step mixes in the id plus the size and then multiplies, so the order of the rows
    // matters as well as their contents. The product wraps around at 32 bits, which is well
    // defined for unsigned numbers.
    std::uint32_t places = 0;
    for (const std::uint32_t id : memory.GetParameterIds()) {
        // The picture is left out of the sum, though it is counted among the 241.
        if (id != NE107_IMAGE)
            places = (places ^ (id + Parameter(id).GetRawSize())) * 16777619u;
    }
    EXPECT_EQ(2424434941u, places)
        << "A row was added, removed, moved or resized: stored projects are unreadable or read wrongly.";
}

TEST_F(ActuatorDescriptionTest, InitialValues) {
    const std::pair<std::uint32_t, const OLECHAR*> cases[] = {
        {TB_ALERT_KEY, u"0"},          // its default is out of range
        {TB_TRANSDUCER_TYPE, u"100"},  // the first entry
        {TB_XD_ERROR, u"16"},         {torqueId, u"40"}, {RB_ENABLE_DISABLE, u"0"}, {NODE_ADDRESS, u"0"},
    };
    for (const auto& [id, value] : cases)
        EXPECT_EQ(value, Parameter(id).GetEngineeringValue()) << Parameter(id).GetName();
}

TEST_F(ActuatorDescriptionTest, EveryTextIsInTheLanguageFile) {
    // An empty key stands for a text that the parameter does not have, which is allowed.
    const auto check = [](const _bstr_t& name, const _bstr_t& key) {
        EXPECT_TRUE(key.empty() || GetLanguageSupport().HasText(key)) << name << " " << key;
    };
    for (const std::uint32_t id : memory.GetParameterIds()) {
        const auto parameter = dynamic_cast<CPrimitiveParameter*>(memory.FindParameter(id));
        if (parameter == nullptr)
            continue;
        for (const _bstr_t& key : {parameter->GetLabel(), parameter->GetHelp(), parameter->GetUnit()})
            check(parameter->GetName(), key);
        if (const auto list = dynamic_cast<CEntryListParameter*>(parameter)) {
            for (const CPossibleEnumValue& entry : list->GetEntries()) {
                check(parameter->GetName(), entry.labelKey);
                check(parameter->GetName(), entry.helpKey);
            }
        }
    }
}

TEST_F(ActuatorDescriptionTest, DiscreteInputsBecomeStates) {
    struct Case {
        std::uint32_t input;
        std::uint8_t byte;
        std::vector<std::uint32_t> targets, states;
    };
    const std::vector<std::uint32_t> first{CUSTOM_VALVE_CLOSED, CUSTOM_VALVE_OPEN, CUSTOM_ACTUATOR_OPERATION,
                                           CUSTOM_SELECTOR_STATE};
    const std::vector<std::uint32_t> second{CUSTOM_FAULT_SIGNALING, CUSTOM_ESD_COMMAND, CUSTOM_JAMMED_VALVE};
    // The states are listed in the order of the targets. They are not all plain bits: 0x0A gives 2
    // for both the operation and the selector, 0x81 gives 3 for the selector, and 0xFF gives 1 for
    // both. 0x07 and 0xFC have just bit 2 in common, and the fault signal is 1 for either.
    const Case cases[] = {
        {TB_PRIMARY_VALUE_DI1_VALUE, 0xFF, first, {1, 1, 1, 1}},
        {TB_PRIMARY_VALUE_DI1_VALUE, 0x0A, first, {0, 0, 2, 2}},
        {TB_PRIMARY_VALUE_DI1_VALUE, 0x81, first, {1, 0, 0, 3}},
        {TB_PRIMARY_VALUE_DI1_VALUE, 0x60, first, {0, 1, 0, 0}},
        {TB_PRIMARY_VALUE_DI2_VALUE, 0x07, second, {1, 1, 1}},
        {TB_PRIMARY_VALUE_DI2_VALUE, 0xFC, second, {1, 0, 0}},
        {TB_PRIMARY_VALUE_DI3_VALUE, 0x10, {CUSTOM_TORQUE_LIMIT_OPEN, CUSTOM_TORQUE_LIMIT_CLOSE}, {1, 0}},
        {TB_PRIMARY_VALUE_DI4_VALUE, 0x02, {CUSTOM_BATTERY_LOW, CUSTOM_HANDWHEEL_ACTION}, {1, 0}},
    };
    Set(TB_OPENING_TORQUE_SETTING, 75);  // an open edit of somebody else
    for (const Case& test : cases) {
        Receive(test.input, {test.byte});
        std::vector<std::uint32_t> states;
        for (const std::uint32_t target : test.targets)
            states.push_back(Value(target));
        EXPECT_EQ(test.states, states) << std::hex << test.input << " " << int{test.byte};
    }
    // The states were written by the program, so they must not be listed as modified. The torque
    // set before the loop must still be there, as receiving other values may not touch it.
    EXPECT_EQ(std::vector<std::uint32_t>{TB_OPENING_TORQUE_SETTING}, memory.GetModifiedParameters());
}

TEST_F(ActuatorDescriptionTest, StatusPictureShowsTheMostSevereCategory) {
    constexpr std::uint32_t failure = RB_FD_FAIL_ACTIVE, offSpecification = RB_FD_OFFSPEC_ACTIVE,
                            maintenance = RB_FD_MAINT_ACTIVE, check = RB_FD_CHECK_ACTIVE;
    EXPECT_EQ(u"bla", GetStatusPicture());
    // The steps build on each other. The picture keeps its initial bla until all four categories
    // have been received; then the most severe active one wins, in the order failure, off
    // specification, maintenance, check. Clearing off specification changes nothing while a
    // failure is active, and clearing the failure then falls back to maintenance, which is still
    // set.
    const std::tuple<std::uint32_t, std::uint8_t, const OLECHAR*> steps[] = {
        {failure, 0, u"bla"},  // the others have not been read
        {check, 0, u"bla"},
        {maintenance, 0, u"bla"},
        {offSpecification, 0, u"NO_ALERTS_IMAGE_PATH"},
        {check, 1, u"CHECK_IMAGE_PATH"},
        {maintenance, 1, u"MAINT_IMAGE_PATH"},
        {offSpecification, 1, u"OFFSPEC_IMAGE_PATH"},
        {failure, 1, u"FAIL_IMAGE_PATH"},
        {offSpecification, 0, u"FAIL_IMAGE_PATH"},
        {failure, 0, u"MAINT_IMAGE_PATH"},
    };
    for (const auto& [id, bits, picture] : steps) {
        Receive(id, {0, 0, bits, 0});
        EXPECT_EQ(picture, GetStatusPicture());
    }
}

TEST_F(ActuatorDescriptionTest, CheckboxLiftsTheLimitOfTheBreakoutTorque) {
    // The box counts as set with any value but 0, because one step sets it to 2. While it is set,
    // the torque must be read-only.
    const auto expect = [this](std::uint32_t torque, bool hasNoLimit, const char* step) {
        EXPECT_EQ(torque, Value(torqueId)) << step;
        EXPECT_EQ(hasNoLimit, Value(checkboxId) != 0) << step;
        EXPECT_EQ(hasNoLimit ? HANDLING_READ : HANDLING_READ_WRITE, Parameter(torqueId).GetHandling())
            << step;
    };
    // Setting the box puts 101 into the torque, the value that means no limit.
    Set(checkboxId, 1);
    expect(101, true, "box set");
    // No torque has been received yet, so the initial 40 comes back.
    Set(checkboxId, 0);
    expect(40, false, "box cleared without a torque to go back to");
    // Now there is a torque to return to: clearing the box below gives 60 instead of 40.
    Receive(torqueId, {60});
    Set(checkboxId, 2);
    expect(101, true, "box set by another bit");
    Set(checkboxId, 0);
    expect(60, false, "box cleared");
    // The link works in the other direction too: entering 101 sets the box, and entering 80 clears
    // it.
    Set(torqueId, 101);
    expect(101, true, "torque without limit");
    Set(torqueId, 80);
    expect(80, false, "new torque while the box was set");
    // The open edit of 80 hides the received 101 and keeps the box cleared. Discarding the edit
    // uncovers the 101, and the box has to follow at that moment although nothing new is received.
    Receive(torqueId, {101});
    expect(80, false, "no limit received, but the edit stays");
    memory.DiscardWorkingCopy();
    expect(101, true, "edit discarded");
    // 100 is right below the special value and still an ordinary limit.
    Receive(torqueId, {100});
    expect(100, false, "limit received");
}

// What comes from the device is nobody's edit: the user would be asked about changes that he never made.
TEST_F(ActuatorDescriptionTest, CheckboxThatFollowsTheDeviceIsNoEdit) {
    const auto expectNoEdits = [this](const char* step) {
        EXPECT_EQ(std::vector<std::uint32_t>(), memory.GetModifiedParameters()) << step;
    };
    Receive(torqueId, {101});
    expectNoEdits("no limit received");
    // Clearing the box changes the torque as well, so discarding has to take back both.
    Set(checkboxId, 0);
    memory.DiscardWorkingCopy();
    EXPECT_EQ(101u, Value(torqueId));
    expectNoEdits("edit discarded");
    Receive(torqueId, {60});
    expectNoEdits("limit received");
    // The device has refused the torque, but the checkbox is the DTM's own.
    Set(checkboxId, 1);
    // Only the box is applied here; the torque of 101 that came with it remains an edit.
    // Discarding that edit brings back 60, and the box, whose 1 is already among the values, must
    // not turn up as modified when it adapts.
    Parameter(checkboxId).GetValueWrapper().CopyWorkingCopyToValues();
    memory.DiscardWorkingCopy();
    EXPECT_EQ(60u, Value(torqueId));
    expectNoEdits("refused edit discarded");
}

// A project or the end of an upload replaces all values at once.
TEST_F(ActuatorDescriptionTest, ReplacedValuesKeepTheirTorqueLimit) {
    struct Case {
        std::uint8_t checkbox, torque;
        std::uint8_t expectedCheckbox;
    };
    const auto replace = [this](std::uint32_t id, std::uint8_t value) {
        // Writes the single byte directly. The pair may contradict itself until RunAllUpdaters is
        // called with both values in place.
        Parameter(id).GetValueWrapper().SetRawData({&value, 1});
    };
    // Where the two disagree, the torque decides: {0, 101, 1} ends with the box set and {1, 60, 0}
    // with it cleared. The cases run on the same memory, so each one also has to overcome the
    // values of the case before.
    for (const Case& test : {Case{0, 80, 0}, {1, 101, 1}, {0, 50, 0}, {0, 101, 1}, {1, 60, 0}}) {
        const auto expect = [&](const char* step) {
            EXPECT_EQ(test.torque, Value(torqueId)) << step;
            EXPECT_EQ(test.expectedCheckbox, Value(checkboxId)) << step << " " << int{test.torque};
        };
        // Either pass must reach the result by itself. The values are replaced again for the
        // second one, because the first has already brought the box into line.
        for (const UpdaterPass pass : {UPDATERS_ON_CHANGE, UPDATERS_ON_RECEIVE}) {
            replace(checkboxId, test.checkbox);
            replace(torqueId, test.torque);
            memory.RunAllUpdaters(pass);
            expect("replaced");
        }
        // Where the torque was 101, the edit of 70 clears the box for a moment, and discarding
        // must set it again.
        Set(torqueId, 70);
        memory.DiscardWorkingCopy();
        expect("edit discarded");
    }
}

TEST_F(ActuatorDescriptionTest, EntryCodeHasThreeDigits) {
    for (const auto& [code, isValid] :
         {std::pair(u"000", true), std::pair(u"907", true), std::pair(u"12", false), std::pair(u"", false),
          std::pair(u"1a2", false), std::pair(u"abc", false)}) {
        // Setting the text does not judge the code; that is left to Validate, which leaves the
        // message empty for a valid one. Zeros in front count as digits: 000 is valid, while 12 is
        // one digit short.
        Parameter(entryCodeId).GetValueWrapper().SetValueFromText(code);
        _bstr_t message;
        EXPECT_EQ(isValid, Parameter(entryCodeId).Validate(message)) << _bstr_t(code);
        EXPECT_EQ(isValid ? _bstr_t() : Translate(u"entry_code_validator_error"), message);
    }
}

TEST_F(ActuatorDescriptionTest, MenusOfBothPages) {
    const IMenuItem* const status = menus.GetMenuItem(1234567);
    ASSERT_NE(nullptr, status);
    const IMenuItem& online = *status->GetParent();
    std::vector<std::string> labels;
    for (const auto& menu : online.GetChildren())
        labels.push_back(menu->GetTag().ToUtf8() + ' ' + std::to_string(menu->GetId()));
    const std::vector<std::string> expected{
        "{Commands_menu_Label} 1000020",   "{Activity_menu_Label} 1000021",
        "{Status_menu_Label} 1234567",     "{Alarms_menu_Label} 1234568",
        "{Torque_menu_Label} 1000022",     "{Data_sheet_menu_Label} 1000023",
        "{Positioner_menu_Label} 1000024", "{Timer_menu_Label} 1000025",
        "{FF_menu_Label} 1000026",         "{Namur_NE107_Label} 36700161",
        "{Map_alerts_Label} 1000027",      "{Mask_alerts_Label} 1000032",
        "{Priority_Label} 1000037",        "{Simulate_alerts_Label} 1000038"};
    EXPECT_EQ(expected, labels);
    // A menu that names a parameter that does not exist would leave a gap on the page.
    const std::function<void(const IMenuItem&)> check = [&](const IMenuItem& menu) {
        const std::u16string label = menu.GetTag().str();
        // Tags carry braces, as in {Torque_menu_Label}, but the keys of the language file do not,
        // so the first and last characters are cut off.
        EXPECT_TRUE(GetLanguageSupport().HasText(label.substr(1, label.size() - 2))) << menu.GetTag();
        // Id 0 is allowed for entries that name no parameter.
        for (const _MenuEntry* entry : menu.GetEntries())
            EXPECT_TRUE(entry->id == 0 || memory.ContainsParameter(entry->id)) << std::hex << entry->id;
        for (const auto& child : menu.GetChildren())
            check(*child);
    };
    check(online);
    // Twelve conditions, then eleven in the second column.
    const IMenuItem& failures = *online.GetChild(10)->GetChild(3);
    // The 26 entries are 14 in the first column, two of them besides the conditions, then the
    // column break at 14 and eleven conditions at 15 to 25. 0x400000 is bit 22, which fits the
    // last of 23 conditions counted from bit 0.
    ASSERT_EQ(26, failures.GetEntryCount());
    EXPECT_EQ(ENTRY_NEXT_COLUMN, failures.GetEntry(14)->kind);
    EXPECT_EQ(0x400000u, failures.GetEntry(25)->bitMask);
    EXPECT_EQ(0x2100006u, failures.GetEntry(25)->id);
}
