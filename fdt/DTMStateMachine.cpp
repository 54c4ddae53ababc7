/*
 * Decides which moves between the states of a DTM object are possible and which interface calls
 * each state admits, both by lookup in constant tables. Move checks a move, makes it and queues
 * its report under one lock. TellObservers then empties the queue with the lock released, one call
 * at a time, so that reports keep the order of the moves. SetState and EnterState do both steps,
 * while a move from RecordState waits in the queue for the next telling.
 */
#include "fdt/DTMStateMachine.h"

#include <iterator>
#include <utility>

#include "fdt/StateSet.h"
#include "foundation/Exception.h"

namespace {

using namespace StateSets;

// A row carries no state of its own; only its place in the table says which state it belongs to.
struct State {
    const OLECHAR* name;
    StateSet next;
};

// Rows stand in the order of DTMState. No state lists itself, so a plain SetState to the present
// state is refused. The four states with communication do not lead to Zombie: from Online the way
// goes through CommunicationSet and Configured.
constexpr State states[] = {
    {u"Up", Set(NewCreated, ExistingCreated, Zombie)},
    {u"NewCreated", Set(NewEnabled, Zombie)},
    {u"NewEnabled", Set(Running, Zombie)},
    {u"ExistingCreated", Set(Running, Zombie)},
    {u"Running", Set(Configured, Zombie)},
    {u"Configured", Set(Destroyed, CommunicationSet, Zombie)},
    {u"GoingOffline", Set(Online, CommunicationSet)},
    {u"Online", Set(GoingOffline, CommunicationSet)},
    {u"GoingOnline", Set(Online, CommunicationSet)},
    {u"Destroyed", Set(Zombie)},
    {u"CommunicationSet", Set(Configured, GoingOnline)},
    {u"Zombie", Set(NewCreated, ExistingCreated)},
};
// Catches a missing or surplus row, but only the count: two swapped rows would pass.
static_assert(std::size(states) == static_cast<std::size_t>(Zombie) + 1);

// Up and Zombie both lead to the created states, so a Zombie can be initialised or loaded like an
// object that was never used.
constexpr StateSet fresh = Set(Up, Zombie);
constexpr StateSet created = Set(NewCreated, ExistingCreated);

struct Condition {
    const OLECHAR* name;
    StateSet states;
};

// Rows stand in the order of DTMCondition. They have to fit the transitions above: IDtm::Config is
// open in Running, which leads to Configured, and IDtm::SetCommunication in Configured, which
// leads to CommunicationSet. IDtm::PrepareToRelease leaves out Zombie and the four states with
// communication.
constexpr Condition conditions[] = {
    {u"IPersistXXX::InitNew", fresh},
    {u"IPersistXXX::Load", fresh},
    {u"IPersistXXX::Save", sinceConfigured},
    {u"IDtm::Environment", created},
    {u"IDtm::InitNew", Set(NewEnabled)},
    {u"IDtm::Config", Set(Running)},
    {u"IDtm::SetCommunication", Set(Configured)},
    {u"IDtm::ReleaseCommunication", Set(CommunicationSet)},
    {u"IDtm::PreparedToDelete", Set(Configured)},
    {u"IDtm::PrepareToRelease",
     Set(Up, NewCreated, NewEnabled, ExistingCreated, Running, Configured, Destroyed)},
    {u"IDtm::SetLanguage", Set(NewEnabled, Running, Configured, CommunicationSet)},
    {u"IDtm::InvokeFunctionRequest", sinceConfigured},
    {u"IDtm::PrepareToReleaseCommunication", withCommunication},
    {u"IDtm::PrivateDialogEnabled", sinceConfigured},
    {u"IDtm::GetFunctions", sinceRunning},
    {u"IDtmActiveXInformation", sinceRunning},
    {u"IDtmApplication", sinceConfigured},
    {u"IDtmChannel", sinceRunning},
    {u"IDtmDocumentation", sinceConfigured},
    {u"IDtmDiagnosis", sinceConfigured},
    {u"IDtmInformation", sinceEnabled},
    {u"IDtmImportExport", Set(Configured)},
    {u"IDtmOnlineDiagnosis", notGoingOffline},
    {u"IDtmOnlineParameter", notGoingOffline},
    {u"IDtmParameter", sinceConfigured},
    {u"IFdtCommunicationEvents", withCommunication},
    {u"IFdtEvents", sinceRunning},
    {u"IFdtChannel", sinceRunning},
    {u"IFdtChannelActiveXInformation", sinceRunning},
    {u"IFdtChannelSubTopology::OnAddChild", sinceRunning},
    {u"IFdtChannelSubTopology::OnRemoveChild", sinceRunning},
    {u"IFdtChannelSubTopology::ScanRequest", notGoingOffline},
    {u"IFdtChannelSubTopology::ValidateAddChild", sinceRunning},
    {u"IFdtChannelSubTopology::ValidateRemoveChild", sinceRunning},
    {u"IFdtCommunication::Abort", withCommunication},
    {u"IFdtCommunication::ConnectRequest", withCommunication},
    {u"IFdtCommunication::DisconnectRequest", withCommunication},
    {u"IFdtCommunication::TransactionRequest", withCommunication},
    {u"IFdtCommunication::GetSupportedProtocols", sinceConfigured},
    {u"IFdtCommunication::SequenceBegin", withCommunication},
    {u"IFdtCommunication::SequenceStart", withCommunication},
    {u"IFdtCommunication::SequenceEnd", withCommunication},
    {u"IFdtFunctionBlockData", sinceConfigured},
    {u"IDtm2::Environment2", created},
    {u"IDtm2::SetSystemGuiLabel", sinceEnabled},
    {u"IDtmInformation2", sinceEnabled},
    {u"IDtmHardwareIdentification", withCommunication},
    {u"IFdtCommunicationEvents2", withCommunication},
    {u"IFdtChannelSubTopology2::SetChildrenAddresses", sinceRunning},
    {u"IFdtChannelScan::ScanRequest", notGoingOffline},
    {u"IFdtChannelScan::CancelAction", notGoingOffline},
    {u"IDtmSingleInstanceDataAccess::GetItemList", sinceConfigured},
    {u"IDtmSingleInstanceDataAccess::Read", sinceConfigured},
    {u"IDtmSingleInstanceDataAccess::Write", sinceConfigured},
    {u"IDtmSingleDeviceDataAccess::CancelRequest", withCommunication},
    {u"IDtmSingleDeviceDataAccess::ItemListRequest", sinceConfigured},
    {u"IDtmSingleDeviceDataAccess::ReadRequest", notGoingOffline},
    {u"IDtmSingleDeviceDataAccess::WriteRequest", notGoingOffline},
};
static_assert(std::size(conditions) ==
              static_cast<std::size_t>(DTMCondition::IDtmSingleDeviceDataAccessWriteRequest) + 1);

bool IsMoveAllowed(DTMState from, DTMState to) {
    const State* const row = Find(states, from);
    return row != nullptr && Contains(row->next, to);
}

}  // namespace

