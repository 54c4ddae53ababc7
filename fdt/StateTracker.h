// Who is told when the DTM enters a state.
#pragma once

#include <map>
#include <mutex>
#include <optional>

#include "fdt/DTMState.h"
#include "platform/BStr.h"

class IStateObserver {
public:
    virtual ~IStateObserver() = default;
    // On the thread that made the move, or on another that tells of it. The reason is not empty when the
    // connection was lost.
    virtual void OnStateChanged(DTMState previous, DTMState current, const _bstr_t& reason) = 0;
};

// An observer must live until it has unregistered or the tracker is gone. Observers are told in the order in
// which they registered, without any lock held.
class CStateTracker {
public:
    std::uint32_t Register(DTMState state, IStateObserver& observer);
    std::uint32_t RegisterTransition(DTMState from, DTMState to, IStateObserver& observer);
    void Unregister(std::uint32_t cookie);
    void Clear();
    void NotifyStateChange(DTMState previous, DTMState current, const _bstr_t& reason);

private:
    struct StateObserverEntry {
        std::optional<DTMState> from;  // without: from whatever state
        DTMState to;
        IStateObserver* observer;
    };

    std::uint32_t Add(const StateObserverEntry& entry);
    IStateObserver* FindNext(DTMState previous, DTMState current, std::uint32_t& cookie);

    std::mutex m_lock;
    std::map<std::uint32_t, StateObserverEntry> m_entries;  // by cookie, which grow in time
};
