// Names of parameters, commands, menus and methods by identifier, and back.
#pragma once

#include <map>

#include "platform/BStr.h"

// Filled while the device model starts, and only read afterwards.
class CLookupService {
public:
    // "No name for ..." when the identifier is unknown.
    _bstr_t GetName(std::uint32_t id) const;
    // An unknown name throws.
    std::uint32_t GetIDForName(const _bstr_t& name) const;
    // The first name of an identifier and the first identifier of a name stay.
    void AddName(std::uint32_t id, const _bstr_t& name);
    // Also erases the name of its identifier, even when that is another one.
    void RemoveName(const _bstr_t& name);
    bool HasName(const _bstr_t& name) const { return m_ids.contains(name); }
    bool HasID(std::uint32_t id) const { return m_names.contains(id); }

private:
    std::map<std::uint32_t, _bstr_t> m_names;
    std::map<_bstr_t, std::uint32_t> m_ids;
};
