// The levels of the data-set lock that user controls have taken. They give back no other ones, such as that
// of a running transfer.
#pragma once

#include <set>

#include "fdt/PersistenceManager.h"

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
        --m_levels;
        m_dataSet.UnlockDataSet();
    }

    // For controls that want the lock as long as they are open: they close in the same way when they were
    // refused.
    bool Open(const _bstr_t& controlId) {
        if (Take())
            return true;
        m_refused.insert(controlId);
        return false;
    }
    void Close(const _bstr_t& controlId) {
        if (m_refused.erase(controlId) == 0)
            GiveBack();
    }

private:
    CPersistenceManager& m_dataSet;
    std::uint32_t m_levels = 0;
    std::set<_bstr_t> m_refused;
};
