/*
 * Talks to a simulated actuator through its COM interface and compares the answers, the objects it
 * holds and its record of requests. The fixture connects and opens two references on that
 * connection, one for management and one for the blocks. Requests then go through Ask, which picks
 * the COM method, waits until Callback has the answer and checks both documents against the
 * schemas. The references are shared by the helpers and lose their validity when a test aborts,
 * restarts or exchanges something, so the order of steps within a test matters.
 */
#include "frame/SimulatedActuator.h"
#include "platform/Apartment.h"
#include "platform/ComCall.h"
#include "platform/ThreadSupport.h"
#include "platform/XmlDom.h"
#include "tests/support/SchemaTest.h"

namespace {

// Keeps the last answer.
class Callback : public ComObjectRoot, public DispatchImpl<IFdtCommunicationEvents, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IFdtCommunicationEvents, AnsweredBy<IDispatch, IFdtCommunicationEvents>>;

    // Keeps the bare reference, where the other calls keep a whole document. A test can therefore
    // compare it directly.
    HRESULT OnAbort(BSTR reference) override { return Keep(reference); }
    HRESULT OnConnectResponse(BSTR, BSTR response) override { return Keep(response); }
    HRESULT OnDisconnectResponse(BSTR, BSTR response) override { return Keep(response); }
    HRESULT OnTransactionResponse(BSTR, BSTR response) override { return Keep(response); }

    std::string Await() {
        const HANDLE event = m_event.Get();
        DWORD index = 0;
        // While it waits, this function lets COM calls into a single-threaded apartment, so an
        // answer can still be delivered to the waiting thread. It gives up after five seconds.
        EXPECT_EQ(S_OK, CoWaitForMultipleHandles(0, 5000, {&event, 1}, &index));
        // Leaves an empty answer behind, so a wait that times out cannot return the previous one.
        return std::exchange(m_answer, {}).ToUtf8();
    }

private:
    HRESULT Keep(BSTR answer) {
        m_answer = _bstr_t::FromBSTR(answer);
        // Set after the answer is stored, so whoever wakes up finds it complete. There is room for
        // one answer: a second one before the next Await would replace the first.
        SetEvent(m_event.Get());
        return S_OK;
    }

    // Resets itself when a wait succeeds, so each Await needs a new answer.
    const HandleOwner m_event{CreateEventW(false, false)};
    _bstr_t m_answer;
};

class SimulatedActuatorThreads : public SchemaTest {
protected:
    SimulatedActuatorThreads() {
        // The connection has to come first, since Open puts its reference into both requests that
        // follow.
        channel = GetReference(Ask("<ConnectRequest/>"));
        management = Open("NMAAccess", "");
        blocks = Open("VCRSelector", "VALVE_ACTUATOR");
        // Forgets the requests made here, so a test finds only its own in the record.
        actuator->TakeRequests();
    }

    // Sends what is valid and expects what is valid.
    std::string Ask(const std::string& request) {
        const _bstr_t document = _bstr_t::FromUtf8(
            "<FDT xmlns='x-schema:FdtFFH1CommunicationSchema.xml' "
            "xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
            "xmlns:fftypes='x-schema:FdtFFDataTypesSchema.xml' xmlns:fms='x-schema:FdtFFFmsSchema.xml'>" +
            request + "</FDT>");
        EXPECT_EQ(Check(document), "") << request;
        IFdtCommunication& frame = *actuator;
        const bool isConnect = request.starts_with("<Connect");
        // The leading colons reach the free function, which the member of the same name would
        // hide.
        const auto sent = isConnect ? ::Ask(frame, &IFdtCommunication::ConnectRequest,
                                            ComPtr<IFdtCommunicationEvents>(callback.Get()), u"1",
                                            u"036D1691-387B-11D4-86E1-00E0987270B9", document)
                          : request.starts_with("<Disconnect")
                              ? ::Ask(frame, &IFdtCommunication::DisconnectRequest, u"1", document)
                              : ::Ask(frame, &IFdtCommunication::TransactionRequest, u"1", document);
        EXPECT_TRUE(sent.value);
        const std::string answer = callback->Await();
        EXPECT_EQ(Check(_bstr_t::FromUtf8(answer)), "") << answer;
        // Cuts off everything up to the end of the FDT start tag. What is left begins with the
        // answer itself and still ends with the closing tag.
        return answer.substr(answer.find('>', answer.find("<FDT")) + 1);
    }
    static std::string GetReference(const std::string& answer) {
        // Eleven is the length of Reference=' with its quote, which also matches the end of
        // communicationReference. The result stays escaped as in the answer, so it can be put into
        // the next request unchanged.
        const std::size_t start = answer.find("Reference='") + 11;
        return answer.substr(start, answer.find('\'', start) - start);
    }
    std::string Open(const std::string& option, const std::string& vfdTag) {
        return GetReference(Ask("<fms:FmsInitiateRequest connectOption='" + option +
                                "' fftypes:communicationReference='" + channel + "' fdt:tag='V-101'>" +
                                address + "<fftypes:VfdTag vfdTag='" + vfdTag +
                                "'/></fms:FmsInitiateRequest>"));
    }
    std::string Access(const std::string& reference, const std::string& index,
                       const std::string& subindex = {}, const std::string& bytes = {}) {
        // Without bytes this is a read, with bytes a write. Leaving out the subindex addresses the
        // whole object instead of one of its parts.
        const std::string service = bytes.empty() ? "fms:FmsReadRequest" : "fms:FmsWriteRequest";
        return Ask("<" + service + " fftypes:communicationReference='" + reference +
                   "'><fms:AccessSpecificationVar><fftypes:Index fdt:index='" + index +
                   "'/></fms:AccessSpecificationVar>" +
                   (subindex.empty() ? "" : "<fftypes:SubIndex subIndex='" + subindex + "'/>") +
                   (bytes.empty() ? "" : "<fdt:CommunicationData byteArray='" + bytes + "'/>") + "</" +
                   service + ">");
    }
    std::string Read(const std::string& reference, const std::string& index,
                     const std::string& subindex = {}) {
        const std::string answer = Access(reference, index, subindex);
        const std::size_t start = answer.find("byteArray='") + 11;
        return answer.substr(start, answer.find('\'', start) - start);
    }

