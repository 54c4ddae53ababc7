/*
 * Checks how calls, results and references cross between threads that each have an apartment of
 * their own. An interface goes through the global table: Register gives a cookie for it, and Get
 * on another thread turns the cookie into a proxy whose calls run on the object's thread. A
 * waiting thread has to serve calls meanwhile, or calls back to it would never end. The relays run
 * a function of the test when visited or destroyed, which shows on which thread that happened.
 */
#include "platform/Apartment.h"

#include <gtest/gtest.h>

#include "platform/Clock.h"
#include "platform/ThreadQueue.h"
#include "tests/support/ComThread.h"
#include "tests/support/Relay.h"

namespace {

class ApartmentThreads : public testing::Test {
protected:
    static DWORD Register(const ComPtr<IRelay>& relay) {
        DWORD cookie = 0;
        EXPECT_EQ(S_OK, m_table.RegisterInterfaceInGlobal(relay.Get(), IRelay::iid, &cookie));
        return cookie;
    }
    template <class I = IRelay>
    static ComPtr<I> Get(DWORD cookie) {
        ComPtr<I> found;
        // The result is not looked at, as an unknown cookie simply leaves the pointer null.
        m_table.GetInterfaceFromGlobal(cookie, I::iid, found.OutVoid());
        return found;
    }
    // An object of the other thread, as this thread sees it.
    ComPtr<IRelay> Remote(Relay::Visitor visitor = {}, std::function<void()> atEnd = {}) {
        DWORD cookie = 0;
        m_other.Run([&] { cookie = Register(Relay::Create(visitor, atEnd)); });
        const auto remote = Get(cookie);
        // Leaves the proxy as the only holder, so that releasing it ends the object.
        m_table.RevokeInterfaceFromGlobal(cookie);
        return remote;
    }

