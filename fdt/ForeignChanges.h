// Whether somebody at another workplace has changed the stored data since the DTM has read them. The frame
// tells of locks and of changes, perhaps late, and may report the DTM's own changes as well: a change is
// somebody else's when he has had the lock and the DTM has changed nothing since. His lock may be older than
// the DTM, which then hears only of its end.
#pragma once

#include <mutex>

class CForeignChanges {
public:
    // These two while the DTM itself does not have the lock.
    void OnLock() {
        const std::scoped_lock guard(m_lock);
        m_isTheirTurn = true;
        m_isChangeTold = false;
    }
    void OnUnlock() {
        const std::scoped_lock guard(m_lock);
        if (m_hadLock)
            return;
        m_isTheirTurn = true;
        m_areThere |= m_isChangeTold;
    }
    void OnChange() {
        const std::scoped_lock guard(m_lock);
        m_isChangeTold = true;
        m_areThere |= m_isTheirTurn;
    }

    void OnOwnLock() {
        const std::scoped_lock guard(m_lock);
        m_hadLock = true;
    }
    // Before the frame can know of it.
    void OnOwnChange() {
        const std::scoped_lock guard(m_lock);
        m_isTheirTurn = m_isChangeTold = false;
    }
    void OnLoad() {
        const std::scoped_lock guard(m_lock);
        m_areThere = m_isChangeTold = m_hadLock = false;
    }
    bool AreThere() {
        const std::scoped_lock guard(m_lock);
        return m_areThere;
    }

private:
    std::mutex m_lock;
    bool m_hadLock = false;      // the DTM itself, since it has read the data
    bool m_isTheirTurn = false;  // from somebody else's lock to the DTM's next change
    bool m_isChangeTold = false;
    bool m_areThere = false;
};
