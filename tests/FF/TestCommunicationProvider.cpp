/*
 * Runs a communication provider against a simulated actuator, with a stepped clock so that
 * timeouts happen without real waiting. Requests go from the fixture through the provider to the
 * actuator, and the tests compare the DTM's state moves, the requests that arrived and the errors
 * thrown. Taking moves or requests also empties their record, so a later check sees what came
 * since. A one-shot access hook lets a test act in the middle of a request, for instance to let
 * the time run out or break the connection. The last test covers the parsing and ordering of
 * version numbers.
 */
#include <algorithm>
#include <thread>

#include "FF/CommunicationProvider.h"
#include "FF/FFH1XMLBuilder.h"
#include "platform/Clock.h"
#include "platform/ThreadSupport.h"
#include "platform/XmlDom.h"
#include "tests/support/ComThread.h"
#include "tests/support/DtmWithChannel.h"
#include "tests/support/ExpectError.h"

namespace {

using Strings = std::vector<std::string>;

// Serves as the timeout of the requests and as the step of the clock, so a single step ends a wait
// that has already begun.
constexpr DWORD TIME = 15000;

// Drops the states and the text it is told and just runs the action, on whatever thread reports
// the change.
class Observer : public IStateObserver {
public:
    explicit Observer(std::function<void()> action) : m_action(std::move(action)) {}
    void OnStateChanged(DTMState, DTMState, const _bstr_t&) override { m_action(); }

private:
    const std::function<void()> m_action;
};

class CommunicationProviderThreads : public testing::Test {
protected:
    // Runs after all members are built. A provider that replaces this one has to be initialized by
    // the test itself.
    CommunicationProviderThreads() { provider->Initialize(); }

    _bstr_t Connect() {
        // Sent without Fill, because there is no communication reference before the connection
        // exists.
        return provider->ConnectRequest(u"036D1691-387B-11D4-86E1-00E0987270B9", RequestDocuments::CONNECT,
                                        TIME);
    }
    _bstr_t Disconnect() { return provider->DisconnectRequest(Fill(RequestDocuments::DISCONNECT), TIME); }
    _bstr_t Identify() { return provider->TransactionRequest(Fill(RequestDocuments::SM_IDENTIFY), TIME); }

    // The request with the reference and the device's address.
    _bstr_t Fill(const _bstr_t& request) {
        // Uses the reference of this moment. Before Connect it is empty, and the tests of refused
        // requests rely on that.
        const XMLDocumentPtr document = CreateDOMDocument();
        document->loadXML(request);
        // The request must have a communicationReference attribute, as the node is used without a
        // check. A request without nodeId is fine, since the loop below then does nothing.
        document->selectSingleNode(u"//@fftypes:communicationReference")
            ->setNodeValue(provider->GetCommunicationReference());
        for (const XMLNodePtr address : document->selectNodes(u"//@nodeId"))
            address->setNodeValue(u"20");
        return document->xml();
    }
    // The actuator answers only after the time of whoever waits for it, and after the gate has opened.
    void AnswerLate() {
        actuator.SetAccessHook([this](std::uint16_t) {
            // Removed first, so that one access is delayed and those after it, such as a second
            // connect, pass normally.
            actuator.SetAccessHook({});
            // The step must come after the requester has started to wait. An earlier step would be
            // over before the deadline was set, and the wait would never end.
            clock.AwaitSleepers(1);
            clock.Step(TIME);
            WaitForSingleObject(gate.Get(), INFINITE);
        });
    }
    // So many, in order of the alphabet: an abort comes when it can.
    Strings TakeRequests(std::size_t count) {
        // Pumps messages so that work posted to this thread can run. There is no time limit: the
        // loop goes on until enough requests have come.
        Strings requests;
        while (requests.size() < count) {
            Threading::PumpMessages();
            std::ranges::copy(actuator.TakeRequests(), std::back_inserter(requests));
        }
        std::ranges::sort(requests);
        return requests;
    }
    void ExpectDisconnected() {
        EXPECT_EQ(dtm.GetState(), DTMState::CommunicationSet);
        EXPECT_EQ(provider->GetCommunicationReference(), u"");
    }

