// The devices of a plant with their data sets, in one file.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>

#include "platform/BStr.h"

class CProject {
public:
    // Without the file the project is empty. Raises the COM error when the file is no project.
    explicit CProject(const _bstr_t& file);

    std::optional<std::string> GetDataSet(const _bstr_t& systemTag) const;
    // False when the file cannot be written; the project then keeps what it had.
    bool StoreDataSet(const _bstr_t& systemTag, const std::string& bytes);

    // Only one user at a time may change a data set.
    bool Lock(const _bstr_t& systemTag) { return m_locked.insert(systemTag).second; }
    bool Unlock(const _bstr_t& systemTag) { return m_locked.erase(systemTag) != 0; }

private:
    using DataSets = std::map<_bstr_t, std::string>;

    void Load();
    static std::string ToText(const DataSets& dataSets);

    _bstr_t m_file;
    DataSets m_dataSets;
    std::set<_bstr_t> m_locked;
};
