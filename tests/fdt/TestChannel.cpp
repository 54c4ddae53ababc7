// Channels of a DTM, kept in the collection of the companion library.
#include "fdt/Channel.h"

#include "fdt/DTMProxy.h"
#include "fdt/DtmDeviceList.h"
#include "foundation/Paths.h"
#include "frame/ServerLibrary.h"
#include "tests/support/ChildDtm.h"
#include "tests/support/FrameFixture.h"
#include "tests/support/TestRegistry.h"

namespace {

// Given to the channels together with the name FF H1. A test below asks for it in lower case,
// which must find the same protocol.
constexpr const OLECHAR* ffH1 = u"036D1691-387B-11D4-86E1-00E0987270B9";

// The attributes go into the FDTBasicChannel element as they are, so the caller must escape them.
// The fdt prefix they use is declared on the root element here.
_bstr_t Parameters(const _bstr_t& attributes) {
    return u"<FDT xmlns='x-schema:FDTBasicChannelParameterSchema.xml' "
           u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><FDTChannelType><fdt:VersionInformation name=''/>"
           u"</FDTChannelType><FDTBasicChannel " +
           attributes + u"/></FDT>";
}

// Its device has one process value, for which it makes a channel when it starts.
class ChannelDtm : public BareDtm {
public:
    // The companion library has to be registered before the base class creates the collection,
    // because the collection comes from that library.
    ComPtr<IChannelCollection> OnCreateChannelCollection() override {
        m_companion.Register();
        return CDTMBase::OnCreateChannelCollection();
    }
    bool Callback_IsDeviceTypeSupported(CDeviceType&) override { return true; }
    // The order matters: SetParameterXML fails with 0x80040210 while the channel has no ID, and
    // the fdt:id in the document must then equal that ID. The tag AI set here is what tests expect
    // to find again after a refused change.
    void Callback_Initialize(CDeviceType&) override {
        channel = CreateChannel({CHANNEL_PROCESS_VALUE, this});
        const auto configuration = channel.Query<IChannelConfiguration>();
        Tell(*configuration, &IChannelConfiguration::SetChannelId, _bstr_t(u"AI_Id"));
        Tell(*configuration, &IChannelConfiguration::AddSupportedProtocol, _bstr_t(ffH1), _bstr_t(u"FF H1"));
        Tell(*configuration, &IChannelConfiguration::SetParameterXML,
             Parameters(u"fdt:tag='AI' fdt:id='AI_Id' protectedByChannelAssignment='0' "
                        u"frameApplicationTag=''"));
        AddChannel(u"AI_Id", channel);
    }

    // An extra reference through which tests reach the channel. Members are destroyed in reverse
    // order, so a channel still held here would be let go only after m_companion and m_registry
    // are gone; whoever owns the DTM has to empty this field first.
    ComPtr<IFdtChannel> channel;

private:
    // Declared before m_companion so that it is built first and outlives it, which keeps the test
    // registry in place for as long as the library object exists.
    const TestRegistry m_registry;
    const ServerLibrary m_companion{GetModuleDirectory() + u"Harrowgate_01.dll"};
};

// Remembers what it is asked and agrees.
class Handler : public IChannelCommunicationHandler, public IChannelTopologyHandler {
public:
    // The events object is ignored. What is kept is the method, the context and the texts, so a
    // request with context 5 becomes an entry such as Connect 5 ID, followed by protocol and
    // request.
    bool ConnectRequest(IFdtCommunicationEvents*, const _bstr_t& id, const _bstr_t& protocol,
                        const _bstr_t& request, std::uint32_t context) override {
        return Record("Connect", context, {id, protocol, request});
    }
    bool DisconnectRequest(const _bstr_t& id, const _bstr_t& request, std::uint32_t context) override {
        return Record("Disconnect", context, {id, request});
    }
    bool TransactionRequest(const _bstr_t& id, const _bstr_t& request, std::uint32_t context) override {
        return Record("Transaction", context, {id, request});
    }
    bool ScanRequest(const _bstr_t& id, std::uint32_t context) override {
        return Record("Scan", context, {id});
    }
    // Recorded under the same name as the overload above; the request text at the end tells the
    // two apart, as in Scan 5 ID and Scan 5 ID R.
    bool ScanRequest(const _bstr_t& id, const _bstr_t& request, std::uint32_t context) override {
        return Record("Scan", context, {id, request});
    }
    bool CancelAction(const _bstr_t& id, std::uint32_t context) override {
        return Record("Cancel", context, {id});
    }
    void Abort(const _bstr_t& document, std::uint32_t context) override {
        Record("Abort", context, {document});
    }
    bool SequenceBegin(const _bstr_t& request, std::uint32_t context) override {
        return Record("Begin", context, {request});
    }
    bool SequenceEnd(const _bstr_t& request, std::uint32_t context) override {
        return Record("End", context, {request});
    }
    bool SequenceStart(const _bstr_t& request, std::uint32_t context) override {
        return Record("Start", context, {request});
    }

