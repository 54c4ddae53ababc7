// Names of parameters, commands, menus and methods by identifier, and back.
#pragma once

#include <map>

#include "platform/BStr.h"

// Filled while the device model starts, and only read afterwards.
class CLookupService {
public:
    CLookupService() = default;
    CLookupService(const CLookupService&) = delete;
    CLookupService& operator=(const CLookupService&) = delete;

    // "No name for ..." when the identifier is unknown.
    _bstr_t GetName(std::uint32_t id) const;
    // An unknown name throws.
    std::uint32_t GetIDForName(const _bstr_t& name) const;
    // The first name of an identifier and the first identifier of a name stay.
    void AddName(std::uint32_t id, const _bstr_t& name);
    bool HasName(const _bstr_t& name) const { return m_ids.contains(name); }
    bool HasID(std::uint32_t id) const { return m_names.contains(id); }

private:
    std::map<_bstr_t, std::uint32_t> m_ids;
    std::map<std::uint32_t, const _bstr_t*> m_names;  // where they stand in the other
};
