/*
 * Builds two data sets and a simulated device from the single table ROWS, so that the three agree
 * on ids, types and objects. The constructor registers both data sets first, then fills them with
 * the same parameters and gives the device its objects. Notifications and working copies follow
 * last, when the parameters exist. A parameter and its bytes meet through the object index, where
 * 0 means that the device does not know the parameter. The recording classes collect what is
 * reported under a lock and hand it over once, so a test sees just what is new since it last
 * asked.
 */
#include "tests/support/TestDeviceModel.h"

#include <algorithm>

#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"

namespace {

// The unit of size depends on the type: characters for ASCII and packed ASCII, bits for a bit
// string, bytes for an octet string. INPUTS has 16 bits and therefore four hex digits of bytes.
// Numbers and enumerations leave it 0.
struct Row {
    TestParameterId id;
    const OLECHAR* name;
    std::int32_t type;
    std::uint32_t size;  // of strings; for times their form
    std::uint16_t objectIndex;
    const OLECHAR* deviceBytes;  // the rows behind it without bytes are the rest of its object
};

// Rows of one object stand in the order of their bytes, and the first carries the bytes for all.
// Object 39 has five bytes, 000A000B01: two for CYCLES_OPEN, two for CYCLES_CLOSE and one for
// CYCLES_STATE. A row with object index 0 must have no bytes, or AddObjects would create an object
// 0.
constexpr Row ROWS[] = {
    {POSITION, u"POSITION", TYPE_UINT8, 0, 10, u"32"},
    {RUNNING_TIME, u"RUNNING_TIME", TYPE_UINT16, 0, 11, u"00FA"},
    {STROKES, u"STROKES", TYPE_UINT24, 0, 12, u"0186A0"},
    {OPERATING_HOURS, u"OPERATING_HOURS", TYPE_UINT32, 0, 13, u"00001388"},
    {OFFSET, u"OFFSET", TYPE_INT8, 0, 14, u"FB"},
    {SLOPE, u"SLOPE", TYPE_INT16, 0, 15, u"FF38"},
    {TRAVEL, u"TRAVEL", TYPE_INT24, 0, 16, u"FFFFF0"},
    {POSITION_COUNT, u"POSITION_COUNT", TYPE_INT32, 0, 17, u"FFFFFC18"},
    {TORQUE, u"TORQUE", TYPE_FLOAT, 0, 18, u"42F70000"},
    {PRESSURE, u"PRESSURE", TYPE_DOUBLE, 0, 19, u"3FF8000000000000"},
    {TORQUE_UNIT, u"TORQUE_UNIT", TYPE_ENUM8, 0, 20, u"01"},
    {MODE, u"MODE", TYPE_ENUM16, 0, 21, u"0002"},
    {FIELDBUS_PROFILE, u"FIELDBUS_PROFILE", TYPE_ENUM24, 0, 22, u"000001"},
    {DEVICE_FAMILY, u"DEVICE_FAMILY", TYPE_ENUM32, 0, 23, u"00000002"},
    {OPTIONS, u"OPTIONS", TYPE_BIT_ENUM8, 0, 24, u"05"},
    {ALARMS, u"ALARMS", TYPE_BIT_ENUM16, 0, 25, u"0003"},
    {WARNINGS, u"WARNINGS", TYPE_BIT_ENUM24, 0, 26, u"000002"},
    {FAULTS, u"FAULTS", TYPE_BIT_ENUM32, 0, 27, u"00000004"},
    {TAG_NAME, u"TAG_NAME", TYPE_PACKED_ASCII, 8, 28, u"58131616DC31"},
    {DESCRIPTION, u"DESCRIPTION", TYPE_ASCII, 10, 29, u"4D41494E2056414C5645"},
    {INPUTS, u"INPUTS", TYPE_BIT_STRING, 16, 30, u"A5C3"},
    {SERIAL_NUMBER, u"SERIAL_NUMBER", TYPE_OCTET_STRING, 4, 31, u"00C0FFEE"},
    {LAST_SERVICE, u"LAST_SERVICE", TYPE_TIME, TIME_FORM_DATE_AND_TIME, 32, u"0036EE803AC5"},
    {SWITCH_ON_TIME, u"SWITCH_ON_TIME", TYPE_TIME, TIME_FORM_TIME_OF_DAY, 33, u"0036EE800000"},
    {OPERATING_TIME, u"OPERATING_TIME", TYPE_TIME, TIME_FORM_DURATION, 34, u"0036EE800002"},
    {PASSWORD, u"PASSWORD", TYPE_UINT16, 0, 35, u"04D2"},
    {FIRMWARE, u"FIRMWARE", TYPE_UINT16, 0, 36, u"0102"},
    {RESET_COMMAND, u"RESET_COMMAND", TYPE_UINT8, 0, 37, u"00"},
    {HIDDEN_VALUE, u"HIDDEN_VALUE", TYPE_UINT8, 0, 38, u"07"},
    {CYCLES_OPEN, u"CYCLES_OPEN", TYPE_UINT16, 0, 39, u"000A000B01"},
    {CYCLES_CLOSE, u"CYCLES_CLOSE", TYPE_UINT16, 0, 39, nullptr},
    {CYCLES_STATE, u"CYCLES_STATE", TYPE_UINT8, 0, 39, nullptr},
    {LOCAL_NOTE, u"LOCAL_NOTE", TYPE_ASCII, 10, 0, nullptr},
};

// Relies on the numeric order of the type constants: numbers, then enumerations, then bit
// enumerations, then strings and times. TYPE_ENUM16 fails the first test and passes the second, so
// MODE becomes an enumeration. A new type constant has to fall into the right range.
CPrimitiveParameter* CreateParameter(CParameterFactory& factory, const Row& row) {
    if (row.type < TYPE_ENUM8)
        return factory.CreateNumericParameter(row.id, row.name, row.type);
    if (row.type < TYPE_BIT_ENUM8)
        return factory.CreateEnumParameter(row.id, row.name, row.type);
    if (row.type < TYPE_PACKED_ASCII)
        return factory.CreateBitEnumParameter(row.id, row.name, row.type);
    // Here size is no length but the form of the time, such as TIME_FORM_DURATION.
    if (row.type == TYPE_TIME)
        return factory.CreateTimeParameter(row.id, row.name, static_cast<std::int32_t>(row.size));
    return factory.CreateStringParameter(row.id, row.name, row.type, row.size);
}

// Runs once per data set for the same key, which sets the same text again.
void AddText(const _bstr_t& key) {
    GetLanguageSupport().SetText(key, CStringUtilities::ToLower(key));
}

// The key is built from the name and the value: value 2 of MODE gets the key MODE_2 with the text
// mode_2.
void AddEntries(CEntryListParameter& parameter, std::initializer_list<std::uint32_t> values) {
    PossibleEnumValues entries;
    for (const std::uint32_t value : values) {
        const _bstr_t key = parameter.GetName() + u"_" + _bstr_t::FromUtf8(std::to_string(value));
        entries.push_back({value, key, key});
        AddText(key);
    }
    parameter.SetEntries(std::move(entries));
}

// Called once for each data set, so both own separate parameter objects with equal ids.
void FillDataSet(CVirtualMemory& memory, ICommonServices* services) {
    CParameterFactory factory(memory, services);
    for (const Row& row : ROWS) {
        CPrimitiveParameter* const parameter = CreateParameter(factory, row);
        parameter->SetLabel(row.name);
        parameter->SetIsDeviceParameter(row.objectIndex != 0);
        AddText(row.name);
        // The casts give null for other kinds, which then get no entries. Bit enumerations get 1,
        // 2 and 4, one bit each, so that values can be combined.
        if (auto* list = dynamic_cast<CEnumParameter*>(parameter))
            AddEntries(*list, {0, 1, 2});
        if (auto* bits = dynamic_cast<CBitEnumParameter*>(parameter))
            AddEntries(*bits, {1, 2, 4});
    }
    factory.CreateImageParameter(PICTURE, u"PICTURE", u"Picture.png");

    // Needs the finished loop, as both parameters must exist. The link is set in both directions
    // and stays inside this data set.
    CPrimitiveParameter& unit = memory.GetPrimitiveParameter(TORQUE_UNIT);
    CPrimitiveParameter& torque = memory.GetPrimitiveParameter(TORQUE);
    torque.SetUnitParameter(&unit);
    unit.AddRelatedParameter(torque);

    // The range is a matter of numeric parameters, hence the cast; it would throw if the row of
    // POSITION had another kind of type.
    auto& position = dynamic_cast<CNumericParameter&>(memory.GetPrimitiveParameter(POSITION));
    position.AddRange(0, 100);
    position.SetUnit(u"PERCENT");
    // No row is named PERCENT, so the loop has not added this text.
    AddText(u"PERCENT");
    memory.GetPrimitiveParameter(PASSWORD).SetIsUserPasswordParameter(true);
    memory.GetPrimitiveParameter(FIRMWARE).SetHandling(HANDLING_READ);
    memory.GetPrimitiveParameter(RESET_COMMAND).SetHandling(HANDLING_WRITE);
    memory.GetPrimitiveParameter(HIDDEN_VALUE).SetVisible(false);
}

void AddObjects(SimulatedDevice& device) {
    for (const Row& row : ROWS) {
        // Skipping these rows adds an object once, however many parameters it has.
        if (row.deviceBytes == nullptr)
            continue;
        std::vector<std::uint32_t> ids;
        // Searches the whole table, the row itself included, so the ids come in table order:
        // CYCLES_OPEN, CYCLES_CLOSE, CYCLES_STATE for object 39.
        for (const Row& member : ROWS) {
            if (member.objectIndex == row.objectIndex)
                ids.push_back(member.id);
        }
        device.AddObject(row.objectIndex, ids, row.deviceBytes);
    }
}

}  // namespace

