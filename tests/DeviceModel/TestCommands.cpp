#include "DeviceModel/HARTIndexArray.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"
#include "tests/support/TestDeviceModel.h"

namespace {

constexpr CCommandIdentifier WRITE{1, 0};
constexpr CCommandIdentifier READ{2, 0};

CTransactionItem Constant(std::uint8_t value) {
    CTransactionItem item;
    item.kind = ITEM_CONSTANT;
    item.constant = value;
    return item;
}

CTransactionItem Bits(std::uint32_t id, std::uint32_t mask, std::uint32_t width = 0) {
    CTransactionItem item;
    item.parameterId = id;
    item.bitMask = mask;
    item.byteWidth = width;
    return item;
}

class Commands : public testing::Test {
protected:
    // One command that writes the items, and one that reads them.
    void Define(const std::vector<CTransactionItem>& items) {
        for (const CCommandIdentifier& identifier : {WRITE, READ}) {
            auto command = std::make_unique<CCommand>(u"");
            command->AddTransaction();
            (identifier == WRITE ? command->GetTransaction(0)->requestItems
                                 : command->GetTransaction(0)->responseItems) = items;
            m_assembler.GetStore().RemoveCommand(identifier.command);
            m_assembler.AddCommand(std::move(command), identifier.command);
        }
    }

    void Store(std::uint32_t id, std::vector<std::uint8_t> bytes) { m_model.online.StoreRawValue(id, bytes); }
    std::vector<std::uint8_t> Load(std::uint32_t id) { return m_model.Online(id).GetRawValue(); }

