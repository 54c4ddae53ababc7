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

// For its scope the calling thread's requests carry these bytes as the value of the parameter. The data set
// gets them when the device has accepted them.
class CValueToWrite {
public:
    CValueToWrite(const CPrimitiveParameter& parameter, std::vector<std::uint8_t> bytes)
        : m_parameter(parameter), m_bytes(std::move(bytes)), m_outer(std::exchange(s_innermost, this)) {}
    ~CValueToWrite() { s_innermost = m_outer; }
    CValueToWrite(const CValueToWrite&) = delete;
    CValueToWrite& operator=(const CValueToWrite&) = delete;

    // None when the parameter's stored value is sent.
    static const std::vector<std::uint8_t>* Find(const CPrimitiveParameter& parameter);

private:
    static thread_local const CValueToWrite* s_innermost;

    const CPrimitiveParameter& m_parameter;
    const std::vector<std::uint8_t> m_bytes;
    const CValueToWrite* const m_outer;
};

class CCommandDataBase {
public:
    virtual ~CCommandDataBase() = default;

protected:
    explicit CCommandDataBase(IParameters& parameters) : m_parameters(parameters) {}

    // What a request carries. A copy: the stored bytes may change at any time.
    std::vector<std::uint8_t> GetParameterRawValue(std::uint32_t id) const;
    static void LogParameter(const CLocation& here, CPrimitiveParameter& parameter);
    static void LogConstant(const CLocation& here, const _bstr_t& message, std::uint8_t constant);

    IParameters& m_parameters;
};
