// The parameters of the actuator's blocks as its object dictionary holds them, and with them the numbers of
// all commands that read and write them.
#pragma once

#include <cstdint>
#include <iterator>
#include <span>

namespace CommandTable {

// The elements of a record, by the numbers of their names. The bits of the mask are those that may be
// written, the first element lowest. A plain parameter has no elements.
struct CElements {
    std::uint8_t count = 0;
    std::uint8_t names[21]{};
    std::uint32_t writable = 0;
};

inline constexpr CElements READ{};
inline constexpr CElements READ_WRITE{0, {}, 1};
inline constexpr CElements MODE{4, {42, 43, 44, 45}, 0b1101};
inline constexpr CElements UPDATE_EVENT{5, {48, 52, 50, 53, 54}, 0b00001};
inline constexpr CElements ALARM{5, {48, 49, 50, 51, 15}, 0b00001};
inline constexpr CElements VALUE{2, {14, 15}, 0};
inline constexpr CElements VALUE_WRITABLE{2, {14, 15}, 0b11};
inline constexpr CElements SCALE{4, {78, 79, 80, 81}, 0b1111};
inline constexpr CElements GRANT{2, {46, 47}, 0b11};
inline constexpr CElements ALARM_SUMMARY{4, {55, 48, 56, 57}, 0b1000};
inline constexpr CElements SIMULATION{5, {58, 59, 60, 61, 62}, 0b10011};
inline constexpr CElements TEST{15, {63, 64, 65, 66, 67, 68, 69, 70, 71, 72, 73, 74, 75, 76, 77}, 0x7FFF};
inline constexpr CElements FACTORY_TEST{
    21, {21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39, 40, 41}, 0};
// At the start of every block. Its elements are numbered, not named, and it is never written as a whole.
inline constexpr CElements HEADER{13, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13}, 0b0001010000001};

// Parameters that lie one behind the other and whose names are numbered likewise. A name has the same number
// in every block.
struct CParameterRun {
    std::uint8_t firstName;
    std::uint8_t count;
    const CElements& elements;
};

