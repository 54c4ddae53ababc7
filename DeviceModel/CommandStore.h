// All commands of the device by number.
#pragma once

#include <map>
#include <memory>

#include "DeviceModel/Command.h"

class CCommandStore {
public:
    // The first command of a number stays.
    void AddCommand(std::unique_ptr<CCommand> command, std::int32_t number) {
        m_commands.try_emplace(number, std::move(command));
    }
    void RemoveCommand(std::int32_t number) { m_commands.erase(number); }
    // None when the number is unknown.
    const CCommand* GetCommand(std::int32_t number) const;

    // Those that all devices of one layout have in common stand behind the store's own.
    void SetCommonCommands(std::shared_ptr<const CCommandStore> commands) { m_common = std::move(commands); }

private:
    std::map<std::int32_t, std::unique_ptr<const CCommand>> m_commands;
    std::shared_ptr<const CCommandStore> m_common;
};
