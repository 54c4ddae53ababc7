// A frame that serves its user and calls the DTM back before it answers.
#include <algorithm>

#include "fdt/PageRequests.h"
#include "foundation/GIT.h"
#include "tests/support/DtmWithActuator.h"

namespace {

constexpr std::int32_t OFFLINE = 1, ONLINE = 2;

class CallingBackThreads : public DtmWithActuator {
protected:
    // Once, the next time that the frame gets the call.
    void Inside(const std::string& method, std::function<void()> action) {
        // Arms the handler. A test may set the flag to false again to have the same action run
        // once more.
        isDone = false;
        frame.On(method, [this, action = std::move(action)](FrameCall&) {
            // The flag is set before the action runs, because the action calls the DTM, which may
            // call the same method of the frame again. A true flag therefore says that the action
            // has begun, not that it is over.
            if (!std::exchange(isDone, true))
                action();
        });
    }
    // Tells only whether the request was accepted. The upload itself goes on and ends with
    // OnUploadFinished.
    bool Upload() {
        return Ask(*dtm.Query<IDtmOnlineParameter>(), &IDtmOnlineParameter::UploadRequest, _bstr_t(u"id"),
                   _bstr_t())
            .value;
    }
    bool HasDocument(const _bstr_t& functionId) { return !Document(functionId).empty(); }
    ComAnswer<bool> Manage(std::int32_t page, std::int32_t kind, const _bstr_t& text = {}) {
        return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, page, kind, text);
    }
    // Takes the calls away while counting, so each count starts where the last one ended.
    int CountErrors() {
        return static_cast<int>(std::ranges::count_if(
            frame.TakeCalls(), [](const std::string& call) { return call.find("OnError") != call.npos; }));
    }

    bool isDone = false;
};

}  // namespace

TEST_F(CallingBackThreads, GetsTheDocumentThatAPageWantsPrinted) {
    bool hasDocument = false;
    Inside("IDtmEvents::OnPrint", [&] { hasDocument = HasDocument(u"2"); });
    EXPECT_TRUE(Manage(OFFLINE, EDIT_PRINT, u"2").value);
    // Looked at without waiting: the frame must have been called before the request to print
    // returned.
    EXPECT_TRUE(isDone && hasDocument);
}

TEST_F(CallingBackThreads, GetsWhatIsKnownWhileTheWorkerWaitsForIt) {
    EXPECT_TRUE(Connect());
    std::string documents;
    Inside("IDtmEvents::OnUploadFinished", [&] {
        // The first letter stands for the document of the project, the second for that of the
        // device.
        documents = {HasDocument(u"2") ? 'y' : 'n', HasDocument(u"3") ? 'y' : 'n'};
        EXPECT_EQ(GetAddress(), u"20");
    });
    // After the first upload the device's document is still refused inside the call, as its online
    // data have not been read. The request for it at the end of the round reads them, so the
    // second round expects both.
    for (const char* expected : {"yn", "yy"}) {
        EXPECT_TRUE(Upload());
        EXPECT_TRUE(Await([&] { return isDone; }));
        EXPECT_EQ(documents, expected) << "nothing was read online, or everything";
        // Arms the action again for the next round. It must happen before the next upload, or the
        // wait there would end at once with the old letters.
        isDone = false;
        EXPECT_TRUE(HasDocument(u"3"));
    }
}

// The worker stands still then, until the frame has let the outer call go on.
TEST_F(CallingBackThreads, GetsADocumentWhileTheDeviceTellsItsPlace) {
    EXPECT_TRUE(Connect());
    bool hasDocument = false;
    Inside("IDtmEvents::OnProgress", [&] { hasDocument = HasDocument(u"2"); });
    // The first question for the address after connecting goes to the device, and that is what
    // brings the progress call.
    EXPECT_EQ(GetAddress(), u"20");
    EXPECT_TRUE(isDone && hasDocument);
}

// From its own thread, or from that of a page.
TEST_F(CallingBackThreads, MayRepeatWhatWouldHaveToWaitForIt) {
    using Request = std::function<bool(const ComPtr<IDtm>& dtm)>;
    // Sends the request from the frame's own thread or from that of a control. The control's
    // thread gets its own pointer through the global interface table, and the cookie is revoked
    // when Run has returned.
    const auto send = [&](const Request& request, bool fromPage) {
        if (!fromPage)
            return request(dtm);
        const DWORD cookie = GetGIT().RegisterInterface(dtm.Get(), IDtm::iid);
        bool isAccepted = false;
        TestControl().Run([&] { isAccepted = request(GetGIT().GetInterfaceFromGlobal<IDtm>(cookie)); });
        GetGIT().RevokeInterface(cookie);
        return isAccepted;
    };
    // Each request must be refused inside the frame's call and accepted later. The first one ends
    // at address 20 again, where the next upload has to find the valve.
    const std::pair<const char*, Request> requests[] = {
        {"address", [&](const ComPtr<IDtm>&) { return SetAddress(u"21") && SetAddress(u"20"); }},
        {"apply",
         [](const ComPtr<IDtm>& dtm) {
             return Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, ONLINE,
                        EDIT_APPLY, _bstr_t())
                        .result == S_OK;
         }},
    };
    EXPECT_TRUE(Connect());
    for (const auto& [name, request] : requests) {
        // Errors of the round before would otherwise count as the message for this refusal.
        frame.TakeCalls();
        Inside("IDtmEvents::OnProgress", [&] {
            for (const bool fromPage : {false, true}) {
                EXPECT_FALSE(send(request, fromPage)) << name;
                // Counting empties the list, so the refusal on the page's thread needs a message
                // of its own.
                EXPECT_GT(CountErrors(), 0) << name;
            }
        });
        EXPECT_TRUE(Upload()) << name;
        EXPECT_TRUE(Await([&] { return isDone; })) << name;
        bool isAccepted = false;
        // Repeated until the DTM has finished the upload and accepts it. Once accepted, the
        // request is not sent again.
        EXPECT_TRUE(Await([&] { return isAccepted = isAccepted || request(dtm); })) << name;
    }
}

TEST_F(CallingBackThreads, TakesTheChannelAwayWhenTheDtmIsReady) {
    EXPECT_TRUE(Connect());
    // Starts as true, so that the check in the second handler also fails when no progress call has
    // come before.
    bool isReleased = true;
    Inside("IDtmEvents::OnProgress", [&] { isReleased = Ask(*dtm, &IDtm::ReleaseCommunication).value; });
    // Inside the progress call the release is refused, as the DTM is not ready yet. Inside this
    // notice it must succeed, and the DTM must take a new channel before the notice has returned.
    frame.On("IDtmEvents::OnPreparedToReleaseCommunication", [&](FrameCall&) {
        EXPECT_FALSE(isReleased) << "the progress is that of the release";
        isReleased = Ask(*dtm, &IDtm::ReleaseCommunication).value;
        EXPECT_TRUE(Connect()) << "and gives another one";
    });
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
    EXPECT_TRUE(Await([&] { return isReleased && isDone; }));
    // Releases the second channel, the one given inside the notice.
    EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
}
