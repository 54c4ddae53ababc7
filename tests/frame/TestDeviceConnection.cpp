// From the start of the device to the end of its connection, as the frame and the user controls see it.
#include "fdt/PageProgIds.h"
#include "tests/support/DtmWithActuator.h"
#include "tests/support/FaultyStream.h"
#include "tests/support/StoredBytes.h"

namespace {

class DtmConnectionThreads : public DtmWithActuator {};

// As a data set stores them.
std::string Characters(const std::string& text) {
    return Text(text).substr(4);
}

}  // namespace

TEST_F(DtmConnectionThreads, CanBeReleasedAndSetAgain) {
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(Connect());
        Disconnect();
    }
    EXPECT_EQ(preparedReleases, 2);
    // Without having asked before.
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
}

TEST_F(DtmConnectionThreads, NeedsAChannel) {
    // A null channel is refused, and the DTM must still take a real one afterwards.
    EXPECT_FALSE(Ask(*dtm, &IDtm::SetCommunication, ComPtr<IFdtCommunication>()).value);
    EXPECT_TRUE(Connect());
}

TEST_F(DtmConnectionThreads, IsReleasedOnceForTwoRequests) {
    EXPECT_TRUE(Connect());
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
    EXPECT_TRUE(Await([&] { return preparedReleases != 0; }));
    EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
    // Checked after the release, so that a second notice sent up to then would be seen.
    EXPECT_EQ(preparedReleases, 1);
}

TEST_F(DtmConnectionThreads, ANoticeDoesNotReachTheNextConnection) {
    // Several rounds, because it depends on timing whether the notice is still under way when the
    // release comes.
    for (int round = 0; round < 5; ++round) {
        EXPECT_TRUE(Connect());
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToReleaseCommunication).value);
        EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value) << "before the notice";
        // Read after the release: a notice that came before belongs to the old connection and is
        // no fault.
        const int before = preparedReleases;
        EXPECT_TRUE(Connect());
        // Lets a notice that is still waiting arrive now, while the new connection exists. It must
        // be dropped, not reported for that one.
        DeliverMessages();
        EXPECT_TRUE(Ask(*dtm, &IDtm::ReleaseCommunication).value);
        EXPECT_EQ(preparedReleases, before);
    }
}

TEST_F(DtmConnectionThreads, TakesOnlyAddressesOfDevices) {
    EXPECT_EQ(GetAddress(), u"20");
    // 256 no longer fits into a byte. 4294967316 is 2^32 + 20 and would become the valid address
    // 20 if it were cut to 32 bits, so the refusal itself has to be checked, not only the address.
    for (const OLECHAR* impossible : {u"0", u"10", u"256", u"4294967316", u"-1"}) {
        EXPECT_FALSE(SetAddress(impossible)) << _bstr_t(impossible).ToUtf8();
        EXPECT_EQ(GetAddress(), u"20");
    }
    EXPECT_TRUE(SetAddress(u"30"));
    EXPECT_EQ(GetAddress(), u"30");
}

TEST_F(DtmConnectionThreads, AnOpenedProjectKnowsTheAddress) {
    const ComPtr<IStream> stream = CreateStreamWith("");
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(stream.Get(), true));
    const std::string project = ReadWholeStream(stream);
    // Replaces the DTM as a frame does on opening a project: the old one is released, and the new
    // one loads its data before it gets its environment and its user.
    const auto open = [&](const std::string& bytes) {
        EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);
        dtm = Create();
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Load(CreateStreamWith(bytes).Get()));
        EXPECT_TRUE(Ask(*dtm, &IDtm::Environment, _bstr_t(u"SYS"), frame.GetContainer()).value);
        EXPECT_TRUE(Configure(dtm, u"operator"));
    };
    open(project);
    EXPECT_EQ(GetAddress(), u"20");
    EXPECT_TRUE(Connect());
    Disconnect();

    // No device can stand there, so nobody shall believe that the DTM has one.
    std::string damaged = project;
    const std::string address = Characters("thisNode=\"20\"");
    const std::size_t place = damaged.find(address);
    // Without the text in the project there would be nothing to damage, and replace would throw.
    ASSERT_NE(place, std::string::npos);
    // The new text is as long as the old one, so lengths and places stored in the project remain
    // right and only the address is wrong.
    open(damaged.replace(place, address.size(), Characters("thisNode=\"09\"")));
    EXPECT_FALSE(Connect());
}

