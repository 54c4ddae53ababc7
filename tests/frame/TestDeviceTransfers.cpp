// Uploads, downloads and documentation, as the frame asks for them.
#include <algorithm>
#include <set>

#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"

namespace {

class DeviceTransfersThreads : public DtmWithActuator {
protected:
    DeviceTransfersThreads() {
        EXPECT_TRUE(Connect());
        // The tests compare the recorded calls as a whole, so those of the connection must not be
        // among them.
        frame.TakeCalls();
    }
    // As a page shows it.
    static _bstr_t GetValue(const ComPtr<IDtm>& dtm, std::int32_t dataSet, std::uint32_t id) {
        std::int32_t type = 0;
        BSTR text = nullptr;
        EXPECT_EQ(S_OK, dtm.Query<IParameterAccess>()->GetParameterDescription(dataSet, id, &type, &text));
        const XMLDocumentPtr description = CreateDOMDocument();
        // The caller owns the text that a COM method returns, and the adopting string frees it.
        EXPECT_TRUE(description->loadXML(_bstr_t::Adopt(text)));
        return description->selectSingleNode(u"/ControlData/@value")->text();
    }
};

}  // namespace

TEST_F(DeviceTransfersThreads, PassBothWays) {
    constexpr std::uint16_t openingTorque = 477 + 78;
    actuator->SetObject("", openingTorque, "4B");
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    // The valve gets 0x32 = 50 while the project holds the uploaded 0x4B = 75. The 4B read back
    // below therefore proves that the download has written it.
    actuator->SetObject("", openingTorque, "32");
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::DownloadRequest), "IDtmEvents::OnDownloadFinished(id, yes);");
    EXPECT_EQ(actuator->GetObject("", openingTorque), "4B");

    actuator->SetAnswer(openingTorque, ActuatorAnswer::Refused);
    // Only the end is compared, as a message about the refusal may come before it.
    EXPECT_TRUE(
        Transfer(&IDtmOnlineParameter::DownloadRequest).ends_with("IDtmEvents::OnDownloadFinished(id, no);"));
}

// The valve's own value must be in the project before the project's goes to the valve.
TEST_F(DeviceTransfersThreads, TakePlaceInTheOrderOfTheirRequests) {
    constexpr std::uint16_t openingTorque = 477 + 78, closingTorque = openingTorque + 1;
    std::atomic<bool> isReached = false, mayGoOn = false;
    // Holds the valve from the first access to the closing torque until the test lets it go on.
    // Two further requests can thus be made while the first upload is certainly still running.
    actuator->SetAccessHook([&](std::uint16_t index) {
        isReached = isReached || index == closingTorque;
        while (isReached && !mayGoOn)
            Sleep(1);
    });
    EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
    EXPECT_TRUE(Await([&] { return isReached.load(); }));
    actuator->SetObject("", openingTorque, "4B");
    EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
    // If this download overtook the second upload, the project would still hold the value of the
    // first one and write it over the 4B. With the order kept, the 4B is read first and written
    // back.
    EXPECT_TRUE(Request(&IDtmOnlineParameter::DownloadRequest));
    mayGoOn = true;
    EXPECT_TRUE(Await([&] { return ended == 3; }));
    // The hook refers to local variables of this test, so it is removed before they go.
    actuator->SetAccessHook({});
    EXPECT_EQ(actuator->GetObject("", openingTorque), "4B");
}

// What cannot be the value is not taken for it, and only this transfer fails.
TEST_F(DeviceTransfersThreads, TakeNoOtherAnswerForAValue) {
    constexpr std::uint16_t openingTorque = 477 + 78;
    const auto getValue = [&] { return GetValue(dtm, 1, 0x114E000); };
    const _bstr_t before = getValue();
    actuator->SetObject("", openingTorque, "4B");
    using enum ActuatorAnswer;
    // In turn a value that is too short, one that is too long and two refusals that belong to
    // other services. None of them may be taken for the torque.
    for (const ActuatorAnswer answer : {Short, Long, ManagementRefusal, InitiateRefusal}) {
        SCOPED_TRACE(static_cast<int>(answer));
        actuator->SetAnswer(openingTorque, answer);
        EXPECT_TRUE(
            Transfer(&IDtmOnlineParameter::UploadRequest).ends_with("IDtmEvents::OnUploadFinished(id, no);"));
        // The project keeps its old value after each failed upload. The 4B = 75 arrives only with
        // the normal answer at the end.
        EXPECT_EQ(getValue(), before);
    }
    actuator->SetAnswer(openingTorque, Normal);
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    EXPECT_EQ(getValue(), u"75");
}

