/*
 * Builds the command table of the actuator from a capabilities file and checks which object each
 * command reads or writes. Create hands the block indexes to the initializer, which fills a store
 * with numbered commands and a selector that leads from a parameter to its command. The tests use
 * either the installed file or a small one written on the spot, so that they can vary the block
 * indexes or leave blocks out.
 */
#include "FF/CffExtractor.h"
#include "dtm/DtmSpecific/CommandInitializer.h"
#include "foundation/Paths.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// Bound for the search in Count. It lies above 2360, the highest number that the tests look up.
constexpr std::int32_t END_OF_COMMANDS = 2400;

class CommandsOfTheActuator : public testing::Test {
protected:
    void Create(const CCffExtractor& capabilities) {
        CFFCommandInitializer(m_store, m_selector, u"VALVE", capabilities).Initialize();
    }
    // 0: there is none.
    void Create(std::uint32_t resource, std::uint32_t transducer, std::uint32_t functions = 13) {
        // Collects one section per block, for example [VFD 2 Resource Block] with Block_Index=403.
        // Function block i gets the index 1000 * i, so passing 12 leaves out block 13.
        std::string blocks;
        const auto add = [&](const std::string& block, std::uint32_t index) {
            if (index != 0)
                blocks += "[VFD 2 " + block + "]\nBlock_Index=" + std::to_string(index) + "\n";
        };
        add("Resource Block", resource);
        add("Transducer Block 1", transducer);
        for (std::uint32_t i = 1; i <= functions; ++i)
            add("Function Block " + std::to_string(i), 1000 * i);
        CCffExtractor capabilities;
        ASSERT_TRUE(capabilities.Read(m_folder.Write("Device.cff", blocks)));
        Create(capabilities);
    }

    const CFFCommand* Find(std::int32_t number) const {
        // The cast keeps a null pointer null, so callers can test for a missing command.
        return static_cast<const CFFCommand*>(m_store.GetCommand(number));
    }
    std::int32_t Count(CommandKind kind) const {
        std::int32_t count = 0;
        for (std::int32_t number = 0; number < END_OF_COMMANDS; ++number)
            if (const CFFCommand* command = Find(number))
                count += command->GetKind() == kind;
        return count;
    }
    const CFFCommand& Select(std::uint32_t parameterId, CommandKind kind) const {
        // The parameter must have a command of this kind, because the result is dereferenced at
        // once.
        return *Find(m_selector.GetCommandIdentifierForParameter(parameterId, kind).command);
    }

private:
    const TemporaryFolder m_folder;
    CCommandSelector m_selector;
    CCommandStore m_store;
};

struct Expected {
    std::int32_t number;
    CommandKind kind;
    std::uint16_t index;
    std::uint8_t subindex;
    std::vector<std::uint32_t> items;
    // The parameter for which the selector must return this command. For a whole record it is the
    // id of the record, such as 0x7105000, which is not among the items.
    std::uint32_t serves;
};

