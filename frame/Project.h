// The devices of a plant with their data sets. Each data set is a file in a folder beside the project file,
// so that saving one device costs the same in every plant.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "platform/BStr.h"

class CProject {
public:
    // The project file itself holds data sets only when an earlier version has written it; those in the
    // folder are newer. Without both the project is empty. Raises the COM error when a file is no project.
    explicit CProject(const _bstr_t& file);

    std::optional<std::string> GetDataSet(const _bstr_t& systemTag) const;
    // False when the data set cannot be written; the project then keeps what it had.
    bool StoreDataSet(const _bstr_t& systemTag, const std::string& bytes);

    // Only one user at a time may change a data set.
    bool Lock(const _bstr_t& systemTag) { return m_locked.insert(systemTag).second; }
    bool Unlock(const _bstr_t& systemTag) { return m_locked.erase(systemTag) != 0; }

private:
    void Load(const _bstr_t& file);
    void LoadFolder(const _bstr_t& folder);

    _bstr_t m_folder;
    std::map<_bstr_t, std::string> m_dataSets;
    std::set<_bstr_t> m_locked;
};
