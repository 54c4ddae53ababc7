/*
 * Turns constant rows into parameters in the virtual memory. CreateParameters lets the form of
 * each row make its parameter, then Describe applies texts and traits and Connect adds updater and
 * validator; a second pass links units. The functions named Make with a factory argument are the
 * makers a form can name, while StatusByte, DiscreteStates and AlarmFlag supply entries for
 * enumerations. Text keys that a row leaves null are derived from its name, so renaming a row also
 * changes its texts.
 */
#include "dtm/DtmSpecific/ParameterTable.h"

#include "FF/FFParameterFactory.h"
#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"
#include "foundation/SharedObjects.h"

namespace {

// What follows the last "__".
_bstr_t GetShortName(const ParameterRow& row) {
    const std::u16string name(row.name);
    const std::size_t separator = name.rfind(u"__");
    // "A__B__C" becomes "C". CUSTOM_VALVE_OPEN has only single underscores and stays whole.
    return separator == name.npos ? name : name.substr(separator + 2);
}

// Only null leads to a derived key, such as CUSTOM_VALVE_OPEN_Label; an empty key is taken as it
// is.
_bstr_t GetLabelKey(const ParameterRow& row) {
    return row.labelKey != nullptr ? _bstr_t(row.labelKey) : GetShortName(row) + u"_Label";
}

// A help key in the row wins, even an empty one. Otherwise it follows from the label key in the
// same spelling: X_Label gives X_Help, x_label gives x_help, and a key with neither ending gets
// _help appended.
_bstr_t GetHelpKey(const ParameterRow& row) {
    if (row.helpKey != nullptr)
        return row.helpKey;
    const std::u16string label = GetLabelKey(row).str();
    for (const auto& [ending, help] : {std::pair(u"_Label", u"_Help"), std::pair(u"_label", u"_help")}) {
        if (label.ends_with(ending))
            return label.substr(0, label.rfind(ending)) + help;
    }
    return label + u"_help";
}

// NO_ACCESS outranks READ_ONLY; a row with neither may be read and written.
std::int32_t GetHandling(std::uint32_t traits) {
    return traits & NO_ACCESS ? HANDLING_NONE : traits & READ_ONLY ? HANDLING_READ : HANDLING_READ_WRITE;
}

// Text in braces is a key to translate, so "{abc}" looks up "abc". Only the opening brace is
// tested and the last character is dropped unseen, so the closing brace must be there.
_bstr_t GetInitialText(const OLECHAR* text) {
    const std::u16string key(text);
    return key.starts_with(u'{') ? Translate(key.substr(1, key.size() - 2)) : _bstr_t(text);
}

}  // namespace

PossibleEnumValues MakeEntries(std::span<const EntryRow> entries) {
    PossibleEnumValues result;
    for (const EntryRow& entry : entries)
        result.push_back({entry.value, entry.labelKey, entry.helpKey, entry.status});
    return result;
}

// Both ends are included. A row with the short name SPEED and the range 1 to 2 gets
// SPEED_1_EnumDescr and SPEED_2_EnumDescr.
PossibleEnumValues MakeNumberedEntries(const ParameterRow& row, std::uint32_t first, std::uint32_t last) {
    PossibleEnumValues result;
    for (std::uint32_t value = first; value <= last; ++value)
        result.push_back(
            {value, GetShortName(row) + u"_" + CConversions::to_string(value) + u"_EnumDescr", {}});
    return result;
}

namespace {

struct SubStatus {
    std::uint8_t first;  // of the four values that differ in their limits
    const OLECHAR* words;
};
constexpr SubStatus subStatuses[] = {
    {0x00, u"bad_non"},
    {0x04, u"bad_config"},
    {0x08, u"bad_connect"},
    {0x0C, u"bad_device"},
    {0x10, u"bad_sensor"},
    {0x14, u"bad_comm_last"},
    {0x18, u"bad_comm_no_val"},
    {0x1C, u"bad_oos"},
    {0x40, u"uncertain_non"},
    {0x44, u"uncertain_last"},
    {0x48, u"uncertain_subst"},
    {0x4C, u"uncertain_init"},
    {0x50, u"uncertain_snsr"},
    {0x54, u"uncertain_rng"},
    {0x58, u"uncertain_sub"},
    {0x80, u"good_noncas_non"},
    {0x84, u"good_noncas_blk_alm"},
    {0x88, u"good_noncas_adv_alm"},
    {0x8C, u"good_noncas_crit_alm"},
    {0x90, u"good_noncas_unack_blk_alm"},
    {0x94, u"good_noncas_unack_adv_alm"},
    {0x98, u"good_noncas_unack_crit_alm"},
    {0xC0, u"good_cas_non"},
    {0xC4, u"good_cas_init_ack"},
    {0xC8, u"good_cas_init_req"},
    {0xCC, u"good_cas_not_invited"},
    {0xD0, u"good_cas_not_selected"},
    {0xD4, u"good_cas_do_not_select"},
    {0xD8, u"good_cas_loc_override"},
    {0xDC, u"good_cas_fs_act"},
    {0xE0, u"good_cas_init_fs"},
};

}  // namespace

