/*
 * Expands the %name% placeholders in a table of registry lines and writes the lines in order, or
 * takes them back in reverse, inside a single ChangeRegistry call. Each line is expanded first and
 * then handed to Write or Remove, and a failed expansion ends the run with E_FAIL. Reverting
 * expands the keys alone, so a replacement that only a text needs may be missing there.
 */
#include "platform/RegistryScript.h"

#include <ranges>

namespace {

// With MODULE mapped to a.dll, "%MODULE%,1" becomes "a.dll,1", and "%%" becomes a single "%". An
// unpaired "%" or an unknown name gives false and leaves result half filled.
bool Replace(const OLECHAR* text, const Replacements& replacements, _bstr_t& result) {
    std::u16string_view rest = text != nullptr ? text : u"";
    result = {};
    for (;;) {
        const std::size_t start = rest.find(u'%');
        result += rest.substr(0, start);
        if (start == rest.npos)
            return true;
        const std::size_t end = rest.find(u'%', start + 1);
        if (end == rest.npos)
            return false;
        const std::u16string_view name = rest.substr(start + 1, end - start - 1);
        const auto replacement = replacements.find(name);
        if (!name.empty() && replacement == replacements.end())
            return false;
        result += name.empty() ? _bstr_t(u"%") : replacement->second;
        rest.remove_prefix(end + 1);
    }
}

void Write(RegistryKeys& keys, const RegistryScriptLine& line, const _bstr_t& key, const _bstr_t& text) {
    // Wipes the key first, so a ForceRemove line must come before the lines for keys below it.
    if (line.rule == KeyRule::ForceRemove)
        keys.Delete(key);
    keys.Create(key);
    if (line.valueName != nullptr)
        keys.SetValue(key, line.valueName, text);
}

void Remove(RegistryKeys& keys, const RegistryScriptLine& line, const _bstr_t& key) {
    if (line.valueName != nullptr)
        keys.DeleteValue(key, line.valueName);
    // Only subkeys keep a Normal key; values that others put there do not.
    const bool isFree = line.rule == KeyRule::Normal && keys.GetSubKeys(key).empty();
    if (isFree || line.rule == KeyRule::ForceRemove)
        keys.Delete(key);
}

}  // namespace

HRESULT RunRegistryScript(std::span<const RegistryScriptLine> script, const Replacements& replacements) {
    return ChangeRegistry([&](RegistryKeys& keys) {
        for (const RegistryScriptLine& line : script) {
            _bstr_t key, text;
            if (!Replace(line.key, replacements, key) || !Replace(line.text, replacements, text))
                return E_FAIL;
            Write(keys, line, key, text);
        }
        return S_OK;
    });
}

HRESULT RevertRegistryScript(std::span<const RegistryScriptLine> script, const Replacements& replacements) {
    return ChangeRegistry([&](RegistryKeys& keys) {
        // Backwards, so that the keys below are gone when their parent's turn comes.
        for (const RegistryScriptLine& line : std::views::reverse(script)) {
            _bstr_t key;
            if (!Replace(line.key, replacements, key))
                return E_FAIL;
            Remove(keys, line, key);
        }
        return S_OK;
    });
}
