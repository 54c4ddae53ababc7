/*
 * Checks how commands turn stored parameter values into request bytes and response bytes back into
 * values, and how views become read commands. The fixture registers a new command for each call,
 * and the assembler then works on the online values of the shared model. Values therefore persist
 * from one call to the next within a test, which the tests use to see what a response has changed.
 */
#include "FF/FFCommandData.h"
#include "FF/FFViewService.h"
#include "tests/support/SimulatedManagement.h"
#include "tests/support/TestDeviceModel.h"

namespace {

using Texts = std::vector<std::string>;

class FFCommands : public testing::Test {
protected:
    _bstr_t Assemble(const std::vector<std::uint32_t>& ids) {
        return m_assembler.AssembleRequest({Add(COMMAND_WRITE, ids), 0});
    }
    bool Disassemble(const std::vector<std::uint32_t>& ids, const _bstr_t& response) {
        return m_assembler.DisassembleResponse({Add(COMMAND_READ, ids), 0}, response);
    }
    std::string Text(std::uint32_t id) { return m_model.Online(id).GetEngineeringValue().ToUtf8(); }

    // Must stand before the assembler, which is built from this model's parameters.
    TestDeviceModel m_model;
    CCommandAssembler m_assembler{m_model.parameters,
                                  std::make_unique<CFFCommandDataAssembler>(m_model.parameters),
                                  std::make_unique<CFFCommandDataDisassembler>(m_model.parameters)};

private:
    // The number is raised on return, so the command and its registration carry the same one, and
    // no number is used twice.
    std::int32_t Add(CommandKind kind, const std::vector<std::uint32_t>& ids) {
        auto command = std::make_unique<CFFCommand>(m_commands, u"BLOCKS", 1, kind);
        for (const std::uint32_t id : ids)
            kind == COMMAND_READ ? command->AddResponseItem(id) : command->AddRequestItem(id);
        m_assembler.AddCommand(std::move(command), m_commands);
        return m_commands++;
    }

    std::int32_t m_commands = 1;
};

// Bit strings are mirrored within each byte while the bytes keep their order: 02 01 is sent as 40
// 80. Numbers such as MODE keep their bits but are stored with the low byte first, so 02 01 is
// sent as 01 02.
TEST_F(FFCommands, SendBitZeroFirst) {
    const struct {
        std::uint32_t id;
        std::vector<std::uint8_t> stored;
        const OLECHAR* sent;
    } cases[] = {
        {OPTIONS, {0x0F}, u"F0"},
        {ALARMS, {0x02, 0x01}, u"4080"},
        {WARNINGS, {0x01, 0x00, 0x80}, u"800001"},
        {FAULTS, {0x01, 0x02, 0x03, 0x04}, u"8040C020"},
        {INPUTS, {0xA5, 0x03}, u"A5C0"},
        // Everything else as on other buses.
        {MODE, {0x02, 0x01}, u"0102"},
        {RUNNING_TIME, {0x02, 0x01}, u"0102"},
        {SERIAL_NUMBER, {1, 2, 3, 4}, u"01020304"},
    };
    for (const auto& [id, stored, sent] : cases) {
        SCOPED_TRACE(m_model.Online(id).GetName());
        m_model.online.StoreRawValue(id, stored);
        EXPECT_EQ(Assemble({id}), sent);
        // Clears the value, so that the comparison below can succeed only through what the
        // response brought.
        m_model.online.StoreRawValue(id, std::vector<std::uint8_t>(stored.size()));
        EXPECT_TRUE(Disassemble({id}, sent));
        EXPECT_EQ(m_model.Online(id).GetRawValue(), stored);
    }
}

TEST_F(FFCommands, FindEachItemOfAnObjectBehindTheOneBefore) {
    // Split by the sizes of the items: 11 is 17, 4080 are the alarms, and FFFFFFFE is -2 in four
    // bytes.
    EXPECT_TRUE(Disassemble({POSITION, ALARMS, POSITION_COUNT}, u"114080FFFFFFFE"));
    EXPECT_EQ(Text(POSITION), "17");
    EXPECT_EQ(Text(POSITION_COUNT), "-2");
    EXPECT_EQ(Assemble({POSITION, ALARMS, POSITION_COUNT}), u"114080FFFFFFFE");

    // One byte is left for the two of ALARMS. Disassembly fails there, but POSITION has already
    // become 18, and ALARMS keeps its old value.
    EXPECT_FALSE(Disassemble({POSITION, ALARMS}, u"1280"));
    EXPECT_EQ(Text(POSITION), "18");
    EXPECT_EQ(Assemble({ALARMS}), u"4080");
}

// Notes what it is asked for.
class RecordingCommunication : public SimulatedManagement {
public:
    // Sends nothing and brings no values. The identifiers pile up until the caller clears them.
    void ExecuteCommand(const CCommandIdentifier& identifier) override { executed.push_back(identifier); }

    std::vector<CCommandIdentifier> executed;
};

TEST_F(FFCommands, ReadAllObjectsOfAView) {
    RecordingCommunication communication;
    CFFViewService views(m_assembler, communication, u"BLOCKS");
    // "index: items" of the commands that read the view.
    const auto read = [&](const OLECHAR* name) {
        communication.executed.clear();
        views.ReadViewFromDevice(name);
        Texts objects;
        for (const CCommandIdentifier& identifier : communication.executed) {
            const auto& command =
                dynamic_cast<const CFFCommand&>(*m_assembler.GetCommand(identifier.command));
            EXPECT_EQ(command.GetKind(), COMMAND_READ);
            EXPECT_EQ(command.GetTarget(), u"BLOCKS");
            std::string text = std::to_string(command.GetIndex()) + ":";
            for (const CTransactionItem& item : command.GetTransaction(identifier.transaction)->responseItems)
                text += " " + std::to_string(item.parameterId);
            objects.push_back(text);
        }
        return objects;
    };
    // The first object of the block gets index 1046, and further ones count on. A repeated 7
    // begins a new object, so the first view takes 1046 and 1047.
    views.StartBlock(1046);
    views.AddView(u"First", std::vector<std::uint32_t>{7, 8, 9, 7, 5});
    // A view without a name cannot be read, but it still uses up index 1048, which is why the
    // second view has 1049.
    views.AddView(u"", std::vector<std::uint32_t>{7});
    views.AddView(u"Second", std::vector<std::uint32_t>{7, 6});
    // A name that is already known keeps its first content, as the reads below show.
    views.AddView(u"First", std::vector<std::uint32_t>{7, 4});
    EXPECT_EQ(read(u"First"), (Texts{"1046: 7 8 9", "1047: 7 5"}));
    EXPECT_EQ(read(u"Second"), Texts{"1049: 7 6"});
    EXPECT_EQ(read(u""), Texts{});
    EXPECT_EQ(read(u"Third"), Texts{});
}

}  // namespace