    // The answer steers the channel: an empty text makes it build its own document, the text
    // Unsupported makes it return nothing, and another text such as the one in the test below is
    // passed on unchanged.
    _bstr_t GetChannelParameters(const _bstr_t&, const _bstr_t&) override { return parameters; }
    bool SetChannelParameters(const _bstr_t&, const _bstr_t&, const _bstr_t&) override { return true; }
    // Topology notifications carry no context, so 0 is recorded for them.
    void OnChildChanged(const _bstr_t& id, CDTMProxy&, bool added) override {
        Record(added ? "Added" : "Removed", 0, {id});
    }
    bool ValidateChild(const _bstr_t& id, CDTMProxy&, bool adding) override {
        return Record(adding ? "MayAdd" : "MayRemove", 0, {id});
    }
    // Changes the first device in place and returns nothing; the channel must write the changed
    // list back into the document it returns. The list must hold at least one device.
    void SetChildrenAddresses(const _bstr_t&, CDtmDeviceList& devices) override {
        devices.GetDevices()[0]->asElement()->setAttribute(u"fdt:tag", u"17");
    }

    // Hands over the calls and leaves the list empty, so the next check sees just what came after
    // this one.
    Texts TakeCalls() { return std::exchange(m_calls, {}); }

    _bstr_t parameters;

private:
    // Returns true so that the handlers can pass the result on as their consent. A false seen by a
    // test therefore comes from the channel and not from here.
    bool Record(const std::string& method, std::uint32_t context, const std::vector<_bstr_t>& texts) {
        std::string call = method + " " + std::to_string(context);
        for (const _bstr_t& text : texts)
            call += " " + text.ToUtf8();
        m_calls.push_back(call);
        return true;
    }

    Texts m_calls;
};

class Channel : public FrameFixture<ChannelDtm> {
protected:
    // The destructor of the derived class runs before the base fixture destroys the DTM, so the
    // channel is released while its DTM and the companion library still exist.
    ~Channel() override { dtm.channel.Reset(); }

    // Brings the DTM to the state the tests start from. The first _InitNew has no device type,
    // then the frame gives the path Net/Dev that later shows up in channel paths and error
    // messages, and the second _InitNew selects the device, after which the DTM has its channel.
    // The calls and problems of this phase are dropped at the end so that tests compare their own
    // alone.
    void Start(ChannelDtm& started) {
        frame.UseSchemas(u"Fdt1.2.1");
        EXPECT_EQ(S_OK, started._InitNew());
        EXPECT_TRUE(
            Ask<CDTMBase>(started, &CDTMBase::_Environment, _bstr_t(u"Net/Dev"), frame.GetContainer()).value);
        const ComInput<BSTR> deviceType(
            u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            u"<fdt:VersionInformation name='Actuator'/></fdt:DtmDeviceType>");
        VARIANT_BOOL isStarted = VARIANT_FALSE;
        EXPECT_EQ(S_OK, started._InitNew(deviceType, &isStarted));
        EXPECT_EQ(VARIANT_TRUE, isStarted);
        started.SetState(DTMState::Configured);
        frame.TakeCalls();
        TakeProblems();
    }
    // A channel below which other DTMs can be.
    template <class I>
    ComPtr<I> MakeParent(Handler* handler) {
        // The handler is passed twice, once for communication and once for topology, and may be
        // null. The 5 is the context that comes back in the recorded requests. The channel is not
        // added to the collection of the DTM, so a test can make several with the same ID.
        const ComPtr<IFdtChannel> channel =
            dtm.CreateChannel({CHANNEL_COMMUNICATION, &dtm, handler, handler, 5});
        const auto configuration = channel.Query<IChannelConfiguration>();
        Tell(*configuration, &IChannelConfiguration::SetChannelId, _bstr_t(u"Bus"));
        Tell(*configuration, &IChannelConfiguration::AddSupportedProtocol, _bstr_t(ffH1), _bstr_t(u"FF H1"));
        return channel.Query<I>();
    }

