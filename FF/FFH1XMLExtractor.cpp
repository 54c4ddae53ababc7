/*
 * Parses one XML response into a DOM and then answers questions about it with XPath queries on
 * that same document. The constructor registers the prefixes that the queries use and rejects a
 * communication error at once. A caller can then ask for a refusal, which comes back as an empty
 * optional when there is none, or read a positive answer, where mandatory attributes throw and
 * optional ones stay empty. Paths that begin with // take the first match anywhere in the
 * document, so they suit responses that hold a single answer.
 */
#include "FF/FFH1XMLExtractor.h"

#include "foundation/Conversions.h"
#include "foundation/DocumentOutline.h"
#include "foundation/Exception.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// Gives the text back unchanged, so that Find can return plain text through the same kind of
// function pointer as the numeric conversions.
_bstr_t ToText(const _bstr_t& text) {
    return text;
}

// Fixes the base at 10, which turns a two-argument conversion into the one-argument form that Find
// takes.
template <class Number, Number (*CONVERT)(const _bstr_t& text, int base)>
Number ToNumber(const _bstr_t& text) {
    return CONVERT(text, 10);
}
constexpr auto ToInt16 = &ToNumber<std::int16_t, CConversions::to_short>;
constexpr auto ToUInt8 = &ToNumber<std::uint8_t, CConversions::to_byte>;
constexpr auto ToUInt16 = &ToNumber<std::uint16_t, CConversions::to_ushort>;
constexpr auto ToUInt32 = &ToNumber<std::uint32_t, CConversions::to_ulong>;

}  // namespace

CFFH1XMLExtractor::CFFH1XMLExtractor(const _bstr_t& response) {
    // XPath matches a namespace by its URI and not by the prefix that the sender chose. A prefix
    // used in one of the paths below has to be added here first.
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"fdt", u"x-schema:FDTDataTypesSchema.xml");
    namespaces.AddNamespace(u"fftypes", u"x-schema:FdtFFDataTypesSchema.xml");
    namespaces.AddNamespace(u"fms", u"x-schema:FdtFFFmsSchema.xml");
    namespaces.AddNamespace(u"ffh1", u"x-schema:FdtFFH1CommunicationSchema.xml");
    m_document = GetXMLLoader().LoadFromString(response, false, namespaces);
    // Checked here so that no extractor exists for a failed communication: a constructor that
    // throws leaves no object behind.
    if (Has(u"//fdt:CommunicationError"))
        throw CBaseException(CLocation("CFFH1XMLExtractor::CFFH1XMLExtractor"), ERROR_FDT_COMMUNICATION,
                             OutlineDocument(response));
}

bool CFFH1XMLExtractor::Has(const _bstr_t& path) const {
    return CXMLUtilities::HasNode(m_document, path);
}

// Absence is a normal result and gives nullopt. A text that is present goes through convert, even
// an empty one, and an exception from there passes to the caller.
template <class Value>
std::optional<Value> CFFH1XMLExtractor::Find(const _bstr_t& path,
                                             Value (*convert)(const _bstr_t& text)) const {
    const XMLNodePtr node = m_document->selectSingleNode(path);
    return node ? std::optional(convert(node->text())) : std::nullopt;
}

_bstr_t CFFH1XMLExtractor::GetText(std::initializer_list<const OLECHAR*> paths) const {
    _bstr_t missing;
    for (const OLECHAR* path : paths) {
        if (const XMLNodePtr node = m_document->selectSingleNode(path))
            return node->text();
        // Ends up as the last path tried: when //@fftypes:devID and //@devID are both absent, the
        // exception names //@devID.
        missing = path;
    }
    throw CBaseException(CLocation("CFFH1XMLExtractor::GetText"), ERROR_MISSING_ATTRIBUTE_IN_XML, missing);
}

_bstr_t CFFH1XMLExtractor::GetReference() const {
    return GetText({u"//@fftypes:communicationReference"});
}

// ---- Refusals ---------------------------------------------------------------------------------------------

std::optional<CSmStandardResponse> CFFH1XMLExtractor::FindSmStandardResponse() const {
    // The element alone decides whether there is a refusal. Once it is there, all three attributes
    // are mandatory, and a missing one throws instead of giving an empty result.
    if (!Has(u"//ffh1:SmStandardResponse"))
        return {};
    return CSmStandardResponse{GetText({u"//@reasonCode"}), GetText({u"//@fftypes:smServiceID"}),
                               GetReference()};
}

