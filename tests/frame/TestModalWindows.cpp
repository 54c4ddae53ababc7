// A frame whose user begins something inside one of its methods, and which shows a window that only ends with
// that.
#include <thread>

#include "dtm/DtmSpecific/ParameterIds.h"
#include "fdt/PageProgIds.h"
#include "fdt/PageRequests.h"
#include "fdt/UIEvents.h"
#include "foundation/GIT.h"
#include "frame/Page.h"
#include "platform/Clock.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"

namespace {

class ModalWindowsThreads : public DtmWithActuator {
protected:
    using Action = std::function<void()>;

    ModalWindowsThreads() { EXPECT_TRUE(Connect()); }

    // Once, the next time that the frame gets the call.
    void Inside(const std::string& method, Action action) {
        isDone = false;
        frame.On(method, [this, action = std::move(action)](FrameCall&) {
            if (!std::exchange(isDone, true))
                action();
        });
    }
    // From then on the frame is asked for the lock again.
    void Save() { EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(CreateStreamWith("").Get(), true)); }
    // A window until the upload has ended; answers what the frame heard.
    std::string UploadInWindow() { return Transfer(&IDtmOnlineParameter::UploadRequest); }
    bool IsBusInformationRead() {
        return GetParameters(dtm)->selectSingleNode(u"//fftypes:PdTag[@fdt:tag='V-101']") != nullptr;
    }
    bool ApplyOnline() {
        return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 2, EDIT_APPLY,
                   _bstr_t())
                   .result == S_OK;
    }

    // Returns when the worker waits for the first answer; each takes so long.
    void BeginSlowPreparation(DWORD milliseconds) {
        actuator->SetAccessHook([this, milliseconds](std::uint16_t) {
            isAsked = true;
            Sleep(milliseconds);
        });
        EXPECT_TRUE(Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 2,
                        EDIT_PREPARE_ONLINE, _bstr_t())
                        .value);
        EXPECT_TRUE(Await([&] { return isAsked.load(); }));
    }

    static constexpr const char* UPLOADED = "IDtmEvents::OnUploadFinished(id, yes);";
    bool isDone = false;
    std::atomic<bool> isAsked = false;
};

}  // namespace

TEST_F(ModalWindowsThreads, TakeTurnsWithAReaderOfTheDevice) {
    std::string end;
    Inside("IDtmEvents::OnProgress", [&] { end = UploadInWindow(); });
    EXPECT_TRUE(IsBusInformationRead());
    EXPECT_EQ(end, UPLOADED);
}

TEST_F(ModalWindowsThreads, OfAPageThatWaitsForTheDeviceEnd) {
    TestControl control;
    const auto services = dtm.Query<IDTMBaseServices>();
    EXPECT_TRUE(Ask(*services, &IDTMBaseServices::RegisterActiveXControl, _bstr_t(ONLINE_PAGE),
                    _bstr_t(u"page"), control.GetObject(), false)
                    .value);
    std::string events;
    Inside("IDtmEvents::OnProgress", [&] {
        EXPECT_TRUE(Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 2,
                        EDIT_PREPARE_ONLINE, _bstr_t())
                        .value);
        EXPECT_TRUE(
            Await([&] { return (events += control.TakeEvents()).find("1511") != std::string::npos; }));
    });
    EXPECT_TRUE(IsBusInformationRead());
    EXPECT_TRUE(isDone);
    EXPECT_TRUE(Ask(*services, &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"page"), false).value);
}

// The device cannot be given up inside a request to it.
TEST_F(ModalWindowsThreads, EndWithAFailureWhenTheyCannotGetTheDevice) {
    std::string end;
    actuator->SetRequestHook([&] { end = UploadInWindow(); });
    GetParameters(dtm);
    EXPECT_NE(end.find("DTM is busy"), std::string::npos) << end;
    EXPECT_TRUE(end.ends_with("IDtmEvents::OnUploadFinished(id, no);")) << end;
    EXPECT_EQ(UploadInWindow(), UPLOADED);
}

TEST_F(ModalWindowsThreads, EndAReaderWithItsChannel) {
    const DWORD start = GetTickCount();
    actuator->SetRequestHook([&] {
        EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
        Disconnect();
    });
    GetParameters(dtm);
    EXPECT_LT(GetTickCount() - start, 4000u);
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(IsBusInformationRead());
}

// It may stay open until the DTM says that the channel can go.
TEST_F(ModalWindowsThreads, AboutALostValveMayOutlastItsChannel) {
    EXPECT_EQ(GetAddress(), u"20");
    bool isPrepared = false;
    Inside("IDtmEvents::OnOnlineStateChanged", [&] {
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
        isPrepared = Await([&] { return preparedReleases != 0; });
    });
    actuator->BreakConnection();
    EXPECT_TRUE(Await([&] { return isPrepared; }));
    EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
    EXPECT_TRUE(Connect());
    EXPECT_EQ(GetAddress(), u"20");
}

