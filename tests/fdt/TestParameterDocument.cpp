/*
 * Checks the XML parameter document of a DTM: what it takes over from its owner, how it lists
 * channels, and how it treats text loaded from elsewhere. GetParameters brings the document up to
 * date, so the tests call it before they look at the text or the nodes. Most results are also
 * validated against the FDT schemas. The last test uses a document without an owner, which has
 * nothing to refresh from.
 */
#include "fdt/Channel.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/XMLUtilities.h"
#include "tests/support/ExpectError.h"
#include "tests/support/FrameFixture.h"

namespace {

constexpr const OLECHAR* HART = u"036D1498-387B-11D4-86E1-00E0987270B9";
constexpr const OLECHAR* PROTOCOLS =
    u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<fdt:BusCategories><fdt:BusCategory busCategory='1'/><fdt:BusCategory busCategory='2'/>"
    u"</fdt:BusCategories></FDT>";

class TestChannel : public CChannel {
public:
    // An empty path makes the channel fail with E_FAIL, which a test uses to see how the document
    // deals with a broken channel.
    HRESULT GetChannelPath(BSTR* out) override {
        *out = path.Copy();
        return path.empty() ? E_FAIL : S_OK;
    }
    HRESULT GetSupportedProtocolsXML(BSTR* out) override {
        *out = protocols.Copy();
        return S_OK;
    }
    _bstr_t path;
    _bstr_t protocols;
};

class TestChannels : public ComObjectRoot, public DispatchImpl<IChannelCollection, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IChannelCollection>;

    HRESULT GetCount(std::int32_t* count) override {
        *count = static_cast<std::int32_t>(channels.size());
        return S_OK;
    }
    // Keys start at 1, so key 1 gives channels[0], and at() throws for a key outside the list.
    // Detach passes a reference of its own to the caller.
    HRESULT GetItem(VARIANT key, IFdtChannel** channel) override {
        *channel = ComPtr<IFdtChannel>(channels.at(key.lVal - 1)).Detach();
        return S_OK;
    }
    void Add(const _bstr_t& path, std::uint32_t flags, const _bstr_t& protocols) {
        const auto channel = MakeComObject<TestChannel>();
        channel->SetChannelProperties({.flags = flags});
        channel->path = path;
        channel->protocols = protocols;
        channels.push_back(ComPtr<IFdtChannel>(channel.Get()));
    }
    // Open to the tests, which empty it to see the list of channels disappear again.
    std::vector<ComPtr<IFdtChannel>> channels;
};

class DtmWithChannels : public BareDtm {
public:
    // Braces mark a text key elsewhere, as in '{KEY}' below. A tag in braces must nevertheless
    // come through unchanged.
    _bstr_t Callback_GetTag() override { return u"{P-101}"; }
    ComPtr<IChannelCollection> OnCreateChannelCollection() override { return channels; }
    // Adds the bus address on behalf of the device-specific part. This is why BusInformation is
    // the first child of DtmDevice as long as no channel is listed.
    void Callback_GetParameterDocument(CDTMParameterDocumentImpl& document) override {
        const auto busInformation = CreateBusInformation(HART);
        busInformation->Parse(u"<BusInformation><SlaveAddress slaveAddress='5'/></BusInformation>");
        document.SetBusInformation(*busInformation);
    }
    // The DTM gets this same collection, so channels added later in a test show up at the next
    // refresh.
    const ComPtr<ComObject<TestChannels>> channels = MakeComObject<TestChannels>();
};

class ParameterDocument : public FrameFixture<DtmWithChannels> {
protected:
    ParameterDocument() {
        // Fills the schema cache that Check validates against.
        GetXMLLoader().CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\Fdt1.2.1", true);
        dtm.SetDeviceType(CDeviceType(u"<t:DtmDeviceType xmlns:t='x-schema:FDTDataTypesSchema.xml'/>", &dtm));
    }
    // Returns an empty string for a valid document and the loader's message otherwise, so that a
    // failed comparison shows the reason.
    static std::string Check(const _bstr_t& text) {
        return GetXMLLoader().IsValid({}, text, true) ? "" : GetXMLLoader().GetLastErrorText().ToUtf8();
    }
    CDTMParameterDocumentImpl& document = dtm.GetParameterDocument();
};

TEST_F(ParameterDocument, TellsTheStateOfItsOwner) {
    dtm.SetDataSetState(DataSetState::InvalidModified);
    const std::string text = document.GetParameters().ToUtf8();
    EXPECT_NE(text.find("fdt:storageState=\"transient\" fdt:dataSetState=\"invalidModified\">"),
              std::string::npos)
        << text;
    EXPECT_EQ(document.GetTag(), u"{P-101}");
    EXPECT_EQ(Check(document.GetXML()), "");

    // With version 1.2.1 the owner's flag for changes in the device reaches the document at the
    // next refresh, and the result must still fit the schema.
    dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    dtm.SetIsModifiedInDevice(true);
    document.GetParameters();
    EXPECT_TRUE(document.IsModifiedInDevice());
    EXPECT_EQ(Check(document.GetXML()), "");
}

