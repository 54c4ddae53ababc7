// A folder of its own for one test; it goes with everything in it.
#pragma once

#include <filesystem>
#include <string_view>

#include "platform/BStr.h"

class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::filesystem::path& Path() const { return m_path; }
    // The drive form in which the system names the file.
    _bstr_t DrivePath(std::string_view name = {}) const;
    // Creates or replaces the file and returns its drive form.
    _bstr_t Write(std::string_view name, std::string_view content) const;
    std::string Read(std::string_view name) const;

private:
    std::filesystem::path m_path;
};