TEST_F(DeviceTransfersThreads, KeepAConnectionThatIsAnnouncedTwice) {
    actuator->SetAnswer("connect", ActuatorAnswer::Twice);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    const std::vector<std::string> requests = actuator->TakeRequests();
    // Both uploads use the one connection: the second announcement neither opens another nor
    // closes the first.
    EXPECT_EQ(std::ranges::count(requests, "connect"), 1);
    EXPECT_EQ(std::ranges::count(requests, "abort"), 0);
}

TEST_F(DeviceTransfersThreads, ForgetAnAnswerThatWasLostDuringTheIdentityCheck) {
    // The fault is set for one access only, so the second document is made without setting the
    // answer back. The DTM must then ask again and not remember the failure.
    actuator->SetAnswer(416, ActuatorAnswer::CommunicationError, 1);
    EXPECT_EQ(Document(u"3"), u"");
    EXPECT_NE(Document(u"3"), u"");
}

// Whoever lost the connection, the valve or the component, says nothing of it.
TEST_F(DeviceTransfersThreads, ConnectAnewAfterOneThatWasLost) {
    // The first upload of the second round also shows that the DTM has recovered from the first
    // kind of loss. The upload after the loop does so for the second kind.
    for (const auto& lose : {&CSimulatedActuator::Restart, &CSimulatedActuator::RestartComponent}) {
        EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
        (actuator.Get()->*lose)();
        // The DTM learns of the loss only by using the connection, so this upload fails with a
        // message. It is the next one that connects anew.
        const std::string end = Transfer(&IDtmOnlineParameter::UploadRequest);
        EXPECT_NE(end.find("not connected or not the expected one"), std::string::npos) << end;
        EXPECT_TRUE(end.ends_with("IDtmEvents::OnUploadFinished(id, no);")) << end;
    }
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
}

TEST_F(DeviceTransfersThreads, KeepTheirChannelWhenTheEndOfAFormerOneIsConfirmed) {
    actuator->ConfirmAborts();
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    actuator->Restart();
    // Fails because of the restart, which is not the point here. It makes the DTM give up the old
    // channel, and the next upload opens a new one.
    Transfer(&IDtmOnlineParameter::UploadRequest);
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    actuator->TakeRequests();
    // The confirmation for the old channel comes now, when the new one is in use. It must not be
    // taken for the end of the new one.
    actuator->DeliverLateAnswers();
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    const std::vector<std::string> requests = actuator->TakeRequests();
    // The upload could also succeed over a fresh connection, so the requests have to show that
    // none was opened or closed.
    EXPECT_EQ(std::ranges::count(requests, "connect"), 0);
    EXPECT_EQ(std::ranges::count(requests, "abort"), 0);
}

// Nobody else would close a channel that the component has kept.
TEST_F(DeviceTransfersThreads, CloseTheChannelWhenTheComponentNamesAnotherConnection) {
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
    actuator->TakeRequests();
    actuator->BreakConnection(false);
    std::vector<std::string> requests;
    // Taking the requests empties the actuator's list. The first ones found are therefore kept,
    // and later checks of the condition do not take again.
    Await([&] { return !requests.empty() || !(requests = actuator->TakeRequests()).empty(); });
    // The DTM sends the abort by itself, without any transfer that would use the connection.
    EXPECT_EQ(requests, std::vector<std::string>{"abort"});
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
}

// The component counts anew after its restart, and gives the references of former channels to connections.
TEST_F(DeviceTransfersThreads, NoticeTheEndOfAConnectionThatIsNamedLikeAFormerChannel) {
    const auto upload = [&] { return Transfer(&IDtmOnlineParameter::UploadRequest).ends_with("yes);"); };
    // True only if the DTM answers the end of the connection with an abort and nothing else.
    const auto isLost = [&] {
        std::vector<std::string> requests;
        const auto isAborted = [&] {
            return !requests.empty() || !(requests = actuator->TakeRequests()).empty();
        };
        return Await(isAborted) && requests == std::vector<std::string>{"abort"};
    };
    GetParameters(dtm);  // a further connection, so that the next channels have even numbers
    for (const bool hasRestarted : {false, true}) {
        SCOPED_TRACE(hasRestarted);
        if (hasRestarted)
            actuator->RestartComponent();
        // Several connections one after the other, so that after the restart their references meet
        // those that channels had before it.
        for (int i = 0; i < 3; ++i) {
            EXPECT_TRUE(upload());
            // Removes the requests of the upload, so that the abort found next was caused by the
            // break.
            actuator->TakeRequests();
            actuator->BreakConnection(false);
            EXPECT_TRUE(isLost());
        }
    }
}

