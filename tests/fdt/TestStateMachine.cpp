/*
 * Checks the DTM state machine by itself: which moves it accepts, what each state permits, and how
 * observers hear of a change. SetState throws on a move that is not allowed unless it is forced,
 * while EnterState tells by its result whether this call made the move. Accepted changes pass
 * through the state tracker to the observers registered for the new state or for one particular
 * transition. The last tests make moves from several threads.
 */
#include <gtest/gtest.h>

#include <functional>
#include <set>
#include <thread>

#include "fdt/DTMStateMachine.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ExpectError.h"

namespace {

using enum DTMState;

struct Observer : IStateObserver {
    using Change = std::function<void(DTMState previous, DTMState current, const _bstr_t& reason)>;
    explicit Observer(Change change) : change(std::move(change)) {}
    void OnStateChanged(DTMState previous, DTMState current, const _bstr_t& reason) override {
        change(previous, current, reason);
    }
    Change change;
};

// A refused move throws and ends the walk, so getting through is a check in itself.
void Walk(CDTMStateMachine& machine, std::initializer_list<DTMState> states) {
    for (const DTMState state : states)
        machine.SetState(state);
}

TEST(StateMachine, LetsTheFrameDriveTheWholeLifeCycle) {
    CDTMStateMachine machine;
    EXPECT_EQ(machine.GetState(), Up);
    Walk(machine, {NewCreated, NewEnabled, Running, Configured, CommunicationSet, GoingOnline, Online,
                   GoingOffline, CommunicationSet, Configured, Destroyed, Zombie});
    // A Zombie can start again with an existing data set, and Configured may lead to Zombie
    // without passing Destroyed.
    Walk(machine, {ExistingCreated, Running, Configured, Zombie});
}

TEST(StateMachine, RefusesOtherMovesAndStaysWhereItIs) {
    CDTMStateMachine machine;
    // Registered for both states involved below, so a notice for a refused move, or for a move to
    // the current state, fails the test.
    Observer observer([](auto...) { ADD_FAILURE() << "nothing has changed"; });
    machine.GetStateTracker().Register(Running, observer);
    machine.GetStateTracker().Register(Up, observer);
    EXPECT_ERROR(machine.SetState(Running), ERROR_INVALID_STATE_TRANSITION, u"Up -> Running");
    EXPECT_ERROR(machine.SetState(Up), ERROR_INVALID_STATE_TRANSITION, u"Up -> Up");
    // The states are numbered 0 to 11, so 12 is the first number without a name.
    EXPECT_ERROR(machine.SetState(DTMState(12)), ERROR_INVALID_STATE_TRANSITION, u"Up -> ?Unknown State?");
    // Being in the state already is no error for EnterState, just a false result, whereas SetState
    // throws unless forced.
    EXPECT_FALSE(machine.EnterState(Up, false, {}));
    machine.SetState(Up, true);
    EXPECT_EQ(machine.GetState(), Up);
}

TEST(StateMachine, KnowsWhatIsAllowedInEachState) {
    struct Case {
        DTMCondition condition;
        const OLECHAR* name;
        // The complete set of states that fulfil the condition; the loop below expects a refusal
        // in the others.
        std::set<DTMState> states;
    };
    const std::set withCommunication{GoingOffline, Online, GoingOnline, CommunicationSet};
    // The numbers 58 and -1 belong to no condition: they get a placeholder name and are fulfilled
    // nowhere.
    const Case cases[] = {
        {DTMCondition::IPersistInitNew, u"IPersistXXX::InitNew", {Up, Zombie}},
        {DTMCondition::IDtmConfig, u"IDtm::Config", {Running}},
        {DTMCondition::IDtmPrepareToRelease,
         u"IDtm::PrepareToRelease",
         {Up, NewCreated, NewEnabled, ExistingCreated, Running, Configured, Destroyed}},
        {DTMCondition::IDtmOnlineParameter, u"IDtmOnlineParameter", {Online, GoingOnline, CommunicationSet}},
        {DTMCondition::IFdtCommunicationAbort, u"IFdtCommunication::Abort", withCommunication},
        {DTMCondition::IDtmSingleDeviceDataAccessCancelRequest, u"IDtmSingleDeviceDataAccess::CancelRequest",
         withCommunication},
        {DTMCondition(58), u"? Unknown Condition ?", {}},
        {DTMCondition(-1), u"? Unknown Condition ?", {}},
    };
    for (int number = 0; number < 12; ++number) {
        CDTMStateMachine machine;
        const DTMState state{number};
        // Forced, because most states cannot be reached from Up in one move.
        machine.SetState(state, true);
        SCOPED_TRACE(CDTMStateMachine::GetStateName(state).ToUtf8());
        EXPECT_EQ(machine.IsCommunicationSet(), withCommunication.contains(state));
        for (const Case& expected : cases) {
            EXPECT_EQ(machine.IsConditionFulfilled(expected.condition), expected.states.contains(state));
            EXPECT_EQ(CDTMStateMachine::GetConditionName(expected.condition), _bstr_t(expected.name));
        }
    }
}

TEST(StateMachine, TellsObserversInTheOrderOfTheirRegistration) {
    const CapturedLog log;
    CDTMStateMachine machine;
    std::string told;
    // Registered first and throws, to show that one failing observer neither undoes the move nor
    // keeps the later ones from hearing of it. The exception ends up in the log.
    Observer failing([&](auto...) {
        told += "failing ";
        throw CBaseException(u"Observer", ERROR_DTM_BUSY);
    });
    Observer entering(
        [&](DTMState, DTMState, const _bstr_t& reason) { told += "entering " + reason.ToUtf8(); });
    Observer moving([&](auto...) { told += "moving "; });
    CStateTracker& tracker = machine.GetStateTracker();
    tracker.Register(Configured, failing);
    // Bound to this one transition: the walk below enters Configured from Running and therefore
    // leaves "moving" out.
    tracker.RegisterTransition(CommunicationSet, Configured, moving);
    const std::uint32_t cookie = tracker.Register(Configured, entering);
    Walk(machine, {ExistingCreated, Running, Configured});
    EXPECT_EQ(told, "failing entering ");
    EXPECT_EQ(log.Records().size(), 1u);

    told.clear();
    machine.SetState(CommunicationSet);
    tracker.Unregister(cookie);
    // Giving back the same cookie twice does no harm, and the other two observers stay registered.
    tracker.Unregister(cookie);
    machine.SetState(Configured);
    EXPECT_EQ(told, "failing moving ");
}

// While one thread still tells that the DTM is online, the connection ends on another.
TEST(StateMachineThreads, TellMovesInTheOrderInWhichTheyWereMade) {
    CDTMStateMachine machine;
    Walk(machine, {ExistingCreated, Running, Configured, CommunicationSet, GoingOnline});
    std::vector<std::pair<DTMState, DTMState>> told;
    // Makes a second move from another thread in the middle of the first notice and waits for it.
    // The join can return only if SetState does not wait there for the notices still under way.
    Observer first([&](auto...) {
        std::thread([&] { machine.SetState(CommunicationSet, false, u"lost"); }).join();
        // The state is already the new one, although the second observer has not yet heard of
        // Online.
        EXPECT_EQ(machine.GetState(), CommunicationSet);
    });
    Observer second(
        [&](DTMState previous, DTMState current, auto&) { told.emplace_back(previous, current); });
    CStateTracker& tracker = machine.GetStateTracker();
    tracker.Register(Online, first);
    tracker.Register(Online, second);
    tracker.Register(CommunicationSet, second);
    machine.SetState(Online);
    // The later move was held back until Online had been told to both observers, so the second one
    // hears them in the order they were made.
    EXPECT_EQ(told, (std::vector{std::pair{GoingOnline, Online}, std::pair{Online, CommunicationSet}}));
}

// Only one of the threads that end a connection makes the move; the other finds it made.
TEST(StateMachineThreads, EnterAStateOnce) {
    CDTMStateMachine machine;
    Walk(machine, {ExistingCreated, Running, Configured, CommunicationSet, GoingOnline, Online});
    std::atomic<int> moves = 0;
    {
        std::vector<std::jthread> threads;
        for (int count = 0; count < 4; ++count)
            threads.emplace_back([&] { moves += machine.EnterState(CommunicationSet, false, {}); });
    }
    // The threads were joined when the block above ended, so the sum is final.
    EXPECT_EQ(moves, 1);
}

}  // namespace
