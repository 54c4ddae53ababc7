// Reads who made a program or library, and in which version.
#pragma once

#include <memory>
#include <optional>

#include "platform/ModuleResources.h"

class CFileVersionReader {
public:
    virtual bool LoadFromCLSID(const CLSID& clsid) = 0;
    virtual bool LoadFromModule(HMODULE module) = 0;
    virtual bool LoadFromFile(const _bstr_t& path) = 0;
    // Empty when nothing is loaded.
    virtual _bstr_t GetFileVersion() = 0;
    virtual _bstr_t GetProductVersion() = 0;
    virtual _bstr_t GetProductName() = 0;
    virtual ~CFileVersionReader() = default;
};

class CFileVersionReaderImpl : public CFileVersionReader {
public:
    bool LoadFromCLSID(const CLSID& clsid) override;
    bool LoadFromModule(HMODULE module) override;
    bool LoadFromFile(const _bstr_t& path) override;
    _bstr_t GetFileVersion() override;
    _bstr_t GetProductVersion() override;
    _bstr_t GetProductName() override;

private:
    _bstr_t GetValue(const OLECHAR* name) const;

    std::optional<VersionBlock> m_version;
};

std::unique_ptr<CFileVersionReader> CreateFileVersionReader();
