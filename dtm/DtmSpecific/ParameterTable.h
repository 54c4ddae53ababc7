// How the parameters of this device are described: one row for each, and one function that makes them.
#pragma once

#include <memory>
#include <span>

#include "DeviceModel/EntryListParameter.h"
#include "platform/BStr.h"

class CFFParameterFactory;
class CPrimitiveParameter;
class CUpdaterBase;
class CValidatorBase;
class ICommonServices;
class IOperations;
class IVirtualMemory;
struct ParameterRow;

// ---- Entries ----------------------------------------------------------------------------------------------

using EntryList = PossibleEnumValues (*)(const ParameterRow& row);

struct EntryRow {
    std::uint32_t value;
    const OLECHAR* labelKey;
    const OLECHAR* helpKey = u"";
    std::int32_t status = 0;  // of a bit: its category after NAMUR NE 107
};
PossibleEnumValues MakeEntries(std::span<const EntryRow> entries);

// What alarms and events of all blocks report of themselves.
inline constexpr EntryRow acknowledgementStates[] = {
    {0, u"uninitialized", u"uninitialized_help"},
    {1, u"acknowledged", u"acknowledged_help"},
    {2, u"unacknowledged", u"unacknowledged_help"},
};
inline constexpr EntryRow alarmStates[] = {
    {0, u"uninitialized", u"uninitialized_help"}, {1, u"alarm_state_1", u"alarm_state_1_help"},
    {2, u"alarm_state_2", u"alarm_state_2_help"}, {3, u"alarm_state_3", u"alarm_state_3_help"},
    {4, u"alarm_state_4", u"alarm_state_4_help"},
};

// An array of rows as an entry list.
template <const auto& Rows>
PossibleEnumValues Listed(const ParameterRow&) {
    return MakeEntries(Rows);
}

// Keys that are made of the parameter's name and the number, such as "LOST_SIGNAL_0_EnumDescr".
PossibleEnumValues MakeNumberedEntries(const ParameterRow& row, std::uint32_t first, std::uint32_t last);
template <std::uint32_t First, std::uint32_t Last>
PossibleEnumValues Numbered(const ParameterRow& row) {
    return MakeNumberedEntries(row, First, Last);
}

// What the fieldbus defines for the status byte of every value.
PossibleEnumValues StatusByte(const ParameterRow& row);
PossibleEnumValues DiscreteStates(const ParameterRow& row);
// One bit, shown as a lamp under the parameter's own label.
PossibleEnumValues AlarmFlag(const ParameterRow& row);

// ---- The form of a value ----------------------------------------------------------------------------------