// clang-format off
inline constexpr CParameterRun TRANSDUCER_BLOCK[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {7, 1, UPDATE_EVENT}, {8, 1, ALARM},
    {9, 4, READ}, {13, 1, VALUE_WRITABLE}, {14, 1, SCALE}, {15, 1, VALUE}, {16, 1, VALUE_WRITABLE},
    {17, 1, VALUE}, {18, 1, VALUE_WRITABLE}, {19, 1, VALUE}, {20, 1, VALUE_WRITABLE}, {21, 1, VALUE},
    {22, 1, VALUE_WRITABLE}, {23, 8, VALUE}, {31, 25, READ}, {56, 24, READ_WRITE}, {80, 14, READ},
    {94, 2, READ_WRITE},
};
inline constexpr CParameterRun RESOURCE_BLOCK[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {98, 1, READ}, {99, 1, TEST},
    {100, 5, READ}, {105, 1, GRANT}, {106, 1, READ}, {107, 1, READ_WRITE}, {108, 1, READ},
    {109, 1, READ_WRITE}, {110, 1, READ}, {111, 1, READ_WRITE}, {112, 5, READ}, {117, 2, READ_WRITE},
    {119, 1, READ}, {120, 2, READ_WRITE}, {122, 1, READ}, {123, 3, READ_WRITE}, {7, 1, UPDATE_EVENT},
    {8, 1, ALARM}, {126, 1, ALARM_SUMMARY}, {127, 2, READ_WRITE}, {129, 1, ALARM}, {130, 1, READ},
};
inline constexpr CParameterRun TYPE_A[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {137, 1, VALUE}, {139, 1, VALUE_WRITABLE},
    {140, 1, SIMULATION}, {142, 1, SCALE}, {159, 1, SCALE}, {105, 1, GRANT}, {143, 2, READ_WRITE},
    {151, 1, READ_WRITE}, {200, 2, READ_WRITE}, {162, 1, READ_WRITE}, {202, 1, VALUE}, {7, 1, UPDATE_EVENT},
    {8, 1, ALARM}, {126, 1, ALARM_SUMMARY}, {127, 1, READ_WRITE}, {180, 9, READ_WRITE}, {193, 4, ALARM},
    {158, 1, VALUE}, {203, 1, READ}, {131, 1, READ}, {97, 1, READ},
};
inline constexpr CParameterRun TYPE_B[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {137, 1, VALUE}, {138, 2, VALUE_WRITABLE},
    {140, 1, SIMULATION}, {141, 2, SCALE}, {105, 1, GRANT}, {143, 2, READ_WRITE}, {145, 1, VALUE},
    {146, 1, VALUE_WRITABLE}, {147, 7, READ_WRITE}, {154, 1, VALUE}, {155, 1, VALUE_WRITABLE},
    {156, 1, READ_WRITE}, {157, 1, VALUE}, {7, 1, UPDATE_EVENT}, {8, 1, ALARM}, {158, 1, VALUE},
    {131, 1, READ}, {97, 1, READ},
};
inline constexpr CParameterRun TYPE_C[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {204, 1, VALUE}, {206, 1, VALUE_WRITABLE},
    {207, 1, SIMULATION}, {209, 1, READ_WRITE}, {217, 1, READ_WRITE}, {105, 1, GRANT}, {143, 2, READ_WRITE},
    {151, 1, READ_WRITE}, {162, 1, READ_WRITE}, {218, 1, VALUE}, {7, 1, UPDATE_EVENT}, {8, 1, ALARM},
    {126, 1, ALARM_SUMMARY}, {127, 1, READ_WRITE}, {219, 2, READ_WRITE}, {221, 1, ALARM}, {216, 1, VALUE},
    {131, 1, READ}, {97, 1, READ},
};
inline constexpr CParameterRun TYPE_D[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {204, 1, VALUE}, {205, 2, VALUE_WRITABLE},
    {207, 1, SIMULATION}, {208, 2, READ_WRITE}, {105, 1, GRANT}, {143, 2, READ_WRITE}, {210, 1, VALUE},
    {211, 1, VALUE_WRITABLE}, {151, 2, READ_WRITE}, {212, 1, READ_WRITE}, {213, 1, VALUE},
    {214, 1, VALUE_WRITABLE}, {156, 1, READ_WRITE}, {215, 1, VALUE}, {7, 1, UPDATE_EVENT}, {8, 1, ALARM},
    {216, 1, VALUE}, {131, 1, READ}, {97, 1, READ},
};
inline constexpr CParameterRun TYPE_E[] = {
    {1, 1, READ}, {2, 3, READ_WRITE}, {5, 1, MODE}, {6, 1, READ}, {137, 1, VALUE}, {138, 2, VALUE_WRITABLE},
    {141, 1, SCALE}, {159, 1, SCALE}, {105, 1, GRANT}, {160, 1, READ_WRITE}, {144, 1, READ_WRITE},
    {161, 1, VALUE_WRITABLE}, {162, 2, READ_WRITE}, {146, 1, VALUE_WRITABLE}, {147, 4, READ_WRITE},
    {164, 4, READ_WRITE}, {168, 1, VALUE_WRITABLE}, {169, 3, READ_WRITE}, {154, 1, VALUE},
    {155, 1, VALUE_WRITABLE}, {172, 1, VALUE_WRITABLE}, {156, 1, READ_WRITE}, {157, 1, VALUE},
    {173, 1, VALUE}, {174, 1, SCALE}, {175, 3, VALUE_WRITABLE}, {178, 1, SCALE}, {179, 1, READ_WRITE},
    {7, 1, UPDATE_EVENT}, {8, 1, ALARM}, {126, 1, ALARM_SUMMARY}, {127, 1, READ_WRITE},
    {180, 13, READ_WRITE}, {193, 6, ALARM}, {131, 1, READ}, {97, 1, READ}, {199, 1, READ},
};
// clang-format on
// These end the two blocks; newer devices have more in front of them.
inline constexpr CParameterRun TRANSDUCER_BLOCK_END[] = {{96, 1, FACTORY_TEST}, {97, 1, READ}};
inline constexpr CParameterRun RESOURCE_BLOCK_END[] = {{131, 6, READ}};

struct CCommandCount {
    std::uint32_t reads = 0;
    std::uint32_t writes = 0;
    friend constexpr bool operator==(const CCommandCount&, const CCommandCount&) = default;
};

// A plain parameter has a command to read it and, if it may be written, one to write it. A record has both
// for the whole, one to read each element and one to write each writable element.
constexpr CCommandCount CountCommands(std::span<const CParameterRun> parameters, bool withHeader = true) {
    CCommandCount count = withHeader ? CCommandCount{14, 3} : CCommandCount{};
    for (const CParameterRun& run : parameters) {
        const CElements& elements = run.elements;
        count.reads += run.count * (1u + elements.count);
        count.writes += run.count * (elements.count != 0 ? 1u : 0u);
        for (std::uint32_t bits = elements.writable; bits != 0; bits &= bits - 1)
            count.writes += run.count;
    }
    return count;
}
static_assert(CountCommands(TRANSDUCER_BLOCK) == CCommandCount{161, 72});
static_assert(CountCommands(RESOURCE_BLOCK) == CCommandCount{95, 49});
static_assert(CountCommands(TYPE_A) == CCommandCount{115, 63});
static_assert(CountCommands(TYPE_B) == CCommandCount{94, 58});
static_assert(CountCommands(TYPE_C) == CCommandCount{79, 40});
static_assert(CountCommands(TYPE_D) == CCommandCount{82, 46});
static_assert(CountCommands(TYPE_E) == CCommandCount{176, 116});
static_assert(CountCommands(TRANSDUCER_BLOCK_END, false) == CCommandCount{23, 1});

