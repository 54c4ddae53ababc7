// What a channel is: its id, its parameters and its protocols.
#include "fdt/Channel.h"

#include "fdt/ChannelCall.h"
#include "fdt/DataSetChange.h"
#include "foundation/Conversions.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* emptyParameters =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTBasicChannelParameterSchema.xml' "
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><FDTChannelType><fdt:VersionInformation name=''/>"
    u"</FDTChannelType><FDTBasicChannel fdt:tag='CHANNEL_TAG' fdt:id='CHANNEL_ID'/></FDT>";
constexpr const OLECHAR* emptyProtocols =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMProtocolsSchema.xml' "
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:BusCategories></fdt:BusCategories></FDT>";
constexpr const OLECHAR* emptyFailSafeData =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTFailSafeDataSchema.xml' "
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'/>";

// They fit the parameters of every protocol.
constexpr const OLECHAR* idPath = u"/FDT/*/@fdt:id";
constexpr const OLECHAR* tagPath = u"/FDT/*/@fdt:tag";
constexpr const OLECHAR* protectionPath = u"/FDT/*/@protectedByChannelAssignment";
constexpr const OLECHAR* applicationTagPath = u"//@frameApplicationTag";

constexpr const OLECHAR* tagProperty = u"tag";
constexpr const OLECHAR* protectionProperty = u"protectedByChannelAssignment";
constexpr const OLECHAR* applicationTagProperty = u"frameApplicationTag";

XMLDocumentPtr LoadTemplate(const OLECHAR* text) {
    return GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
}

constexpr HRESULT ResultOf(ErrorCode code) {
    return MakeResult(0x80040000 + code);
}

}  // namespace

CChannel::CChannel()
    : m_parameters(LoadTemplate(emptyParameters)), m_protocols(LoadTemplate(emptyProtocols)) {}

// ---- Parameters -------------------------------------------------------------------------------------------

_bstr_t CChannel::MakePropertyKey(const _bstr_t& property) const {
    return u"ChannelProperty::" + m_channelId + u"::" + property;
}

CRepository& CChannel::GetRepository() const {
    return m_properties.owner->GetPersistenceManager().GetRepository();
}

XMLDocumentPtr CChannel::ValidateChannelParameters(const _bstr_t& text, bool validate) {
    XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, validate, g_nullNamespaceManager);
    const _bstr_t tag = CXMLUtilities::GetNodeValue(document, tagPath);
    if (CStringUtilities::Contains(tag, u"/"))
        throw CBaseException(CLocation("CChannel::ValidateChannelParameters"), ERROR_INVALID_CHARACTER_IN_TAG,
                             tag);
    return document;
}

void CChannel::StoreChannelProperties(const XMLDocumentPtr& document) {
    const auto store = [&](const OLECHAR* property, const _bstr_t& value) {
        GetRepository().SetItem(MakePropertyKey(property), value);
    };
    const _bstr_t protection = CXMLUtilities::GetNodeValue(document, protectionPath);
    const _bstr_t applicationTag = CXMLUtilities::GetNodeValue(document, applicationTagPath);
    const bool isProcessValue = (m_properties.flags & CHANNEL_PROCESS_VALUE) != 0;
    // A wrong value fails before anything is stored.
    const bool isProtected = isProcessValue && CConversions::to_bool(protection);

    store(tagProperty, CXMLUtilities::GetNodeValue(document, tagPath));
    if (isProcessValue && !protection.empty())
        store(protectionProperty, isProtected ? u"1" : u"0");
    if (isProcessValue && !applicationTag.empty())
        store(applicationTagProperty, applicationTag);
}

void CChannel::ApplyStoredProperties(const XMLDocumentPtr& document) {
    const auto apply = [&](const OLECHAR* property, const OLECHAR* path) {
        CXMLUtilities::SetNodeValue(document, path,
                                    GetRepository().GetItem(MakePropertyKey(property)).ToText());
    };
    apply(tagProperty, tagPath);
    if ((m_properties.flags & CHANNEL_PROCESS_VALUE) == 0)
        return;
    // Documents need not have had these.
    CatchFailure("CChannel::ApplyStoredProperties", [&] { apply(protectionProperty, protectionPath); });
    CatchFailure("CChannel::ApplyStoredProperties",
                 [&] { apply(applicationTagProperty, applicationTagPath); });
}

_bstr_t CChannel::GetParameterText() {
    CXMLUtilities::SetNodeValue(m_parameters, idPath, m_channelId);
    ApplyStoredProperties(m_parameters);
    return m_parameters->xml();
}