    // Declared before the COM objects, so COM is started before they are made and ended after they
    // are released.
    const ComScope com;
    // The node address 20 is that of the actuator; a test that moves it elsewhere loses contact
    // until it is moved back.
    const std::string address = "<fftypes:DataLinkAddress linkId='0' nodeId='20' selector='0'/>";
    const ComPtr<ComObject<CSimulatedActuator>> actuator = MakeComObject<CSimulatedActuator>();
    const ComPtr<ComObject<Callback>> callback = MakeComObject<Callback>();
    std::string channel;
    std::string management;
    std::string blocks;
};

TEST_F(SimulatedActuatorThreads, AnswerEveryService) {
    const std::string onChannel = " fftypes:communicationReference='" + channel + "'";
    const std::string onBlocks = " fftypes:communicationReference='" + blocks + "'";
    const auto find = [&](const std::string& query) {
        return "<SmFindTagQuery" + onChannel + ">" + address + query + "</SmFindTagQuery>";
    };
    const std::string unknownVfd = "<fms:FmsInitiateRequest connectOption='VCRSelector'" + onChannel +
                                   " fdt:tag='V-101'>" + address +
                                   "<fftypes:VfdTag vfdTag='MIB'/></fms:FmsInitiateRequest>";
    // The order counts: the abort closes the reference of the blocks, so the same status request
    // that succeeded before now gets a communication error. The disconnect ends the connection and
    // stands last. In the description of 416, the first two bytes, 01A0, are 416 in hexadecimal.
    const struct {
        std::string request;
        std::string answer;
        std::string record;
    } cases[] = {
        {"<SmIdentifyRequest" + onChannel + ">" + address + "</SmIdentifyRequest>", "fdt:tag='V-101'",
         "identify"},
        {find("<SmQueryPhysicalDevice fdt:tag='V-101'/>"), "fftypes:devID='4000000002", "find V-101"},
        {find("<SmQueryPhysicalDevice fdt:tag='V-102'/>"), "deviceFailedRespondWhoHasPDTag", "find V-102"},
        {find("<SmQueryVFD fdt:tag='V-101' fftypes:vfdTag='VALVE_ACTUATOR'/>"), "vfdRef='2'",
         "find VALVE_ACTUATOR"},
        {find("<SmQueryFB fdt:tag='TRANSDUCER'/>"), "fdt:index='477'", "find TRANSDUCER"},
        {unknownVfd, "<fms:FmsInitiateError", "initiate MIB"},
        {"<fms:FmsStatusRequest" + onBlocks + "/>", "physicalStatus='operational'", "status"},
        {"<fms:FmsIdentifyRequest" + onBlocks + "/>", "fdt:vendor=", "nameplate"},
        {"<fms:FmsGetOdRequest" + onBlocks +
             " allAttributes='1' startFlag='0'><fms:AccessSpecificationOd><fftypes:Index fdt:index='416'/>"
             "</fms:AccessSpecificationOd></fms:FmsGetOdRequest>",
         "byteArray='01A0070004'", "describe 416"},
        {"<fms:FmsAbortRequest" + onBlocks + " abortIdentifier='FMSUSER' abortReason='0'/>",
         "responseType='FmsAbort'", "close"},
        {"<fms:FmsStatusRequest" + onBlocks + "/>", "<fdt:CommunicationError", "status"},
        {"<DisconnectRequest" + onChannel + "/>", "<DisconnectResponse", "disconnect"},
    };
    for (const auto& [request, answer, record] : cases) {
        EXPECT_NE(Ask(request).find(answer), std::string::npos) << request;
        // Compares the whole record, so a request that is noted twice or not at all fails. Taking
        // it also empties it for the next case.
        EXPECT_EQ(actuator->TakeRequests(), std::vector{record});
    }
}

