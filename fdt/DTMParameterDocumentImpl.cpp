#include "fdt/DTMParameterDocumentImpl.h"

#include "fdt/CompanionInterfaces.h"
#include "fdt/DTMBaseImpl.h"
#include "foundation/Conversions.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/ComCall.h"

namespace {

constexpr const OLECHAR* TEMPLATE =
    u"<?xml version='1.0' ?>\n"
    u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
    u"fdt:storageState='persistent' fdt:dataSetState='default'>\n"
    u"<fdt:DtmDeviceType/>\n"
    u"<DtmDevice fdt:tag=''/>\n"
    u"</FDT>";

constexpr const OLECHAR* TAG = u"//FDT/DtmDevice/@fdt:tag";
constexpr const OLECHAR* STORAGE_STATE = u"//FDT/@fdt:storageState";
constexpr const OLECHAR* DATA_SET_STATE = u"//FDT/@fdt:dataSetState";
constexpr const OLECHAR* MODIFIED_IN_DEVICE = u"//FDT/@fdt:modifiedInDevice";

struct ChannelModeName {
    ChannelFlags flag;
    const OLECHAR* name;
};
constexpr ChannelModeName CHANNEL_MODES[] = {{CHANNEL_COMMUNICATION, u"communication"},
                                             {CHANNEL_MODULE_SLOT, u"moduleSlot"},
                                             {CHANNEL_PROCESS_VALUE, u"processValue"}};

XMLElementPtr CreateElement(const XMLDocumentPtr& document, const _bstr_t& name) {
    return document->createNode(NODE_ELEMENT, name, u"x-schema:FDTDataTypesSchema.xml")->asElement();
}

XMLElementPtr AppendElement(const XMLElementPtr& parent, const _bstr_t& name) {
    return parent->appendChild(CreateElement(parent->ownerDocument(), name))->asElement();
}

// Queries match names as they are written. Others may write the same namespaces under other prefixes.
struct UsualPrefix {
    const OLECHAR* namespaceURI;
    const OLECHAR* prefix;
};
constexpr UsualPrefix USUAL_PREFIXES[] = {{u"x-schema:DTMParameterSchema.xml", u""},
                                          {u"x-schema:FDTDataTypesSchema.xml", u"fdt:"},
                                          {u"x-schema:FdtFFH1ManagementSchema.xml", u""},
                                          {u"x-schema:FdtFFDataTypesSchema.xml", u"fftypes:"}};

_bstr_t GetUsualName(const XMLNodePtr& node) {
    const _bstr_t uri = node->namespaceURI();
    for (const UsualPrefix& usual : USUAL_PREFIXES) {
        if (uri == usual.namespaceURI)
            return usual.prefix + node->baseName();
    }
    return node->nodeName();
}

bool HasUsualNames(const XMLNodePtr& node) {
    if (GetUsualName(node) != node->nodeName())
        return false;
    for (const XMLNodePtr& attribute : node->attributes()) {
        if (!HasUsualNames(attribute))
            return false;
    }
    for (const XMLNodePtr child : node->childNodes()) {
        if (child->nodeType() == NODE_ELEMENT && !HasUsualNames(child))
            return false;
    }
    return true;
}

XMLElementPtr CopyWithUsualNames(const XMLNodePtr& element, const XMLDocumentPtr& target) {
    const auto create = [&](const XMLNodePtr& node) {
        return target->createNode(node->nodeType(), GetUsualName(node), node->namespaceURI());
    };
    const XMLElementPtr copy = create(element)->asElement();
    for (const XMLNodePtr& attribute : element->attributes()) {
        if (attribute->nodeName().str().starts_with(u"xmlns"))
            continue;
        const XMLNodePtr added = create(attribute);
        added->setNodeValue(attribute->text());
        copy->setAttributeNode(added);
    }
    for (const XMLNodePtr child : element->childNodes())
        copy->appendChild(child->nodeType() == NODE_ELEMENT ? CopyWithUsualNames(child, target)
                                                            : child->cloneNode(true));
    return copy;
}

// A channel that does not answer must not be taken for one that has nothing to say.
template <class I, class Out>
auto AskOrThrow(const ComPtr<I>& object, HRESULT (I::*method)(Out*)) {
    auto answer = Ask(*object, method);
    ThrowIfFailed(answer.result);
    return answer.value;
}

bool HasChannelReference(const XMLDocumentPtr& document, const _bstr_t& channelId) {
    for (const XMLNodePtr reference : document->selectNodes(u"//fdt:ChannelReference")) {
        if (CXMLUtilities::GetAttributeValue(reference, {}, u"idref") == channelId)
            return true;
    }
    return false;
}

void AddBusCategories(const XMLElementPtr& information, const _bstr_t& protocols) {
    const XMLNodeListPtr categories = GetXMLLoader()
                                          .LoadFromString(protocols, true, g_nullNamespaceManager)
                                          ->selectNodes(u"//fdt:BusCategory");
    if (categories->length() == 0)
        return;
    const XMLElementPtr target = AppendElement(information, u"fdt:BusCategories");
    for (const XMLNodePtr category : categories)
        AppendElement(target, u"fdt:BusCategory")
            ->setAttribute(u"busCategory", CXMLUtilities::GetAttributeValue(category, {}, u"busCategory"));
}

void AddChannelInformation(const XMLElementPtr& reference, const ComPtr<IFdtChannel>& channel) {
    const auto configuration = QueryOptional<IChannelConfiguration>(channel);
    if (!configuration)
        return;
    const std::uint32_t flags = AskOrThrow(configuration, &IChannelConfiguration::GetChannelFlags);
    const _bstr_t protocols = AskOrThrow(configuration, &IChannelConfiguration::GetSupportedProtocolsXML);
    if (protocols.empty())
        return;
    const XMLElementPtr information = AppendElement(reference, u"fdt:ChannelInformation");
    AddBusCategories(information, protocols);
    const XMLElementPtr modes = AppendElement(information, u"fdt:ChannelModes");
    for (const ChannelModeName& mode : CHANNEL_MODES) {
        if ((flags & mode.flag) != 0)
            AppendElement(modes, u"fdt:ChannelMode")->setAttribute(u"channelMode", mode.name);
    }
}

}  // namespace