// Whoever needs the worker, which needs the frame's answer, goes on without it.
TEST_F(ModalWindowsThreads, InsideTheQuestionForTheLock) {
    Save();
    const DWORD start = GetTickCount();
    Inside("IFdtContainer::LockDataSet", [&] {
        EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
        Sleep(100);  // the worker waits for the lock
        EXPECT_NE(Document(u"2"), u"");
        EXPECT_FALSE(ApplyOnline());
    });
    EXPECT_TRUE(SetTag(dtm, u"OTHER"));
    EXPECT_TRUE(isDone);
    const std::string end = AwaitEnd();
    EXPECT_TRUE(end.ends_with(UPLOADED)) << end;
    EXPECT_LT(GetTickCount() - start, 8000u);
}

// The frame's user may take as long as he likes; only who must go does not wait for him.
TEST_F(ModalWindowsThreads, ThatAskWhetherToLockKeepTransfersWaiting) {
    enum Course { Answered, Cancelled, Released };
    bool hasEnded = false;
    frame.On("IDtmEvents::OnProgress", [&](FrameCall&) { hasEnded = true; });
    for (const Course course : {Answered, Cancelled, Released}) {
        SCOPED_TRACE(course);
        Save();
        hasEnded = false;
        Inside("IFdtContainer::LockDataSet", [&] {
            const auto letItWait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(100)); };
            if (course == Answered) {
                SteppedClock clock;
                EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
                letItWait();
                clock.Step(60000);
                letItWait();
                return;
            }
            EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
            letItWait();
            const DWORD start = GetTickCount();
            if (course == Released)
                Disconnect();
            else
                Ask(*dtm.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::CancelAction, _bstr_t(u"id"));
            EXPECT_TRUE(Await([&] { return hasEnded; }));
            EXPECT_LT(GetTickCount() - start, 4000u);
        });
        EXPECT_TRUE(SetTag(dtm, _bstr_t(course == Answered ? u"A" : course == Cancelled ? u"B" : u"C")));
        if (course != Cancelled) {
            const std::string end = AwaitEnd();
            EXPECT_EQ(end.ends_with(UPLOADED), course == Answered) << end;
        }
    }
}

TEST_F(ModalWindowsThreads, TheAddressCanChangeWhileTheDeviceIsPrepared) {
    CPage page(dtm, CPage::Kind::Online);
    GetParameters(dtm);
    BeginSlowPreparation(400);
    EXPECT_TRUE(SetAddress(u"21"));
    actuator->SetAccessHook({});
}

// A page asks the worker for something while another call waits for the worker to pause.
TEST_F(ModalWindowsThreads, ServeAPageWhileTheWorkerIsToPause) {
    const DWORD cookie = GetGIT().RegisterInterface(dtm.Get(), IDtm::iid);
    std::atomic<bool> isAnswered = false;
    BeginSlowPreparation(100);
    std::thread page([&] {
        const ComScope com;
        Sleep(50);  // the frame's call waits for the worker
        Ask(*GetGIT().GetInterfaceFromGlobal<IDtm>(cookie).Query<IParameterAccess>(),
            &IParameterAccess::ManageEditSession, 2, EDIT_APPLY, _bstr_t());
        isAnswered = true;
    });
    EXPECT_TRUE(SetAddress(u"21"));
    actuator->SetAccessHook({});
    EXPECT_TRUE(Await([&] { return isAnswered.load(); }));
    page.join();
    GetGIT().RevokeInterface(cookie);
}

// The frame hears then that work for the former device has ended.
TEST_F(ModalWindowsThreads, MayBeginATransferWhileTheAddressChanges) {
    BeginSlowPreparation(100);
    EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
    std::string end;
    Inside("IDtmEvents::OnErrorMessage", [&] { end = UploadInWindow(); });
    EXPECT_TRUE(SetAddress(u"21"));
    EXPECT_TRUE(end.ends_with("IDtmEvents::OnUploadFinished(id, no);")) << end;
    actuator->SetAccessHook({});
}

// What was read belongs to the former device, though it is complete.
TEST_F(ModalWindowsThreads, MayConnectAnotherDeviceWhenTheReaderIsDone) {
    const std::string tag = actuator->GetObject("MIB", 271);
    frame.On("IDtmEvents::OnProgress", [&](FrameCall& call) {
        if (call.arguments[2] != u"100" || std::exchange(isDone, true))
            return;
        actuator->SetObject("MIB", 271, "58" + tag.substr(2));
        Disconnect();
        EXPECT_TRUE(Connect());
    });
    GetParameters(dtm);
    EXPECT_TRUE(isDone);
    EXPECT_NE(GetParameters(dtm)->selectSingleNode(u"//fftypes:PdTag[@fdt:tag='X-101']"), nullptr);
}

TEST_F(ModalWindowsThreads, KeepTheDtmWhenTheyConnectTheDevice) {
    Disconnect();
    EXPECT_TRUE(SetTag(dtm, u"OTHER"));
    Inside("IFdtContainer::SaveRequest", [&] {
        Save();
        EXPECT_TRUE(Connect());
    });
    EXPECT_FALSE(Ask(*dtm, &IDtm::PrepareToRelease).value);
    EXPECT_TRUE(isDone);
    EXPECT_EQ(UploadInWindow(), UPLOADED);
    constexpr std::uint32_t setting = TB_OPENING_TORQUE_SETTING;
    EXPECT_TRUE(CPage(dtm, CPage::Kind::Online).Read({&setting, 1})) << "pages hear of answers";
}
