// Guards the life cycle of one DTM object.
#pragma once

#include <atomic>
#include <deque>

#include "fdt/StateTracker.h"

class CDTMStateMachine {
public:
    DTMState GetState() const { return m_state; }
    bool IsConditionFulfilled(DTMCondition condition) const;
    bool IsCommunicationSet() const { return IsCommunicationSetState(m_state); }
    CStateTracker& GetStateTracker() { return m_tracker; }

    // Throws when the move is not allowed; no state may be left for itself. Observers hear of all moves in
    // the order in which they were made, whatever the threads.
    void SetState(DTMState state, bool force = false, const _bstr_t& reason = {});
    // The same, but a state that is already there is fine. True when this call made the move.
    bool EnterState(DTMState state, bool force, const _bstr_t& reason);
    // The same, but observers hear of it only when somebody tells them, or makes another move.
    void RecordState(DTMState state, const _bstr_t& reason) { Move(state, false, true, reason); }
    // True when there was something to tell. Otherwise another thread may still be telling it.
    bool TellObservers();

    static constexpr bool IsCommunicationSetState(DTMState state) {
        return state == DTMState::GoingOffline || state == DTMState::Online ||
               state == DTMState::GoingOnline || state == DTMState::CommunicationSet;
    }
    static _bstr_t GetStateName(DTMState state);
    static _bstr_t GetConditionName(DTMCondition condition);

private:
    struct StateChange {
        DTMState previous;
        DTMState current;
        _bstr_t reason;
    };

    bool Move(DTMState state, bool force, bool mayBeThere, const _bstr_t& reason);

    std::atomic<DTMState> m_state = DTMState::Up;  // changes under the lock only
    std::mutex m_lock;
    std::deque<StateChange> m_untold;
    bool m_isTelling = false;
    CStateTracker m_tracker;
};