// An edit of the online page stays, and so must the checkbox that tells whether it is a limit at all.
TEST_F(DeviceTransfersThreads, LeaveOnlineEditsOfTheBreakoutTorqueWhole) {
    constexpr std::uint16_t breakoutTorque = 477 + 76;
    constexpr std::int32_t online = 2;
    const ComPtr<IParameterAccess> pages = dtm.Query<IParameterAccess>();
    const struct {
        const char* inDevice;
        const OLECHAR* edit;
        const OLECHAR* hasNoLimit;
    } cases[] = {{"3C", u"101", u"1"}, {"65", u"75", u"0"}};
    for (const auto& each : cases) {
        actuator->SetObject("", breakoutTorque, each.inDevice);
        // The edit is not applied, so it lives only in the edit session when the upload runs.
        Ask(*pages, &IParameterAccess::SetEngineeringValue, online, 0x114C000u, _bstr_t(each.edit));
        EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
        EXPECT_EQ(GetValue(dtm, online, 0x114C000), each.edit);
        EXPECT_EQ(GetValue(dtm, online, 0x40), each.hasNoLimit);
    }
}

TEST_F(DeviceTransfersThreads, EveryUploadReachesTheProject) {
    // Two different values one after the other, since a project that took only the first upload
    // would still hold 75 instead of 50.
    const struct {
        const char* inDevice;
        const OLECHAR* value;
    } cases[] = {{"4B", u"75"}, {"32", u"50"}};
    for (const auto& each : cases) {
        actuator->SetObject("", 477 + 78, each.inDevice);
        EXPECT_EQ(Transfer(&IDtmOnlineParameter::UploadRequest), "IDtmEvents::OnUploadFinished(id, yes);");
        const ComPtr<IStream> project = CreateStreamWith("");
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(project.Get(), true));

        const ComPtr<IDtm> opened = Create();
        EXPECT_EQ(S_OK,
                  opened.Query<IPersistStreamInit>()->Load(CreateStreamWith(ReadWholeStream(project)).Get()));
        // Both DTMs live in the same frame at this moment, so the second one needs another system
        // tag.
        EXPECT_TRUE(Ask(*opened, &IDtm::Environment, _bstr_t(u"OTHER"), frame.GetContainer()).value);
        EXPECT_TRUE(Configure(opened, u"planningEngineer"));
        // The opened DTM never gets a channel, so the value must have been stored in the project.
        EXPECT_EQ(GetValue(opened, 1, 0x114E000), each.value);
        EXPECT_TRUE(Ask(*opened, &IDtm::PrepareToRelease).value);
    }
}

TEST_F(DeviceTransfersThreads, CanBeCancelled) {
    std::atomic<bool> isReading = false;
    actuator->SetAccessHook([&](std::uint16_t) {
        isReading = true;
        // Slows each access down, so that the upload is still running when it is cancelled.
        Sleep(20);
    });
    EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
    EXPECT_TRUE(Await([&] { return isReading.load(); }));
    const ComPtr<IDtmOnlineParameter> transfers = dtm.Query<IDtmOnlineParameter>();
    // An id that fits no transfer is accepted as well. The second call names the running upload.
    EXPECT_TRUE(Ask(*transfers, &IDtmOnlineParameter::CancelAction, _bstr_t(u"other")).value);
    EXPECT_TRUE(Ask(*transfers, &IDtmOnlineParameter::CancelAction, _bstr_t(u"id")).value);
    actuator->SetAccessHook({});
    // The next one is not concerned.
    EXPECT_EQ(Transfer(&IDtmOnlineParameter::DownloadRequest), "IDtmEvents::OnDownloadFinished(id, yes);");
}

