// What assembling requests and disassembling responses have in common.
#pragma once

#include "DeviceModel/Command.h"
#include "DeviceModel/IParameters.h"

class CLocation;

// The parameter that an item stands for; none for constants, for paths that lead nowhere and for parameters
// without a value.
CPrimitiveParameter* FindItemParameter(IVirtualMemory& memory, const CTransactionItem& item);
// The same, but a missing parameter that the item names itself throws.
CPrimitiveParameter* RequireItemParameter(IVirtualMemory& memory, const CTransactionItem& item);

class CCommandDataBase {
public:
    virtual ~CCommandDataBase() = default;

protected:
    explicit CCommandDataBase(IParameters& parameters) : m_parameters(parameters) {}

    // A copy: the stored bytes may change at any time.
    std::vector<std::uint8_t> GetParameterRawValue(std::uint32_t id) const;
    static void LogParameter(const CLocation& here, CPrimitiveParameter& parameter);
    static void LogConstant(const CLocation& here, const _bstr_t& message, std::uint8_t constant);

    IParameters& m_parameters;
};