// Reads the state without the lock, so the answer holds for that moment only; another thread may
// move on before the caller acts. A condition without a row counts as not fulfilled.
bool CDTMStateMachine::IsConditionFulfilled(DTMCondition condition) const {
    const Condition* const row = Find(conditions, condition);
    return row != nullptr && Contains(row->states, m_state);
}

_bstr_t CDTMStateMachine::GetStateName(DTMState state) {
    const State* const row = Find(states, state);
    return row != nullptr ? row->name : u"?Unknown State?";
}

_bstr_t CDTMStateMachine::GetConditionName(DTMCondition condition) {
    const Condition* const row = Find(conditions, condition);
    return row != nullptr ? row->name : u"? Unknown Condition ?";
}

// Tells even when Move changed nothing, as with force in the present state, so moves left by
// RecordState are reported here too.
void CDTMStateMachine::SetState(DTMState state, bool force, const _bstr_t& reason) {
    Move(state, force, false, reason);
    TellObservers();
}

bool CDTMStateMachine::EnterState(DTMState state, bool force, const _bstr_t& reason) {
    const bool hasMoved = Move(state, force, true, reason);
    if (hasMoved)
        TellObservers();
    return hasMoved;
}

bool CDTMStateMachine::Move(DTMState state, bool force, bool mayBeThere, const _bstr_t& reason) {
    const std::scoped_lock guard(m_lock);
    const DTMState previous = m_state;
    // Force makes a repeated state a quiet no-op as well. Observers therefore never hear of a
    // change from a state to itself.
    if (previous == state && (mayBeThere || force))
        return false;
    // From Configured, for example, GoingOnline is refused with "Configured -> GoingOnline",
    // because CommunicationSet has to come in between. Force skips the table.
    if (!force && !IsMoveAllowed(previous, state))
        throw CBaseException(CLocation("CDTMBase::SetState"), ERROR_INVALID_STATE_TRANSITION,
                             GetStateName(previous) + u" -> " + GetStateName(state));
    // Queued before the state changes: if the queue cannot grow, the exception leaves the state as
    // it was.
    m_untold.push_back({previous, state, reason});
    m_state = state;
    return true;
}

bool CDTMStateMachine::TellObservers() {
    {
        const std::scoped_lock guard(m_lock);
        // The empty queue is tested first so that the flag stays untouched then. A flag already
        // set means that another call is in the loop below, perhaps further up on this thread, and
        // will find the new entries.
        if (m_untold.empty() || std::exchange(m_isTelling, true))
            return false;
    }
    while (true) {
        StateChange change;
        {
            const std::scoped_lock guard(m_lock);
            if (m_untold.empty()) {
                // Cleared under the same lock that found the queue empty. With a gap between the
                // two, a move could be queued whose own teller turns away, and it would stay
                // unreported.
                m_isTelling = false;
                return true;
            }
            change = std::move(m_untold.front());
            m_untold.pop_front();
        }
        // Called without the lock, so an observer may itself make a move: Move queues it, the
        // inner TellObservers returns false, and this loop reports it after the entries already
        // waiting.
        m_tracker.NotifyStateChange(change.previous, change.current, change.reason);
    }
}
