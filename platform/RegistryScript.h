// What a server writes into the registry, as a table.
#pragma once

#include <map>
#include <span>

#include "platform/Registry.h"

enum class KeyRule {
    Normal,       // unregistering deletes the key unless others have keys below it
    NoRemove,     // the key is shared and stays
    ForceRemove,  // deleted with everything below, also before it is written
};

// Keys and texts may hold replacements such as "%MODULE%".
struct RegistryScriptLine {
    KeyRule rule;
    const OLECHAR* key;
    const OLECHAR* valueName = nullptr;  // u"" is the key's default value
    const OLECHAR* text = nullptr;
};

using Replacements = std::map<_bstr_t, _bstr_t, LessIgnoreCase>;

// Each runs all of the lines or, when a replacement is missing (E_FAIL), none.
HRESULT RunRegistryScript(std::span<const RegistryScriptLine> script, const Replacements& replacements);
HRESULT RevertRegistryScript(std::span<const RegistryScriptLine> script, const Replacements& replacements);