TEST_F(DtmConnectionThreads, TheDeviceTellsItsPlaceOnce) {
    // Tells whether the question for the address reached the device. Earlier requests are thrown
    // away first, so what is left was caused by this question.
    const auto readPlace = [&] {
        actuator->TakeRequests();
        GetAddress();
        return !actuator->TakeRequests().empty();
    };
    // Without a connection the address comes from the project alone.
    EXPECT_FALSE(readPlace());
    for (int round = 0; round < 2; ++round) {
        EXPECT_TRUE(Connect());
        EXPECT_TRUE(readPlace());
        // The second question is answered from memory. What was read holds for one connection, so
        // the next round reads again.
        EXPECT_FALSE(readPlace());
        Disconnect();
    }
    EXPECT_TRUE(Connect());
    // A new address makes what is known about the old device useless, even though the connection
    // stays.
    EXPECT_TRUE(SetAddress(u"21"));
    EXPECT_TRUE(readPlace()) << "another device";
}

// One object that the device refuses changes nothing in that.
TEST_F(DtmConnectionThreads, TheProjectKeepsWhatTheDeviceSaysOfItsPlace) {
    constexpr std::uint16_t schedule = 374;
    actuator->SetAnswer(schedule, ActuatorAnswer::Refused);
    const ComPtr<IStream> project = CreateStreamWith("");
    // The DTM is stored when it asks for it, inside its own call to the frame. The test itself
    // never saves, so what is loaded below got there by this request.
    frame.On("IFdtContainer::SaveRequest", [&](FrameCall&) {
        EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Save(project.Get(), true));
    });
    const auto getDeviceId = [&] { return GetParameters(dtm)->selectSingleNode(u"//@devID")->text(); };
    EXPECT_TRUE(Connect());
    EXPECT_EQ(getDeviceId(), u"4000000002-A-000815");
    actuator->TakeRequests();
    // Although one object was refused, the place counts as read, and asking again must not go to
    // the device.
    getDeviceId();
    EXPECT_TRUE(actuator->TakeRequests().empty());
    Disconnect();
    const std::string stored = ReadWholeStream(project);
    EXPECT_TRUE(Ask(*dtm, &IDtm::PrepareToRelease).value);

    dtm = Create();
    EXPECT_EQ(S_OK, dtm.Query<IPersistStreamInit>()->Load(CreateStreamWith(stored).Get()));
    EXPECT_TRUE(Ask(*dtm, &IDtm::Environment, _bstr_t(u"SYS"), frame.GetContainer()).value);
    EXPECT_TRUE(Configure(dtm, u"operator"));
    // This DTM has no connection, so the id can only come from the project.
    EXPECT_EQ(getDeviceId(), u"4000000002-A-000815");
}