TEST_F(CommandsOfTheActuator, ReachEveryObject) {
    CCffExtractor capabilities;
    ASSERT_TRUE(capabilities.Read(GetModuleDirectory() + u"CFF\\ValveActuator.cff"));
    Create(capabilities);
    // Together these are 2361 commands, just as many as the numbers 0 to 2360 can hold.
    EXPECT_EQ(1536, Count(COMMAND_READ));
    EXPECT_EQ(825, Count(COMMAND_WRITE));

    // Most indexes are written as the index of the block plus the offset in it. Subindex 0
    // addresses a whole object: 1182 writes four elements of 0x7105000 at once, while 1185 reads
    // the second of them alone with subindex 2.
    const Expected commands[] = {
        {1, COMMAND_WRITE, 477, 1, {0x1000001}, 0x1000001},
        {230, COMMAND_WRITE, 477 + 94, 0, {0x115E000}, 0x115E000},
        {256, COMMAND_READ, 477 + 102, 0, {0x1161000}, 0x1161000},
        {401, COMMAND_READ, 406 + 65, 0, {0x2183000}, 0x2183000},
        {407,
         COMMAND_READ,
         662,
         0,
         {0x3000001, 0x3000002, 0x3000003, 0x3000004, 0x3000005, 0x3000006, 0x3000007, 0x3000008, 0x3000009,
          0x300000A, 0x300000B, 0x300000C, 0x300000D},
         0x3000000},
        {850, COMMAND_READ, 956 + 68, 0, {0x41C7000}, 0x41C7000},
        {1174, COMMAND_READ, 696 + 1, 0, {0x7101000}, 0x7101000},
        {1182, COMMAND_WRITE, 696 + 5, 0, {0x710502A, 0x710502B, 0x710502C, 0x710502D}, 0x7105000},
        {1185, COMMAND_READ, 696 + 5, 2, {0x710502B}, 0x710502B},
        {1186, COMMAND_WRITE, 696 + 5, 3, {0x710502C}, 0x710502C},
        {2313, COMMAND_READ, 808 + 27, 0, {0xF161000}, 0xF161000},
        {2334, COMMAND_WRITE, 406 + 54, 0, {0x210000D}, 0x210000D},
        {2352, COMMAND_WRITE, 406 + 63, 1, {0x2100017}, 0x2100017},
        {2353, COMMAND_WRITE, 406 + 63, 3, {0x2100019}, 0x2100019},
        {2354, COMMAND_READ, 406 + 64, 0, {0x210001A}, 0x210001A},
        {2355, COMMAND_READ, 477 + 96, 0, {0x2200001}, 0x2200001},
    };
    for (const Expected& expected : commands) {
        SCOPED_TRACE(expected.number);
        const CFFCommand* command = Find(expected.number);
        ASSERT_NE(nullptr, command);
        EXPECT_EQ(u"VALVE", command->GetTarget());
        EXPECT_EQ(expected.kind, command->GetKind());
        EXPECT_EQ(expected.index, command->GetIndex());
        EXPECT_EQ(expected.subindex, command->GetSubindex());
        const CTransaction& transaction = *command->GetTransaction(0);
        std::vector<std::uint32_t> items;
        // A read command names its parameters in the response, a write command in the request.
        for (const CTransactionItem& item :
             expected.kind == COMMAND_READ ? transaction.responseItems : transaction.requestItems)
            items.push_back(item.parameterId);
        EXPECT_EQ(expected.items, items);
        // Comparing addresses proves that number and selector lead to the same command, not just
        // to an equal one.
        EXPECT_EQ(command, &Select(expected.serves, expected.kind));
    }
    // Elements of added records are read with the whole record.
    EXPECT_EQ(2351u, Select(0x2100018, COMMAND_READ).GetNumber());
    EXPECT_EQ(2360u, Select(0x2200016, COMMAND_WRITE).GetNumber());
    EXPECT_EQ(17u, Find(2360)->GetTransaction(0)->requestItems.size());
}

TEST_F(CommandsOfTheActuator, WithoutAddedParametersAreNumberedWithoutGap) {
    Create(403, 451);
    // 1508 + 806 = 2314 commands fill the numbers 0 to 2313, which is 47 fewer than with the
    // installed file.
    EXPECT_EQ(1508, Count(COMMAND_READ));
    EXPECT_EQ(806, Count(COMMAND_WRITE));
    EXPECT_NE(nullptr, Find(2313));
    // The same parameter has offset 102 in the installed file and 97 here, so offsets belong to a
    // layout and cannot be shared between them.
    EXPECT_EQ(451 + 97, Select(0x1161000, COMMAND_READ).GetIndex());
}

TEST_F(CommandsOfTheActuator, EndWithTheFixedParametersOfUnknownLayouts) {
    Create(500, 600);
    // With these block indexes 30 of the 2314 commands are left out, and 233 is one of the numbers
    // that stay empty.
    EXPECT_EQ(2314 - 24 - 6, Count(COMMAND_READ) + Count(COMMAND_WRITE));
    EXPECT_EQ(nullptr, Find(233));
}

TEST_F(CommandsOfTheActuator, NeverReachBlocksThatAreNotKnown) {
    const CapturedLog log;
    Create(403, 451, 12);
    // Without function block 13 its command is left out and the rest is still created, with one
    // record in the log. A missing resource or transducer block, in contrast, ends the creation
    // with an error.
    EXPECT_EQ(nullptr, Find(407));
    EXPECT_EQ(1u, log.Records().size());
    EXPECT_ERROR(Create(403, 0), ERROR_INFORMATION_NOT_AVAILABLE, u"[VFD # Transducer Block #] Block_Index");
    EXPECT_ERROR(Create(0, 451), ERROR_INFORMATION_NOT_AVAILABLE, u"[VFD # Resource Block] Block_Index");
    // Object indexes have 16 bits. From 65500 an offset of 36 already passes 65535, and a wrapped
    // index would reach a different object: 65500 + 65 would become 29.
    EXPECT_ERROR(Create(65500, 451), ERROR_INVALID_INDEX, u"");
}

}  // namespace