// Spreads each of the 31 rows over four consecutive values, 124 entries in all. The row 0x40
// yields 0x40 for status_uncertain_non_not_ltd up to 0x43 for status_uncertain_non_const. Values
// outside the table, such as 0x20, get no entry.
PossibleEnumValues StatusByte(const ParameterRow&) {
    PossibleEnumValues result;
    for (const SubStatus& status : subStatuses) {
        std::uint32_t value = status.first;
        // The order of the endings fixes the lowest two bits of the value, because value counts up
        // with them.
        for (const OLECHAR* const limits : {u"_not_ltd", u"_low_ltd", u"_high_ltd", u"_const"}) {
            const _bstr_t label = u"status_" + _bstr_t(status.words) + limits;
            result.push_back({value++, label, label + u"_help"});
        }
    }
    return result;
}

PossibleEnumValues DiscreteStates(const ParameterRow&) {
    PossibleEnumValues result;
    // The counter is wider than a byte so that it can pass 0xFF and end the loop.
    for (std::uint32_t state = 0; state <= 0xFF; ++state) {
        const _bstr_t number = CConversions::to_string(state);
        result.push_back(
            {state, u"VALUE_" + number + u"_EnumDescr",
             state < 2 ? u"discrete_state_" + number + u"_help" : _bstr_t(u"no_help_available")});
    }
    return result;
}

// The only entry bears the label of the parameter itself. MakeBitEnumeration also recognizes
// alarms by the address of this function.
PossibleEnumValues AlarmFlag(const ParameterRow& row) {
    constexpr std::uint32_t alarm = 0x80;
    constexpr std::int32_t failureStatus = 7;
    return {{alarm, GetLabelKey(row), {}, failureStatus}};
}

namespace {

// The id as text is the key of the shared list. The lambda makes the list by setting the entries
// on this parameter and returning their shared form, so the entries must depend on the row alone.
void SetEntries(CEntryListParameter& parameter, const ParameterRow& row) {
    parameter.ShareEntries(GetSharedObjects().Get<PossibleEnumValues>(CConversions::to_string(row.id), [&] {
        parameter.SetEntries(row.form.getEntries(row));
        return parameter.GetSharedEntries();
    }));
}

}  // namespace

CPrimitiveParameter* MakeNumber(CFFParameterFactory& factory, const ParameterRow& row) {
    return factory.CreateNumericParameterWithDefault(row.id, row.name, row.form.type, row.form.minimum,
                                                     row.form.maximum, 1, row.form.initial);
}

// Uses nothing of the form but its type; limits and initial value in the row have no effect here,
// unlike in MakeNumber.
CPrimitiveParameter* MakeUnlimitedNumber(CFFParameterFactory& factory, const ParameterRow& row) {
    return factory.CreateNumericParameter(row.id, row.name, row.form.type);
}

CPrimitiveParameter* MakeEnumeration(CFFParameterFactory& factory, const ParameterRow& row) {
    CEnumParameter* const parameter = factory.CreateEnumParameter(row.id, row.name, row.form.type);
    SetEntries(*parameter, row);
    // The entries are set first, then the default that refers to them. FIRST_ENTRY means that no
    // default is set here.
    if (row.form.initial != FIRST_ENTRY)
        parameter->SetDefaultValue(static_cast<std::uint32_t>(row.form.initial));
    // With KEEPS_ZERO a default may have been set above, but it is not applied.
    if ((row.traits & KEEPS_ZERO) == 0)
        parameter->ApplyDefaultValue();
    return parameter;
}

