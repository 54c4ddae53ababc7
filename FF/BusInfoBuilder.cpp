#include "FF/BusInfoBuilder.h"

#include <algorithm>

#include "FF/BusInfoWriter.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/SharedObjects.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* DEVICE = u"//ListOfH1NmaVfds/H1NmaVfd";
constexpr const OLECHAR* THIS_NODE = u"//ListOfH1NmaVfds/H1NmaVfd/NMIB/DlmeBasic/DlmeBasicInfo/ThisNode";
constexpr const OLECHAR* PD_TAG = u"//fftypes:PdTag";

XMLDocumentPtr Load(const _bstr_t& text) {
    return GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
}

_bstr_t ReadTemplate() {
    const _bstr_t path = MakeAbsolutePath(u".\\XML\\FdtFFH1ManagementTemplate.xml");
    if (!FileExists(path))
        throw CTextException(Translate(u"ID_ERROR_NOH1BUSMANAGEMENTFILE") + u" (" + path + u")");
    return GetXMLLoader()
        .LoadFromFile(path, false, g_nullNamespaceManager)
        ->selectSingleNode(u"//BusInformation")
        ->xml();
}

_bstr_t ReadPdTag(const XMLNodePtr& information) {
    return CXMLUtilities::GetAttributeValue(information, PD_TAG, u"fdt:tag");
}

// Empty until somebody has set it.
_bstr_t GetAddress(const XMLDocumentPtr& document) {
    const _bstr_t address = CXMLUtilities::GetAttributeValue(document, THIS_NODE, u"thisNode");
    return address == u"0" ? _bstr_t() : address;
}

// What a device changes by itself all the time, and its tag, of which not every change counts.
constexpr const OLECHAR* PASSING_ELEMENTS[] = {u"CurrentTime",
                                               u"TimeLastReceived",
                                               u"LiveListStatusArray",
                                               u"LastValues",
                                               u"ListOfVcrDynamicEntries",
                                               u"ListOfVcrStatisticsEntries",
                                               u"DlmeBasicStatistics",
                                               u"DlmeLinkMasterStatistics",
                                               u"ListOfMmeWireStatistics",
                                               u"PdTag"};

std::vector<XMLNodePtr> GetLastingElements(const XMLNodePtr& parent) {
    std::vector<XMLNodePtr> elements;
    for (const XMLNodePtr child : parent->childNodes()) {
        const bool isPassing = std::ranges::count(PASSING_ELEMENTS, child->baseName()) != 0;
        if (child->nodeType() == NODE_ELEMENT && !isPassing)
            elements.push_back(child);
    }
    return elements;
}

std::map<_bstr_t, _bstr_t> GetAttributes(const XMLNodePtr& element) {
    std::map<_bstr_t, _bstr_t> attributes;
    for (const XMLNodePtr& attribute : element->attributes()) {
        if (!attribute->nodeName().str().starts_with(u"xmlns"))
            attributes.emplace(attribute->baseName(), attribute->text());
    }
    return attributes;
}

// However it is written. The order of elements counts: entries of a list may exchange their values.
bool SayTheSame(const XMLNodePtr& one, const XMLNodePtr& other) {
    return one->baseName() == other->baseName() && GetAttributes(one) == GetAttributes(other) &&
           std::ranges::equal(GetLastingElements(one), GetLastingElements(other), SayTheSame);
}

}  // namespace

CFFBusInfoBuilder::CFFBusInfoBuilder() {
    Content();
}

CFFBusInfoBuilder::CFFBusInfoBuilder(const _bstr_t& text) : m_text(text) {}

const _bstr_t& CFFBusInfoBuilder::Content() const {
    if (!m_text.empty())
        return m_text;
    LogFailure("CFFBusInfoBuilder::Content", {}, [this] {
        m_template = GetSharedObjects().Get<_bstr_t>(
            u"FdtFFH1ManagementTemplate", [] { return std::make_shared<const _bstr_t>(ReadTemplate()); });
        m_text = *m_template;
    });
    return m_text;
}

void CFFBusInfoBuilder::Parse(const _bstr_t& text) {
    WithLocation("CFFBusInfoBuilder::Parse", [&] {
        const XMLDocumentPtr document = Load(text);
        const XMLNodePtr information = document->selectSingleNode(u"//BusInformation");
        // That of another bus would leave the device without its place.
        if (!information || !information->selectSingleNode(u"ListOfH1NmaVfds/H1NmaVfd"))
            return;
        const std::scoped_lock guard(m_lock);
        Replace(information);
        SetModified();
    });
}

_bstr_t CFFBusInfoBuilder::GetXML() {
    const std::scoped_lock guard(m_lock);
    return Content();
}

bool CFFBusInfoBuilder::IsEqual(CBusInformation& other) {
    return dynamic_cast<CFFBusInfoBuilder*>(&other) != nullptr && GetXML() == other.GetXML();
}

// The content is being stored, or was loaded.
void CFFBusInfoBuilder::ResetModified() {
    CBusInformation::ResetModified();
    const _bstr_t tag = GetPdTag();
    const std::scoped_lock guard(m_lock);
    m_storedPdTag = tag;
}