TEST_F(ParameterDocument, ListsTheChannels) {
    // Refreshes, validates and then looks the node up anew, so callers see the device element as
    // it is after their latest change.
    const auto getDevice = [&] {
        document.GetParameters();
        EXPECT_EQ(Check(document.GetXML()), "");
        return document.GetDocument()->selectSingleNode(u"//DtmDevice");
    };
    EXPECT_EQ(getDevice()->firstChild()->nodeName(), u"BusInformation");

    dtm.channels->Add(u"SYS/1", 0, {});
    // An apostrophe would end a single-quoted XPath string early, so this path also tries out how
    // channels are looked up.
    dtm.channels->Add(u"it's", CHANNEL_COMMUNICATION | CHANNEL_PROCESS_VALUE, PROTOCOLS);
    // Refreshes once more than needed: a list that was extended instead of rebuilt would now name
    // the channels twice.
    getDevice();
    const std::string references = getDevice()->firstChild()->xml().ToUtf8();
    // The path "SYS/1" appears as idref "1", without its leading part, while "it's" stays whole.
    // The first channel has neither flags nor protocols and so gets no ChannelInformation. The two
    // flags of the second become two ChannelMode elements.
    EXPECT_EQ(
        references.substr(references.find("<fdt:ChannelReference ")),
        "<fdt:ChannelReference idref=\"1\"/><fdt:ChannelReference idref=\"it's\">"
        "<fdt:ChannelInformation><fdt:BusCategories><fdt:BusCategory busCategory=\"1\"/>"
        "<fdt:BusCategory busCategory=\"2\"/></fdt:BusCategories><fdt:ChannelModes>"
        "<fdt:ChannelMode channelMode=\"communication\"/><fdt:ChannelMode channelMode=\"processValue\"/>"
        "</fdt:ChannelModes></fdt:ChannelInformation></fdt:ChannelReference></fdt:ChannelReferences>");

    // A channel that the internal topology lists already is not listed again.
    const XMLDocumentPtr topology = GetXMLLoader().LoadFromString(
        u"<InternalTopology xmlns='x-schema:DTMParameterSchema.xml' "
        u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:ChannelReferences>"
        u"<fdt:ChannelReference idref='1'/></fdt:ChannelReferences></InternalTopology>",
        false, g_nullNamespaceManager);
    // The topology now names channel 1, so of the two channels just "it's" remains in the list
    // directly below DtmDevice.
    getDevice()->appendChild(topology->documentElement());
    EXPECT_EQ(getDevice()->selectNodes(u"fdt:ChannelReferences/fdt:ChannelReference")->length(), 1);

    dtm.channels->channels.clear();
    EXPECT_EQ(getDevice()->firstChild()->nodeName(), u"BusInformation");
    // A channel that cannot tell its path is not skipped; its E_FAIL comes out of GetParameters as
    // an exception.
    dtm.channels->Add({}, 0, {});
    EXPECT_ERROR(document.GetParameters(), ERROR_COM_EXCEPTION, FormatComErrorReport(_com_error(E_FAIL)));
}

TEST_F(ParameterDocument, HoldsWhatComesFromElsewhere) {
    CDTMParameterDocumentImpl other;
    // Before Initialize there is no content at all; called without a text, Initialize loads a
    // built-in document that is valid as it stands.
    EXPECT_EQ(other.GetXML(), u"");
    other.Initialize();
    const _bstr_t builtIn = other.GetXML();
    EXPECT_EQ(Check(builtIn), "");
    EXPECT_EQ(other.GetParameters(), builtIn);
    EXPECT_FALSE(other.HasExportedVariables());
    EXPECT_FALSE(other.IsModifiedInDevice());

    GetLanguageSupport().SetText(u"KEY", u"Text");
    // Loading replaces the key '{KEY}' with its text but leaves the tag '{P-101}' alone. The data
    // set state 'unknown' reads as Default.
    other.Initialize(
        u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
        u"fdt:dataSetState='unknown'><DtmDevice fdt:tag='{P-101}' name='{KEY}'>"
        u"<fdt:ChannelReferences/><ExportedVariables/></DtmDevice></FDT>");
    EXPECT_EQ(other.GetTag(), u"{P-101}");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(other.GetDocument(), u"//DtmDevice/@name"), u"Text");
    EXPECT_EQ(other.GetDataSetState(), DataSetState::Default);
    EXPECT_TRUE(other.HasExportedVariables());

    const auto busInformation = CreateBusInformation(HART);
    busInformation->Parse(u"<BusInformation><SlaveAddress slaveAddress='5'/></BusInformation>");
    other.SetBusInformation(*busInformation);
    // Setting it again must replace the element. There are three children, not four, and
    // BusInformation sits between ChannelReferences and ExportedVariables.
    other.SetBusInformation(*busInformation);
    const XMLNodeListPtr children = other.GetDocument()->selectNodes(u"//DtmDevice/*");
    ASSERT_EQ(children->length(), 3);
    EXPECT_EQ(children->item(1)->nodeName(), u"BusInformation");
    const auto read = busInformation->Clone();
    // The clone first reads a document without bus information, so that the equality below rests
    // on what PassXmlTo hands over.
    read->Parse(u"<FDT/>");
    other.PassXmlTo(*read);
    EXPECT_TRUE(read->IsEqual(*busInformation));

    // A text that cannot be parsed throws and leaves the document empty; the earlier content does
    // not survive.
    EXPECT_ANY_THROW(other.LoadTemplate(u"<FDT>"));
    EXPECT_EQ(other.GetXML(), u"");
}

}  // namespace