// Creates the parameter of a row in the data set of the factory.
using ParameterMaker = CPrimitiveParameter* (*)(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeNumber(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeUnlimitedNumber(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeEnumeration(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeBitEnumeration(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeText(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeValueArray(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeTimeValue(CFFParameterFactory& factory, const ParameterRow& row);
CPrimitiveParameter* MakeDateAndTime(CFFParameterFactory& factory, const ParameterRow& row);

using UpdaterMaker = std::unique_ptr<CUpdaterBase> (*)(std::uint32_t sourceId, IVirtualMemory& memory,
                                                       IOperations* operations);
template <class Updater>
std::unique_ptr<CUpdaterBase> MakeUpdater(std::uint32_t sourceId, IVirtualMemory& memory,
                                          IOperations* operations) {
    return std::make_unique<Updater>(sourceId, memory, operations);
}
using ValidatorMaker = std::unique_ptr<CValidatorBase> (*)();
template <class Validator>
std::unique_ptr<CValidatorBase> MakeValidator() {
    return std::make_unique<Validator>();
}

inline constexpr double FIRST_ENTRY = -1;

struct ValueForm {
    ParameterMaker make;
    DataType type = TYPE_UNKNOWN;
    double initial = 0;
    double minimum = 0;
    double maximum = 0;
    EntryList getEntries = nullptr;
    std::uint32_t size = 0;                // characters of a text, elements of an array
    std::uint32_t elementId = 0;           // gives the elements of an array their size
    const OLECHAR* initialText = nullptr;  // in braces: the key of a text
    std::uint32_t unitId = 0;              // the parameter whose value names the unit
    UpdaterMaker makeUpdater = nullptr;
    ValidatorMaker makeValidator = nullptr;

    constexpr ValueForm InUnitOf(std::uint32_t parameterId) const {
        ValueForm form = *this;
        form.unitId = parameterId;
        return form;
    }
    template <class Updater>
    constexpr ValueForm UpdatedBy() const {
        ValueForm form = *this;
        form.makeUpdater = MakeUpdater<Updater>;
        return form;
    }
    template <class Validator>
    constexpr ValueForm CheckedBy() const {
        ValueForm form = *this;
        form.makeValidator = MakeValidator<Validator>;
        return form;
    }
};

constexpr ValueForm Number(DataType type, double minimum, double maximum, double initial = 1) {
    return {.make = MakeNumber, .type = type, .initial = initial, .minimum = minimum, .maximum = maximum};
}
constexpr ValueForm UInt8(double minimum, double maximum, double initial) {
    return Number(TYPE_UINT8, minimum, maximum, initial);
}
constexpr ValueForm UInt8(double initial = 1) {
    return UInt8(0, 0xFF, initial);
}
constexpr ValueForm UInt16(double initial = 1) {
    return Number(TYPE_UINT16, 0, 0xFFFF, initial);
}
constexpr ValueForm UInt32(double initial = 1) {
    return Number(TYPE_UINT32, 0, 0xFFFFFFFF, initial);
}
constexpr ValueForm Float(double minimum = -3.402823466e+38, double maximum = 3.402823466e+38) {
    return Number(TYPE_FLOAT, minimum, maximum);
}
constexpr ValueForm Unlimited(DataType type) {
    return {.make = MakeUnlimitedNumber, .type = type};
}
constexpr ValueForm Enum8(EntryList getEntries, double initial = FIRST_ENTRY) {
    return {.make = MakeEnumeration, .type = TYPE_ENUM8, .initial = initial, .getEntries = getEntries};
}
constexpr ValueForm Enum16(EntryList getEntries) {
    return {.make = MakeEnumeration, .type = TYPE_ENUM16, .initial = FIRST_ENTRY, .getEntries = getEntries};
}
constexpr ValueForm Bits8(EntryList getEntries) {
    return {.make = MakeBitEnumeration, .type = TYPE_BIT_ENUM8, .getEntries = getEntries};
}
constexpr ValueForm Bits16(EntryList getEntries) {
    return {.make = MakeBitEnumeration, .type = TYPE_BIT_ENUM16, .getEntries = getEntries};
}
constexpr ValueForm Bits32(EntryList getEntries) {
    return {.make = MakeBitEnumeration, .type = TYPE_BIT_ENUM32, .getEntries = getEntries};
}
constexpr ValueForm Text(DataType type, std::uint32_t length, const OLECHAR* initial = nullptr) {
    return {.make = MakeText, .type = type, .size = length, .initialText = initial};
}
constexpr ValueForm ValueArray(std::uint32_t elementId, std::uint32_t count) {
    return {.make = MakeValueArray, .size = count, .elementId = elementId};
}
constexpr ValueForm TimeValue() {
    return {.make = MakeTimeValue};
}
constexpr ValueForm DateAndTime() {
    return {.make = MakeDateAndTime};
}

// ---- Rows -------------------------------------------------------------------------------------------------

enum ParameterTraits : std::uint32_t {
    READ_WRITE = 0,
    READ_ONLY = 1,
    NO_ACCESS = 2,
    REFRESHING = 4,  // pages keep reading it
    HIDDEN = 8,
    DTM_ONLY = 16,
    USER_PASSWORD = 32,
    OPEN_BREAKOUT = 64,  // written even while it is only readable
    KEEPS_ZERO = 128,    // the initial value is for a reset only
    MUTUAL = 256,        // it and another parameter set each other
};

struct ParameterRow {
    std::uint32_t id;
    const OLECHAR* name;
    ValueForm form;
    std::uint32_t traits = READ_WRITE;
    const OLECHAR* unitKey = u"";
    // Without a label, its key is what follows the last "__" of the name, and "_Label". Without a help, its
    // key is that of the label with "help" in place of "label".
    const OLECHAR* labelKey = nullptr;
    const OLECHAR* helpKey = nullptr;
};

// The key of the picture of the device status while the status has not been read.
inline constexpr const OLECHAR* UNKNOWN_STATUS_PICTURE = u"bla";

// Projects keep the values without names, one behind the other in the order of the rows. After a row was
// added or removed, no stored project can be read; after one was moved, its values land in the wrong places.
std::span<const ParameterRow> GetTransducerBlockParameters();
std::span<const ParameterRow> GetResourceBlockParameters();
std::span<const ParameterRow> GetCustomParameters();

// Throws at the first row that cannot be made: a data set that lacks values could not read stored ones.
void CreateParameters(std::span<const ParameterRow> rows, IVirtualMemory& memory, ICommonServices* services,
                      IOperations* operations);
