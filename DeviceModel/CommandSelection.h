// Which command reads or writes a parameter.
#pragma once

#include <map>
#include <memory>

#include "DeviceModel/Command.h"

// Filled while the device model starts, and only read afterwards.
class CCommandSelector {
public:
    // The command registered first serves the parameter.
    void RegisterCommand(std::uint32_t parameterId, const CCommandIdentifier& identifier, CommandKind kind) {
        m_commands.try_emplace({parameterId, kind}, identifier);
    }
    // Logs and throws when no command carries the parameter.
    CCommandIdentifier GetCommandIdentifierForParameter(std::uint32_t parameterId, CommandKind kind) const;
    bool HasReadCommand(std::uint32_t parameterId) const {
        return Find(parameterId, COMMAND_READ) != nullptr;
    }
    bool HasWriteCommand(std::uint32_t parameterId) const {
        return Find(parameterId, COMMAND_WRITE) != nullptr;
    }

    // What all devices of one layout have in common stands behind the selector's own.
    void SetCommonCommands(std::shared_ptr<const CCommandSelector> commands) {
        m_common = std::move(commands);
    }

private:
    const CCommandIdentifier* Find(std::uint32_t parameterId, CommandKind kind) const;

    std::map<std::pair<std::uint32_t, CommandKind>, CCommandIdentifier> m_commands;
    std::shared_ptr<const CCommandSelector> m_common;
};
