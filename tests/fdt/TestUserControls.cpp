/*
 * Registers test controls with a DTM and checks which events reach them, in what order, and when
 * the DTM lets go of them. Events can arrive later than the call that sends them, so the tests
 * wait for a last event or a state before they compare. The later tests close controls or prepare
 * the release while events are still being delivered.
 */
#include <thread>

#include "fdt/Functions.h"
#include "tests/support/FrameFixture.h"
#include "tests/support/TestControl.h"

namespace {

// A control that is registered as soon as it exists.
class Control : public TestControl {
public:
    // Registration comes last, when the base and both members are ready, because events may arrive
    // from then on.
    Control(CDTMBase& dtm, const _bstr_t& progId, const _bstr_t& id, Reaction reaction = {})
        : TestControl(std::move(reaction)), m_dtm(dtm), m_id(id) {
        Run([&] { Ask(m_dtm, &CDTMBase::_RegisterActiveXControl, progId, id, GetObject(), false); });
    }
    // As the frame closes it.
    void Close() {
        Run([&] { Ask(m_dtm, &CDTMBase::_UnregisterActiveXControl, m_id, false); });
    }

private:
    CDTMBase& m_dtm;
    const _bstr_t m_id;
};

class UserControlsThreads : public FrameFixture<> {
protected:
    CUIManager& GetManager() { return dtm.GetUIManager(); }
};

TEST_F(UserControlsThreads, GetTheirEventsInOrder) {
    std::atomic<int> ended = 0;
    // Event 9 is sent last, so a count of three means that each control has received all it is
    // going to get.
    const auto countEnd = [&](std::int32_t eventId) { ended += eventId == 9; };
    Control online(dtm, u"Online", u"1", countEnd);
    Control second(dtm, u"Online", u"2", countEnd);
    Control function(dtm, u"Online.5=FunctionId", u"3", countEnd);
    // This entry has no object behind it. Notifying all must pass over it without leaving a
    // problem.
    GetManager().RegisterControl(u"Mute", u"4", {});
    GetManager().NotifyAll(1, u"a");
    // A single event goes to the first control with exactly this name: 2 reaches id 1 but not id
    // 2. The other letter case of event 3 and the full name with its function part of event 4 find
    // nobody.
    GetManager().NotifyControl(u"Online", 2, u"b");
    GetManager().NotifyControl(u"online", 3, u"");
    GetManager().NotifyControl(u"Online.5=FunctionId", 4, u"");
    GetManager().NotifyAll(9, u"");
    EXPECT_TRUE(Await([&] { return ended == 3; }));
    EXPECT_EQ(online.TakeEvents(), "1a 2b 9 ");
    EXPECT_EQ(second.TakeEvents(), "1a 9 ");
    EXPECT_EQ(function.TakeEvents(), "1a 9 ");
    EXPECT_EQ(TakeProblems(), Texts{});
}

TEST_F(UserControlsThreads, HearOfEveryChangeOfTheStatusOnce) {
    std::atomic<bool> hasEnded = false;
    Control control(dtm, u"Online", u"1", [&](std::int32_t eventId) { hasEnded = eventId == 9; });
    // Each state is set twice and only the first call may send an event. The value 7 is written as
    // default.
    for (const DataSetState state : {DataSetState::InvalidModified, DataSetState(7)}) {
        dtm.SetDataSetState(state);
        dtm.SetDataSetState(state);
    }
    // The second true changes nothing, so each flag sends two events, one for true and one for
    // false.
    for (const bool flag : {true, true, false}) {
        dtm.SetIsModifiedInDevice(flag);
        dtm.SetIsCommunicating(flag);
        dtm.CanOpenPrivateDialog(flag);
    }
    GetManager().NotifyAll(9, u"");
    EXPECT_TRUE(Await([&] { return hasEnded.load(); }));
    EXPECT_EQ(control.TakeEvents(),
              "1<DTMInfo dataSetState='invalidModified' /> 1<DTMInfo dataSetState='default' /> "
              "1<DTMInfo modifiedInDevice='1' /> 1<DTMInfo isCommunicating='1' /> "
              "1<DTMInfo isPrivateDialogEnabled='1' /> 1<DTMInfo modifiedInDevice='0' /> "
              "1<DTMInfo isCommunicating='0' /> 1<DTMInfo isPrivateDialogEnabled='0' /> 9 ");
}

TEST_F(UserControlsThreads, OpenForOneFunctionOrForAll) {
    Control all(dtm, u"Online", u"first", {});
    Control five(dtm, u"Offline.5=FunctionId", u"second", {});
    // A name without a function part counts as open for function 5 too, while Offline with 5
    // answers for 5 and not for 4. Off is only the beginning of a name and does not match.
    EXPECT_TRUE(GetManager().IsControlOpen(u"Online", 5));
    EXPECT_TRUE(GetManager().IsControlOpen(u"Offline", 5));
    EXPECT_FALSE(GetManager().IsControlOpen(u"Offline", 4));
    EXPECT_FALSE(GetManager().IsControlOpen(u"Off", 5));
    // Drops the calls made during registration, so that the comparisons below see only what
    // follows.
    frame.TakeCalls();
    GetManager().UnregisterControl(u"third");
    EXPECT_EQ(frame.TakeCalls(), Texts{});
    // Unlike names, ids are compared without regard to case. The frame is told the id as it was
    // registered.
    GetManager().UnregisterControl(u"FIRST");
    EXPECT_EQ(frame.TakeCalls(),
              (Texts{"IDtmEvents::OnApplicationClosed(first)", "IDtmEvents::OnFunctionChanged(SYS)"}));
    EXPECT_FALSE(GetManager().IsControlOpen(u"Online", 5));
    EXPECT_TRUE(Await([&] { return all.IsForgotten(); }));
    EXPECT_TRUE(GetManager().HasOpenControls());

    EXPECT_TRUE(GetManager().OpenUserInterface(CFunctionBase(5, dtm)));
    const Texts calls = frame.TakeCalls();
    ASSERT_EQ(calls.size(), 1u);
    EXPECT_NE(calls[0].find("OpenActiveXControlRequest(SYS, "), calls[0].npos);
    EXPECT_NE(calls[0].find("functionId=\"5\""), calls[0].npos);
}

TEST_F(UserControlsThreads, MayAskForTheirEndInsideAnEvent) {
    std::atomic<bool> hasAsked = false;
    Control control(dtm, u"Online", u"1", [&](std::int32_t) {
        Tell(static_cast<CDTMBase&>(dtm), &CDTMBase::_CloseRequest, _bstr_t(u"1"));
        hasAsked = true;
    });
    // The frame answers the request by unregistering the control, whose first event may still be
    // running while the second waits.
    frame.On("IFdtActiveX::CloseActiveXControlRequest", [&](FrameCall&) { control.Close(); });
    GetManager().NotifyAll(1, u"");
    GetManager().NotifyAll(2, u"");
    // Only the request made inside the event can lead here, as nothing else closes the control.
    EXPECT_TRUE(Await([&] { return !GetManager().HasOpenControls(); }));
    EXPECT_TRUE(hasAsked);
    EXPECT_TRUE(Await([&] { return control.IsForgotten(); }));
}

TEST_F(UserControlsThreads, HearNothingOnceTheDtmIsPreparedForRelease) {
    std::atomic<bool> isPrepared = false;
    std::atomic<int> events = 0;
    const auto count = [&](std::int32_t) {
        // Catches an event that is delivered after the preparation has returned.
        EXPECT_FALSE(isPrepared);
        ++events;
    };
    Control polite(dtm, u"Online", u"1", count);
    Control stubborn(dtm, u"Offline", u"2", count);
    // The second control is never closed, so the preparation has to succeed without the frame's
    // help.
    frame.On("IFdtActiveX::CloseActiveXControlRequest", [&](FrameCall& call) {
        if (call.arguments[0] == u"1")
            polite.Close();
    });
    dtm.SetState(DTMState::Configured, true);
    std::atomic<bool> isEnding = false;
    // Keeps sending during the whole preparation, so that deliveries and release really compete.
    std::thread sender([&] {
        while (!isEnding)
            GetManager().NotifyAll(1, u"");
    });
    EXPECT_TRUE(Await([&] { return events > 20; }));
    EXPECT_TRUE(Call(&CDTMBase::_PrepareToRelease).value);
    isPrepared = true;
    // Gives a late event 20 milliseconds to show itself while the sender is still at work.
    Sleep(20);
    isEnding = true;
    // The thread uses the DTM's manager and must have ended before the DTM is terminated.
    sender.join();
    EXPECT_TRUE(Await([&] { return polite.IsForgotten(); }));
    // A control that the frame has not closed is held until Terminate.
    EXPECT_FALSE(stubborn.IsForgotten());
    dtm.Terminate();
    EXPECT_TRUE(Await([&] { return stubborn.IsForgotten(); }));
}

TEST_F(UserControlsThreads, MayHaveTheDtmReleasedInsideAnEvent) {
    dtm.SetState(DTMState::Configured, true);
    std::atomic<bool> isReleased = false;
    // The preparation is called from inside the very event being delivered, so it must not wait
    // for that event to end.
    Control control(dtm, u"Online", u"1",
                    [&](std::int32_t) { isReleased = Call(&CDTMBase::_PrepareToRelease).value; });
    GetManager().NotifyAll(1, u"");
    EXPECT_TRUE(Await([&] { return isReleased.load(); }));
    dtm.Terminate();
    EXPECT_TRUE(Await([&] { return control.IsForgotten(); }));
    EXPECT_EQ(control.TakeEvents(), "1 ");
}

}  // namespace
