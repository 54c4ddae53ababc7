/*
 * Keeps observers by cookie and tells those whose wanted transition matches a state change.
 * NotifyStateChange asks FindNext for one observer after the other and calls each with the lock
 * released, so observers may register or unregister during the round.
 */
#include "fdt/StateTracker.h"

#include "foundation/CatchLadder.h"
#include "foundation/IdGenerator.h"

std::uint32_t CStateTracker::Register(DTMState state, IStateObserver& observer) {
    return Add({.from = std::nullopt, .to = state, .observer = &observer});
}

std::uint32_t CStateTracker::RegisterTransition(DTMState from, DTMState to, IStateObserver& observer) {
    return Add({.from = from, .to = to, .observer = &observer});
}

std::uint32_t CStateTracker::Add(const StateObserverEntry& entry) {
    const std::uint32_t cookie = CIdGenerator::GetId();
    const std::scoped_lock guard(m_lock);
    m_entries[cookie] = entry;
    return cookie;
}

void CStateTracker::Unregister(std::uint32_t cookie) {
    const std::scoped_lock guard(m_lock);
    m_entries.erase(cookie);
}

void CStateTracker::Clear() {
    const std::scoped_lock guard(m_lock);
    m_entries.clear();
}

void CStateTracker::NotifyStateChange(DTMState previous, DTMState current, const _bstr_t& reason) {
    std::uint32_t cookie = 0;
    // Each call has its own LogFailure, so an observer that throws does not keep the later ones
    // from being told.
    while (IStateObserver* const observer = FindNext(previous, current, cookie))
        LogFailure(CLocation("CStateTracker::NotifyStateChange"), {},
                   [&] { observer->OnStateChanged(previous, current, reason); });
}

// One at a time, so that an observer that has unregistered meanwhile is not told any more.
IStateObserver* CStateTracker::FindNext(DTMState previous, DTMState current, std::uint32_t& cookie) {
    const std::scoped_lock guard(m_lock);
    // Goes on behind the last cookie told, which works even if that entry has been erased
    // meanwhile.
    for (auto entry = m_entries.upper_bound(cookie); entry != m_entries.end(); ++entry) {
        const StateObserverEntry& wanted = entry->second;
        // Without a from state, previous is compared with itself and fits.
        if (wanted.to != current || wanted.from.value_or(previous) != previous)
            continue;
        cookie = entry->first;
        return wanted.observer;
    }
    return nullptr;
}
