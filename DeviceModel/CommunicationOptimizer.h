#pragma once

#include <set>

#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"

class CCommunicationOptimizer : public ICommunicationOptimizer {
public:
    CCommunicationOptimizer(ICommandBasedCommunication& communication, IParameters& parameters)
        : m_communication(communication), m_parameters(parameters) {}

    void ForgetParameter(std::uint32_t id) override;
    void MarkParameterRead(std::uint32_t id) override;
    bool IsReadNeeded(std::uint32_t id) override;
    void ResetReadParameters() override;
    void ForgetCommandOf(std::uint32_t id) override;

private:
    const CTransaction* FindReadTransaction(std::uint32_t id) const;

    ICommandBasedCommunication& m_communication;
    IParameters& m_parameters;
    std::set<std::uint32_t> m_readParameters;
    CRITICAL_SECTION m_lock;
};
