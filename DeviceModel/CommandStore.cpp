#include "DeviceModel/CommandStore.h"

namespace {

// Keeps command numbers apart from the identifiers of menus and methods, which share the name lookup.
std::uint32_t GetNameId(std::int32_t number) {
    constexpr std::int32_t FIRST_ID = 30000;
    return static_cast<std::uint32_t>(number < FIRST_ID - 1 ? number + FIRST_ID : number);
}

}  // namespace

void CCommandStore::AddCommand(std::unique_ptr<CCommand> command, std::int32_t number) {
    const auto [place, isNew] = m_commands.try_emplace(number, std::move(command));
    if (!isNew)
        return;
    const _bstr_t& name = place->second->GetName();
    CLookupService& names = m_services.GetNameLookup();
    if (!names.HasName(name))
        names.AddName(GetNameId(number), name);
}

CCommand* CCommandStore::GetCommand(std::int32_t number) const {
    const auto found = m_commands.find(number);
    return found != m_commands.end() ? found->second.get() : nullptr;
}

void CCommandStore::RemoveCommand(std::int32_t number) {
    const auto found = m_commands.find(number);
    if (found == m_commands.end())
        return;
    CLookupService& names = m_services.GetNameLookup();
    if (names.HasName(found->second->GetName()))
        names.RemoveName(found->second->GetName());
    m_commands.erase(found);
}
