#include "DeviceModel/CommandAssembler.h"

#include "DeviceModel/PrimitiveParameter.h"
#include "foundation/Conversions.h"

const CTransaction* CCommandAssembler::FindTransaction(const CCommandIdentifier& identifier) const {
    const CCommand* const command = GetCommand(identifier.command);
    return command != nullptr ? command->GetTransaction(identifier.transaction) : nullptr;
}

_bstr_t CCommandAssembler::AssembleRequest(const CCommandIdentifier& identifier) {
    const CTransaction* const transaction = FindTransaction(identifier);
    if (transaction == nullptr || transaction->requestItems.empty())
        return {};
    CRequestData request;
    m_assembler->AssembleData(transaction->requestItems, request);
    return request.bytes.ToHexText();
}

bool CCommandAssembler::DisassembleResponse(const CCommandIdentifier& identifier, const _bstr_t& response) {
    const CTransaction* const transaction = FindTransaction(identifier);
    if (transaction == nullptr || transaction->responseItems.empty())
        return true;
    return m_disassembler->DisassembleData(transaction->responseItems, CConversions::to_byte_array(response));
}

bool CCommandAssembler::DisassembleRequest(const CCommandIdentifier& identifier, const _bstr_t& request) {
    const CTransaction* const transaction = FindTransaction(identifier);
    return transaction != nullptr &&
           m_disassembler->DisassembleData(transaction->requestItems, CConversions::to_byte_array(request));
}

void CCommandAssembler::ForgetOnlineValues(const CCommandIdentifier& identifier) {
    const CTransaction* const transaction = FindTransaction(identifier);
    if (transaction == nullptr)
        return;
    IVirtualMemory& online = m_parameters.GetVirtualMemory(DATA_SET_ONLINE);
    for (const auto* const items : {&transaction->requestItems, &transaction->responseItems}) {
        for (const CTransactionItem& item : *items) {
            if (CPrimitiveParameter* const parameter = FindItemParameter(online, item))
                parameter->Forget();
        }
    }
}