// Gives 39 for each of the three CYCLES parameters. PICTURE has no row and LOCAL_NOTE has index 0
// in its row, so both give 0.
std::uint16_t GetObjectIndex(std::uint32_t parameterId) {
    const auto* const row =
        std::ranges::find(ROWS, parameterId, [](const Row& each) { return std::uint32_t{each.id}; });
    return row != std::end(ROWS) ? row->objectIndex : 0;
}

TestDeviceModel::TestDeviceModel() {
    // The path is joined without a separator, so the module directory has to end with one.
    GetLanguageSupport().SetLanguageFromFile(GetModuleDirectory() + u"NLS\\Language.xml", u"1033", true);
    parameters.AddVirtualMemory(offline, DATA_SET_OFFLINE);
    parameters.AddVirtualMemory(online, DATA_SET_ONLINE);
    parameters.SelectVirtualMemory(DATA_SET_ONLINE);
    FillDataSet(offline, &services);
    FillDataSet(online, nullptr);
    AddObjects(device);
    // The sink comes after the filling, so nothing done while filling reaches the recorded notices
    // through it.
    for (CVirtualMemory* memory : {&offline, &online}) {
        memory->SetNotificationSink(&userInterfaces);
        memory->AddUserInterfaceName(memory->IsOnline() ? u"Online.UICtrl" : u"Offline.UICtrl");
        memory->CreateWorkingCopy();
    }
}