    static inline IGlobalInterfaceTable& m_table = *GetGlobalInterfaceTable();
    const ComScope m_com;
    // Declared after the COM scope, so the other thread ends while COM is still available here.
    ComThread m_other;
};

TEST_F(ApartmentThreads, TableGivesTheObjectAtHomeAndAProxyElsewhere) {
    DWORD calledOn = 0;
    const auto relay = Relay::Create([&](LONG) {
        calledOn = GetCurrentThreadId();
        return S_FALSE;
    });
    const DWORD cookie = Register(relay);
    // The same object gets a new cookie with each registration.
    EXPECT_NE(cookie, Register(relay));
    EXPECT_EQ(relay, Get(cookie));
    // While this thread waits for Run, it also has to serve the visits that come back to its
    // relay.
    m_other.Run([&] {
        const auto proxy = Get(cookie);
        EXPECT_NE(relay, proxy);
        EXPECT_EQ(S_FALSE, proxy->Visit(1));
        // A proxy that is registered again leads to the object itself.
        const DWORD again = Register(proxy);
        m_table.RevokeInterfaceFromGlobal(cookie);
        EXPECT_EQ(nullptr, Get(cookie));
        // The second registration stands on its own and outlives the first.
        EXPECT_EQ(S_FALSE, Get(again)->Visit(1));
        EXPECT_EQ(S_FALSE, Get<IDispatch>(again).Query<IRelay>()->Visit(1));
    });
    EXPECT_EQ(GetCurrentThreadId(), calledOn);
}

TEST_F(ApartmentThreads, InterfacesTravelInBothDirections) {
    const auto remote = Remote();
    const auto own = Relay::Create([](LONG level) { return level; });
    ComPtr<IRelay> kept;
    // Exchange keeps the new interface and gives back the one before, which is null the first
    // time. The next call must return the very pointer that was sent, not a proxy for it.
    EXPECT_EQ(S_OK, remote->Exchange(own.Get(), kept.Out()));
    EXPECT_EQ(nullptr, kept);
    EXPECT_EQ(S_OK, remote->Exchange(nullptr, kept.Out()));
    EXPECT_EQ(own, kept);

    // The same through a late-bound call, whose values carry the interface.
    VARIANT argument;
    argument.vt = VT_DISPATCH;
    // The plain VARIANT takes no reference, so own has to keep the object alive during the call.
    argument.pdispVal = own.Get();
    DISPPARAMS arguments{&argument, nullptr, 1, 0};
    _variant_t result;
    EXPECT_EQ(S_OK, remote->Invoke(3, GUID_NULL, 0, DISPATCH_METHOD, &arguments, &result, nullptr, nullptr));
    EXPECT_EQ(VT_DISPATCH, result.vt);
    EXPECT_EQ(own.Get(), result.pdispVal);
    _variant_t text;
    EXPECT_EQ(S_OK, remote->Echo(_variant_t(u"text"), &text));
    EXPECT_EQ(u"text", text.ToText());
}

// Also through a thread that is called in another way, and after which a new chain of calls begins.
TEST_F(ApartmentThreads, ACallKnowsWhoWaitsForIt) {
    // The chain goes from this thread to the other, on to the third and back here. In the
    // innermost call both others are waiting, while in the middle one only this thread is.
    const DWORD first = GetCurrentThreadId();
    ComThread third;
    const DWORD inner = Register(Relay::Create([&](LONG) {
        EXPECT_TRUE(IsWaitingForThisCall(third.GetId()) && IsWaitingForThisCall(m_other.GetId()));
        return S_OK;
    }));
    const auto remote = Remote([&](LONG) {
        EXPECT_TRUE(IsWaitingForThisCall(first));
        EXPECT_FALSE(IsWaitingForThisCall(third.GetId()));
        third.Run([&] { EXPECT_EQ(S_OK, Get(inner)->Visit(0)); });
        return S_OK;
    });
    EXPECT_EQ(S_OK, remote->Visit(0));
    m_table.RevokeInterfaceFromGlobal(inner);
    EXPECT_FALSE(IsWaitingForThisCall(m_other.GetId()));
}

TEST_F(ApartmentThreads, ErrorInformationComesBackWithTheResult) {
    const auto remote = Remote([](LONG) {
        // The information belongs to the thread that sets it, so the call must carry it over to
        // the caller's thread along with the result.
        SetThreadErrorInfo({GUID_NULL, u"source", u"why"});
        return E_FAIL;
    });
    EXPECT_EQ(E_FAIL, remote->Visit(0));
    ErrorInfo info;
    ASSERT_TRUE(TakeThreadErrorInfo(info));
    EXPECT_EQ(u"why", info.description);
}

TEST_F(ApartmentThreads, ObjectsAreReleasedOnTheirOwnThread) {
    std::atomic<DWORD> endedOn = 0;
    auto remote = Remote({}, [&] { endedOn = GetCurrentThreadId(); });
    // A thread without COM may release, but not call.
    const HandleOwner thread(CreateThread(
        [&] {
            EXPECT_EQ(CO_E_NOTINITIALIZED, remote->Visit(0));
            remote.Reset();
            return 0u;
        },
        nullptr));
    WaitForSingleObject(thread.Get(), INFINITE);
    // Gives the other thread the occasion to serve the release before endedOn is read.
    m_other.Run([] {});
    EXPECT_EQ(m_other.GetId(), endedOn);
}

TEST_F(ApartmentThreads, EndOfTheApartmentDisconnectsItsObjects) {
    DWORD cookie = 0;
    DWORD endedOn = 0;
    DWORD owner = 0;
    const HandleOwner registered(CreateEventW(true, false));
    const HandleOwner thread(CreateThread(
        [&] {
            const ComScope com;
            cookie = Register(Relay::Create({}, [&] { endedOn = GetCurrentThreadId(); }));
            SetEvent(registered.Get());
            // Ends with the call waiting to be served.
            WaitForSingleObject(ThreadQueue::OfCurrentThread().GetCallSignal(), INFINITE);
            return 0u;
        },
        &owner));
    WaitForSingleObject(registered.Get(), INFINITE);
    const auto remote = Get(cookie);
    EXPECT_EQ(RPC_E_DISCONNECTED, remote->Visit(0));
    // The first call was waiting when the apartment ended, this one comes when the object is
    // already cut off.
    EXPECT_EQ(RPC_E_DISCONNECTED, remote->Visit(0));
    EXPECT_EQ(nullptr, remote.Query<IDispatch>());
    WaitForSingleObject(thread.Get(), INFINITE);
    EXPECT_EQ(owner, endedOn);
    // The entry in the table outlasts the object's apartment and can still be taken out.
    EXPECT_EQ(S_OK, m_table.RevokeInterfaceFromGlobal(cookie));
}

TEST_F(ApartmentThreads, WaitForAHandleServesCalls) {
    const HandleOwner event(CreateEventW(false, false));
    const DWORD cookie = Register(Relay::Create([&](LONG) {
        SetEvent(event.Get());
        return S_OK;
    }));
    const HandleOwner caller(CreateThread(
        [&] {
            const ComScope com;
            EXPECT_EQ(S_OK, Get(cookie)->Visit(0));
            return 0u;
        },
        nullptr));
    const HANDLE handles[] = {event.Get()};
    DWORD index = 1;
    // The event is set only by the visit, so the wait can end only if it serves that call. The
    // index starts as 1 to show that it is written.
    EXPECT_EQ(S_OK, CoWaitForMultipleHandles(0, INFINITE, handles, &index));
    EXPECT_EQ(0u, index);
    // The event resets itself, so the first wait has used it up.
    EXPECT_EQ(RPC_S_CALLPENDING, CoWaitForMultipleHandles(0, 0, handles, &index));
    WaitForSingleObject(caller.Get(), INFINITE);
}

// Each call brings the next before it ends, so that one is always waiting.
TEST_F(ApartmentThreads, AWaitEndsInTimeAlthoughOthersCallWithoutPause) {
    SteppedClock clock;
    const DWORD start = GetTickCount();
    const auto queue = ThreadQueue::OfCurrentThread().shared_from_this();
    const std::function<void()> call = [&] {
        // Time moves by 100 with each call. The first is made directly, so the wait begins at 100
        // and ends at 1100 after ten more, and the one PeekMessageW then serves a single call, up
        // to 1200.
        clock.Step(100);
        if (GetTickCount() - start < 5000)
            queue->RunLater(ThreadQueue::Prepare(ThreadQueue::THREAD, call));
    };
    call();
    const HandleOwner never(CreateEventW(true, false));
    const HANDLE handles[] = {never.Get()};
    DWORD index = 0;
    EXPECT_EQ(RPC_S_CALLPENDING, CoWaitForMultipleHandles(0, 1000, handles, &index));
    EXPECT_EQ(1100u, GetTickCount() - start);
    MSG message;
    EXPECT_FALSE(PeekMessageW(message));
    EXPECT_EQ(1200u, GetTickCount() - start) << "the calls that come meanwhile are for the next time";
    // Serves the calls to the last one, which queues no other. One left behind would refer to
    // variables of this test that are gone.
    while (GetTickCount() - start < 5000)
        PeekMessageW(message);
}

}  // namespace
