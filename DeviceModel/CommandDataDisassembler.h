// Response bytes to parameters.
#pragma once

#include "DeviceModel/CommandDataBase.h"

// A response while it is read.
struct CResponseData {
    std::vector<std::uint8_t> bytes;
    std::uint32_t offset = 0;
    std::uint32_t bitGroupWidth = 0;  // of the group at the offset; 0 while none is open
    std::uint32_t usedBits = 0;

    void CloseBitGroup();
    // The next bytes, without moving on; fewer than asked for when the response ends before.
    std::span<std::uint8_t> Peek(std::uint32_t size);
};

class CCommandDataDisassembler : public CCommandDataBase {
public:
    explicit CCommandDataDisassembler(IParameters& parameters) : CCommandDataBase(parameters) {}

    // False when the response ended early: the first item that is not wholly there, and all behind it, keep
    // their values. So does a single value that is longer than its parameter.
    [[nodiscard]] bool DisassembleData(std::span<const CTransactionItem> items,
                                       std::vector<std::uint8_t> response);

protected:
    // False, with nothing stored, when the item is not wholly there.
    [[nodiscard]] virtual bool DisassembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                                               CResponseData& response);

private:
    bool IsAnotherValue(std::span<const CTransactionItem> items, std::size_t size) const;
    bool ReadConstant(CResponseData& response) const;
    bool ReadParameter(const CTransactionItem& item, CResponseData& response);
};
