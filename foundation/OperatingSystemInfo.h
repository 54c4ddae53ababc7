// The operating system in the words of the log's header.
#pragma once

#include "platform/OperatingSystem.h"

class COperatingSystemInfo {
public:
    COperatingSystemInfo() : m_version(GetOperatingSystemVersion()) {}
    // Both are empty when the system does not tell its version.
    _bstr_t GetName() const;
    _bstr_t GetVersion() const;

private:
    _bstr_t GetProductName() const;
    _bstr_t GetEdition() const;
    _bstr_t GetArchitecture() const;

    OperatingSystemVersion m_version;
};
