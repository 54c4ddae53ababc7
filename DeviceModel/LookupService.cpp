/*
 * Keeps names and identifiers in two maps, where m_names points at the keys inside m_ids. A
 * std::map does not move its nodes, so these pointers hold as long as no name is erased.
 */
#include "DeviceModel/LookupService.h"

#include "foundation/Conversions.h"
#include "foundation/Exception.h"

_bstr_t CLookupService::GetName(std::uint32_t id) const {
    const auto entry = m_names.find(id);
    if (entry != m_names.end())
        return *entry->second;
    return u"No name for " + CConversions::to_string(static_cast<std::int32_t>(id));
}

std::uint32_t CLookupService::GetIDForName(const _bstr_t& name) const {
    const auto entry = m_ids.find(name);
    if (entry == m_ids.end())
        throw CBaseException(CLocation("CLookupService::GetIDForName"), u"no id for name " + name + u" found",
                             {});
    return entry->second;
}

void CLookupService::AddName(std::uint32_t id, const _bstr_t& name) {
    // After (5, A) and (5, B) both names give 5, and 5 gives A. A later (7, A) leaves A at 5, yet
    // 7 gives A as well.
    m_names.emplace(id, &m_ids.emplace(name, id).first->first);
}