    // Returns whether the channel accepted the document. The protocol defaults to the one the
    // channels here support, so a test names another one just to have it refused.
    static bool Set(IFdtChannel& channel, const _bstr_t& attributes, const _bstr_t& protocol = ffH1) {
        return Ask(channel, &IFdtChannel::SetChannelParameters, _bstr_t(), protocol, Parameters(attributes))
            .value;
    }
    static std::string GetTag(IFdtChannel& channel) {
        const auto configuration = ComPtr<IFdtChannel>(&channel).Query<IChannelConfiguration>();
        return Ask(*configuration, &IChannelConfiguration::GetChannelTag).value.ToUtf8();
    }
};

TEST_F(Channel, KeepsItsPropertiesWithTheDataSet) {
    Start(dtm);
    EXPECT_TRUE(Set(*dtm.channel,
                    u"fdt:tag='Position' fdt:id='AI_Id' protectedByChannelAssignment='1' "
                    u"frameApplicationTag='A7'"));
    const _bstr_t document = Call(&CDTMBase::_GetParameters, _bstr_t()).value;
    EXPECT_NE(_bstr_t::npos, document.str().find(u"idref=\"AI_Id\""));
    EXPECT_NE(_bstr_t::npos, document.str().find(u"processValue"));
    ComPtr<IStream> stream;
    CreateStreamOnHGlobal(stream.Out());
    EXPECT_EQ(S_OK, dtm._Save(stream.Get(), true));

    ChannelDtm loaded;
    ASSERT_TRUE(loaded.Initialize(nullptr, {}));
    // Saving leaves the stream position behind the written data, so loading has to start from the
    // beginning again.
    stream->Seek(0, STREAM_SEEK_SET, nullptr);
    EXPECT_EQ(S_OK, loaded._Load(stream.Get()));
    // The channel of the loaded DTM gets the tag AI when it is made; finding Position shows that
    // the stored properties replace those first values.
    EXPECT_EQ("Position", GetTag(*loaded.channel));
    const auto configuration = loaded.channel.Query<IChannelConfiguration>();
    const _bstr_t parameters = Ask(*configuration, &IChannelConfiguration::GetParameterXML).value;
    EXPECT_NE(_bstr_t::npos, parameters.str().find(u"frameApplicationTag=\"A7\""));
    EXPECT_EQ(MakeResult(0x80040241),
              Tell(*configuration, &IChannelConfiguration::SetParameterXML, Parameters(u"fdt:id='AI_Id'")));

    // Takes the reference out of the DTM so that the channel outlives Terminate. It must then
    // answer with an empty path instead of asking a DTM that is no longer running.
    const ComPtr<IFdtChannel> orphan = std::exchange(loaded.channel, {});
    loaded.Terminate();
    EXPECT_EQ(u"", Ask(*orphan, &IFdtChannel::GetChannelPath).value);
}

TEST_F(Channel, OffersInterfacesByItsKind) {
    Start(dtm);
    // The flags are followed by whether the channel communicates and whether it can have children.
    // A module slot does the first without the second, so the interfaces for sub-topology and
    // scanning have to be withheld from it separately.
    const std::tuple<std::uint32_t, bool, bool> cases[] = {
        {CHANNEL_PROCESS_VALUE, false, false},
        {CHANNEL_MODULE_SLOT, true, false},
        {CHANNEL_COMMUNICATION, true, true},
    };
    for (const auto& [flags, communicates, hasChildren] : cases) {
        const ComPtr<IFdtChannel> channel = dtm.CreateChannel({flags, &dtm});
        EXPECT_EQ(communicates, static_cast<bool>(channel.Query<IFdtCommunication>())) << flags;
        EXPECT_EQ(communicates, static_cast<bool>(channel.Query<IFdtFunctionBlockData>())) << flags;
        EXPECT_EQ(hasChildren, static_cast<bool>(channel.Query<IFdtChannelSubTopology>())) << flags;
        EXPECT_EQ(hasChildren, static_cast<bool>(channel.Query<IFdtChannelSubTopology2>())) << flags;
        EXPECT_EQ(hasChildren, static_cast<bool>(channel.Query<IFdtChannelScan>())) << flags;
        // A client that asks for IDispatch must get the configuration interface, although the
        // channel offers several others.
        EXPECT_EQ(channel.Query<IDispatch>().Get(), channel.Query<IChannelConfiguration>().Get());
    }
}

TEST_F(Channel, RefusesWrongParametersAndKeepsItsOwn) {
    Start(dtm);
    const std::tuple<const OLECHAR*, const OLECHAR*, std::string> cases[] = {
        {u"fdt:tag='A/B' fdt:id='AI_Id'", ffH1, "Tag contains an invalid character: A/B"},
        {u"fdt:tag='A' fdt:id='Other'", ffH1, "Invalid XML format: Other"},
        {u"fdt:tag='A' fdt:id='AI_Id'", u"HART", "Protocol is not supported: HART"},
    };
    frame.Refuse("IFdtContainer::LockDataSet");
    EXPECT_FALSE(Set(*dtm.channel, u"fdt:tag='A' fdt:id='AI_Id'"));
    EXPECT_EQ("DataSet cannot be locked: ", TakeProblems().back());
    // An empty reaction takes the place of the refusal, so the data set can be locked again.
    // Otherwise the cases below would fail at the lock and not reach the check they are meant for.
    frame.On("IFdtContainer::LockDataSet", [](FrameCall&) {});
    for (const auto& [attributes, protocol, problem] : cases) {
        EXPECT_FALSE(Set(*dtm.channel, attributes, protocol));
        EXPECT_EQ(Texts{problem}, TakeProblems());
        // Still the tag from the start of the DTM: a refused document must not be taken over in
        // part, even where its tag alone would be valid, as in the second and third case.
        EXPECT_EQ("AI", GetTag(*dtm.channel));
        EXPECT_EQ("IDtmEvents::OnErrorMessage(Net/Dev, Channel parameters not accepted)",
                  frame.TakeCalls().back());
    }
}

TEST_F(Channel, GetsItsIdOnce) {
    Start(dtm);
    const auto channel = dtm.CreateChannel({CHANNEL_PROCESS_VALUE, &dtm}).Query<IChannelConfiguration>();
    const auto setParameters = [&](const _bstr_t& attributes) {
        return Tell(*channel, &IChannelConfiguration::SetParameterXML, Parameters(attributes));
    };
    // Without an ID neither the parameters nor the protocols are available, and both calls report
    // the same code.
    EXPECT_EQ(MakeResult(0x80040210), setParameters(u"fdt:tag='A' fdt:id='A'"));
    EXPECT_EQ(MakeResult(0x80040210), Ask(*channel, &IChannelConfiguration::GetSupportedProtocolsXML).result);
    // The first call sets the ID, the second repeats it without a complaint, and the third is
    // ignored with a problem, so A remains.
    for (const OLECHAR* id : {u"A", u"A", u"B"})
        Tell(*channel, &IChannelConfiguration::SetChannelId, _bstr_t(id));
    EXPECT_EQ(u"A", Ask(*channel, &IChannelConfiguration::GetChannelId).value);
    EXPECT_EQ(Texts{"Channel ID ignored. Already set!: B"}, TakeProblems());
    EXPECT_EQ(MakeResult(0x8004020E), setParameters(u"fdt:tag='A/B'"));
    // The tag T is valid but the other attribute is not. The default tag checked below shows that
    // nothing is stored before the whole document has been accepted.
    EXPECT_EQ(MakeResult(0x8004020E), setParameters(u"fdt:tag='T' protectedByChannelAssignment='maybe'"));
    EXPECT_EQ(u"CHANNEL_TAG", Ask(*channel, &IChannelConfiguration::GetChannelTag).value);
}

TEST_F(Channel, AnswersParametersForEveryProtocol) {
    Start(dtm);
    Handler handler;
    const ComPtr<IFdtChannel> channel = MakeParent<IFdtChannel>(&handler);
    const auto get = [&](const OLECHAR* protocol) {
        return Ask(*channel, &IFdtChannel::GetChannelParameters, _bstr_t(), _bstr_t(protocol)).value;
    };
    EXPECT_EQ(u"Net/Dev/Bus", Ask(*channel, &IFdtChannel::GetChannelPath).value);
    EXPECT_NE(_bstr_t::npos, get(u"036d1691-387b-11d4-86e1-00e0987270b9").str().find(u"fdt:id=\"Bus\""));
    EXPECT_EQ(Texts(), TakeProblems());
    // An unknown protocol is reported as a problem but still answered with the document of the
    // channel, unlike the lower-case spelling above, which is recognised and leaves no problem.
    EXPECT_NE(_bstr_t::npos, get(u"HART").str().find(u"fdt:id=\"Bus\""));
    EXPECT_EQ(Texts{"Protocol is not supported. Did you forget to call AddSupportedProtocol()?: HART"},
              TakeProblems());
    handler.parameters = u"<own/>";
    EXPECT_EQ(u"<own/>", get(ffH1));
    handler.parameters = u"Unsupported";
    EXPECT_EQ(u"", get(ffH1));
}

TEST_F(Channel, HandsRequestsToItsHandler) {
    Start(dtm);
    // Requests are passed on in this state; the same requests are refused further down after the
    // state has gone back to Configured.
    dtm.SetState(DTMState::CommunicationSet, true);
    Handler handler;
    using Communication = IFdtCommunication;
    // Makes a new channel for the given handler and sends it ten requests. Abort has no result, so
    // nine answers come back. The elements of a braced list are evaluated from left to right,
    // which fixes the order in which the handler records them.
    const auto requestAll = [this](Handler* taker) {
        const auto parent = MakeParent<IFdtCommunication>(taker);
        const auto scan = parent.Query<IFdtChannelScan>();
        const _bstr_t id = u"ID", request = u"R";
        Tell(*parent, &Communication::Abort, request);
        return std::vector<bool>{
            Ask(*parent, &Communication::ConnectRequest, ComPtr<IFdtCommunicationEvents>(), id, _bstr_t(ffH1),
                request)
                .value,
            Ask(*parent, &Communication::DisconnectRequest, id, request).value,
            Ask(*parent, &Communication::TransactionRequest, id, request).value,
            Ask(*parent, &Communication::SequenceBegin, request).value,
            Ask(*parent, &Communication::SequenceStart, request).value,
            Ask(*parent, &Communication::SequenceEnd, request).value,
            Ask(*parent.Query<IFdtChannelSubTopology>(), &IFdtChannelSubTopology::ScanRequest, id).value,
            Ask(*scan, &IFdtChannelScan::ScanRequest, id, request).value,
            Ask(*scan, &IFdtChannelScan::CancelAction, id).value,
        };
    };
    EXPECT_EQ(std::vector<bool>(9, true), requestAll(&handler));
    EXPECT_EQ((Texts{"Abort 5 R", "Connect 5 ID " + _bstr_t(ffH1).ToUtf8() + " R", "Disconnect 5 ID R",
                     "Transaction 5 ID R", "Begin 5 R", "Start 5 R", "End 5 R", "Scan 5 ID", "Scan 5 ID R",
                     "Cancel 5 ID"}),
              handler.TakeCalls());
    EXPECT_EQ(Texts(), TakeProblems());

    EXPECT_EQ(std::vector<bool>(9, false), requestAll(nullptr));
    // Ten problems for nine answers, because Abort without a handler is reported too.
    EXPECT_EQ(Texts(10, "Class is not initialized: "), TakeProblems());
    const auto parent = MakeParent<IFdtCommunication>(&handler);
    EXPECT_FALSE(Ask(*parent, &Communication::ConnectRequest, ComPtr<IFdtCommunicationEvents>(), _bstr_t(),
                     _bstr_t(u"HART"), _bstr_t())
                     .value);
    dtm.SetState(DTMState::Configured, true);
    EXPECT_EQ(std::vector<bool>(9, false), requestAll(&handler));
    // Covers both the connection with the unsupported protocol HART and the ten requests in state
    // Configured: none of them may reach the handler.
    EXPECT_EQ(Texts(), handler.TakeCalls());
    // Asking for the protocols does not depend on the communication state.
    EXPECT_NE(u"", Ask(*parent, &Communication::GetSupportedProtocols).value);
}

TEST_F(Channel, TakesChildrenThatRequireItsProtocol) {
    Start(dtm);
    Handler handler;
    // Puts the given entry into the bus category of the child that the frame hands out, then asks
    // a new channel whether the child may be added. The entry is captured by value because the
    // frame keeps the reaction after this function has returned.
    const auto mayAdd = [this](Handler* decider, const _bstr_t& entry) {
        frame.On("IFdtTopology::GetDtmForSystemTag", [entry](FrameCall& call) {
            call.object =
                MakeComObject<ChildDtm>(
                    u"<FDT xmlns='x-schema:DTMParameterSchema.xml' "
                    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType><fdt:BusCategories>"
                    u"<fdt:BusCategory busCategory='036d1691-387b-11d4-86e1-00e0987270b9'>" +
                    entry + u"</fdt:BusCategory></fdt:BusCategories></fdt:DtmDeviceType></FDT>")
                    .Query<IUnknown>();
        });
        const auto parent = MakeParent<IFdtChannelSubTopology>(decider);
        return Ask(*parent, &IFdtChannelSubTopology::ValidateAddChild, _bstr_t(u"CHILD")).value;
    };
    EXPECT_TRUE(mayAdd(&handler, u"<fdt:CommunicationTypeEntry communicationType='required'/>"));
    // A category without a communication type is accepted just like a required one.
    EXPECT_TRUE(mayAdd(&handler, u""));
    EXPECT_FALSE(mayAdd(nullptr, u""));
    EXPECT_EQ(Texts(), TakeProblems());
    EXPECT_FALSE(mayAdd(&handler, u"<fdt:CommunicationTypeEntry communicationType='supported'/>"));
    EXPECT_EQ(Texts{"Protocol is not supported: "}, TakeProblems());
    // Two entries for five questions: the child that merely supports the protocol is refused
    // before the handler is asked.
    EXPECT_EQ((Texts{"MayAdd 0 Bus", "MayAdd 0 Bus"}), handler.TakeCalls());
}

TEST_F(Channel, TellsItsHandlerOfChildren) {
    Start(dtm);
    Handler handler;
    const auto parent = MakeParent<IFdtChannelSubTopology>(&handler);
    Tell(*parent, &IFdtChannelSubTopology::OnAddChild, _bstr_t(u"CHILD"));
    EXPECT_TRUE(Ask(*parent, &IFdtChannelSubTopology::ValidateRemoveChild, _bstr_t(u"CHILD")).value);
    Tell(*parent, &IFdtChannelSubTopology::OnRemoveChild, _bstr_t(u"CHILD"));
    EXPECT_EQ((Texts{"Added 0 Bus", "MayRemove 0 Bus", "Removed 0 Bus"}), handler.TakeCalls());

    const auto setAddresses = [&](Handler* taker) {
        return Ask(*MakeParent<IFdtChannelSubTopology2>(taker), &IFdtChannelSubTopology2::SetChildrenAdresses,
                   _bstr_t(u"<FDT xmlns='x-schema:DTMDeviceListSchema.xml' "
                           u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DeviceList><Device/></DeviceList>"
                           u"</FDT>"))
            .value;
    };
    EXPECT_EQ(Texts(), TakeProblems());
    // The device had no tag in the text that was passed in, so 17 can only come from the handler,
    // which shows that its change reaches the returned document.
    EXPECT_NE(_bstr_t::npos, setAddresses(&handler).str().find(u"fdt:tag=\"17\""));
    EXPECT_EQ(Texts(), TakeProblems());
    EXPECT_EQ(u"", setAddresses(nullptr));
}

}  // namespace