CPrimitiveParameter* MakeBitEnumeration(CFFParameterFactory& factory, const ParameterRow& row) {
    CBitEnumParameter* const parameter = factory.CreateBitEnumParameter(row.id, row.name, row.form.type);
    SetEntries(*parameter, row);
    // Compares the function, not the entries: a FailureFlag from CustomParameters.cpp has the same
    // status but does not get this style.
    if (row.form.getEntries == AlarmFlag)
        parameter->SetDisplayStyle(BIT_STYLE_LED);
    return parameter;
}

CPrimitiveParameter* MakeText(CFFParameterFactory& factory, const ParameterRow& row) {
    CStringParameter* const parameter =
        factory.CreateStringParameter(row.id, row.name, row.form.type, row.form.size);
    if (row.form.initialText != nullptr) {
        parameter->SetDefaultValue(GetInitialText(row.form.initialText));
        parameter->ApplyDefaultValue();
    }
    return parameter;
}

CPrimitiveParameter* MakeValueArray(CFFParameterFactory& factory, const ParameterRow& row) {
    // The size must fit into 16 bits, or the cast cuts it off.
    return factory.CreateValueArrayParameter(row.id, row.name, row.form.elementId,
                                             static_cast<std::uint16_t>(row.form.size));
}

CPrimitiveParameter* MakeTimeValue(CFFParameterFactory& factory, const ParameterRow& row) {
    return factory.CreateTimeValueParameter(row.id, row.name);
}

CPrimitiveParameter* MakeDateAndTime(CFFParameterFactory& factory, const ParameterRow& row) {
    return factory.CreateTimeParameter(row.id, row.name, 0);
}

namespace {

// HIDDEN and DTM_ONLY work in reverse: a row without traits is visible, belongs to the device and
// may be read and written.
void Describe(CPrimitiveParameter& parameter, const ParameterRow& row) {
    parameter.SetLabel(GetLabelKey(row));
    parameter.SetHelp(GetHelpKey(row));
    parameter.SetUnit(row.unitKey);
    parameter.SetHandling(GetHandling(row.traits));
    parameter.SetRefreshing((row.traits & REFRESHING) != 0);
    parameter.SetVisible((row.traits & HIDDEN) == 0);
    parameter.SetIsDeviceParameter((row.traits & DTM_ONLY) == 0);
    parameter.SetIsUserPasswordParameter((row.traits & USER_PASSWORD) != 0);
    parameter.SetMutual((row.traits & MUTUAL) != 0);
    parameter.SetOpenBreakoutSetting((row.traits & OPEN_BREAKOUT) != 0);
}

// Both makers are optional; null leaves the parameter without that part.
void Connect(CPrimitiveParameter& parameter, const ValueForm& form, IVirtualMemory& memory,
             IOperations* operations) {
    if (form.makeUpdater != nullptr)
        parameter.AddUpdater(form.makeUpdater(parameter.GetId(), memory, operations));
    if (form.makeValidator != nullptr)
        parameter.SetValidator(form.makeValidator());
}

}  // namespace

void CreateParameters(std::span<const ParameterRow> rows, IVirtualMemory& memory, ICommonServices* services,
                      IOperations* operations) {
    CFFParameterFactory factory(memory, services);
    for (const ParameterRow& row : rows) {
        CPrimitiveParameter* const parameter = row.form.make(factory, row);
        // One failing row ends the whole creation, and its name in the exception tells which. Rows
        // before it have already been made.
        if (parameter == nullptr)
            throw CBaseException(CLocation("CreateParameters"), ERROR_INTERNAL, row.name);
        Describe(*parameter, row);
        Connect(*parameter, row.form, memory, operations);
    }
    // Needs a pass of its own because a unit may stand behind its parameter in the table. The link
    // is made in both directions, and unitId 0 means no unit parameter.
    for (const ParameterRow& row : rows) {
        if (row.form.unitId == 0)
            continue;
        CPrimitiveParameter& unit = memory.GetPrimitiveParameter(row.form.unitId);
        CPrimitiveParameter& parameter = memory.GetPrimitiveParameter(row.id);
        parameter.SetUnitParameter(&unit);
        unit.AddRelatedParameter(parameter);
    }
}
