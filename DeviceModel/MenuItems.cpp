#include "DeviceModel/MenuItems.h"

#include <algorithm>

const _MenuEntry* CMenuItemBase::FindEntry(std::uint32_t id) const {
    const auto entry = std::ranges::find(m_entries, id, &_MenuEntry::id);
    return entry != m_entries.end() ? *entry : nullptr;
}