TEST_F(SimulatedActuatorThreads, KeepWhatIsWrittenToTheirObjects) {
    EXPECT_EQ(Read(blocks, "416"), "00004000");
    EXPECT_EQ(Read(blocks, "501", "2"), "42480000");  // the position, 50 percent
    // These are the characters of V-101 and a zero byte, the tag under which the device is found.
    EXPECT_EQ(Read(management, "271").substr(0, 12), "562D31303100");
    EXPECT_EQ(Read(blocks, "1046").substr(0, 12), "000310101910");  // view 1: revision, mode

    const auto write = [&](const char* index, const char* subindex, const char* bytes) {
        return Access(blocks, index, subindex, bytes);
    };
    // Changes the first of four bytes: 10101910 becomes 08101910. The view at 1046 must show the
    // same, read from its fifth digit on, behind the two bytes of the revision.
    EXPECT_NE(write("482", "1", "08").find("responseType='FmsWrite'"), std::string::npos);
    EXPECT_EQ(Read(blocks, "482"), "08101910");
    EXPECT_EQ(Read(blocks, "1046").substr(4, 8), "08101910");
    // Two bytes do not fit an object of four. The next two requests name a part and an object that
    // do not exist and get another error code.
    EXPECT_NE(write("482", "", "0810").find("errorCode='5'"), std::string::npos);
    EXPECT_NE(write("482", "5", "08").find("errorCode='7'"), std::string::npos);
    EXPECT_NE(Access(blocks, "300").find("errorCode='7'"), std::string::npos);
    // Shows that the refused writes changed nothing. Here the parts are separated by spaces, while
    // an answer gives them in one run.
    EXPECT_EQ(actuator->GetObject("", 482), "08 10 19 10");
}

TEST_F(SimulatedActuatorThreads, FailAsTheyAreTold) {
    actuator->SetAnswer(416, ActuatorAnswer::Short);
    // The full value is 00004000, so the last of its four bytes is missing.
    EXPECT_EQ(Read(blocks, "416"), "000040");
    actuator->SetAnswer(416, ActuatorAnswer::Refused);
    EXPECT_NE(Access(blocks, "416").find("errorCode='3' fdt:index='416'"), std::string::npos);
    const auto identify = [&] {
        return Ask("<SmIdentifyRequest fftypes:communicationReference='" + channel + "'>" + address +
                   "</SmIdentifyRequest>");
    };
    // Answers can also be set by the words that the record uses for a request, as with read 501.2
    // below.
    actuator->SetAnswer("identify", ActuatorAnswer::Refused);
    EXPECT_NE(identify().find("reasonCode='deviceFailedRespondIdentify'"), std::string::npos);
    actuator->SetNodeAddress(21);
    EXPECT_NE(identify().find("communicationError='noConnection'"), std::string::npos);
    actuator->SetNodeAddress(20);

    // The 1 limits this to a single request, so the same read succeeds right afterwards.
    actuator->SetAnswer("read 501.2", ActuatorAnswer::ManagementRefusal, 1);
    EXPECT_NE(Access(blocks, "501", "2").find("<SmStandardResponse"), std::string::npos);
    EXPECT_EQ(Read(blocks, "501", "2"), "42480000");

    actuator->Restart();
    EXPECT_NE(Access(blocks, "416").find("communicationError='noConnection'"), std::string::npos);
    // After this restart the connection itself still works, so a new reference can be opened on
    // it. After the restart of the component even the connection is gone.
    EXPECT_EQ(Open("VCRSelector", "VALVE_ACTUATOR").substr(0, 4), "H1 &");
    actuator->RestartComponent();
    EXPECT_NE(identify().find("communicationError='noConnection'"), std::string::npos);
    EXPECT_EQ(GetReference(Ask("<ConnectRequest/>")), GetReference("Reference='" + channel + "'"));
    actuator->BreakConnection();
    // The raw reference contains an ampersand and apostrophes, which have to be escaped in the
    // answers for them to be valid XML.
    EXPECT_EQ(callback->Await(), "H1 & '1'");
}

TEST_F(SimulatedActuatorThreads, LiveOnAndChangePlaces) {
    EXPECT_EQ(Read(management, "262"), "00002FC25DF38000");
    actuator->PassTime(2);
    // The counter has grown by FA00 in hexadecimal, which is 64000, or 32000 for each unit of time
    // passed.
    EXPECT_EQ(Read(management, "262"), "00002FC25DF47A00");
    // 3002 in decimal: one start for each unit of time, on top of 3000.
    EXPECT_EQ(Read(blocks, "513"), "00000BBA");  // starts of the motor

    const auto other = std::make_shared<ActuatorObjects>();
    other->Set("MIB", 270, "4000000002-A-000816:32");
    actuator->Exchange(other);
    // The old reference ends with the exchange, while the connection remains and serves to open a
    // new one below.
    EXPECT_NE(Access(blocks, "513").find("communicationError='noConnection'"), std::string::npos);
    EXPECT_EQ(TextOfBytes(actuator->GetObject("MIB", 270)), "4000000002-A-000816");
    // Back at 3000, because the other actuator has its own objects, for which no time has passed.
    EXPECT_EQ(Read(Open("VCRSelector", "VALVE_ACTUATOR"), "513"), "00000BB8");
}

}  // namespace
