// Which command reads or writes a parameter.
#pragma once

#include <map>

#include "DeviceModel/Command.h"
#include "DeviceModel/CommonServices.h"

// Filled while the device model starts, and only read afterwards.
class CCommandSelector {
public:
    explicit CCommandSelector(ICommonServices& services) : m_services(services) {}

    // The command registered first serves the parameter; later ones are kept but never chosen.
    void RegisterCommand(std::uint32_t parameterId, const CCommandIdentifier& identifier, CommandKind kind);
    // Logs and throws when no command carries the parameter.
    CCommandIdentifier GetCommandIdentifierForParameter(std::uint32_t parameterId, CommandKind kind) const;
    bool HasReadCommand(std::uint32_t parameterId) const { return m_readCommands.contains(parameterId); }
    bool HasWriteCommand(std::uint32_t parameterId) const { return m_writeCommands.contains(parameterId); }

private:
    using Candidates = std::map<std::uint32_t, std::vector<CCommandIdentifier>>;

    ICommonServices& m_services;
    Candidates m_readCommands;
    Candidates m_writeCommands;
};
