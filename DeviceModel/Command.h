// Device commands. A read command carries its parameters as response items of transaction 0, a write command
// as request items of transaction 0.
#pragma once

#include <vector>

#include "DeviceModel/IndexPath.h"
#include "platform/BStr.h"

struct CCommandIdentifier {
    std::int32_t command = -1;
    std::int32_t transaction = -1;

    friend bool operator==(const CCommandIdentifier&, const CCommandIdentifier&) = default;
};

enum CommandKind : std::int32_t { COMMAND_READ = 0, COMMAND_WRITE = 1 };

enum TransactionItemKind : std::int32_t { ITEM_PARAMETER = 0, ITEM_CONSTANT = 1, ITEM_INDEXED_PARAMETER = 2 };

struct CTransactionItem {
    std::uint32_t parameterId = 0;  // where the index path starts, when there is one
    std::uint32_t bitMask = 0;      // 0: all bytes of the value; else its bits in a group of bits
    std::int32_t elementIndex = -1;
    std::uint32_t byteWidth = 0;  // of the group of bits; 0: what the mask needs
    std::int32_t kind = ITEM_PARAMETER;
    std::uint8_t constant = 0;
    std::vector<CIndexStep> indexPath;

    constexpr std::uint32_t GetBitGroupWidth() const {
        if (byteWidth != 0)
            return byteWidth;
        return bitMask > 0xFFFFFF ? 4 : bitMask > 0xFFFF ? 3 : bitMask > 0xFF ? 2 : 1;
    }
};

// The items in the order of the message.
struct CTransaction {
    std::vector<CTransactionItem> requestItems;
    std::vector<CTransactionItem> responseItems;
};

class CCommand {
public:
    explicit CCommand(const _bstr_t& name) : m_name(name) {}
    virtual ~CCommand() = default;

    const _bstr_t& GetName() const { return m_name; }
    void AddTransaction() { m_transactions.emplace_back(); }  // numbered from 0
    CTransaction* GetTransaction(std::int32_t number);
    const CTransaction* GetTransaction(std::int32_t number) const;
    // Both throw when there is no such transaction.
    void AddRequestItem(std::uint32_t parameterId, std::int32_t transaction = 0, std::uint32_t bitMask = 0,
                        std::int32_t elementIndex = -1, std::uint32_t byteWidth = 0);
    void AddResponseItem(std::uint32_t parameterId, std::int32_t transaction = 0, std::uint32_t bitMask = 0,
                         std::int32_t elementIndex = -1, std::uint32_t byteWidth = 0);

private:
    const _bstr_t m_name;
    std::vector<CTransaction> m_transactions;
};

// The read or the write of one entry of a Foundation Fieldbus object dictionary. It has one transaction and
// is named after its number.
class CFFCommand : public CCommand {
public:
    CFFCommand(std::uint32_t number, const _bstr_t& target, std::uint16_t index, CommandKind kind,
               std::uint8_t subindex = 0);

    std::uint32_t GetNumber() const { return m_number; }
    const _bstr_t& GetTarget() const { return m_target; }  // tag of the virtual field device
    std::uint16_t GetIndex() const { return m_index; }
    std::uint8_t GetSubindex() const { return m_subindex; }  // 0: the whole object
    CommandKind GetKind() const { return m_kind; }

private:
    const std::uint32_t m_number;
    const _bstr_t m_target;
    const std::uint16_t m_index;
    const std::uint8_t m_subindex;
    const CommandKind m_kind;
};
