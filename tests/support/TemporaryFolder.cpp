/*
 * Makes a folder with a unique name in the system's temporary directory, resolves names inside it
 * and deletes it at the end.
 */
#include "tests/support/TemporaryFolder.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

#include "platform/Files.h"

TemporaryFolder::TemporaryFolder() {
    std::string pattern = (std::filesystem::temp_directory_path() / "torvalink-XXXXXX").string();
    // Replaces the X characters in place, so the path is known only afterwards.
    if (mkdtemp(pattern.data()) == nullptr)
        throw std::runtime_error("no temporary folder");
    m_path = pattern;
}

TemporaryFolder::~TemporaryFolder() {
    // Keeps remove_all from throwing out of the destructor.
    std::error_code ignored;
    std::filesystem::remove_all(m_path, ignored);
}

_bstr_t TemporaryFolder::DrivePath(std::string_view name) const {
    return ::DrivePath(name.empty() ? m_path : m_path / name);
}

_bstr_t TemporaryFolder::Write(std::string_view name, std::string_view content) const {
    // The temporary stream closes with this statement, so the file is complete before its path is
    // returned.
    std::ofstream(m_path / name, std::ios::binary) << content;
    return DrivePath(name);
}

std::string TemporaryFolder::Read(std::string_view name) const {
    std::ifstream file(m_path / name, std::ios::binary);
    // A missing file reads as empty.
    return {std::istreambuf_iterator<char>(file), {}};
}