std::vector<std::string> RecordingUserInterfaces::Take() {
    // The result is moved out before the lock is released, so a notice from another thread lands
    // either in this result or in the next.
    const std::lock_guard lock(m_guard);
    return std::exchange(m_notices, {});
}

// Event 5 with the text x for all receivers becomes "all 5 x". An empty text leaves the space at
// the end.
void RecordingUserInterfaces::Record(const std::string& receiver, std::int32_t event, const _bstr_t& text) {
    const std::lock_guard lock(m_guard);
    m_notices.push_back(receiver + " " + std::to_string(event) + " " + text.ToUtf8());
}

void RecordingNotification::SignalError(const _bstr_t& text) {
    const std::lock_guard lock(m_guard);
    m_errors.push_back(text.ToUtf8());
}

// Keeps the percentage alone; title and visibility are dropped.
void RecordingNotification::SignalProgress(const _bstr_t&, std::int32_t percentage, bool) {
    const std::lock_guard lock(m_guard);
    m_progress.push_back(percentage);
}

// Leaves the recorded progress untouched, as the two lists are emptied separately.
std::vector<std::string> RecordingNotification::TakeErrors() {
    const std::lock_guard lock(m_guard);
    return std::exchange(m_errors, {});
}

std::vector<std::int32_t> RecordingNotification::TakeProgress() {
    const std::lock_guard lock(m_guard);
    return std::exchange(m_progress, {});
}
