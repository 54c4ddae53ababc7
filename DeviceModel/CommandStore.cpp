#include "DeviceModel/CommandStore.h"

const CCommand* CCommandStore::GetCommand(std::int32_t number) const {
    const auto found = m_commands.find(number);
    if (found != m_commands.end())
        return found->second.get();
    return m_common != nullptr ? m_common->GetCommand(number) : nullptr;
}