    TestDeviceModel m_model;
    CCommandAssembler& m_assembler = m_model.device.GetCommandAssembler();
};

using Bytes = std::vector<std::uint8_t>;

struct Message {
    const char* what;
    std::vector<CTransactionItem> items;
    std::vector<std::pair<std::uint32_t, Bytes>> values;  // as stored
    const OLECHAR* text;
};

TEST_F(Commands, PlaceAndFindValuesInMessages) {
    const Message messages[] = {
        {"numbers turn round, texts do not",
         {Bits(RUNNING_TIME, 0), Bits(SERIAL_NUMBER, 0), Bits(STROKES, 0)},
         {{RUNNING_TIME, {0x34, 0x12}}, {SERIAL_NUMBER, {1, 2, 3, 4}}, {STROKES, {0xC, 0xB, 0xA}}},
         u"1234010203040A0B0C"},
        {"bits share a byte until one is taken",
         {Bits(POSITION, 0x0F), Bits(HIDDEN_VALUE, 0xF0), Bits(CYCLES_STATE, 0x0F)},
         {{POSITION, {5}}, {HIDDEN_VALUE, {3}}, {CYCLES_STATE, {9}}},
         u"3509"},
        {"a wider mask opens a new group, a narrower one joins it",
         {Bits(POSITION, 0x01), Bits(HIDDEN_VALUE, 0x300), Bits(CYCLES_STATE, 0x06)},
         {{POSITION, {1}}, {HIDDEN_VALUE, {2}}, {CYCLES_STATE, {3}}},
         u"010206"},
        {"widths from the highest bit, or as given",
         {Bits(POSITION, 0x10000), Bits(HIDDEN_VALUE, 0x80000000), Bits(CYCLES_STATE, 0x80000001, 4)},
         {{POSITION, {1}}, {HIDDEN_VALUE, {1}}, {CYCLES_STATE, {1}}},
         u"0100008000000000000001"},
        {"whole bytes and constants close a group",
         {Bits(POSITION, 0x10), Constant(0xAB), Bits(HIDDEN_VALUE, 0x01), Bits(RUNNING_TIME, 0)},
         {{POSITION, {1}}, {HIDDEN_VALUE, {1}}, {RUNNING_TIME, {2, 1}}},
         u"10AB010102"},
    };
    for (const Message& message : messages) {
        SCOPED_TRACE(message.what);
        Define(message.items);
        for (const auto& [id, bytes] : message.values)
            Store(id, bytes);
        EXPECT_EQ(m_assembler.AssembleRequest(WRITE), message.text);

        for (const auto& [id, bytes] : message.values)
            Store(id, Bytes(bytes.size()));
        EXPECT_TRUE(m_assembler.DisassembleResponse(READ, message.text));
        for (const auto& [id, bytes] : message.values)
            EXPECT_EQ(Load(id), bytes);
    }
}

TEST_F(Commands, StoreNothingThatIsNotWhollyInTheResponse) {
    Define({Bits(POSITION, 0), Bits(RUNNING_TIME, 0), Bits(HIDDEN_VALUE, 0)});
    Store(RUNNING_TIME, {7, 7});
    EXPECT_FALSE(m_assembler.DisassembleResponse(READ, u"0102"));
    EXPECT_EQ(Load(POSITION), Bytes{1});
    EXPECT_EQ(Load(RUNNING_TIME), (Bytes{7, 7}));
    EXPECT_EQ(Load(HIDDEN_VALUE), Bytes{0});

    Define({Bits(POSITION, 0x0100)});
    EXPECT_FALSE(m_assembler.DisassembleResponse(READ, u"02"));
    Define({Constant(1)});
    EXPECT_FALSE(m_assembler.DisassembleResponse(READ, u""));
    EXPECT_EQ(Load(POSITION), Bytes{1});
}

TEST_F(Commands, WriteWhatExistsAndReadOnlyWhatIsKnown) {
    Define({Bits(0x77, 0), Bits(PICTURE, 0), Bits(POSITION, 0)});
    EXPECT_EQ(m_assembler.AssembleRequest(WRITE), u"00");
    EXPECT_ANY_THROW((void)m_assembler.DisassembleResponse(READ, u"0000"));
    EXPECT_EQ(m_assembler.AssembleRequest(READ), u"");
    EXPECT_EQ(m_assembler.AssembleRequest({99, 0}), u"");
    EXPECT_EQ(m_assembler.AssembleRequest({1, 1}), u"");
}

TEST_F(Commands, FollowIndexPaths) {
    auto array = std::make_unique<CHARTIndexArray>(m_model.online, 0x500, u"ARRAY");
    array->AddElement({5, RUNNING_TIME, KIND_PRIMITIVE, {}});
    array->AddElement({-1, POSITION, KIND_PRIMITIVE, {}});
    m_model.online.AddParameter(std::move(array));

    CTransactionItem item;
    item.kind = ITEM_INDEXED_PARAMETER;
    item.parameterId = 0x500;
    const auto assemble = [&](const CIndexStep& step) {
        item.indexPath = {step};
        Define({item});
        return m_assembler.AssembleRequest(WRITE);
    };
    Store(RUNNING_TIME, {2, 1});
    Store(POSITION, {9});
    EXPECT_EQ(assemble({5}), u"0102");
    m_model.Online(TORQUE).GetValueWrapper().SetFloat(5.9F);
    EXPECT_EQ(assemble({TORQUE, true}), u"0102");
    m_model.Online(TORQUE).GetValueWrapper().SetFloat(-1.5F);
    EXPECT_EQ(assemble({TORQUE, true}), u"09");

    // A path that ends too early leads to no value.
    item.indexPath.clear();
    Define({item});
    EXPECT_EQ(m_assembler.AssembleRequest(WRITE), u"");
    EXPECT_TRUE(m_assembler.DisassembleResponse(READ, u"0102"));
}

TEST_F(Commands, KeepThePasswordOutOfTheLog) {
    Define({Bits(PASSWORD, 0)});
    const CapturedLog log;
    EXPECT_TRUE(m_assembler.DisassembleResponse(READ, u"04D2"));
    EXPECT_EQ(m_assembler.AssembleRequest(WRITE), u"04D2");
    int masked = 0;
    for (const std::string& record : log.Records()) {
        EXPECT_EQ(record.find("1234"), std::string::npos) << record;
        masked += record.find("Parameter namePASSWORD") != std::string::npos &&
                  record.find("***") != std::string::npos;
    }
    EXPECT_EQ(masked, 2);
}

TEST_F(Commands, AreStoredOncePerNumber) {
    const auto add = [](CCommandStore& store, std::int32_t number, std::uint16_t index) {
        store.AddCommand(std::make_unique<CFFCommand>(number, u"", index, COMMAND_READ), number);
    };
    const auto common = std::make_shared<CCommandStore>();
    CCommandStore store;
    store.SetCommonCommands(common);
    add(*common, 1, 10);
    add(*common, 2, 20);
    add(store, 2, 21);
    add(store, 2, 22);
    const auto getIndex = [&](std::int32_t number) {
        const CCommand* const command = store.GetCommand(number);
        return command != nullptr ? static_cast<const CFFCommand*>(command)->GetIndex() : 0;
    };
    EXPECT_EQ(getIndex(1), 10);
    EXPECT_EQ(getIndex(2), 21);
    EXPECT_EQ(getIndex(3), 0);
}

TEST_F(Commands, AreChosenByTheOrderOfRegistration) {
    const auto common = std::make_shared<CCommandSelector>();
    common->RegisterCommand(5, {9, 0}, COMMAND_READ);
    common->RegisterCommand(7, {11, 0}, COMMAND_READ);
    CCommandSelector selector;
    selector.SetCommonCommands(common);
    selector.RegisterCommand(5, {10, 0}, COMMAND_READ);
    selector.RegisterCommand(5, {12, 1}, COMMAND_READ);
    selector.RegisterCommand(6, {13, 0}, COMMAND_WRITE);
    EXPECT_EQ(selector.GetCommandIdentifierForParameter(5, COMMAND_READ), (CCommandIdentifier{10, 0}));
    EXPECT_EQ(selector.GetCommandIdentifierForParameter(7, COMMAND_READ), (CCommandIdentifier{11, 0}));
    EXPECT_FALSE(selector.HasReadCommand(6));

    const CapturedLog log;
    EXPECT_ERROR(selector.GetCommandIdentifierForParameter(6, COMMAND_READ), ERROR_NOT_SPECIFIED, u"");
    ASSERT_EQ(log.Records().size(), 1u);
    EXPECT_NE(log.Records()[0].find("No command to read parameter with ID 6"), std::string::npos);
}

}  // namespace