TEST_F(DtmConnectionThreads, UserControlsLookUpTheirItems) {
    struct Item {
        const OLECHAR* name;
        const OLECHAR* value;
    };
    // Names are compared with their case: CyclicTimeInterval has a value, while cyclicTimeInterval
    // is unknown and gives an empty text.
    for (const Item& item : std::initializer_list<Item>{{u"DeviceCategory", u"Electric actuator"},
                                                        {u"Manufacturer", u"Pellmark"},
                                                        {u"CompanyLogoPath", u""},
                                                        {u"IsIdentityCheckNeeded", u"1"},
                                                        {u"IsConsistencyUploadNeeded", u"1"},
                                                        {u"CyclicTimeInterval", u"10000"},
                                                        {u"cyclicTimeInterval", u""}})
        EXPECT_EQ(GetItem(item.name), item.value) << _bstr_t(item.name).ToUtf8();
    EXPECT_FALSE(GetItem(u"DTMVersion").empty());
    // Setting follows the same rule for names, and a value that is no number is refused.
    EXPECT_TRUE(SetItem(u"MaxNumberOfWorkerQueueItems", u"50"));
    EXPECT_FALSE(SetItem(u"maxNumberOfWorkerQueueItems", u"50"));
    EXPECT_FALSE(SetItem(u"MaxNumberOfWorkerQueueItems", u"many"));
}

TEST_F(DtmConnectionThreads, APageDoesNotWaitForADeviceThatIsNotThere) {
    std::atomic<int> errors = 0;
    TestControl control([&](std::int32_t eventId) { errors += eventId == 601; });
    Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::RegisterActiveXControl, _bstr_t(ONLINE_PAGE),
        _bstr_t(u"1"), control.GetObject(), false);
    // The device moves to 30 while the DTM looks for it at 20. Connecting still succeeds, since
    // the channel exists. Only the request finds that nobody answers.
    actuator->SetNodeAddress(30);
    EXPECT_TRUE(Connect());
    constexpr std::int32_t identify = 18;
    for (int request = 1; request <= 2; ++request) {
        Ask(*dtm.Query<IParameterAccess>(), &IParameterAccess::ManageEditSession, 0, identify, _bstr_t());
        // Each request has to bring its own error. A DTM that reported only the first one would
        // leave the page waiting for the second.
        EXPECT_TRUE(Await([&] { return errors == request; }));
    }
    Ask(*dtm.Query<IDTMBaseServices>(), &IDTMBaseServices::UnregisterActiveXControl, _bstr_t(u"1"), false);
}

// The token hold times of 256 nodes are eight elements, which are read one by one.
TEST_F(DtmConnectionThreads, ARefusedManagementObjectLeavesTheOthersInTheirPlaces) {
    // Each of the eight elements covers 256 / 8 = 32 nodes with four digits each, which makes 128
    // digits.
    constexpr std::size_t elementDigits = 128;
    EXPECT_TRUE(Connect());
    const auto get = [](const XMLDocumentPtr& parameters, const _bstr_t& path) {
        return parameters->selectSingleNode(u"//H1NmaVfd/NMIB/" + path)->xml().ToUtf8();
    };
    const _bstr_t holdTimes = u"DlmeLinkMaster/MaxTokenHoldTime", schedules = u"LinkScheduleList";
    const XMLDocumentPtr complete = GetParameters(dtm);
    Disconnect();
    // A new connection makes the DTM read the device again, where it would otherwise answer with
    // what it knows.
    EXPECT_TRUE(Connect());
    // Refuses one element of the array here and a whole object in the next line, as the two could
    // shift their neighbours in different ways.
    actuator->SetAnswer("read 359.3", ActuatorAnswer::Refused);
    actuator->SetAnswer("read 371", ActuatorAnswer::Refused);
    const XMLDocumentPtr refused = GetParameters(dtm);

    std::string expected = get(complete, holdTimes);
    // The first two entries mark the start of the array. Two elements of 128 digits lie before the
    // third, so it begins 256 digits further on.
    const std::size_t third = expected.find("012C012C") + 2 * elementDigits;
    // Makes sure that the place found is the start of an element before it is overwritten.
    ASSERT_EQ(expected.compare(third, 8, "012C012C"), 0) << expected;
    // The refused element is expected as 128 zeros in its own place. If it were left out, the
    // elements behind it would move forward to the wrong nodes.
    expected.replace(third, elementDigits, elementDigits, '0');
    EXPECT_EQ(get(refused, holdTimes), expected);
    EXPECT_EQ(get(refused, schedules), get(complete, schedules));
}