void CDTMParameterDocumentImpl::Initialize(const _bstr_t& text) {
    LoadTemplate(text.empty() ? TEMPLATE : text);
}

void CDTMParameterDocumentImpl::TakeDocument(const XMLDocumentPtr& document) {
    using enum CTranslator::UnknownKeys;
    CTranslator().TranslateAttributeValues(document, m_owner != nullptr ? Mark : Keep);
    m_document = document;
    if (m_owner != nullptr || HasUsualNames(document->documentElement()))
        return;
    m_document = CreateDOMDocument();
    m_document->appendChild(CopyWithUsualNames(document->documentElement(), m_document));
}

void CDTMParameterDocumentImpl::LoadTemplate(const _bstr_t& text) {
    WithLocation("CDTMParameterDocumentImpl::LoadTemplate", [&] {
        m_document = nullptr;
        TakeDocument(GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager));
    });
}

void CDTMParameterDocumentImpl::LoadTemplateFromFile(const _bstr_t& path) {
    WithLocation("CDTMParameterDocumentImpl::LoadTemplateFromFile", [&] {
        m_document = nullptr;
        TakeDocument(GetXMLLoader().LoadFromFile(path, false, g_nullNamespaceManager));
    });
}

_bstr_t CDTMParameterDocumentImpl::GetXML() const {
    return m_document ? m_document->xml() : _bstr_t();
}

_bstr_t CDTMParameterDocumentImpl::GetTag() const {
    return CXMLUtilities::GetNodeValue(m_document, TAG);
}

void CDTMParameterDocumentImpl::SetTag(const _bstr_t& tag) {
    CXMLUtilities::SetNodeValue(m_document, TAG, tag);
}

DataSetState CDTMParameterDocumentImpl::GetDataSetState() const {
    return DataSetState{FdtDataSetStateFromString(CXMLUtilities::GetNodeValue(m_document, DATA_SET_STATE))};
}

void CDTMParameterDocumentImpl::SetDataSetState(DataSetState state) {
    const _bstr_t text = FdtDataSetStateToString(static_cast<std::int32_t>(state));
    CXMLUtilities::SetNodeValue(m_document, DATA_SET_STATE, text);
}

bool CDTMParameterDocumentImpl::IsModifiedInDevice() const {
    return CConversions::to_bool(CXMLUtilities::GetNodeValue(m_document, MODIFIED_IN_DEVICE));
}

