/* Where servers register themselves: keys that hold named texts. It belongs to the user and lies in one file,
   which several processes may use at once. Names are the same whatever their case. */
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "platform/BStr.h"
#include "platform/IgnoreCase.h"
#include "platform/Types.h"

struct LessIgnoreCase {
    bool operator()(const _bstr_t& a, const _bstr_t& b) const {
        // Most names begin alike, and letters need time.
        const auto [x, y] = std::ranges::mismatch(a.str(), b.str());
        return std::ranges::lexicographical_compare(x, a.str().end(), y, b.str().end(), {}, Lower, Lower);
    }

private:
    static char16_t Lower(char16_t character) { return ToLowerCase(character); }
};

// The keys at one moment. A key is named by its whole path, such as "CLSID\{...}\InprocServer32".
class RegistryKeys {
public:
    using Values = std::map<_bstr_t, _bstr_t, LessIgnoreCase>;

    bool Has(const _bstr_t& key) const { return m_keys.contains(key); }
    // The value without a name is the key's default value.
    std::optional<_bstr_t> GetValue(const _bstr_t& key, const _bstr_t& name = {}) const;
    // The names of the keys directly below.
    std::vector<_bstr_t> GetSubKeys(const _bstr_t& key) const;

    // Creates the parents too.
    void Create(const _bstr_t& key);
    void SetValue(const _bstr_t& key, const _bstr_t& name, const _bstr_t& text);
    void DeleteValue(const _bstr_t& key, const _bstr_t& name);
    // Deletes everything below too.
    void Delete(const _bstr_t& key);

    static RegistryKeys FromText(std::string_view text);
    std::string ToText() const;

private:
    std::map<_bstr_t, Values, LessIgnoreCase> m_keys;
};

// Empty when nothing was ever registered, or when the file cannot be read.
RegistryKeys ReadRegistry();
// Runs the change while no other process can make one. Nothing is written when it fails; its failure comes
// back unchanged.
HRESULT ChangeRegistry(const std::function<HRESULT(RegistryKeys&)>& change);

/* The folder of the registry: the one given here, else the one that the environment variable COM_REGISTRY
   names as a path of the file system, else one in the user's data folder. */
void SetRegistryFolder(const _bstr_t& folder);
_bstr_t GetRegistryFolder();
