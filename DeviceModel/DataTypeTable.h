// All that depends on nothing but a parameter's type code: its name, its maker, how it is described, shown
// and exported.
#pragma once

#include "DeviceModel/BitEnumParameter.h"
#include "DeviceModel/EnumParameter.h"
#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/StringParameter.h"

// What the user interfaces are told of a parameter's nature.
enum ParameterType : std::int32_t {
    // The table gives this to integers of up to 32 bits, float and double. Wider integer codes
    // have only a name there and so keep PARAMETER_OTHER.
    PARAMETER_NUMBER = 0,
    PARAMETER_TEXT = 1,
    // Enum and index codes share this, but only the enum rows have a maker.
    PARAMETER_LIST = 2,
    PARAMETER_BIT_LIST = 3,
    // The default of CDataTypeInfo, so a row that stops after its name has it, as does UNKNOWN;
    // the FF rows name it themselves.
    PARAMETER_OTHER = 4,
    PARAMETER_UNSPECIFIED = 5,
    // TYPE_DATE, TYPE_TIME and TYPE_CUSTOM_DATE; the FF time and date codes are PARAMETER_OTHER.
    PARAMETER_DATE_OR_TIME = 6,
    PARAMETER_VALUE_ARRAY = 7,
};

using ParameterMaker = std::unique_ptr<CPrimitiveParameter> (*)(IVirtualMemory& memory, std::uint32_t id,
                                                                const _bstr_t& name, std::uint32_t size);

// Each instance is a plain function of type ParameterMaker, so a row can hold the maker of its
// class as a pointer. The caller owns the object returned.
template <class Parameter>
std::unique_ptr<CPrimitiveParameter> MakeParameter(IVirtualMemory& memory, std::uint32_t id,
                                                   const _bstr_t& name, std::uint32_t size) {
    // Only classes derived from CStringParameter are given the size; for a number such as
    // CUInt16Parameter the argument is dropped. The test must be constexpr, so that the branch not
    // chosen is not compiled for a class without such a constructor.
    if constexpr (std::is_base_of_v<CStringParameter, Parameter>)
        return std::make_unique<Parameter>(memory, id, name, size);
    else
        return std::make_unique<Parameter>(memory, id, name);
}

// Where the value of an FDT variable stands, and what is logged when a parameter refuses it.
struct CImportQuery {
    // An XPath that begins with .// and so searches below whatever node it is applied to. It needs
    // the prefix fdt to be bound.
    const OLECHAR* path;
    const OLECHAR* attribute;
    const OLECHAR* errorText;
};

// Rows fill these fields by position and leave the rest at the defaults, so a field added or moved
// anywhere but at the end shifts the rows. TYPE_DATE writes nullptr for its maker just to reach
// the import query after it.
struct CDataTypeInfo {
    DataType code = TYPE_UNKNOWN;
    const OLECHAR* name = u"EUnknownValueType";
    ParameterType parameterType = PARAMETER_OTHER;  // derived description builders may know better
    // Null where the factory creates, a layout shows, or a parameter document holds no such parameter.
    const OLECHAR* control = nullptr;  // lists and bits choose among several by their style
    // Null in the rows for index, date, time, FF, boolean and 40 to 64 bit integer codes, so it
    // has to be tested before the call.
    ParameterMaker maker = nullptr;
    // Points to one of the constants in DataTypes, which several rows share. It does not depend on
    // the export fields: TYPE_BIT_ENUM16 has a query but no export element.
    const CImportQuery* import = nullptr;
    // Set together with exportType or not at all. TYPE_FLOAT and TYPE_DOUBLE share fdt:NumberData
    // and differ only by the type, float or double.
    const OLECHAR* exportElement = nullptr;
    const OLECHAR* exportType = nullptr;  // the name of the FDT data type
};