HRESULT CChannel::SetParameterXML(BSTR document) {
    if (m_channelId.empty())
        return ResultOf(ERROR_NOT_INITIALIZED);
    if (Ask<IChannelConfiguration>(*this, &IChannelConfiguration::IsChannelProtected).value)
        return ResultOf(ERROR_CHANNEL_PROTECTED);
    return Answer(
        {.location = "CChannel::SetParameterXML", .failure = ResultOf(ERROR_INVALID_XML_FORMAT)}, [&] {
            const XMLDocumentPtr parameters = ValidateChannelParameters(_bstr_t::FromBSTR(document), false);
            StoreChannelProperties(parameters);
            m_parameters = parameters;
        });
}

HRESULT CChannel::GetParameterXML(BSTR* document) {
    const HRESULT answer = Answer({.location = "CChannel::GetParameterXML"}, document, [&](_bstr_t& text) {
        if (!m_channelId.empty())
            text = GetParameterText();
    });
    return SUCCEEDED(answer) && m_channelId.empty() ? ResultOf(ERROR_NOT_INITIALIZED) : answer;
}

HRESULT CChannel::IsChannelProtected(VARIANT_BOOL* result) {
    return Answer({.location = "CChannel::IsChannelProtected"}, result, [&](bool& isProtected) {
        if ((m_properties.flags & CHANNEL_PROCESS_VALUE) != 0)
            isProtected =
                CConversions::to_bool(GetRepository().GetItem(MakePropertyKey(protectionProperty)).ToText());
    });
}

HRESULT CChannel::GetChannelFlags(std::uint32_t* flags) {
    if (flags == nullptr)
        return E_POINTER;
    *flags = m_properties.flags;
    return S_OK;
}

HRESULT CChannel::GetChannelId(BSTR* id) {
    return Answer({.location = "CChannel::GetChannelId"}, id, [&](_bstr_t& text) { text = m_channelId; });
}

HRESULT CChannel::SetChannelId(BSTR id) {
    const CLocation here("CChannel::SetChannelId");
    return Answer({.location = here}, [&] {
        const _bstr_t channelId = _bstr_t::FromBSTR(id);
        if (channelId == m_channelId)
            return;
        if (!m_channelId.empty()) {
            GetLogger().Log(LOG_LEVEL_WARNING, m_properties.owner->GetTag(), here,
                            u"Channel ID ignored. Already set!", channelId);
            return;
        }
        CXMLUtilities::SetNodeValue(m_parameters, idPath, channelId);
        m_channelId = CXMLUtilities::GetNodeValue(m_parameters, idPath);
        StoreChannelProperties(m_parameters);
    });
}

HRESULT CChannel::GetChannelTag(BSTR* tag) {
    return Answer({.location = "CChannel::GetChannelTag"}, tag, [&](_bstr_t& text) {
        text = GetRepository().GetItem(MakePropertyKey(tagProperty)).ToText();
    });
}

HRESULT CChannel::SetChannelTag(BSTR tag) {
    return Answer({.location = "CChannel::SetChannelTag"},
                  [&] { GetRepository().SetItem(MakePropertyKey(tagProperty), _bstr_t::FromBSTR(tag)); });
}

HRESULT CChannel::GetChannelPath(BSTR* path) {
    return Answer(
        {.location = "CChannel::GetChannelPath", .condition = DTMCondition::IFdtChannel}, path,
        [&](_bstr_t& text) { text = JoinWithSlash(m_properties.owner->GetSystemTag(), m_channelId); });
}

HRESULT CChannel::GetChannelParameters(BSTR, BSTR protocolId, BSTR* document) {
    const CLocation here("CChannel::GetChannelParameters");
    return Answer({.location = here, .condition = DTMCondition::IFdtChannel}, document, [&](_bstr_t& text) {
        const _bstr_t protocol = _bstr_t::FromBSTR(protocolId);
        if (m_properties.topologyHandler != nullptr)
            text = m_properties.topologyHandler->GetChannelParameters(m_channelId, protocol);
        if (CStringUtilities::IsEqual(text, u"UNSUPPORTED", true)) {
            text = {};
            return;
        }
        if (!text.empty())
            return;
        if (IsProtocolSupported(protocol)) {
            text = GetParameterText();
            return;
        }
        GetLogger().Log(LOG_LEVEL_WARNING, m_properties.owner->GetTag(), here,
                        u"Protocol is not supported. Did you forget to call AddSupportedProtocol()?",
                        protocol);
        const XMLDocumentPtr basic = LoadTemplate(emptyParameters);
        ApplyStoredProperties(basic);
        CXMLUtilities::SetNodeValue(basic, idPath, m_channelId);
        text = basic->xml();
    });
}

