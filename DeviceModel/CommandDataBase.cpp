#include "DeviceModel/CommandDataBase.h"

#include "DeviceModel/PrimitiveParameter.h"
#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "foundation/Logger.h"

CPrimitiveParameter* FindItemParameter(IVirtualMemory& memory, const CTransactionItem& item) {
    if (item.kind == ITEM_PARAMETER)
        return dynamic_cast<CPrimitiveParameter*>(memory.FindParameter(item.parameterId));
    if (item.kind != ITEM_INDEXED_PARAMETER)
        return nullptr;
    return dynamic_cast<CPrimitiveParameter*>(
        ResolveIndexedParameter(memory, item.parameterId, item.indexPath));
}

CPrimitiveParameter* RequireItemParameter(IVirtualMemory& memory, const CTransactionItem& item) {
    return item.kind == ITEM_PARAMETER ? &memory.GetPrimitiveParameter(item.parameterId)
                                       : FindItemParameter(memory, item);
}

thread_local const CValueToWrite* CValueToWrite::s_innermost = nullptr;

const std::vector<std::uint8_t>* CValueToWrite::Find(const CPrimitiveParameter& parameter) {
    for (const CValueToWrite* value = s_innermost; value != nullptr; value = value->m_outer) {
        if (&value->m_parameter == &parameter)
            return &value->m_bytes;
    }
    return nullptr;
}

std::vector<std::uint8_t> CCommandDataBase::GetParameterRawValue(std::uint32_t id) const {
    CAutoLock lock(&m_parameters.GetLock());
    const CPrimitiveParameter& parameter = m_parameters.GetCurrentVirtualMemory().GetPrimitiveParameter(id);
    const std::vector<std::uint8_t>* const written = CValueToWrite::Find(parameter);
    return written != nullptr ? *written : parameter.GetRawValue();
}

void CCommandDataBase::LogParameter(const CLocation& here, CPrimitiveParameter& parameter) {
    if (GetLogger().IsWritten(LOG_LEVEL_TRACE))
        GetLogger().Log(LOG_LEVEL_TRACE, {}, here, u"Parameter name" + parameter.GetName(),
                        parameter.GetPublicValue());
}

void CCommandDataBase::LogConstant(const CLocation& here, const _bstr_t& message, std::uint8_t constant) {
    const auto shown = static_cast<std::int8_t>(constant);
    GetLogger().Log(LOG_LEVEL_TRACE, {}, here, message, CConversions::to_string(shown));
}
