#include "DeviceModel/CommunicationOptimizer.h"

#include "DeviceModel/CommandAssembler.h"
#include "DeviceModel/CommandSelection.h"
#include "DeviceModel/ParameterBase.h"
#include "foundation/CatchLadder.h"

void CCommunicationOptimizer::ForgetParameter(std::uint32_t id) {
    CAutoLock lock(&m_lock);
    m_readParameters.erase(id);
}

void CCommunicationOptimizer::MarkParameterRead(std::uint32_t id) {
    CAutoLock lock(&m_lock);
    CatchFailure("CCommunicationOptimizer::MarkParameterRead", [&] {
        const CParameterBase* const parameter = m_parameters.GetCurrentVirtualMemory().GetParameter(id);
        if (parameter != nullptr && parameter->GetKind() == KIND_PRIMITIVE)
            m_readParameters.insert(id);
    });
}

void CCommunicationOptimizer::ResetReadParameters() {
    CAutoLock lock(&m_lock);
    m_readParameters.clear();
}

const CTransaction& CCommunicationOptimizer::GetReadTransaction(std::uint32_t id) const {
    CCommandIdentifier identifier = m_selector.GetCommandIdentifierForParameter(id, COMMAND_READ);
    if (m_communication != nullptr)
        identifier = m_communication->GetCommandIdentifierForReading(id);
    const CCommand* const command = m_assembler.GetCommand(identifier.command);
    const CTransaction* const transaction =
        command != nullptr ? command->GetTransaction(identifier.transaction) : nullptr;
    if (transaction == nullptr)
        throw CBaseException(CLocation("CCommunicationOptimizer::GetReadTransaction"), ERROR_ITEM_NOT_FOUND);
    return *transaction;
}

std::optional<std::uint32_t> CCommunicationOptimizer::FindParameterId(const CTransactionItem& item) const {
    if (item.kind == ITEM_PARAMETER)
        return item.parameterId;
    if (item.kind != ITEM_INDEXED_PARAMETER)
        return {};
    const CParameterBase* const parameter =
        ResolveIndexedParameter(m_parameters.GetCurrentVirtualMemory(), item.parameterId, item.indexPath);
    if (parameter == nullptr || parameter->GetKind() != KIND_PRIMITIVE)
        return {};
    return parameter->GetId();
}

bool CCommunicationOptimizer::IsReadNeeded(std::uint32_t id) {
    CAutoLock lock(&m_lock);
    bool needed = false;
    const CBaseException error = CatchFailure("CCommunicationOptimizer::IsReadNeeded", [&] {
        for (const CTransactionItem& item : GetReadTransaction(id).responseItems) {
            if (item.kind == ITEM_CONSTANT)
                continue;
            const std::optional<std::uint32_t> parameter = FindParameterId(item);
            if (!parameter || m_readParameters.insert(*parameter).second)
                needed = true;
        }
    });
    return needed && !error.IsSet();
}

void CCommunicationOptimizer::ForgetCommandOf(std::uint32_t id) {
    CAutoLock lock(&m_lock);
    CatchFailure("CCommunicationOptimizer::ForgetCommandOf", [&] {
        for (const CTransactionItem& item : GetReadTransaction(id).responseItems) {
            if (const std::optional<std::uint32_t> parameter = FindParameterId(item))
                m_readParameters.erase(*parameter);
        }
    });
}