    // Destroyed in reverse order: the provider goes before the DTM it was built on, and the COM
    // scope goes last.
    const ComScope com;
    const LeavesNothingBehind everythingGoes;
    SteppedClock clock;
    // Stays open once set, so one SetEvent lets through several late answers, as when a test calls
    // AnswerLate twice.
    const HandleOwner gate{CreateEventW(true, false)};
    DtmWithChannel dtm;
    CSimulatedActuator& actuator = dtm.GetActuator();
    std::unique_ptr<CCommunicationProvider> provider = std::make_unique<CCommunicationProvider>(dtm, dtm);
};

// The refused second connect leaves no trace: neither the moves nor the actuator's requests show
// it.
TEST_F(CommunicationProviderThreads, FollowTheConnectionWithTheStateOfTheDtm) {
    Connect();
    EXPECT_TRUE(provider->IsOnline());
    EXPECT_EQ(provider->GetParentFdtVersion(), (SchemaVersion{1, 2, 1, 0}));
    EXPECT_ERROR(Connect(), ERROR_ALREADY_CONNECTED, u"");
    EXPECT_NE(Identify().ToUtf8().find("fdt:tag='V-101'"), std::string::npos);
    provider->SequenceBegin(u"");
    EXPECT_NE(provider->GetSupportedProtocols().ToUtf8().find("036D1691"), std::string::npos);
    EXPECT_EQ(dtm.TakeMoves(), (Strings{"GoingOnline", "Online"}));
    Disconnect();
    ExpectDisconnected();
    EXPECT_EQ(dtm.TakeMoves(), (Strings{"GoingOffline", "CommunicationSet"}));
    EXPECT_EQ(actuator.TakeRequests(), (Strings{"connect", "identify", "begin", "disconnect"}));
}

TEST_F(CommunicationProviderThreads, ConnectWithWhateverTheFrameTellsOfItsVersion) {
    const std::pair<const OLECHAR*, SchemaVersion> versions[] = {
        {u"", {}},
        {u"<FDT xmlns='x-schema:DTMInformationSchema.xml'><FDTVersion major='1' minor='2'/></FDT>", {1, 2}},
        {u"<FDT xmlns='x-schema:DTMInformationSchema.xml'><FDTVersion major='one' minor='2'/></FDT>", {}},
        {u"no document", {}},
    };
    // An unreadable version gives an empty SchemaVersion and does not prevent the connection.
    // Disconnect is needed in each round, since a second connect would be refused.
    for (const auto& [document, version] : versions) {
        actuator.SetParentVersion(document);
        Connect();
        EXPECT_TRUE(provider->IsOnline());
        EXPECT_EQ(provider->GetParentFdtVersion(), version) << _bstr_t(document);
        Disconnect();
    }
}

TEST_F(CommunicationProviderThreads, TellWhyThereIsNoConnection) {
    // An error answered by the device is returned as a response, not thrown, and the same text
    // goes with the move back to CommunicationSet.
    actuator.SetAnswer("connect", ActuatorAnswer::CommunicationError);
    const std::string response = Connect().ToUtf8();
    EXPECT_NE(response.find("noConnection"), std::string::npos);
    ExpectDisconnected();
    EXPECT_EQ(dtm.TakeMoves(), (Strings{"GoingOnline", "CommunicationSet " + response}));

    // Here no response exists that could be returned, so Connect throws. The move back still
    // carries a noConnection error.
    actuator.SetAccepting(false);
    EXPECT_ERROR(Connect(), ERROR_REQUEST_DENIED, u"");
    ExpectDisconnected();
    const Strings moves = dtm.TakeMoves();
    ASSERT_EQ(moves.size(), 2);
    EXPECT_NE(moves[1].find("communicationError=\"noConnection\""), std::string::npos);
}

TEST_F(CommunicationProviderThreads, CloseAConnectionThatCameTooLate) {
    AnswerLate();
    // The hook steps the clock while the gate is closed, so Connect ends with "0", the detail for
    // a timeout, before the actuator has answered.
    EXPECT_ERROR(Connect(), ERROR_NO_RESPONSE_AVAILABLE, u"0");
    ExpectDisconnected();
    SetEvent(gate.Get());
    Connect();
    EXPECT_NE(Identify().ToUtf8().find("fdt:tag='V-101'"), std::string::npos);
    // The first connect is answered after its time and gets the abort; the second connect and the
    // identify belong to the new connection.
    EXPECT_EQ(TakeRequests(4), (Strings{"abort", "connect", "connect", "identify"}));
}

TEST_F(CommunicationProviderThreads, CloseAConnectionThatOpensAfterAnAbort) {
    // Aborts while the connect request is still being handled. The detail is then "3", as for a
    // lost connection, and not the "0" of a timeout.
    actuator.SetAccessHook([&](std::uint16_t) {
        actuator.SetAccessHook({});
        provider->Abort(u"<FDT/>", true);
    });
    EXPECT_ERROR(Connect(), ERROR_NO_RESPONSE_AVAILABLE, u"3");
    ExpectDisconnected();
    EXPECT_EQ(TakeRequests(3), (Strings{"abort", "abort", "connect"}));
    Connect();
    EXPECT_NE(Identify().ToUtf8().find("fdt:tag='V-101'"), std::string::npos);
}

// One component may serve several DTMs, and mix them up.
TEST_F(CommunicationProviderThreads, LeaveTheConnectionsOfOthersAlone) {
    // The gate is opened beforehand, so the late answer is not held back and nothing has to
    // release it afterwards.
    SetEvent(gate.Get());
    AnswerLate();
    actuator.SetAnswer("connect", ActuatorAnswer::Astray, 1);
    EXPECT_ERROR(Connect(), ERROR_NO_RESPONSE_AVAILABLE, u"0");
    Connect();
    Identify();
    // No abort may appear here. The stray answer belongs to another DTM, and closing its
    // connection would cut that one off.
    EXPECT_EQ(actuator.TakeRequests(), (Strings{"connect", "connect", "identify"}));
}

// Some components answer more than once, and give references again.
TEST_F(CommunicationProviderThreads, StayOnlineWhenTheirOwnConnectionIsOfferedAgain) {
    actuator.SetAnswer("connect", ActuatorAnswer::Twice, 1);
    Connect();
    // The exact list proves that no abort was sent when the connection was offered again, which
    // would have closed the one in use.
    const auto expectConnection = [&] {
        Identify();
        EXPECT_NE(Identify().ToUtf8().find("fdt:tag='V-101'"), std::string::npos);
        EXPECT_EQ(actuator.TakeRequests(), (Strings{"connect", "identify", "identify"}));
    };
    expectConnection();
    Disconnect();

    // Leaves a timed-out connect behind whose answer is still to come. With lateAnswers at 2, the
    // answer to the next connect is held back as well.
    const auto connectInVain = [&](int lateAnswers) {
        actuator.RestartComponent();
        actuator.SetAnswer("connect", ActuatorAnswer::Late, lateAnswers);
        AnswerLate();
        EXPECT_ERROR(Connect(), ERROR_NO_RESPONSE_AVAILABLE, u"0");
        actuator.RestartComponent();
        // Drops the requests of the failed attempt, so that expectConnection counts from the next
        // connect.
        actuator.TakeRequests();
    };
    SetEvent(gate.Get());
    connectInVain(1);
    Connect();
    actuator.DeliverLateAnswers();
    expectConnection();
    Disconnect();

    connectInVain(2);
    // Connect blocks this thread until an answer comes, so another thread must deliver it, and not
    // before the wait has begun.
    const std::jthread component([&] {
        clock.AwaitSleepers(1);
        actuator.DeliverLateAnswers();  // the old one first
    });
    Connect();
    expectConnection();
}

// What has been done must not count as failed.
TEST_F(CommunicationProviderThreads, TakeAnAnswerThatArrivesAsTheTimeEnds) {
    // Called as the DTM records a state. It lets the time run out during the recording and goes on
    // when the requester sleeps again, so the deadline passes before Connect can return its
    // response.
    dtm.onRecord = [&](DTMState) {
        clock.AwaitSleepers(1);
        clock.Step(TIME);
        clock.AwaitSleepers(1);  // the time is over, and the answer is still on its way
    };
    EXPECT_NE(Connect().ToUtf8().find("<ConnectResponse"), std::string::npos);
}

TEST_F(CommunicationProviderThreads, ReturnToTheConnectionThatCannotBeClosed) {
    Connect();
    // After a failed disconnect the state returns to Online and the reference is kept. The three
    // failures are an error response, silence until the timeout, and a refused request.
    const auto expectOnline = [&] {
        EXPECT_TRUE(provider->IsOnline());
        EXPECT_NE(provider->GetCommunicationReference(), u"");
        EXPECT_EQ(dtm.TakeMoves(), (Strings{"GoingOffline", "Online"}));
    };
    dtm.TakeMoves();
    actuator.SetAnswer("disconnect", ActuatorAnswer::CommunicationError);
    EXPECT_NE(Disconnect().ToUtf8().find("noConnection"), std::string::npos);
    expectOnline();
    SetEvent(gate.Get());
    actuator.SetAnswer("disconnect", ActuatorAnswer::Silent);
    AnswerLate();
    EXPECT_ERROR(Disconnect(), ERROR_NO_RESPONSE_AVAILABLE, u"0");
    expectOnline();
    actuator.SetAccepting(false);
    EXPECT_ERROR(Disconnect(), ERROR_REQUEST_DENIED, u"");
    expectOnline();
    EXPECT_ERROR(Identify(), ERROR_REQUEST_DENIED, u"");
    EXPECT_TRUE(provider->IsOnline());
}

TEST_F(CommunicationProviderThreads, EndRequestsWhenTheConnectionIsLost) {
    actuator.SetAnswer("identify", ActuatorAnswer::Silent);
    // The second field is the error detail: "3" for a broken or aborted connection, "1" for
    // Shutdown. The third tells whether the state move mentions an abort.
    const struct {
        std::function<void()> lose;
        const OLECHAR* end;
        bool isReported;
    } losses[] = {
        {[&] { actuator.BreakConnection(); }, u"3", true},
        {[&] { provider->Abort(u"<FDT/>", true); }, u"3", true},
        {[&] { provider->Abort(u"<FDT/>", false); }, u"3", false},
        {[&] { provider->Shutdown(); }, u"1", false},
    };
    // Shutdown has to be the last entry, since Connect at the start of a round fails until
    // Initialize is called again.
    for (const auto& [lose, end, isReported] : losses) {
        Connect();
        dtm.TakeMoves();
        // Identify is never answered here, so it can end only through the loss that the hook
        // causes, well before any timeout.
        actuator.SetAccessHook([&](std::uint16_t) {
            actuator.SetAccessHook({});
            lose();
        });
        EXPECT_ERROR(Identify(), ERROR_NO_RESPONSE_AVAILABLE, end);
        ExpectDisconnected();
        Strings moves;
        while ((moves = dtm.TakeMoves()).empty())  // the frame may hear of it later
            Threading::PumpMessages();
        ASSERT_EQ(moves.size(), 1);
        EXPECT_EQ(moves[0].find("communicationError=\"abort\"") != std::string::npos, isReported) << moves[0];
    }
    EXPECT_ERROR(Connect(), ERROR_NOT_INITIALIZED, u"");
    provider->Initialize();
    Connect();
    EXPECT_TRUE(provider->IsOnline());
}

TEST_F(CommunicationProviderThreads, RefuseWhatIsNotPossibleNow) {
    EXPECT_ERROR(Identify(), ERROR_INVALID_COMMUNICATION_REFERENCE, u"");
    EXPECT_ERROR(Disconnect(), ERROR_INVALID_COMMUNICATION_REFERENCE, u"");
    EXPECT_ERROR(provider->SequenceEnd(u""), ERROR_INVALID_COMMUNICATION_REFERENCE, u"");
    Connect();
    // The detail is the HRESULT as a decimal number: -2147024809 is 0x80070057, E_INVALIDARG.
    EXPECT_ERROR(provider->TransactionRequest(u"no document", TIME), ERROR_COM_EXCEPTION, u"-2147024809");
    Disconnect();
    dtm.TakeChannelAway();
    EXPECT_ERROR(Connect(), ERROR_INVALID_COMMUNICATION_POINTER, u"");
    // The channel is still missing, so this error also shows that the state is checked before the
    // channel.
    dtm.SetState(DTMState::Configured);
    EXPECT_ERROR(Connect(), ERROR_REJECTED_BY_STATE_MACHINE, u"");
    EXPECT_EQ(actuator.TakeRequests(), (Strings{"connect", "disconnect"}));
}

// The frame's thread waits for the DTM's worker, and observers of the state call the frame.
TEST_F(CommunicationProviderThreads, LetObserversOfTheStateCallTheFrame) {
    // The observer calls back into the provider in the middle of a state change. A lock held
    // during that call would block both threads.
    Observer observer([&] { EXPECT_NE(provider->GetSupportedProtocols(), u""); });
    for (const DTMState state : {DTMState::GoingOnline, DTMState::Online, DTMState::GoingOffline})
        dtm.GetStateTracker().Register(state, observer);
    ComThread worker;
    worker.Run([&] {
        Connect();
        Identify();
        Disconnect();
    });
    EXPECT_EQ(dtm.TakeMoves(), (Strings{"GoingOnline", "Online", "GoingOffline", "CommunicationSet"}));
}

// The callback is in the frame's hands and may be used until the last moment, and after it.
TEST_F(CommunicationProviderThreads, MayEndWhileTheFrameCallsThem) {
    for (int i = 0; i < 20; ++i) {
        Connect();
        actuator.BreakConnection();
        // The new provider is built before the old one is destroyed, so for a moment both exist on
        // the same DTM, just after the connection broke.
        provider = std::make_unique<CCommunicationProvider>(dtm, dtm);
        // Sets the state from which the next round can connect, wherever the loss had left it.
        dtm.SetState(DTMState::CommunicationSet);
        provider->Initialize();
    }
}

TEST(SchemaVersion, ReadsNumbersWithOneOrMorePoints) {
    const std::pair<const OLECHAR*, SchemaVersion> versions[] = {
        {u"1.21", {1, 2, 1}},
        {u"1.2.1", {1, 2, 1}},
        {u"1.2.10.4", {1, 2, 10, 4}},
        {u"10.1", {10, 1}},
        {u"1.", {1}},
        {u"2", {}},
        {u".5", {}},
        {u"1.a2", {}},
        {u"1.2.3.4.5", {}},
        {u"", {}},
        {u"1.2.70000", {}},
    };
    for (const auto& [text, version] : versions)
        EXPECT_EQ(SchemaVersion::Parse(text), version) << _bstr_t(text);
    // Parts are compared as numbers, so 1.2 comes before 1.10.
    EXPECT_LT((SchemaVersion{1, 2}), (SchemaVersion{1, 10}));
}

}  // namespace
