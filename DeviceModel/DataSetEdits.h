// What the user has entered in a data set and not applied yet, as it was at one moment.
#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "DeviceModel/ValueWrapper.h"

class IVirtualMemory;

class CDataSetEdits {
public:
    CDataSetEdits() = default;
    explicit CDataSetEdits(IVirtualMemory& dataSet);

    // Both leave alone what the user has entered since. Updaters do not run.
    void Discard(IVirtualMemory& dataSet) const;
    void Restore(IVirtualMemory& dataSet) const;
    // The parameters that have an edit which is not among these.
    std::vector<std::uint32_t> GetLaterEdits(IVirtualMemory& dataSet) const;

private:
    std::map<std::uint32_t, CValueWrapper::Edit> m_edits;  // by parameter
};
