// User controls of an engineering tool, each on its own thread, and their DTM.
#include "foundation/GIT.h"
#include "tests/support/InstalledDtm.h"
#include "tests/support/TestControl.h"

namespace {

// Each test puts the DTM's IDTMBaseServices into the GIT and keeps the cookie here, and the
// controls reach the DTM from their own threads through that cookie. Closing goes round in a
// circle: a control sends CloseRequest, the frame receives CloseActiveXControlRequest, and its
// handler calls Unregister for the control with that id.
class DtmControlsThreads : public InstalledDtm {
protected:
    DtmControlsThreads() {
        frame.On("IDtmEvents::OnPreparedToRelease", [this](FrameCall&) { isPreparedToRelease = true; });
    }

    // What a control asks of its DTM.
    void Serve(TestControl& control, const std::function<void(IDTMBaseServices& services)>& body) {
        // The interface is fetched inside the lambda, so the thread that runs the body gets a
        // pointer of its own. Everything is captured by reference, so this relies on Run not
        // returning before the body has ended.
        control.Run([&] { body(*GetGIT().GetInterfaceFromGlobal<IDTMBaseServices>(cookie)); });
    }
    void Register(TestControl& control, const _bstr_t& id) {
        Serve(control, [&](IDTMBaseServices& services) {
            EXPECT_TRUE(Ask(services, &IDTMBaseServices::RegisterActiveXControl, _bstr_t(u"Online"), id,
                            control.GetObject(), false)
                            .value);
        });
    }
    void Unregister(TestControl& control, const _bstr_t& id) {
        Serve(control, [&](IDTMBaseServices& services) {
            Ask(services, &IDTMBaseServices::UnregisterActiveXControl, id, false);
        });
    }

    DWORD cookie = 0;
    bool isPreparedToRelease = false;
};

}  // namespace

TEST_F(DtmControlsThreads, EndWithTheirDtm) {
    ComPtr<IDtm> dtm = CreateConfigured();
    cookie = GetGIT().RegisterInterface(dtm.Query<IDTMBaseServices>().Get(), IDTMBaseServices::iid);
    std::atomic<bool> isReleased = false;
    // Runs on the control's thread while the test's thread sets the flag, which is why the flag is
    // atomic. An event that arrives after PrepareToRelease has answered fails the test.
    TestControl first([&](std::int32_t) { EXPECT_FALSE(isReleased); });
    TestControl second([&](std::int32_t) {
        Tell(*GetGIT().GetInterfaceFromGlobal<IDTMBaseServices>(cookie), &IDTMBaseServices::CloseRequest,
             _bstr_t(u"2"));
    });
    Register(first, u"1");
    Register(second, u"2");
    // Has to be in place before the first event, because the second control answers that event by
    // asking to be closed.
    frame.On("IFdtActiveX::CloseActiveXControlRequest", [&](FrameCall& call) {
        const bool isFirst = call.arguments[0] == u"1";
        Unregister(isFirst ? first : second, call.arguments[0]);
    });

    const auto enableDialogs = [&](bool isEnabled) {
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrivateDialogEnabled, isEnabled).value);
    };
    enableDialogs(true);
    EXPECT_TRUE(Await([&] { return second.IsForgotten(); })) << "it has asked to be closed";
    // Continues the alternation after the first true: count 0 sends false, count 1 sends true, and
    // count 49 ends with true.
    for (int count = 0; count < 50; ++count)
        enableDialogs(count % 2 != 0);
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    isReleased = true;
    // The table holds a reference of its own, so the DTM could not end after Reset alone.
    GetGIT().RevokeInterface(cookie);
    dtm.Reset();
    EXPECT_TRUE(Await([&] { return isPreparedToRelease && !library.IsInUse(); }));
    EXPECT_TRUE(Await([&] { return first.IsForgotten(); }));

    // The number of events that arrive before the release is not fixed, so the expected text grows
    // only until it is as long as the real one. Events may be missing at the end, but a gap, a
    // repetition or a wrong order makes the texts differ. The first event must be there.
    std::string expected = "1<DTMInfo isPrivateDialogEnabled='1' /> ";
    const std::string events = first.TakeEvents();
    for (int count = 0; expected.size() < events.size(); ++count)
        expected += count % 2 != 0 ? "1<DTMInfo isPrivateDialogEnabled='1' /> "
                                   : "1<DTMInfo isPrivateDialogEnabled='0' /> ";
    EXPECT_EQ(expected, events);
}

// A control that has the tool close the whole device, while its DTM is still telling it something.
TEST_F(DtmControlsThreads, MayHaveTheDtmReleasedInsideAnEvent) {
    ComPtr<IDtm> dtm = CreateConfigured();
    cookie = GetGIT().RegisterInterface(dtm.Query<IDTMBaseServices>().Get(), IDTMBaseServices::iid);
    const DWORD dtmCookie = GetGIT().RegisterInterface(dtm.Get(), IDtm::iid);
    // The release is asked for on the control's thread, from inside the handler of the event that
    // PrivateDialogEnabled causes, and the control is still registered then.
    TestControl control([&](std::int32_t) {
        EXPECT_TRUE(Ask(*GetGIT().GetInterfaceFromGlobal<IDtm>(dtmCookie), &IDtm::PrepareToRelease).value);
    });
    Register(control, u"1");
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrivateDialogEnabled, true).value);
    EXPECT_TRUE(Await([&] { return isPreparedToRelease; }));
    GetGIT().RevokeInterface(cookie);
    GetGIT().RevokeInterface(dtmCookie);
    dtm.Reset();
    EXPECT_TRUE(Await([&] { return !library.IsInUse(); }));
}