std::unique_ptr<CBusInformation> CFFBusInfoBuilder::Clone() const {
    const std::scoped_lock guard(m_lock);
    return std::unique_ptr<CBusInformation>(new CFFBusInfoBuilder(Content()));
}

// ---- Single values ----------------------------------------------------------------------------------------

_bstr_t CFFBusInfoBuilder::GetValue(const _bstr_t& element, const _bstr_t& attribute) const {
    const std::scoped_lock guard(m_lock);
    return Content().empty() ? _bstr_t() : CXMLUtilities::GetAttributeValue(Load(m_text), element, attribute);
}

void CFFBusInfoBuilder::SetValues(std::initializer_list<Place> places, const _bstr_t& value) {
    const std::scoped_lock guard(m_lock);
    if (Content().empty())
        return;
    const XMLDocumentPtr document = Load(m_text);
    for (const Place& place : places) {
        if (const XMLNodePtr element = document->selectSingleNode(place.element))
            element->asElement()->setAttribute(place.attribute, value);
    }
    Replace(document->documentElement());
}

void CFFBusInfoBuilder::Replace(const XMLNodePtr& information) {
    m_text = information->xml();
    ++m_revision;
    const _bstr_t tag = ReadPdTag(information);
    if (tag != UNKNOWN_PD_TAG)
        m_knownPdTag = tag;
}

std::uint8_t CFFBusInfoBuilder::GetThisNode() const {
    return CConversions::to_byte(GetValue(THIS_NODE, u"thisNode"));
}

std::uint8_t CFFBusInfoBuilder::GetNodeId() const {
    return CConversions::to_byte(GetValue(DEVICE, u"fftypes:nodeId"));
}

void CFFBusInfoBuilder::SetNodeAddress(std::uint32_t address) {
    constexpr std::uint32_t FIRST_ADDRESS = 16;
    if (address > 255 || (address != 0 && address < FIRST_ADDRESS))
        throw CBaseException(CLocation("CFFBusInfoBuilder::SetNodeAddress"), ERROR_INVALID_FUNCTION_ARGUMENT,
                             CConversions::to_string(address));
    SetValues({{THIS_NODE, u"thisNode"}, {DEVICE, u"fftypes:nodeId"}}, CConversions::to_string(address));
    SetModified();
}

_bstr_t CFFBusInfoBuilder::GetPdTag() const {
    return GetValue(PD_TAG, u"fdt:tag");
}

void CFFBusInfoBuilder::SetPdTag(const _bstr_t& tag) {
    SetValues({{PD_TAG, u"fdt:tag"}}, tag);
}

// ---- Bringing it up to date -------------------------------------------------------------------------------

bool CFFBusInfoBuilder::Build(const CBusInfoSources& sources) {
    const CLocation here("CFFBusInfoBuilder::Build");
    _bstr_t text;
    std::uint32_t revision = 0;
    {
        const std::scoped_lock guard(m_lock);
        text = Content();
        revision = m_revision;
    }
    CBusInfoWriter::SignalProgress(sources, 1);
    const auto build = [&](CFFMIBCache* device) {
        return LogFailure(here, {}, false, [&] {
            // A failure leaves no mixture behind.
            const XMLDocumentPtr document = Load(text);
            CBusInfoWriter writer(document, sources);
            writer.WriteCapabilities(device != nullptr);
            if (device != nullptr) {
                const _bstr_t address = GetAddress(document);
                writer.WriteDeviceValues(*device);
                // The frame decides where the device is reached. One that claims another place must not send
                // the next connection to a neighbour.
                if (!address.empty())
                    CXMLUtilities::SetNodeValue(document, THIS_NODE + _bstr_t(u"/@thisNode"), address);
            }
            return TakeOver(document, revision, device != nullptr);
        });
    };
    const bool isDone = build(sources.device);
    if (!isDone && sources.device != nullptr)
        build(nullptr);
    CBusInfoWriter::SignalProgress(sources, 100);
    return isDone;
}

bool CFFBusInfoBuilder::TakeOver(const XMLDocumentPtr& document, std::uint32_t revision, bool isFromDevice) {
    const std::scoped_lock guard(m_lock);
    if (m_revision != revision)
        return false;
    // The capabilities can be had again without the device.
    if (isFromDevice && IsNews(document->documentElement(), true))
        SetModified();
    Replace(document->documentElement());
    return true;
}

bool CFFBusInfoBuilder::IsNews(const _bstr_t& text) {
    const XMLDocumentPtr document = Load(text);
    const std::scoped_lock guard(m_lock);
    return IsNews(document->documentElement(), false);
}

bool CFFBusInfoBuilder::IsNews(const XMLNodePtr& information, bool isFromDevice) {
    const XMLDocumentPtr former = Load(Content());
    const _bstr_t tag = ReadPdTag(information);
    // The document forgets the tag with each connection. The device can be asked for it again, the frame
    // cannot: what it brings counts unless the project has it, or is to get it.
    _bstr_t formerTag = m_storedPdTag;
    if (isFromDevice)
        formerTag = m_knownPdTag.value_or(tag);
    else if (IsModified())
        formerTag = ReadPdTag(former);
    const bool isSameTag = tag == UNKNOWN_PD_TAG || tag == formerTag;
    return !isSameTag || !SayTheSame(information, former->documentElement());
}