constexpr std::uint32_t GetParameterId(std::uint32_t block, std::uint32_t name, std::uint32_t element = 0) {
    return block << 24 | 0x100000 | name << 12 | element;
}
constexpr std::uint32_t GetHeaderId(std::uint32_t block, std::uint32_t element = 0) {
    return block << 24 | element;
}

// Parameters that newer devices have in addition. They and their elements are simply numbered. An element is
// read with its whole record.
struct CAddedParameters {
    std::uint32_t firstId;
    std::uint8_t count;
    std::uint32_t firstElementId = 0;
    std::uint8_t elementCount = 0;
    std::uint8_t writable = 0;  // as for CElements
    bool isWrittenWhole = false;
};
inline constexpr CAddedParameters ADDED_TO_RESOURCE_BLOCK[] = {
    {0x2100001, 5},
    {0x2100006, 8, 0, 0, 1},
    {0x210001B, 1, 0x210001C, 5, 0b00001},
    {0x2100021, 1, 0x2100022, 5, 0b00001},
    {0x2100027, 1, 0x2100028, 5, 0b00001},
    {0x210002D, 1, 0x210002E, 5, 0b00001},
    {0x2100013, 4, 0, 0, 1},
    {0x2100033, 1, 0x2100017, 3, 0b101},
    {0x210001A, 1},
};
inline constexpr CAddedParameters ADDED_TO_TRANSDUCER_BLOCK[] = {
    {0x2200001, 4},
    {0x2200005, 1, 0x2200006, 17, 0, true},
};

// How a block goes on behind its fixed parameters, by the index at which it starts. Blocks that start
// elsewhere end there.
struct CLayout {
    std::uint16_t startIndex;
    std::span<const CAddedParameters> added;
    std::uint32_t firstAddedCommand;
};
inline constexpr CLayout RESOURCE_BLOCK_LAYOUTS[] = {{403, {}, 0}, {406, ADDED_TO_RESOURCE_BLOCK, 2314}};
inline constexpr CLayout TRANSDUCER_BLOCK_LAYOUTS[] = {{451, {}, 0}, {477, ADDED_TO_TRANSDUCER_BLOCK, 2355}};

struct CBlock {
    std::uint8_t number;
    std::span<const CParameterRun> parameters;
    std::uint32_t firstCommand;
    std::span<const CLayout> layouts{};
    std::span<const CParameterRun> end{};  // behind what the layout adds
};
inline constexpr CBlock TRANSDUCER{1, TRANSDUCER_BLOCK, 0, TRANSDUCER_BLOCK_LAYOUTS, TRANSDUCER_BLOCK_END};
inline constexpr CBlock RESOURCE{2, RESOURCE_BLOCK, 257, RESOURCE_BLOCK_LAYOUTS, RESOURCE_BLOCK_END};

// By the order in which they begin in the object dictionary.
inline constexpr CBlock FUNCTION_BLOCKS[] = {
    {5, TYPE_A, 851},   {8, TYPE_A, 1276},  {3, TYPE_B, 407},   {7, TYPE_C, 1157}, {12, TYPE_C, 1838},
    {13, TYPE_C, 1957}, {14, TYPE_C, 2076}, {15, TYPE_C, 2195}, {6, TYPE_D, 1029}, {9, TYPE_D, 1454},
    {10, TYPE_D, 1582}, {11, TYPE_D, 1710}, {4, TYPE_E, 559},
};

// Commands are numbered through by the numbers of their blocks.
constexpr std::uint32_t GetNextCommand(const CBlock& block) {
    const CCommandCount count = CountCommands(block.parameters);
    const CCommandCount end = CountCommands(block.end, false);
    return block.firstCommand + count.reads + count.writes + end.reads + end.writes;
}
constexpr std::uint32_t GetFirstCommand(std::uint8_t blockNumber) {
    for (const CBlock& block : FUNCTION_BLOCKS)
        if (block.number == blockNumber)
            return block.firstCommand;
    return 2314;
}
constexpr bool AreCommandsNumberedWithoutGap() {
    for (const CBlock& block : FUNCTION_BLOCKS)
        if (GetNextCommand(block) != GetFirstCommand(block.number + 1))
            return false;
    return GetNextCommand(TRANSDUCER) == RESOURCE.firstCommand &&
           GetNextCommand(RESOURCE) == GetFirstCommand(3);
}
static_assert(AreCommandsNumberedWithoutGap());

}  // namespace CommandTable
