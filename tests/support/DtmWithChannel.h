// A DTM that the frame has given a communication channel, with the simulated actuator at its end.
#pragma once

#include <gtest/gtest.h>

#include "fdt/DTMStateMachine.h"
#include "fdt/IFdtInterfaceAccess.h"
#include "foundation/Exception.h"
#include "foundation/GIT.h"
#include "frame/SimulatedActuator.h"
#include "tests/support/TestDtm.h"

// Expects that all objects and threads made during its life are gone soon after it.
class LeavesNothingBehind {
public:
    ~LeavesNothingBehind() {
        for (int i = 0; i < 500 && moduleLocks > m_locks; ++i)
            Sleep(10);
        EXPECT_LE(moduleLocks, m_locks);
    }

private:
    const ULONG m_locks = moduleLocks;
};

// The thread that makes it is the frame's, and needs COM. All others reach the actuator through it, so it has
// to wait in a way that serves calls.
class DtmWithChannel : public TestStatus, public IFdtInterfaceAccess, IStateObserver {
public:
    DtmWithChannel() {
        m_machine.SetState(DTMState::CommunicationSet, true);
        using enum DTMState;
        for (const DTMState state : {GoingOnline, Online, GoingOffline, CommunicationSet})
            GetStateTracker().Register(state, *this);
    }
    ~DtmWithChannel() { GetGIT().RevokeInterface(m_cookie); }

    CSimulatedActuator& GetActuator() { return *m_actuator; }
    CStateTracker& GetStateTracker() { return m_machine.GetStateTracker(); }
    // The moves that observers have heard of since the last call, such as "Online"; behind it the reason,
    // when there is one.
    std::vector<std::string> TakeMoves() {
        const std::scoped_lock guard(m_lock);
        return std::exchange(m_moves, {});
    }

    ComPtr<IFdtCommunication> GetFdtCommunication() override {
        return GetGIT().GetInterfaceFromGlobal<IFdtCommunication>(m_cookie);
    }
    ComPtr<IFdtContainer> GetContainer() override { return {}; }
    void TakeChannelAway() { GetGIT().RevokeInterface(m_cookie); }

    void SetState(DTMState state, bool force = false, const _bstr_t& reason = {}) override {
        m_machine.EnterState(state, force, reason);
    }
    void RecordState(DTMState state, const _bstr_t& reason = {}) override {
        if (onRecord)
            onRecord(state);
        m_machine.RecordState(state, reason);
    }
    void TellStates() override { m_machine.TellObservers(); }
    DTMState GetState() override { return m_machine.GetState(); }
    void VerifyCondition(DTMCondition condition) override {
        if (!m_machine.IsConditionFulfilled(condition))
            throw CBaseException(CLocation("DtmWithChannel::VerifyCondition"),
                                 ERROR_REJECTED_BY_STATE_MACHINE);
    }
    using TestStatus::VerifyCondition;

    std::function<void(DTMState state)> onRecord;  // on the thread that records it

private:
    void OnStateChanged(DTMState, DTMState state, const _bstr_t& reason) override {
        const std::scoped_lock guard(m_lock);
        m_moves.push_back(
            (CDTMStateMachine::GetStateName(state) + (reason.empty() ? u"" : u" ") + reason).ToUtf8());
    }

    CDTMStateMachine m_machine;
    std::mutex m_lock;
    std::vector<std::string> m_moves;
    const ComPtr<ComObject<CSimulatedActuator>> m_actuator = MakeComObject<CSimulatedActuator>();
    const DWORD m_cookie =
        GetGIT().RegisterInterface(static_cast<IFdtCommunication*>(m_actuator.Get()), IFdtCommunication::iid);
};
