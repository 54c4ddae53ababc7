// The words in which all parts of the device model speak of parameters.
#pragma once

#include "platform/Types.h"

// Identifiers are opaque keys: nothing derives a block or an index from them.
inline constexpr std::uint32_t PARAMETER_WITHOUT_ADDRESS = 0xFFFFFFFF;  // created inside a method

enum ParameterKind : std::int32_t {
    KIND_PRIMITIVE = 1,
    KIND_COLLECTION = 4,
    KIND_INDEX_ARRAY = 5,
    KIND_IMAGE = 6,
};

enum DataType : std::int32_t {
    TYPE_UNKNOWN = 0,
    TYPE_UINT8 = 10,
    TYPE_UINT16 = 11,
    TYPE_UINT24 = 12,
    TYPE_UINT32 = 13,
    TYPE_UINT40 = 14,
    TYPE_UINT48 = 15,
    TYPE_UINT56 = 16,
    TYPE_UINT64 = 17,
    TYPE_INT8 = 18,
    TYPE_INT16 = 19,
    TYPE_INT24 = 20,
    TYPE_INT32 = 21,
    TYPE_INT40 = 22,
    TYPE_INT48 = 23,
    TYPE_INT56 = 24,
    TYPE_INT64 = 25,
    TYPE_UINT8_ALIAS = 26,  // creates a parameter of TYPE_UINT8
    TYPE_INDEX8 = 40,
    TYPE_INDEX16 = 41,
    TYPE_INDEX24 = 42,
    TYPE_INDEX32 = 43,
    TYPE_FLOAT = 50,
    TYPE_DOUBLE = 51,
    TYPE_ENUM8 = 60,  // below this all types are numeric
    TYPE_ENUM16 = 61,
    TYPE_ENUM24 = 62,
    TYPE_ENUM32 = 63,
    TYPE_BIT_ENUM8 = 70,
    TYPE_BIT_ENUM16 = 71,
    TYPE_BIT_ENUM24 = 72,
    TYPE_BIT_ENUM32 = 73,
    TYPE_PACKED_ASCII = 80,
    TYPE_ASCII = 81,
    TYPE_BIT_STRING = 82,
    TYPE_OCTET_STRING = 83,
    TYPE_DATE = 90,
    TYPE_TIME = 91,
    TYPE_CUSTOM_DATE = 92,
    TYPE_FF_VISIBLE_STRING = 100,
    TYPE_FF_TIME_VALUE = 101,
    TYPE_FF_DATE_AND_TIME = 102,
    TYPE_FF_DURATION = 103,
    TYPE_FF_VALUE_ARRAY = 104,
    TYPE_BOOLEAN = 110,
};

enum DataSetKind : std::int32_t {
    DATA_SET_OFFLINE = 1,
    DATA_SET_ONLINE = 2,
};

// Every value that is not named here means no access.
enum ParameterHandling : std::int32_t {
    HANDLING_READ = 0,
    HANDLING_WRITE = 1,
    HANDLING_READ_WRITE = 2,
    HANDLING_NONE = 3,
};

// The text key of a value that no entry names.
inline constexpr const OLECHAR* UNKNOWN_VALUE_KEY = u"UNKNOWN_VALUE";
