#pragma once

#include <optional>
#include <set>

#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"

class CCommunicationOptimizer : public ICommunicationOptimizer {
public:
    // The communication, when there is one, may choose another command than the selector.
    CCommunicationOptimizer(const CCommandSelector& selector, const CCommandAssembler& assembler,
                            IParameters& parameters, ICommandBasedCommunication* communication)
        : m_selector(selector),
          m_assembler(assembler),
          m_parameters(parameters),
          m_communication(communication) {}

    void ForgetParameter(std::uint32_t id) override;
    void MarkParameterRead(std::uint32_t id) override;
    bool IsReadNeeded(std::uint32_t id) override;
    void ResetReadParameters() override;
    void ForgetCommandOf(std::uint32_t id) override;

private:
    const CTransaction& GetReadTransaction(std::uint32_t id) const;
    // None for an item that does not lead to a primitive parameter.
    std::optional<std::uint32_t> FindParameterId(const CTransactionItem& item) const;

    const CCommandSelector& m_selector;
    const CCommandAssembler& m_assembler;
    IParameters& m_parameters;
    ICommandBasedCommunication* const m_communication;
    std::set<std::uint32_t> m_readParameters;
    CRITICAL_SECTION m_lock;
};