namespace DataTypes {

inline constexpr CImportQuery NUMBER{u".//fdt:NumberData", u"number", u"Error setting numeric parameter"};
inline constexpr CImportQuery ENUMERATOR{
    u".//fdt:Value/fdt:Variant/fdt:EnumeratorVariable/fdt:Variable/fdt:EnumeratorEntry", u"index",
    u"Error setting enum parameter"};
inline constexpr CImportQuery BITS{
    u".//fdt:Value/fdt:Variant/fdt:BitEnumeratorVariable/fdt:BitVariable/fdt:EnumeratorEntry", u"index",
    u"Error setting bit enum parameter"};
inline constexpr CImportQuery TEXT{u".//fdt:Value/fdt:Variant/fdt:StringData", u"string",
                                   u"Error setting string parameter"};
inline constexpr CImportQuery TIME{u".//fdt:Value/fdt:Variant/fdt:TimeData", u"time",
                                   u"Error setting date parameter"};

// clang-format off
inline constexpr CDataTypeInfo TABLE[] = {
    {TYPE_UINT8, u"EUInt8", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CUInt8Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_UINT16, u"EUInt16", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CUInt16Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_UINT24, u"EUInt24", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CUInt24Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_UINT32, u"EUInt32", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CUInt32Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_UINT40, u"EUInt40"},
    {TYPE_UINT48, u"EUInt48"},
    {TYPE_UINT56, u"EUInt56"},
    {TYPE_UINT64, u"EUInt64"},
    {TYPE_INT8, u"EInt8", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CInt8Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_INT16, u"EInt16", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CInt16Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_INT24, u"EInt24", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CInt24Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_INT32, u"EInt32", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CInt32Parameter>, &NUMBER, u"fdt:NumberData", u"int"},
    {TYPE_INT40, u"EInt40"},
    {TYPE_INT48, u"EInt48"},
    {TYPE_INT56, u"EInt56"},
    {TYPE_INT64, u"EInt64"},
    {TYPE_INDEX8, u"EIndex8", PARAMETER_LIST, u"FdtCustomComboBoxControl"},
    {TYPE_INDEX16, u"EIndex16", PARAMETER_LIST, u"FdtCustomComboBoxControl"},
    {TYPE_INDEX24, u"EIndex24", PARAMETER_LIST, u"FdtCustomComboBoxControl"},
    {TYPE_INDEX32, u"EIndex32", PARAMETER_LIST, u"FdtCustomComboBoxControl"},
    {TYPE_FLOAT, u"EFloat", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CFloatParameter>, &NUMBER, u"fdt:NumberData", u"float"},
    {TYPE_DOUBLE, u"EDouble", PARAMETER_NUMBER, u"FdtNumericControl", MakeParameter<CDoubleParameter>, &NUMBER, u"fdt:NumberData", u"double"},
    {TYPE_ENUM8, u"EEnum8", PARAMETER_LIST, u"FdtCustomComboBoxControl", MakeParameter<CEnum8Parameter>, &ENUMERATOR, u"fdt:EnumeratorVariable", u"enumerator"},
    {TYPE_ENUM16, u"EEnum16", PARAMETER_LIST, u"FdtCustomComboBoxControl", MakeParameter<CEnum16Parameter>},
    {TYPE_ENUM24, u"EEnum24", PARAMETER_LIST, u"FdtCustomComboBoxControl", MakeParameter<CEnum24Parameter>},
    {TYPE_ENUM32, u"EEnum32", PARAMETER_LIST, u"FdtCustomComboBoxControl", MakeParameter<CEnum32Parameter>},
    {TYPE_BIT_ENUM8, u"EBitEnum8", PARAMETER_BIT_LIST, u"FdtBitEnumeratedControl", MakeParameter<CBitEnum8Parameter>, &BITS, u"fdt:BitEnumeratorVariable", u"bitEnumerator"},
    {TYPE_BIT_ENUM16, u"EBitEnum16", PARAMETER_BIT_LIST, u"FdtBitEnumeratedControl", MakeParameter<CBitEnum16Parameter>, &BITS},
    {TYPE_BIT_ENUM24, u"EBitEnum24", PARAMETER_BIT_LIST, u"FdtBitEnumeratedControl", MakeParameter<CBitEnum24Parameter>},
    {TYPE_BIT_ENUM32, u"EBitEnum32", PARAMETER_BIT_LIST, u"FdtBitEnumeratedControl", MakeParameter<CBitEnum32Parameter>, &BITS, u"fdt:BitEnumeratorVariable", u"bitEnumerator"},
    {TYPE_PACKED_ASCII, u"EPackedAscii", PARAMETER_TEXT, u"FdtPackedAsciiControl", MakeParameter<CStringPackedAsciiParameter>, &TEXT, u"fdt:StringData", u"packedAscii"},
    {TYPE_ASCII, u"EAscii", PARAMETER_TEXT, u"FdtTextControl", MakeParameter<CStringAsciiParameter>, &TEXT, u"fdt:StringData", u"ascii"},
    {TYPE_BIT_STRING, u"EBitString", PARAMETER_TEXT, u"FdtTextControl", MakeParameter<CStringBitStringParameter>},
    {TYPE_OCTET_STRING, u"EOctetString", PARAMETER_TEXT, u"FdtTextControl", MakeParameter<COctetStringParameter>},
    {TYPE_DATE, u"EDate", PARAMETER_DATE_OR_TIME, u"FdtDatePickerControl", nullptr, &TIME, u"fdt:TimeData", u"date"},
    {TYPE_TIME, u"ETime", PARAMETER_DATE_OR_TIME, u"FdtTextControl"},
    {TYPE_CUSTOM_DATE, u"ECustomDate", PARAMETER_DATE_OR_TIME, u"FdtDatePickerControl"},
    {TYPE_FF_VISIBLE_STRING, u"EFFVisible", PARAMETER_OTHER, u"FdtTextControl"},
    {TYPE_FF_TIME_VALUE, u"EFFTimeValue", PARAMETER_OTHER, u"FdtTextControl"},
    {TYPE_FF_DATE_AND_TIME, u"EFFDateAndTime", PARAMETER_OTHER, u"FdtTextControl"},
    {TYPE_FF_DURATION, u"EFFDuration", PARAMETER_OTHER, u"FdtTextControl"},
    {TYPE_FF_VALUE_ARRAY, u"EFFValueArray", PARAMETER_OTHER, u"FdtTextControl"},
    {TYPE_BOOLEAN, u"EBoolean"},
};
// clang-format on

inline constexpr CDataTypeInfo UNKNOWN;

}  // namespace DataTypes

// Searches the table from the top and returns a reference to a row or to UNKNOWN; both live as
// long as the program, so the reference may be kept. It takes a plain integer, so a code that has
// no row is allowed and ends at UNKNOWN.
constexpr const CDataTypeInfo& GetDataTypeInfo(std::int32_t code) {
    for (const CDataTypeInfo& type : DataTypes::TABLE) {
        if (type.code == code)
            return type;
    }
    // A caller gets the name EUnknownValueType, PARAMETER_OTHER and null pointers, not an
    // exception.
    return DataTypes::UNKNOWN;
}

// Not null for any code, since every row has a name and UNKNOWN has the default one.
inline const OLECHAR* GetDataTypeName(std::int32_t code) {
    return GetDataTypeInfo(code).name;
}