std::optional<CFmsServiceError> CFFH1XMLExtractor::FindFmsServiceError() const {
    if (!Has(u"//fms:FmsServiceError"))
        return {};
    CFmsServiceError error{GetErrorInfo(), {}, GetReference()};
    // With a common error type the index keeps its initial value and is not looked for. Without
    // one it is mandatory.
    if (!Has(u"//fms:CommonErrorType"))
        error.index = ToUInt32(GetText({u"//@fdt:index"}));
    return error;
}

std::optional<CFmsInitiateError> CFFH1XMLExtractor::FindFmsInitiateError() const {
    if (!Has(u"//fms:FmsInitiateError"))
        return {};
    // Absent PDU sizes stay empty optionals, while absent features become an empty text and can't
    // be told from empty ones.
    return CFmsInitiateError{GetErrorInfo(), Find(u"//@maxFmsPduSendingCalled", ToUInt8),
                             Find(u"//@maxFmsPduReceivingCalled", ToUInt8),
                             Find(u"//@fftypes:fmsFeaturesSupported", ToText).value_or(_bstr_t()),
                             GetReference()};
}

bool CFFH1XMLExtractor::IsFmsAbortConfirmed() const {
    // The element has to be tested first: GetText throws when there is no responseType, and &&
    // keeps it from running for other responses.
    return Has(u"//fms:FmsStandardResponse") && GetText({u"//@responseType"}) == u"FmsAbort";
}

CErrorInfo CFFH1XMLExtractor::GetErrorInfo() const {
    CErrorInfo info;
    info.errorClass = ToUInt8(GetText({u"//@errorClass"}));
    info.errorCode = ToUInt8(GetText({u"//@errorCode"}));
    // Stays optional, so that a reported 0 differs from no code at all.
    info.additionalCode = Find(u"//@additionalCode", ToInt16);
    info.additionalDescription = Find(u"//@additionalDescription", ToText).value_or(_bstr_t());
    if (Has(u"//fms:ErrorDescription"))
        info.descriptions = {GetDescription(u"//fms:ErrorDescription/fdt:EnumeratorEntry[0]"),
                             GetDescription(u"//fms:ErrorDescription/fdt:EnumeratorEntry[1]")};
    return info;
}

// The joined paths are temporaries that live until the end of the whole return expression, so the
// pointers from c_str stay valid while GetText uses them.
CEnumeratorEntry CFFH1XMLExtractor::GetDescription(const _bstr_t& entry) const {
    return {ToUInt32(GetText({(entry + u"/@index").c_str()})), GetText({(entry + u"/@name").c_str()}),
            Find(entry + u"/@descriptor", ToText).value_or(_bstr_t())};
}

void CFFH1XMLExtractor::RequireAnswer() const {
    // Only the first child element of the root is compared, not elements deeper in the document.
    const XMLNodePtr response = m_document->documentElement()->selectSingleNode(u"*");
    // The base name has no prefix, so ffh1:SmStandardResponse compares as SmStandardResponse.
    // Without a child the name is empty, equals no refusal and passes, so the reader itself has to
    // notice missing data.
    const _bstr_t name = response ? response->baseName() : _bstr_t();
    for (const OLECHAR* refusal :
         {u"SmStandardResponse", u"FmsServiceError", u"FmsInitiateError", u"FmsStandardResponse", u"Abort"})
        if (name == refusal)
            throw CBaseException(CLocation("CFFH1XMLExtractor::RequireAnswer"), ERROR_UNEXPECTED_RESPONSE,
                                 name);
}

// ---- System Management ------------------------------------------------------------------------------------

template <>
CSmIdentifyResponse CFFH1XMLExtractor::Read() const {
    RequireAnswer();
    CSmIdentifyResponse response{{}, GetReference()};
    for (const XMLNodePtr entry : m_document->selectNodes(u"//ffh1:SmIdentifyResponseEntry")) {
        // Searches from this entry only. GetText with its // paths would give every entry the tag
        // and devID of the first one.
        const auto get = [&](const OLECHAR* attribute) {
            const XMLNodePtr node = entry->selectSingleNode(attribute);
            if (!node)
                throw CBaseException(CLocation("CFFH1XMLExtractor::Read"), ERROR_MISSING_ATTRIBUTE_IN_XML,
                                     attribute);
            return node->text();
        };
        response.entries.push_back({get(u"@fdt:tag"), get(u"@fftypes:devID")});
    }
    return response;
}

template <>
CSmReplyPhysicalDevice CFFH1XMLExtractor::Read() const {
    return {GetText({u"//@fftypes:devID", u"//@devID"})};
}

