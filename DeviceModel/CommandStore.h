// All commands of the device by number.
#pragma once

#include <map>
#include <memory>

#include "DeviceModel/Command.h"
#include "DeviceModel/CommonServices.h"

class CCommandStore {
public:
    explicit CCommandStore(ICommonServices& services) : m_services(services) {}

    // The first command of a number stays, and its name is entered in the name lookup.
    void AddCommand(std::unique_ptr<CCommand> command, std::int32_t number);
    CCommand* GetCommand(std::int32_t number) const;
    void RemoveCommand(std::int32_t number);

private:
    ICommonServices& m_services;
    std::map<std::int32_t, std::unique_ptr<CCommand>> m_commands;
};
