#include "foundation/FileVersionReader.h"

#include <algorithm>

#include "platform/Classes.h"
#include "platform/Registry.h"

namespace {

_bstr_t WithPoints(const _bstr_t& version) {
    std::u16string text = version.str();
    std::ranges::replace(text, u',', u'.');
    return text;
}

_bstr_t GetServerPath(const CLSID& clsid) {
    const RegistryKeys keys = ReadRegistry();
    for (const OLECHAR* server : {u"InprocServer32", u"LocalServer32", u"InprocServer", u"LocalServer"}) {
        const _bstr_t key = u"CLSID\\" + StringFromCLSID(clsid) + u"\\" + server;
        if (keys.Has(key))
            return keys.GetValue(key).value_or(_bstr_t());
    }
    return {};
}

}  // namespace

bool CFileVersionReaderImpl::LoadFromCLSID(const CLSID& clsid) {
    return LoadFromFile(GetServerPath(clsid));
}

bool CFileVersionReaderImpl::LoadFromModule(HMODULE module) {
    return LoadFromFile(GetModuleFileNameW(module));
}

bool CFileVersionReaderImpl::LoadFromFile(const _bstr_t& path) {
    m_version = GetFileVersionInfoW(path);
    return m_version.has_value();
}

_bstr_t CFileVersionReaderImpl::GetFileVersion() {
    return WithPoints(GetValue(u"FileVersion"));
}

_bstr_t CFileVersionReaderImpl::GetProductVersion() {
    return WithPoints(GetValue(u"ProductVersion"));
}

_bstr_t CFileVersionReaderImpl::GetProductName() {
    return GetValue(u"ProductName");
}

_bstr_t CFileVersionReaderImpl::GetValue(const OLECHAR* name) const {
    if (!m_version)
        return {};
    const auto value = m_version->find(name);
    return value != m_version->end() ? value->second : _bstr_t();
}

std::unique_ptr<CFileVersionReader> CreateFileVersionReader() {
    return std::make_unique<CFileVersionReaderImpl>();
}