HRESULT CChannel::SetChannelParameters(BSTR, BSTR protocolId, BSTR document, VARIANT_BOOL* result) {
    const CLocation here("CChannel::SetChannelParameters");
    const HRESULT answer =
        Answer({.location = here, .condition = DTMCondition::IFdtChannel}, result, [&](bool& accepted) {
            TakeChannelParameters(_bstr_t::FromBSTR(protocolId), _bstr_t::FromBSTR(document));
            accepted = true;
        });
    if (SUCCEEDED(answer) && *result != VARIANT_TRUE && m_properties.owner != nullptr)
        m_properties.owner->SignalError(
            CBaseException({}, ERROR_CHANNEL_PARAMETERS_NOT_ACCEPTED).GetMessage());
    return answer;
}

// The channel's own document gets the new properties when it is next asked for.
void CChannel::TakeChannelParameters(const _bstr_t& protocolId, const _bstr_t& text) {
    const CLocation here("CChannel::SetChannelParameters");
    CDTMBase& owner = *m_properties.owner;
    CDataSetChange change(owner.GetPersistenceManager(), owner, CDataSetChange::Origin::Frame);
    const XMLDocumentPtr document = ValidateChannelParameters(text, true);
    const _bstr_t id = CXMLUtilities::GetNodeValue(document, idPath);
    if (id != m_channelId)
        throw CBaseException(here, ERROR_INVALID_XML_FORMAT, id);
    IChannelTopologyHandler* const handler = m_properties.topologyHandler;
    if (handler != nullptr && !handler->SetChannelParameters(m_channelId, protocolId, text))
        throw CBaseException(here, ERROR_CHANNEL_PARAMETERS_NOT_ACCEPTED, m_channelId);
    if (!IsProtocolSupported(protocolId))
        throw CBaseException(here, ERROR_PROTOCOL_NOT_SUPPORTED, protocolId);
    const CRepository::Items former = GetRepository().GetItems();
    StoreChannelProperties(document);
    change.Store([&] { GetRepository().AddStoredItems(former); });
}

// ---- Protocols --------------------------------------------------------------------------------------------

HRESULT CChannel::GetSupportedProtocolsXML(BSTR* protocols) {
    const CLocation here("CChannel::GetSupportedProtocolsXML");
    bool hasProtocols = true;
    const HRESULT answer = Answer({.location = here}, protocols, [&](_bstr_t& text) {
        hasProtocols = CXMLUtilities::HasNode(m_protocols, u"//fdt:BusCategory");
        if (!hasProtocols)
            return;
        text = m_protocols->xml();
        GetXMLLoader().Validate(here, text, true);
    });
    return hasProtocols ? answer : ResultOf(ERROR_NOT_INITIALIZED);
}

HRESULT CChannel::AddSupportedProtocol(BSTR protocolId, BSTR protocolName) {
    return Answer({.location = "CChannel::AddSupportedProtocol"}, [&] {
        const XMLElementPtr category = m_protocols->createElement(u"fdt:BusCategory");
        category->setAttribute(u"busCategory", _bstr_t::FromBSTR(protocolId));
        category->setAttribute(u"busCategoryName", _bstr_t::FromBSTR(protocolName));
        const XMLElementPtr entry = m_protocols->createElement(u"fdt:CommunicationTypeEntry");
        entry->setAttribute(u"communicationType", FdtCommunicationTypeToString(COMMUNICATION_SUPPORTED));
        category->appendChild(entry);
        m_protocols->selectSingleNode(u"//fdt:BusCategories")->appendChild(category);
    });
}

bool CChannel::IsProtocolSupported(const _bstr_t& protocolId) {
    const _bstr_t protocols =
        Ask<IChannelConfiguration>(*this, &IChannelConfiguration::GetSupportedProtocolsXML).value;
    if (protocols.empty())
        return false;
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(protocols, true, g_nullNamespaceManager);
    for (const XMLNodePtr category : document->selectNodes(u"//@busCategory")) {
        if (CStringUtilities::IsEqual(category->text(), protocolId, true))
            return true;
    }
    return false;
}

// ---- Fail-safe data: the channels have none ---------------------------------------------------------------

HRESULT CChannel::SetFailSafeData(BSTR, VARIANT_BOOL* result) {
    return Answer({.location = "CChannel::SetFailSafeData", .condition = DTMCondition::IFdtFunctionBlockData},
                  result, [](bool&) {});
}

HRESULT CChannel::GetFailSafeData(BSTR, BSTR* document) {
    return Answer({.location = "CChannel::GetFailSafeData", .condition = DTMCondition::IFdtFunctionBlockData},
                  document, [](_bstr_t& text) { text = emptyFailSafeData; });
}