TEST_F(DeviceTransfersThreads, EndWithTheConnection) {
    actuator->SetAccessHook([](std::uint16_t) { Sleep(20); });
    EXPECT_TRUE(Request(&IDtmOnlineParameter::UploadRequest));
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
    // Once the release has been asked for, no new transfer is accepted, although the connection
    // still exists for the running one.
    EXPECT_FALSE(Request(&IDtmOnlineParameter::UploadRequest));
    // A refused request must not also report an end. The running upload has not ended at this
    // point either.
    EXPECT_EQ(ended, 0) << "of a request that was refused";
    EXPECT_TRUE(AwaitEnd().ends_with("IDtmEvents::OnUploadFinished(id, no);"));
}

TEST_F(DeviceTransfersThreads, DocumentOnlyWhatIsKnown) {
    const std::string stored = Document(u"2").ToUtf8(), inDevice = Document(u"3").ToUtf8();
    EXPECT_NE(stored.find("<DocumentVariable "), std::string::npos);
    EXPECT_EQ(stored.find("Unknown value"), std::string::npos) << "as the unit of the stroke";
    EXPECT_NE(inDevice.find("Run time, total"), std::string::npos);
    // These are the first digits of the largest single-precision number, about 3.402823E+38, which
    // would show up as a limit if the bare range of the type were printed.
    EXPECT_EQ(inDevice.find("3402823"), std::string::npos) << "the type's own limits are no range";
    for (const OLECHAR* impossible : {u"10", u"99", u"'"})
        EXPECT_EQ(Document(impossible), u"") << _bstr_t(impossible).ToUtf8();
    Disconnect();
    // The valve has moved away from the address that the DTM uses, so the device's document is
    // refused as a whole, while that of the project needs no device.
    actuator->SetNodeAddress(30);
    EXPECT_TRUE(Connect());
    EXPECT_EQ(Document(u"3"), u"") << "nobody is there";
    EXPECT_NE(Document(u"2"), u"");
}

TEST_F(DeviceTransfersThreads, DocumentEachValueUnderANameOfItsOwn) {
    for (const OLECHAR* function : {u"2", u"3"}) {
        const XMLDocumentPtr document = CreateDOMDocument();
        ASSERT_TRUE(document->loadXML(Document(function)));
        for (const XMLNodePtr page : document->selectNodes(u"//DocumentVariables")) {
            // A new set for each page: a name may come again on another page, but not twice on the
            // same one.
            std::set<_bstr_t> names;
            for (const XMLNodePtr name : page->selectNodes(u"DocumentVariable/@fdt:name"))
                EXPECT_TRUE(names.insert(name->text()).second) << name->text();
        }
    }
}

TEST_F(DeviceTransfersThreads, DocumentNoEdits) {
    constexpr std::uint32_t openingTorque = 0x114E000;
    EXPECT_NE(Document(u"3"), u"");  // reads the device, which holds 60; the project 40
    // The same edit of 75 is made in both data sets, and each document must still show the value
    // below it.
    for (const auto& [dataSet, value] : {std::pair(1, "\"40\""), std::pair(2, "\"60\"")}) {
        Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::SetEngineeringValue, dataSet, openingTorque,
            _bstr_t(u"75"));
        const std::string document = Document(dataSet == 1 ? u"2" : u"3").ToUtf8();
        const std::size_t variable = document.find("Opening torque");
        ASSERT_NE(variable, document.npos);
        // Looks only at the 40 characters from the name on, so that the same number at another
        // parameter does not count. The quotes keep a 40 from being found inside a longer number.
        EXPECT_NE(document.substr(variable, 40).find(value), document.npos) << document.substr(variable, 40);
        EXPECT_EQ(GetValue(dtm, dataSet, openingTorque), u"75") << "stays an edit";
    }
}

// The frame's thread serves calls while it waits for a document.
TEST_F(DeviceTransfersThreads, TheConnectionCanEndWhileADocumentIsMade) {
    _bstr_t other;
    frame.On("IDtmEvents::OnProgress", [&](FrameCall&) {
        // Replaces the handler at the first progress call, so that the release is requested only
        // once, however many calls follow.
        frame.On("IDtmEvents::OnProgress", [](FrameCall&) {});
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
        // Asked for inside the call that belongs to the other document. It must be made on the
        // spot, as the worker is busy with the first one.
        other = Document(u"2");
    });
    // The result is not checked, because the connection ends while this document is being made.
    // What counts is that the call returns and the notice still comes.
    Document(u"3");
    EXPECT_TRUE(Await([&] { return preparedReleases == 1; }));
    EXPECT_NE(other, u"") << "without the worker";
    EXPECT_NE(Document(u"2"), u"");
}
