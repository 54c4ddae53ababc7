#include "FF/FFViewService.h"

void CFFViewService::AddView(const _bstr_t& name, std::span<const std::uint32_t> parameterIds) {
    std::vector<CCommandIdentifier> readCommands;
    CCommand* command = nullptr;
    for (const std::uint32_t id : parameterIds) {
        if (command == nullptr || id == parameterIds.front()) {
            const auto number = static_cast<std::int32_t>(m_nextCommand);
            auto added = std::make_unique<CFFCommand>(m_nextCommand, m_vfdTag, m_nextIndex, COMMAND_READ);
            command = added.get();
            m_commands.AddCommand(std::move(added), number);
            readCommands.push_back({number, 0});
            ++m_nextCommand;
            ++m_nextIndex;
        }
        command->AddResponseItem(id);
    }
    if (!name.empty())
        m_readCommands.try_emplace(name, std::move(readCommands));
}

void CFFViewService::ReadViewFromDevice(const _bstr_t& name) {
    const auto view = m_readCommands.find(name);
    if (view == m_readCommands.end())
        return;
    for (const CCommandIdentifier& command : view->second)
        m_communication.ExecuteCommand(command);
}