void CDTMParameterDocumentImpl::SetModifiedInDevice(bool modified) {
    if (m_document)
        CXMLUtilities::SetAttributeValue(m_document, u"//FDT", u"fdt:modifiedInDevice",
                                         CConversions::to_string(modified));
}

bool CDTMParameterDocumentImpl::HasExportedVariables() const {
    return static_cast<bool>(m_document->selectSingleNode(u"/FDT/DtmDevice/ExportedVariables"));
}

void CDTMParameterDocumentImpl::SetBusInformation(CBusInformation& busInformation) {
    const XMLNodePtr information = busInformation.GetClonedNode();
    if (!information)
        return;
    const XMLNodePtr device = m_document->selectSingleNode(u"//DtmDevice");
    if (!device)
        throw _com_error(E_POINTER);
    if (const XMLNodePtr old = m_document->selectSingleNode(u"//BusInformation"))
        CXMLUtilities::RemoveXMLElement(old);
    CXMLUtilities::InsertElementInOrder(device, information, {u"fdt:ChannelReferences"});
}

void CDTMParameterDocumentImpl::PassXmlTo(CBusInformation& busInformation) const {
    busInformation.Parse(GetXML());
}

// ---- The owner's document ---------------------------------------------------------------------------------

_bstr_t CDTMParameterDocumentImpl::GetParameters() {
    return WithLocation("CDTMParameterDocumentImpl::GetParameters", [&] {
        FillTemplate();
        return GetXML();
    });
}

void CDTMParameterDocumentImpl::FillTemplate() {
    if (m_owner == nullptr)
        return;
    const CLocation here("CDTMParameterDocumentImpl::FillTemplate");
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, here, {}, {});
    if (!m_document)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    WithLocation(here, [&] {
        SetTag(m_owner->GetCallback().Callback_GetTag());
        CXMLUtilities::SetNodeValue(
            m_document, STORAGE_STATE,
            m_owner->GetPersistenceManager().IsDirty() ? u"transient" : u"persistent");
        SetDataSetState(m_owner->GetDataSetState());
        FillDeviceType();
        FillChannels();
        if (m_owner->GetFdtVersion() >= FdtVersion::Fdt_1_2_1)
            SetModifiedInDevice(m_owner->IsModifiedInDevice());
        m_owner->GetCallback().Callback_GetParameterDocument(*this);
    });
}

void CDTMParameterDocumentImpl::FillDeviceType() {
    WithLocation("CDTMParameterDocumentImpl::FillDeviceType", [&] {
        const XMLNodePtr deviceType = m_owner->GetDeviceType().GetNode();
        const XMLNodePtr root = m_document->selectSingleNode(u"//FDT");
        // The frame may have written the one before under another prefix.
        for (const XMLNodePtr child : root->childNodes()) {
            if (child->baseName() == u"DtmDeviceType")
                root->removeChild(child);
        }
        CXMLUtilities::InsertChildNode(root, deviceType, false, true);
    });
}

void CDTMParameterDocumentImpl::FillChannels() {
    WithLocation("CDTMParameterDocumentImpl::FillChannels", [&] {
        if (const XMLNodePtr old = m_document->selectSingleNode(u"//DtmDevice/fdt:ChannelReferences"))
            CXMLUtilities::RemoveXMLElement(old);
        const ComPtr<IChannelCollection> channels = m_owner->GetChannelCollection();
        const std::int32_t count = AskOrThrow(channels, &IChannelCollection::GetCount);
        const bool hasTopology = CXMLUtilities::HasNode(m_document, u"//InternalTopology");
        const XMLElementPtr references = CreateElement(m_document, u"fdt:ChannelReferences");
        for (std::int32_t index = 1; index <= count; ++index) {
            const auto channel = Ask(*channels, &IChannelCollection::GetItem, _variant_t(index));
            ThrowIfFailed(channel.result);
            if (!channel.value)
                continue;
            const _bstr_t path = AskOrThrow(channel.value, &IFdtChannel::GetChannelPath);
            const _bstr_t id = CStringUtilities::GetTextAfterLast(path, u"/");
            if (hasTopology && HasChannelReference(m_document, id))
                continue;
            const XMLElementPtr reference = AppendElement(references, u"fdt:ChannelReference");
            reference->setAttribute(u"idref", id);
            AddChannelInformation(reference, channel.value);
        }
        if (references->firstChild())
            CXMLUtilities::InsertChildAt(m_document, u"//DtmDevice", references, false, true);
    });
}
