#include "DeviceModel/Command.h"

#include "foundation/Conversions.h"
#include "foundation/Exception.h"

namespace {

CTransaction& RequireTransaction(CCommand& command, std::int32_t number, const CLocation& here) {
    if (CTransaction* transaction = command.GetTransaction(number))
        return *transaction;
    throw CBaseException(here, ERROR_ITEM_NOT_FOUND, u"Transaction " + CConversions::to_string(number));
}

CTransactionItem MakeParameterItem(std::uint32_t parameterId, std::uint32_t bitMask,
                                   std::int32_t elementIndex, std::uint32_t byteWidth) {
    CTransactionItem item;
    item.parameterId = parameterId;
    item.bitMask = bitMask;
    item.elementIndex = elementIndex;
    item.byteWidth = byteWidth;
    return item;
}

}  // namespace

CTransaction* CCommand::GetTransaction(std::int32_t number) {
    return const_cast<CTransaction*>(std::as_const(*this).GetTransaction(number));
}

const CTransaction* CCommand::GetTransaction(std::int32_t number) const {
    const auto index = static_cast<std::uint32_t>(number);
    return index < m_transactions.size() ? &m_transactions[index] : nullptr;
}

void CCommand::AddRequestItem(std::uint32_t parameterId, std::int32_t transaction, std::uint32_t bitMask,
                              std::int32_t elementIndex, std::uint32_t byteWidth) {
    RequireTransaction(*this, transaction, "CCommand::AddRequestItem")
        .requestItems.push_back(MakeParameterItem(parameterId, bitMask, elementIndex, byteWidth));
}

void CCommand::AddResponseItem(std::uint32_t parameterId, std::int32_t transaction, std::uint32_t bitMask,
                               std::int32_t elementIndex, std::uint32_t byteWidth) {
    RequireTransaction(*this, transaction, "CCommand::AddResponseItem")
        .responseItems.push_back(MakeParameterItem(parameterId, bitMask, elementIndex, byteWidth));
}

CFFCommand::CFFCommand(std::uint32_t number, const _bstr_t& target, std::uint16_t index, CommandKind kind,
                       std::uint8_t subindex)
    : CCommand(CConversions::to_string(number)),
      m_number(number),
      m_target(target),
      m_index(index),
      m_subindex(subindex),
      m_kind(kind) {
    AddTransaction();
}
