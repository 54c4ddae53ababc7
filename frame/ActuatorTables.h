// The objects of the simulated actuator as they are when it leaves the factory, half open.
//
// Each text holds the elements of one object, with a blank between them: bytes in hexadecimal digits, "*" and
// how many elements are alike; a number with a point, which takes four bytes; or characters, ":" and their
// number.
#pragma once

#include <cstdint>
#include <iterator>
#include <span>

namespace ActuatorTables {

// The beginning of 2024, in the two ways in which the device tells the time.
#define STAMP "00002FC25DF38000"
#define DATE "000000003912"

// clang-format off

// Index 0 of a dictionary describes the dictionary itself.
inline constexpr const char* BLOCK_DICTIONARY =
    "0000 0000 00 00 00 0001 00000000 0010 00000000 0190 0290 00000000 0000 0000 00000000 0000 0000 00000000";
inline constexpr const char* MANAGEMENT_DICTIONARY =
    "0000 0000 00 00 00 0001 00000000 0010 00000000 0100 0100 00000000 0000 0000 00000000 0000 0000 00000000";

// Behind the header of the resource block.
inline constexpr const char* RESOURCE_BLOCK[] = {
    "0003",                                                                      // static revision
    "Resource:32",                                                               // description
    "0001",                                                                      // strategy
    "01",                                                                        // alert key
    "10 10 19 10",                                                               // mode
    "0000",                                                                      // errors
    "04",                                                                        // state: on-line
    "00 00 0000 00000000 00 0000 00000000 0.0 :32 :32 :7 :6 :6 0000 :8",         // test values
    ":32",                                                                       // DD resource
    "00004000",                                                                  // manufacturer
    "0002",                                                                      // device type
    "01",                                                                        // device revision
    "01",                                                                        // DD revision
    "00 00",                                                                     // grant, deny
    "0000",                                                                      // hardware types
    "01",                                                                        // restart
    "0000",                                                                      // features
    "0000",                                                                      // features in use
    "0000",                                                                      // cycle types
    "0000",                                                                      // cycle in use
    "00000C80",                                                                  // shortest cycle
    "0100",                                                                      // memory
    "00000000",                                                                  // storage cycle
    "100.0",                                                                     // free space
    "50.0",                                                                      // free time
    "0009C400",                                                                  // shed, cascade
    "0009C400",                                                                  // shed, output
    "01",                                                                        // fault state
    "01",                                                                        // set fault state
    "01",                                                                        // clear it
    "08",                                                                        // most notices
    "08",                                                                        // notices allowed
    "0009C400",                                                                  // confirmation time
    "01",                                                                        // write lock
    "01 01 " STAMP " 0003 0004",                                                 // update event
    "01 01 " STAMP " 0000 00",                                                   // block alarm
    "0000 0000 0000 0000",                                                       // alarm summary
    "0000",                                                                      // acknowledgement
    "00",                                                                        // write priority
    "01 01 " STAMP " 0000 00",                                                   // write alarm
    "0006",                                                                      // test kit version
    "0001",                                                                      // diagnostics version
    "00000000", "00000000", "00000000", "00000000",                              // active conditions
    "00000000", "00000000", "00000000", "00000000",                              // maps
    "00000000", "00000000", "00000000", "00000000",                              // masks
    "01 01 " DATE " 00000000 00", "01 01 " DATE " 00000000 00",                // alarms
    "01 01 " DATE " 00000000 00", "01 01 " DATE " 00000000 00",
    "00", "00", "00", "00",                                                      // priorities
    "00000000 00000000 01",                                                      // simulation
    "0000",                                                                      // recommended action
    "00000000", "00000000", "00000000", "00000000", "00000000", "00000000",      // maker's own
};

// Behind the header of the transducer block.
inline constexpr const char* TRANSDUCER_BLOCK[] = {
    "0003", "Actuator:32", "0001", "01", "10 10 19 10", "0000",  // as in the resource block
    "01 01 " STAMP " 0003 004E",                                 // update event
    "01 01 " STAMP " 0000 00",                                   // block alarm
    "0001", "0069", "10", "00000001",                            // directory, type, error, collection
    "80 50.0",                                                   // set point
    "100.0 0.0 053E 01",                                         // its range
    "80 50.0",                                                   // set point in force
    "80 00", "80 00", "80 00", "80 00",                          // discrete outputs, each with the one in force
    "80 00", "80 00", "80 00", "80 00",                          //
    "80 50.0", "80 35.0",                                        // position, torque
    "80 00", "80 00", "80 00", "80 00", "80 00",                 // discrete inputs
    "2D", "37", "2A", "2B",                                      // greatest torques
    "0004", "00000BB8", "412.5", "0000012C", "41.25",            // starts and running times
    "00", "00", "00", "00", "00", "00", "00", "00", "00", "00", "00", "00", "00", "00", "00", "00",  // alarms
    "00", "00", "00",                                            // auxiliary inputs, local stop
    "1.0", "00", "64", "00", "00", "64",                         // dead band, timer and its zones
    "003C", "003C", "003C",                                      // expected and measured times
    "00", "00", "00", "00", "00", "00",                          // emergency
    "582:3", "V-101:8",                                          // entry code, tag of the valve
    "50", "46", "3C", "41",                                      // torque settings
    "0001", "0078", "1.20:6", "2024-01-01:12", "A-000815:16",    // gear, stroke, version, date, number
    "01", "04", "05", "00", "02", "00", "01",                    // mechanics
    "1E*101", "20*101",                                          // torque curves
    "0A", "00",                                                  // partial stroke
    "00", "00", "00", "00",                                      // its state, signalling, hand wheel
    "00000000 00012D4C 0000FA10 0000*14",                        // communication diagnostics
    "01 02 03 04 0001 0002 0003 0004 0005 00000001 00000002 00000003 00000004 00000005 "
    "1.0 2.0 3.0 4.0 5.0 TEST1:32 TEST2:32",                     // factory tests
    "98",                                                        // supported modes
};

// clang-format on

static_assert(std::size(RESOURCE_BLOCK) == 70 && std::size(TRANSDUCER_BLOCK) == 102);

// Parameters of a block, by their places behind its header.
struct Run {
    std::uint16_t first;
    std::uint16_t last;
};

struct Block {
    std::uint16_t index;
    const char* tag;
    std::span<const char* const> parameters;
    Run diagnostics;          // which valves without field diagnostics lack
    std::uint16_t views = 0;  // the index of the first
};

inline constexpr Block BLOCKS[] = {
    {406, "RESOURCE", RESOURCE_BLOCK, {42, 64}},
    {477, "TRANSDUCER", TRANSDUCER_BLOCK, {96, 100}, 1046},
    {580, "AI_1", {}, {}},
    {621, "AI_2", {}, {}},
    {662, "AO", {}, {}},
    {696, "DI_1", {}, {}},
    {724, "DI_2", {}, {}},
    {752, "DI_3", {}, {}},
    {780, "DI_4", {}, {}},
    {808, "DI_5", {}, {}},
    {836, "DO_1", {}, {}},
    {866, "DO_2", {}, {}},
    {896, "DO_3", {}, {}},
    {926, "DO_4", {}, {}},
    {956, "PID", {}, {}},
};

// What the views of the transducer block show.
#define VALUES                            \
    {1, 1}, {5, 6}, {10, 11}, {13, 13}, { \
        15, 30                            \
    }
inline constexpr Run VIEW_1[] = {VALUES};
inline constexpr Run VIEW_2[] = {{1, 1}, {10, 10}, {76, 77}, {79, 79}, {78, 78}, {80, 91}};
inline constexpr Run VIEW_3[] = {VALUES, {31, 55}};
inline constexpr Run VIEW_4_SETTINGS[] = {{1, 1}, {3, 4}, {10, 10}, {56, 75}, {94, 95}};
inline constexpr Run VIEW_4_OPENING[] = {{1, 1}, {92, 92}};
inline constexpr Run VIEW_4_CLOSING[] = {{1, 1}, {93, 93}};
#undef VALUES
inline constexpr std::span<const Run> VIEWS[] = {VIEW_1,          VIEW_2,         VIEW_3,
                                                 VIEW_4_SETTINGS, VIEW_4_OPENING, VIEW_4_CLOSING};

// Objects of the management VFD, one after the other from an index on.
struct Group {
    std::uint16_t index;
    std::span<const char* const> objects;
};

// clang-format off

inline constexpr const char* DIRECTORY_AND_AGENT[] = {
    // The last numbers are the places of the channels' wire statistics.
    "0001 0001 0008 0009 0000 0122 0001 012C 0016 015E 0163 0172 0186 0000*7",
    "F8100000",                          // abilities
    "000493E0", "000493E0", "00000E10",  // times
};
inline constexpr const char* SCHEDULING[] = {
    STAMP, "00000000", "0A", STAMP, "10", "10", "00000000", "00007D00",
};
inline constexpr const char* ADDRESSES[] = {"4000000002-A-000815:32", "V-101:32", "FF"};
inline constexpr const char* VFD_LIST[] = {"00000001 MIB:32", "00000002 VALVE_ACTUATOR:32"};
inline constexpr const char* BLOCK_SCHEDULE[] = {
    "0001", "00000000 0296 00000002", "00000FA0 0344 00000002", "00001F40 0362 00000002",
};
inline constexpr const char* STACK[] = {"0707E000 0010 0010 BB 0101 1F C0300000 00000000"};
inline constexpr const char* CONNECTIONS[] = {
    "00",
    "00000001 0010 0001 0002 0130 FF 00 0000",
    "32 000000F8 00000000 02 1D4C 1D4C 0080 00 00 0000 00000000 0000 00000000 00000001 00 01 0000000000300000",
    "32 00000020 00000000 02 1D4C 1D4C 0080 FF 00 0000 00000000 0000 00000000 00000002 00 01 0000000000300000",
    "02 00 01 00 00 02 00001001 05 05",
    "01 00 01 00 00 01 00000000 05 05",
};
inline constexpr const char* DATA_LINK[] = {
    "01 FF 01 00000001",
    "0008 04 0A 14 0000 0C 04 02 01 00",
    "00012D4C 0000FA10 00000000 00000002 00000001",
};
inline constexpr const char* LINK_MASTER[] = {
    "03",
    "02 005A 012C 0FA0 0190 00001388 0010 1388",
    "00",
    "C000080000000000000000000000000000000000000000000000000000000000",
    "012C012C012C012C"  // of 32 nodes each
    "00000000000000000000000000000000000000000000000000000000"
    "00000000000000000000000000000000000000000000000000000000*8",
    "01",
    "0008 04 0A 24 0000 0C BA 02 01 00 04",
    "0010 04 0A 24 0000 10 BA 02 01 00 04",
    "0002",
    "A1 0000000000000014 A2 0000000000000010 A3 0000000000000014 A4 0000000000000010",
};
inline constexpr const char* LINK_SCHEDULE[] = {
    "0001",
    "02 01 0010 0174 " STAMP,
    "0010 00007D00 0020",
    "0011 00007D00 0020",
    "0010000102030405",
    "0011000102030405",
    "00",
    "00",
};
inline constexpr const char* PHYSICAL_LAYER[] = {
    "01 49000000 0001 01 00", "0100000000000000", "00 00 01 01 01 01 01",
};
inline constexpr const char* WIRE_STATISTICS[] = {"01 00012D4C 0000FA10 0000 0000 0001"};

// clang-format on

inline constexpr Group MANAGEMENT[] = {
    {257, DIRECTORY_AND_AGENT}, {262, SCHEDULING},    {270, ADDRESSES},      {273, VFD_LIST},
    {275, BLOCK_SCHEDULE},      {290, STACK},         {300, CONNECTIONS},    {350, DATA_LINK},
    {355, LINK_MASTER},         {370, LINK_SCHEDULE}, {380, PHYSICAL_LAYER}, {390, WIRE_STATISTICS},
};
#undef DATE
#undef STAMP

// What runs while the valve is on. In the VFD of the blocks the index is a place in the transducer block.
struct Counter {
    const char* vfdTag;
    std::uint16_t index;
    std::uint8_t element;
    std::uint32_t perSecond;
};
inline constexpr Counter COUNTERS[] = {
    {"MIB", 262, 1, 32000}, {"MIB", 265, 1, 32000},                  // the current time, and when it came
    {"MIB", 352, 1, 20},    {"MIB", 352, 2, 15},                     // messages on the bus
    {"MIB", 390, 2, 20},    {"MIB", 390, 3, 15},    {"", 36, 1, 1},  // on the wire; starts of the motor
};

}  // namespace ActuatorTables
