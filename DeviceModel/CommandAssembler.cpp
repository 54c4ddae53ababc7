#include "DeviceModel/CommandAssembler.h"

#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/UIEvents.h"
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

void CCommandAssembler::InvalidateResponseParameters(const CCommandIdentifier& identifier) {
    const CTransaction* const transaction = FindTransaction(identifier);
    if (transaction == nullptr)
        return;
    IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
    for (const CTransactionItem& item : transaction->responseItems) {
        CPrimitiveParameter* const parameter = RequireItemParameter(memory, item);
        if (parameter == nullptr)
            continue;
        parameter->SetUpToDate(false);
        memory.NotifyParameterChanged(UI_EVENT_PARAMETER_STORED, parameter->GetId());
    }
}
