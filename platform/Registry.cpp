#include "platform/Registry.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <charconv>
#include <cstdlib>
#include <mutex>

#include "platform/Files.h"

namespace {

std::mutex folderGuard;
_bstr_t chosenFolder;

// Lines, "=" and the sign itself would be taken for the file's own structure.
std::string Escape(const _bstr_t& text) {
    std::string result;
    for (const char character : text.ToUtf8()) {
        if (static_cast<unsigned char>(character) >= 0x20 && character != '%' && character != '=') {
            result += character;
            continue;
        }
        constexpr char digits[] = "0123456789ABCDEF";
        result += {'%', digits[character >> 4], digits[character & 15]};
    }
    return result;
}

_bstr_t Unescape(std::string_view text) {
    if (text.find('%') == text.npos)
        return _bstr_t::FromUtf8(text);
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        unsigned char code = 0;
        const char* digits = text.data() + i + 1;
        const bool isEscape = text[i] == '%' && i + 2 < text.size() &&
                              std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2;
        result += isEscape ? static_cast<char>(code) : text[i];
        i += isEscape ? 2 : 0;
    }
    return _bstr_t::FromUtf8(result);
}

bool IsBelow(const _bstr_t& key, const _bstr_t& parent) {
    const std::size_t length = parent.length();
    return key.length() > length && key[length] == u'\\' &&
           EqualIgnoreCase(std::u16string_view(key).substr(0, length), parent);
}

_bstr_t RegistryFile() {
    return GetRegistryFolder() + u"\\registry.txt";
}

// Held from reading the file to replacing it.
class RegistryLock {
public:
    RegistryLock()
        : m_file(
              open((NativePath(GetRegistryFolder()) / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
        while (m_file >= 0 && !(m_isHeld = flock(m_file, LOCK_EX) == 0) && errno == EINTR) {
        }
    }
    ~RegistryLock() {
        if (m_file >= 0)
            close(m_file);
    }
    RegistryLock(const RegistryLock&) = delete;
    RegistryLock& operator=(const RegistryLock&) = delete;
    bool IsHeld() const { return m_isHeld; }

private:
    int m_file;
    bool m_isHeld = false;
};

}  // namespace

std::optional<_bstr_t> RegistryKeys::GetValue(const _bstr_t& key, const _bstr_t& name) const {
    const auto values = m_keys.find(key);
    if (values == m_keys.end())
        return std::nullopt;
    const auto value = values->second.find(name);
    return value != values->second.end() ? std::optional(value->second) : std::nullopt;
}

std::vector<_bstr_t> RegistryKeys::GetSubKeys(const _bstr_t& key) const {
    std::vector<_bstr_t> names;
    for (const auto& [path, values] : m_keys) {
        const std::size_t start = key.length() + 1;
        if (IsBelow(path, key) && path.str().find(u'\\', start) == _bstr_t::npos)
            names.push_back(path.str().substr(start));
    }
    return names;
}

void RegistryKeys::Create(const _bstr_t& key) {
    for (std::size_t end = 0; end != _bstr_t::npos;) {
        end = key.str().find(u'\\', end + 1);
        m_keys.try_emplace(key.str().substr(0, end));
    }
}

void RegistryKeys::SetValue(const _bstr_t& key, const _bstr_t& name, const _bstr_t& text) {
    Create(key);
    m_keys[key][name] = text;
}

void RegistryKeys::DeleteValue(const _bstr_t& key, const _bstr_t& name) {
    if (const auto values = m_keys.find(key); values != m_keys.end())
        values->second.erase(name);
}

void RegistryKeys::Delete(const _bstr_t& key) {
    m_keys.erase(key);
    std::erase_if(m_keys, [&](const auto& entry) { return IsBelow(entry.first, key); });
}

RegistryKeys RegistryKeys::FromText(std::string_view text) {
    RegistryKeys keys;
    Values* values = nullptr;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        const std::size_t sign = line.find('=');
        // The text is in the order of the keys.
        if (sign != line.npos && values != nullptr)
            values->insert_or_assign(values->end(), Unescape(line.substr(0, sign)),
                                     Unescape(line.substr(sign + 1)));
        else if (!line.empty())
            values = &keys.m_keys.try_emplace(keys.m_keys.end(), Unescape(line))->second;
    }
    return keys;
}

std::string RegistryKeys::ToText() const {
    std::string text;
    for (const auto& [key, values] : m_keys) {
        text += Escape(key) + "\n";
        for (const auto& [name, value] : values)
            text += Escape(name) + "=" + Escape(value) + "\n";
    }
    return text;
}

RegistryKeys ReadRegistry() {
    std::string text;
    ReadWholeFile(RegistryFile(), text);
    return RegistryKeys::FromText(text);
}

HRESULT ChangeRegistry(const std::function<HRESULT(RegistryKeys&)>& change) {
    CreateFolder(GetRegistryFolder());
    const RegistryLock lock;
    std::string text;
    constexpr DWORD fileNotFound = 2;
    const DWORD error = ReadWholeFile(RegistryFile(), text);
    // Going on without what cannot be read would lose everybody's registration.
    if (!lock.IsHeld() || (error != 0 && error != fileNotFound))
        return E_ACCESSDENIED;
    RegistryKeys keys = RegistryKeys::FromText(text);
    const HRESULT result = change(keys);
    if (FAILED(result))
        return result;
    return ReplaceFileContent(RegistryFile(), keys.ToText()) ? result : E_ACCESSDENIED;
}

void SetRegistryFolder(const _bstr_t& folder) {
    const std::scoped_lock guard(folderGuard);
    chosenFolder = folder;
}

_bstr_t GetRegistryFolder() {
    const std::scoped_lock guard(folderGuard);
    if (!chosenFolder.empty())
        return chosenFolder;
    const char* configured = std::getenv("COM_REGISTRY");
    if (configured != nullptr && *configured != '\0')
        return DrivePath(std::filesystem::path(configured));
    return GetUserDataFolder() + u"\\torvalink\\registry";
}