// The device says how many there are, but only what is there counts.
std::vector<std::uint32_t> CFFH1XMLExtractor::GetIndexList() const {
    std::vector<std::uint32_t> indexes;
    for (const XMLNodePtr index : m_document->selectNodes(u"//fftypes:IndexList/fftypes:Index/@fdt:index"))
        indexes.push_back(ToUInt32(index->text()));
    const _bstr_t count = GetText({u"//@fftypes:listCount", u"//@listCount"});
    // Two Index elements with a listCount of 3 throw, so a shortened list does not pass as
    // complete. An empty list passes only with a listCount of 0.
    if (ToUInt32(count) != indexes.size())
        throw CBaseException(CLocation("CFFH1XMLExtractor::GetIndexList"), ERROR_INVALID_COMMUNICATION_DATA,
                             u"listCount " + count);
    return indexes;
}

void CFFH1XMLExtractor::ReadReply(CSmReplyVFD& reply) const {
    reply.vfdRef = ToUInt32(GetText({u"//@fftypes:vfdRef", u"//@vfdRef"}));
    reply.versionOd = ToInt16(GetText({u"//@fftypes:versionOd"}));
    reply.indexList = GetIndexList();
    reply.moreVCRL = Find(u"//@moreVCRL", CConversions::to_bool);
}

template <>
CSmReplyVFD CFFH1XMLExtractor::Read() const {
    CSmReplyVFD reply;
    ReadReply(reply);
    return reply;
}

template <>
CSmReplyFB CFFH1XMLExtractor::Read() const {
    CSmReplyFB reply;
    ReadReply(reply);
    reply.index = ToUInt32(GetText({u"//@fdt:index"}));
    return reply;
}

// ---- Fieldbus Message Specification -----------------------------------------------------------------------

template <>
CFmsInitiateResponse CFFH1XMLExtractor::Read() const {
    // Refusals carry the reference of the channel, which leads to no device.
    RequireAnswer();
    const _bstr_t reference = GetReference();
    // GetReference already throws for a missing attribute; this catches one that is present but
    // empty.
    if (reference.empty())
        throw CBaseException(CLocation("CFFH1XMLExtractor::Read"), ERROR_UNEXPECTED_RESPONSE,
                             OutlineDocument(m_document->xml()));
    return {reference, Find(u"//@fftypes:versionOd", ToInt16), Find(u"//@profileNumberCalled", ToUInt16),
            Find(u"//@accessProtectionSupportedCalled", CConversions::to_bool),
            Find(u"//@passwordAndAccessGroupsCalled", ToUInt16)};
}

template <>
CFmsReadResponse CFFH1XMLExtractor::Read() const {
    RequireAnswer();
    // Presence decides, not content: a prefixed attribute with an empty text is taken, and the
    // other is not consulted. With neither, the bytes are empty and nothing throws.
    const std::optional<_bstr_t> bytes = Find(u"//@fdt:byteArray", ToText);
    return {bytes ? *bytes : Find(u"//@byteArray", ToText).value_or(_bstr_t())};
}

template <>
CFmsWriteResponse CFFH1XMLExtractor::Read() const {
    // Without the element the type stays empty, which fails the comparison below. Calling GetText
    // regardless could report a missing attribute instead of an unexpected response.
    const _bstr_t type = Has(u"//fms:FmsStandardResponse") ? GetText({u"//@responseType"}) : _bstr_t();
    if (type != u"FmsWrite")
        throw CBaseException(CLocation("CFFH1XMLExtractor::Read"), ERROR_UNEXPECTED_RESPONSE,
                             u"Wrong response code: \r\n" + type);
    return {};
}

template <>
CFmsStatusResponse CFFH1XMLExtractor::Read() const {
    return {GetText({u"//@logicalStatus"}), GetText({u"//@physicalStatus"})};
}

template <>
CFmsIdentifyResponse CFFH1XMLExtractor::Read() const {
    return {GetText({u"//@fdt:vendor"}), GetText({u"//@modelName"}), GetText({u"//@revision"})};
}

template <>
CFmsGetOdResponse CFFH1XMLExtractor::Read() const {
    // Braced initialisers are evaluated from left to right, so both attributes are read before the
    // nested Read calls RequireAnswer. A refusal without moreFollows is therefore reported as a
    // missing attribute.
    return {CConversions::to_bool(GetText({u"//@moreFollows"})),
            ToUInt8(GetText({u"//@numberOfObjectDescriptions"})), Read<CFmsReadResponse>().bytes};
}
