#include "FF/FFH1XMLBuilder.h"
#include "FF/FFH1XMLExtractor.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SchemaTest.h"

namespace {

class FFH1Documents : public SchemaTest {
protected:
    // What stands inside the document, without the blanks between the elements.
    static std::string GetRequest(const _bstr_t& document) {
        EXPECT_EQ(Check(document), "") << document;
        std::string text = document.ToUtf8();
        std::erase_if(text, [](char character) { return character == '\t' || character == '\n'; });
        const std::size_t start = text.find('>', text.find("<FDT")) + 1;
        return text.substr(start, text.rfind("</FDT>") - start);
    }

    static CFFH1XMLExtractor Load(const _bstr_t& response) {
        return CFFH1XMLExtractor(
            u"<FDT xmlns='x-schema:FdtFFH1CommunicationSchema.xml' "
            u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
            u"xmlns:fftypes='x-schema:FdtFFDataTypesSchema.xml' xmlns:fms='x-schema:FdtFFFmsSchema.xml'>" +
            response + u"</FDT>");
    }
};

TEST_F(FFH1Documents, AskWhatTheSchemasAllow) {
    using Builder = CFFH1XMLBuilder;
    const _bstr_t r = u"a<&\"b";
    const std::string reference = "fftypes:communicationReference=\"a&lt;&amp;&quot;b\"";
    const CDataLinkAddress address{65535, 255, 0};
    const std::string addressed = "<fftypes:DataLinkAddress linkId=\"65535\" nodeId=\"255\" selector=\"0\"/>";
    const auto initiate = [&](FmsConnectKind kind) {
        return Builder::FmsInitiate({.kind = kind,
                                     .communicationReference = r,
                                     .pdTag = u"V-1",
                                     .address = address,
                                     .vfdTag = u"VFD"});
    };
    const auto initiated = [&](const std::string& option, const std::string& tag) {
        return "<fms:FmsInitiateRequest connectOption=\"" + option + "\" " + reference + " fdt:tag=\"V-1\">" +
               addressed + "<fftypes:VfdTag vfdTag=\"" + tag + "\"/></fms:FmsInitiateRequest>";
    };
    const auto object = [](const std::string& inner) {
        return "<fms:AccessSpecificationVar><fftypes:Index fdt:index=\"" + inner +
               "\"/></fms:AccessSpecificationVar>";
    };
    const auto described = [&](const std::string& all, const std::string& inner) {
        return "<fms:FmsGetOdRequest " + reference + " allAttributes=\"" + all +
               "\" startFlag=\"0\"><fms:AccessSpecificationOd><" + inner +
               "/></fms:AccessSpecificationOd></fms:FmsGetOdRequest>";
    };
    const std::pair<_bstr_t, std::string> requests[] = {
        {Builder::ConnectRequest(), "<ConnectRequest/>"},
        {Builder::DisconnectRequest(r), "<DisconnectRequest " + reference + "/>"},
        {Builder::Abort(r), "<Abort " + reference + "/>"},
        {Builder::SmIdentifyRequest(r, address),
         "<SmIdentifyRequest " + reference + ">" + addressed + "</SmIdentifyRequest>"},
        {Builder::SmFindTagQuery(r, address, CSmQueryPhysicalDevice{u"V-1"}),
         "<SmFindTagQuery " + reference + ">" + addressed +
             "<SmQueryPhysicalDevice fdt:tag=\"V-1\"/></SmFindTagQuery>"},
        {Builder::SmFindTagQuery(r, address, CSmQueryVFD{u"V-1", u"VFD"}),
         "<SmFindTagQuery " + reference + ">" + addressed +
             "<SmQueryVFD fdt:tag=\"V-1\" fftypes:vfdTag=\"VFD\"/></SmFindTagQuery>"},
        {Builder::SmFindTagQuery(r, address, CSmQueryFB{u"AO", {}}),
         "<SmFindTagQuery " + reference + ">" + addressed + "<SmQueryFB fdt:tag=\"AO\"/></SmFindTagQuery>"},
        {Builder::SmFindTagQuery(r, address, CSmQueryFB{u"AO", 0}),
         "<SmFindTagQuery " + reference + ">" + addressed +
             "<SmQueryFB fdt:tag=\"AO\" elementID=\"0\"/></SmFindTagQuery>"},
        {initiate(FmsConnectKind::NmaAccess), initiated("NMAAccess", "")},
        {initiate(FmsConnectKind::VcrSelector), initiated("VCRSelector", "")},
        {initiate(FmsConnectKind::VcrSelectorForTag), initiated("VCRSelector", "VFD")},
        {initiate(FmsConnectKind::FbapConnect), initiated("FBAPConnect", "")},
        {Builder::FmsAbort(r),
         "<fms:FmsAbortRequest " + reference + " abortIdentifier=\"FMSUSER\" abortReason=\"0\"/>"},
        {Builder::FmsStatus(r), "<fms:FmsStatusRequest " + reference + "/>"},
        {Builder::FmsIdentify(r), "<fms:FmsIdentifyRequest " + reference + "/>"},
        {Builder::FmsRead(r, {u"VFD", 4294967295}),
         "<fms:FmsReadRequest " + reference + ">" + object("4294967295") + "</fms:FmsReadRequest>"},
        {Builder::FmsRead(r, {u"VFD", 501, 2}),
         "<fms:FmsReadRequest " + reference + ">" + object("501") +
             "<fftypes:SubIndex subIndex=\"2\"/></fms:FmsReadRequest>"},
        {Builder::FmsWrite(r, {u"VFD", 501}, u"12AB"),
         "<fms:FmsWriteRequest " + reference + ">" + object("501") +
             "<fdt:CommunicationData byteArray=\"12AB\"/></fms:FmsWriteRequest>"},
        {Builder::FmsWrite(r, {u"VFD", 501, 255}, u"12AB"),
         "<fms:FmsWriteRequest " + reference + ">" + object("501") +
             "<fftypes:SubIndex subIndex=\"255\"/><fdt:CommunicationData "
             "byteArray=\"12AB\"/></fms:FmsWriteRequest>"},
        {Builder::FmsGetOd(r, {u"VFD", 7}), described("1", "fftypes:Index fdt:index=\"7\"")},
        {Builder::FmsGetOd(r, {u"VFD", 0, true, false}), described("0", "fms:StartIndex fdt:index=\"0\"")},
        {Builder::FmsGetOd(
             r, {.vfdTag = u"VFD", .name = CFmsGetOdRequest::Name{FmsNameKind::ProgramInvocation, u"P"}}),
         described("1", "fms:PiName fdt:name=\"P\"")},
    };
    for (const auto& [document, content] : requests)
        EXPECT_EQ(GetRequest(document), content);
}

TEST_F(FFH1Documents, ReadWhyTheDeviceRefuses) {
    const auto error = Load(
                           u"<fms:FmsServiceError fftypes:communicationReference='r' errorClass='200' "
                           u"errorCode='7' additionalCode='-3' additionalDescription='d' fdt:index='501'>"
                           u"<fms:ErrorDescription><fdt:EnumeratorEntry index='6' name='access'/>"
                           u"<fdt:EnumeratorEntry index='7' name='no object' descriptor='gone'/>"
                           u"</fms:ErrorDescription></fms:FmsServiceError>")
                           .FindFmsServiceError();
    ASSERT_TRUE(error && error->errorInfo.descriptions);
    EXPECT_EQ(error->errorInfo.errorClass, 200);
    EXPECT_EQ(error->errorInfo.errorCode, 7);
    EXPECT_EQ(error->errorInfo.additionalCode, -3);
    EXPECT_EQ(error->errorInfo.descriptions->errorClass.name, u"access");
    EXPECT_EQ(error->errorInfo.descriptions->errorCode.descriptor, u"gone");
    EXPECT_EQ(error->index, 501u);

    const auto common = Load(
                            u"<fms:FmsServiceError fftypes:communicationReference='r' errorClass='1' "
                            u"errorCode='0'><fms:CommonErrorType/></fms:FmsServiceError>")
                            .FindFmsServiceError();
    ASSERT_TRUE(common);
    EXPECT_FALSE(common->index || common->errorInfo.additionalCode || common->errorInfo.descriptions);
}

// A component may write the main namespace with a prefix; the refusal must not pass for an answer.
TEST_F(FFH1Documents, FindARefusalWhateverItsPrefix) {
    const CFFH1XMLExtractor response(
        u"<h:FDT xmlns:h='x-schema:FdtFFH1CommunicationSchema.xml' "
        u"xmlns:f='x-schema:FdtFFDataTypesSchema.xml'><h:SmStandardResponse f:communicationReference='r' "
        u"reasonCode='remoteErrorPDTagMatch' f:smServiceID='SmIdentify'/></h:FDT>");
    EXPECT_EQ(response.FindSmStandardResponse().value().reasonCode, u"remoteErrorPDTagMatch");
}

TEST_F(FFH1Documents, ReadTheIndexesOfATag) {
    const _bstr_t start =
        u"<SmFindTagReply fftypes:vfdRef='2' vfdRef='9' fftypes:versionOd='-1' "
        u"fdt:index='477' fftypes:listCount=";
    const _bstr_t list =
        u"<fftypes:IndexList><fftypes:Index fdt:index='302'/><fftypes:Index "
        u"fdt:index='303'/></fftypes:IndexList></SmFindTagReply>";
    const auto reply = Load(start + u"'2' moreVCRL='false'>" + list).Read<CSmReplyFB>();
    EXPECT_EQ(reply.vfdRef, 2u);
    EXPECT_EQ(reply.versionOd, -1);
    EXPECT_EQ(reply.index, 477u);
    EXPECT_EQ(reply.indexList, (std::vector<std::uint32_t>{302, 303}));
    EXPECT_EQ(reply.moreVCRL, false);
    EXPECT_FALSE(Load(start + u"'2'>" + list).Read<CSmReplyVFD>().moreVCRL);
    EXPECT_ERROR(Load(start + u"'4000000000'>" + list).Read<CSmReplyVFD>(), ERROR_INVALID_COMMUNICATION_DATA,
                 u"listCount 4000000000");
}

TEST_F(FFH1Documents, ConfirmNothingThatTheDeviceHasNotConfirmed) {
    const auto answer = [](const _bstr_t& type) {
        return Load(u"<fms:FmsStandardResponse responseType='" + type + u"'/>");
    };
    EXPECT_TRUE(answer(u"FmsAbort").IsFmsAbortConfirmed());
    EXPECT_FALSE(answer(u"garbage").IsFmsAbortConfirmed());
    EXPECT_FALSE(Load(u"<DisconnectResponse/>").IsFmsAbortConfirmed());
    answer(u"FmsWrite").Read<CFmsWriteResponse>();
    EXPECT_ERROR(answer(u"FmsAbort").Read<CFmsWriteResponse>(), ERROR_UNEXPECTED_RESPONSE,
                 u"Wrong response code: \r\nFmsAbort");
    EXPECT_ERROR(Load(u"<fms:FmsReadResponse/>").Read<CFmsWriteResponse>(), ERROR_UNEXPECTED_RESPONSE,
                 u"Wrong response code: \r\n");
    for (const OLECHAR* response :
         {u"<fms:FmsServiceError fftypes:communicationReference='channel' errorClass='1' errorCode='0'>"
          u"<fms:CommonErrorType/></fms:FmsServiceError>",
          u"<SmStandardResponse fftypes:communicationReference='channel' "
          u"reasonCode='errorDLLSendingQueueFull' "
          u"fftypes:smServiceID='SmIdentify'/>",
          u"<fms:FmsInitiateResponse fftypes:communicationReference=''/>"})
        EXPECT_THROW(Load(response).Read<CFmsInitiateResponse>(), CBaseException) << _bstr_t(response);
}

TEST_F(FFH1Documents, RefuseWhatIsMissingOrNoSuchNumber) {
    const auto describe = [](const _bstr_t& count) {
        return Load(u"<fms:FmsGetOdResponse moreFollows='1'" + count + u"/>").Read<CFmsGetOdResponse>();
    };
    EXPECT_EQ(describe(u" numberOfObjectDescriptions='255'").numberOfObjectDescriptions, 255);
    EXPECT_ERROR(describe(u""), ERROR_MISSING_ATTRIBUTE_IN_XML, u"//@numberOfObjectDescriptions");
    EXPECT_THROW(describe(u" numberOfObjectDescriptions='300'"), std::exception);
}

}  // namespace
