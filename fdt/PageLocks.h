// The levels of the data-set lock that user controls have taken. They give back no other ones, such as that
// of a running transfer.
#pragma once

#include <algorithm>
#include <vector>

#include "fdt/PersistenceManager.h"
#include "foundation/StringUtilities.h"

// On the frame's thread.
class CPageLocks {
public:
    explicit CPageLocks(CPersistenceManager& dataSet) : m_dataSet(dataSet) {}

    bool Take() {
        const bool isTaken = m_dataSet.LockDataSet() == LockAnswer::Granted;
        m_levels += isTaken;
        return isTaken;
    }
    void GiveBack() {
        if (m_levels == 0)
            return;
        if (--m_levels == 0)
            m_openClaims = 0;
        m_dataSet.UnlockDataSet();
    }

    // For controls that want the lock as long as they are open.
    bool Open(const _bstr_t& controlId) {
        if (!Take())
            return false;
        m_holders.push_back(controlId);
        return true;
    }
    // Those that were refused close in the same way. They may have got a level later, and others may have
    // given theirs back before. Levels bear no names: a claim to one that an open holder may still have is
    // settled when a holder closes without claiming it.
    void Close(const _bstr_t& controlId, bool claimsLevel) {
        const auto holder = std::ranges::find_if(
            m_holders, [&](const _bstr_t& id) { return CStringUtilities::IsEqual(id, controlId, true); });
        const bool isHolder = holder != m_holders.end();
        if (isHolder)
            m_holders.erase(holder);
        const bool isFree = m_levels > m_holders.size();
        if (claimsLevel && (isHolder || isFree)) {
            GiveBack();
        } else if (claimsLevel && m_levels != 0) {
            ++m_openClaims;
        } else if (isHolder && isFree && m_openClaims != 0) {
            --m_openClaims;
            GiveBack();
        }
    }

private:
    CPersistenceManager& m_dataSet;
    std::uint32_t m_levels = 0;
    std::uint32_t m_openClaims = 0;
    std::vector<_bstr_t> m_holders;  // got the lock when they opened
};
