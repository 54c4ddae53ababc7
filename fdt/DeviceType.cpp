/*
 * Reads and edits one DtmDeviceType element directly in its DOM tree, with no copy of the values
 * in members. Loading or Attach supplies the element and its document; the other methods find
 * their nodes by XPath, and the changing ones make new nodes in that same document and put them
 * where the schema expects them. Require stands at the start of the public methods that read or
 * change values and throws while there is no element. Edits set m_isModified, which Attach and
 * ResetModified clear.
 */
#include "fdt/DeviceType.h"

#include <algorithm>

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/DateTimeFormat.h"
#include "foundation/DocumentOutline.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLComparer.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Files.h"

namespace {

// XPath matches names by namespace, not by prefix, so nodes made here need this one to be found by
// the fdt: queries.
constexpr const OLECHAR* DATA_TYPES_NAMESPACE = u"x-schema:FDTDataTypesSchema.xml";

// The children of a device type, in the order that the schema wants.
constexpr const OLECHAR* CHILDREN[] = {u"VersionInformation", u"SupportedLanguages", u"BusCategories",
                                       u"DeviceIcon",         u"DtmDocuments",       u"DeviceBitmap",
                                       u"ClassificationIds",  u"DataSetFormats"};

// Ties a kind of document to the element that refers to it and to the attribute that holds its
// target.
struct DocumentForm {
    DocumentKind kind;
    const OLECHAR* element;
    const OLECHAR* target;
};
// Reading and writing both go through this table, so what AddDtmDocument writes GetDtmDocument
// finds again. For reading, the order is also the precedence.
constexpr DocumentForm DOCUMENT_FORMS[] = {
    {DOCUMENT_FILE, u"fdt:DocumentFile", u"file"},
    {DOCUMENT_URL, u"fdt:DocumentUrl", u"url"},
    {DOCUMENT_EXE, u"fdt:DocumentExe", u"file"},
};

// The attribute holds a date only, so midnight is added to make a full time for Read. The result
// is month, day and year in that order; a text that is no date throws a type mismatch.
_bstr_t FormatShortDate(const _bstr_t& date) {
    const std::optional<CDateTimeFormat> time = CDateTimeFormat::Read(date + u" 0:0:0.0");
    if (!time)
        throw _com_error(DISP_E_TYPEMISMATCH);
    return CConversions::to_string(time->month) + u"/" + CConversions::to_string(time->day) + u"/" +
           CConversions::to_string(time->year);
}

_bstr_t GetGraphicState(const XMLNodePtr& graphic) {
    return CXMLUtilities::GetAttributeValue(graphic, {}, u"deviceGraphicState");
}

// Gives the path of the first match in document order, or an empty text. InsertChild puts new
// graphics in front of their kind, so of two with the same state the one added later is found.
_bstr_t FindGraphic(const XMLNodeListPtr& graphics, GraphicState state) {
    const _bstr_t wanted = FdtIconKindToString(state);
    for (const XMLNodePtr graphic : graphics) {
        if (GetGraphicState(graphic) == wanted)
            return CXMLUtilities::GetAttributeValue(graphic, {}, u"path");
    }
    return {};
}

// Takes ready markup, not plain text: the categories go in unescaped, and the root declares the
// fdt prefix that they use.
_bstr_t MakeProtocolsDocument(const _bstr_t& busCategories) {
    return u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMProtocolsSchema.xml' "
           u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:BusCategories>" +
           busCategories + u"</fdt:BusCategories></FDT>";
}

}  // namespace

CDeviceType::CDeviceType(const _bstr_t& xml, IDTMStatus* status) : m_status(status) {
    // Passes on m_status, which the initialiser has already set, because Attach overwrites it with
    // what it is given.
    CDeviceType::ReadFromXML(xml);
    // Attach has just cleared the flag. A device type built from text counts as changed, while one
    // loaded through ReadFromXML does not.
    m_isModified = true;
}

void CDeviceType::ReadFromXML(const _bstr_t& text) {
    const CLocation here("CDeviceType::ReadFromXML");
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, CLocation("CDeviceType::LoadFromXML"), {}, {});
    WithLocation(here, [&] {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(text, false, g_fdtCommonNamespaceManager);
        // Searches at any depth, so the element may sit inside a larger document; the first one is
        // taken.
        const XMLNodePtr element = document->selectSingleNode(u"//fdt:DtmDeviceType");
        if (!element)
            throw CBaseException(here, ERROR_INVALID_XML_FORMAT, OutlineDocument(text));
        // Comes last, so a text that cannot be loaded or has no device type leaves the former
        // element in place.
        Attach(document, element->asElement(), m_status);
    });
}

// Writes the element alone, even if it was read from a larger document. The modified flag stays as
// it is until ResetModified.
_bstr_t CDeviceType::WriteToXML() {
    return Require("CDeviceType::WriteToXML").xml();
}

// The document must be the one that the element belongs to, since later changes create their nodes
// in it. The flag starts clear because nothing has been changed through this object yet.
void CDeviceType::Attach(const XMLDocumentPtr& document, const XMLElementPtr& element, IDTMStatus* status) {
    m_document = document;
    m_element = element;
    m_status = status;
    m_isModified = false;
}

XMLNodePtr CDeviceType::GetNode() const {
    // Descendants are copied too; the copy has no parent until somebody inserts it.
    return Require("CDeviceType::GetNode").cloneNode(true);
}

bool CDeviceType::IsEqual(const CDeviceType& other) const {
    return CXMLComparer().Compare(m_element, other.m_element);
}

// The caller passes its own location, so the exception names the method that was called too early.
IXMLDOMElement& CDeviceType::Require(const CLocation& here) const {
    if (!m_element)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    return *m_element;
}

// ---- Reading ----------------------------------------------------------------------------------------------

_bstr_t CDeviceType::GetValue(const CLocation& here, const _bstr_t& path, bool mustExist) const {
    Require(here);
    return CXMLUtilities::GetNodeValue(m_element, path, mustExist);
}

// The name is the one value read with mustExist; the other getters leave it at false.
_bstr_t CDeviceType::GetVerInfo_Name() const {
    return GetValue("CDeviceType::GetVerInfo_Name", u"fdt:VersionInformation/@name", true);
}

_bstr_t CDeviceType::GetVerInfo_Vendor() const {
    return GetValue("CDeviceType::GetVerInfo_Vendor", u"fdt:VersionInformation/@vendor");
}

_bstr_t CDeviceType::GetVerInfo_Version() const {
    return GetValue("CDeviceType::GetVerInfo_Version", u"fdt:VersionInformation/@version");
}

_bstr_t CDeviceType::GetVerInfo_Date(bool formatted) const {
    const _bstr_t date = GetValue("CDeviceType::GetVerInfo_Date", u"fdt:VersionInformation/@date");
    // An empty date is handed back as it is, since there is nothing to format.
    return formatted && !date.empty() ? FormatShortDate(date) : date;
}

_bstr_t CDeviceType::GetDeviceTypeInformation() const {
    return GetValue("CDeviceType::GetDeviceTypeInformation", u"@deviceTypeInformation");
}

_bstr_t CDeviceType::GetDeviceTypeInformationPath() const {
    return GetValue("CDeviceType::GetDeviceTypeInformationPath", u"@deviceTypeInformationPath");
}

_bstr_t CDeviceType::GetSubDeviceType() const {
    return GetValue("CDeviceType::GetSubDeviceType", u"@subDeviceType");
}

std::uint32_t CDeviceType::GetManufacturerId() const {
    return CConversions::to_ulong(GetValue("CDeviceType::GetManufacturerId", u"@manufacturerId"));
}

std::uint32_t CDeviceType::GetDeviceTypeId() const {
    return CConversions::to_ulong(GetValue("CDeviceType::GetDeviceTypeId", u"@deviceTypeId"));
}

_bstr_t CDeviceType::GetDtmDevTypeID() const {
    return GetValue("CDeviceType::GetDtmDevTypeID", u"@dtmDevTypeID");
}

std::uint32_t CDeviceType::GetDtmDevTypeIDVersion() const {
    return CConversions::to_ulong(GetValue("CDeviceType::GetDtmDevTypeIDVersion", u"@dtmDevTypeIDVersion"));
}

_bstr_t CDeviceType::GetCurrentDataSetFormat() const {
    const CLocation here("CDeviceType::GetCurrentDataSetFormat");
    // Stays outside LogFailure, here and in the methods below, so that a missing element reaches
    // the caller as an exception.
    Require(here);
    return LogFailure(here, {}, _bstr_t(), [&] {
        return CXMLUtilities::GetAttributeValue(m_element, u".//fdt:DataSetFormats/fdt:Current",
                                                u"dataSetID");
    });
}

_bstr_t CDeviceType::GetDeviceIcon(GraphicState state) const {
    const CLocation here("CDeviceType::GetDeviceIcon");
    IXMLDOMElement& element = Require(here);
    return LogFailure(here, {}, _bstr_t(), [&] {
        const XMLNodeListPtr icons = element.selectNodes(u".//fdt:DeviceIcon");
        // A single icon that names no state stands for all of them.
        if (icons->length() == 1 && GetGraphicState(icons->item(0)).empty())
            return FindGraphic(icons, GRAPHIC_STATE_NONE);
        return FindGraphic(icons, state);
    });
}

// Unlike an icon, a single bitmap without a state does not stand for the others; the state has to
// match.
_bstr_t CDeviceType::GetDeviceBitmap(GraphicState state) const {
    const CLocation here("CDeviceType::GetDeviceBitmap");
    IXMLDOMElement& element = Require(here);
    return LogFailure(here, {}, _bstr_t(),
                      [&] { return FindGraphic(element.selectNodes(u".//fdt:DeviceBitmap"), state); });
}

bool CDeviceType::GetDtmDocument(DocumentClassification classification, std::uint32_t languageId,
                                 DtmDocument& document) const {
    const CLocation here("CDeviceType::GetDtmDocument");
    IXMLDOMElement& element = Require(here);
    return LogFailure(here, {}, false, [&] {
        _bstr_t condition =
            u"@documentClassification='" + FdtDocumentClassificationToString(classification) + u"'";
        // The language counts only if at least one document names a language. If none does, a
        // request for 1033 gets the first document of the classification. As soon as one of them
        // does, even of another classification, documents without a language no longer match such
        // a request.
        if (languageId != 0 && element.selectSingleNode(u".//fdt:DtmDocument[@documentLanguageId]"))
            condition += u" and @documentLanguageId='" + CConversions::to_string(languageId) + u"'";
        const XMLNodePtr found = element.selectSingleNode(u".//fdt:DtmDocument[" + condition + u"]");
        if (!found)
            return false;
        // Filled in before the reference is looked for, so the label may have changed even when
        // the answer is false.
        document.label = CXMLUtilities::GetAttributeValue(found, {}, u"label");
        // The first form present wins: with both a file and a URL, the file is taken.
        for (const DocumentForm& form : DOCUMENT_FORMS) {
            const XMLNodePtr reference = found->selectSingleNode(form.element);
            if (!reference)
                continue;
            document.kind = form.kind;
            document.target = CXMLUtilities::GetAttributeValue(reference, {}, form.target);
            // For the other kinds the caller's parameters stay untouched.
            if (form.kind == DOCUMENT_EXE)
                document.parameters = CXMLUtilities::GetAttributeValue(reference, {}, u"parameters");
            return true;
        }
        return false;
    });
}

// ---- Protocols --------------------------------------------------------------------------------------------

bool CDeviceType::HasProtocol(const _bstr_t& protocolId) const {
    // Looks at every category, whether the protocol is required or supported.
    for (const XMLNodePtr id :
         Require("CDeviceType::HasProtocol").selectNodes(u".//fdt:BusCategory/@busCategory")) {
        if (CStringUtilities::IsEqual(id->text(), protocolId, true))
            return true;
    }
    return false;
}

// Takes only categories that state their support; one without any entry counts as required and is
// left to ExtractRequiredProtocols. A category with both entries appears in both documents.
_bstr_t CDeviceType::ExtractSupportedProtocols() const {
    const CLocation here("CDeviceType::ExtractSupportedProtocols");
    _bstr_t protocols;
    for (const XMLNodePtr category : Require(here).selectNodes(
             u".//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='supported']"))
        protocols += category->xml();
    if (protocols.empty())
        throw CBaseException(here, ERROR_NO_PROTOCOLS_AVAILABLE);
    return MakeProtocolsDocument(protocols);
}

_bstr_t CDeviceType::ExtractRequiredProtocols() {
    const CLocation here("CDeviceType::ExtractRequiredProtocols");
    IXMLDOMElement& element = Require(here);
    _bstr_t protocols;
    // Has to run before the loop below. That one adds "required" entries to the element itself,
    // and this query would then find the same categories and list them twice.
    for (const XMLNodePtr category :
         element.selectNodes(u".//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='required']"))
        protocols += category->xml();
    // A protocol is required unless the device type says something else.
    for (const XMLNodePtr category :
         element.selectNodes(u".//fdt:BusCategory[not(fdt:CommunicationTypeEntry)]")) {
        // Changes the live element, not a copy, which is why this method is not const. On the next
        // call the first loop finds these categories.
        AddCommunicationType(category, u"required");
        protocols += category->xml();
    }
    if (protocols.empty())
        throw CBaseException(here, ERROR_NO_PROTOCOLS_AVAILABLE);
    const _bstr_t document = MakeProtocolsDocument(protocols);
    // The document was put together from strings, so it is validated before anybody gets it.
    GetXMLLoader().Validate(here, document, true);
    return document;
}

// ---- Changing ---------------------------------------------------------------------------------------------

void CDeviceType::SetValue(const _bstr_t& attribute, const _bstr_t& value) {
    // Does not check for an element: each caller has to run Require first. The flag follows the
    // write, so a failed one does not set it.
    m_element->setAttribute(attribute, value);
    m_isModified = true;
}

void CDeviceType::SetSubDeviceType(const _bstr_t& type) {
    Require("CDeviceType::SetSubDeviceType");
    SetValue(u"subDeviceType", type);
}

void CDeviceType::SetDeviceTypeId(std::uint32_t id) {
    Require("CDeviceType::SetDeviceTypeId");
    SetValue(u"deviceTypeId", CConversions::to_string(id));
}

void CDeviceType::SetDtmDevTypeID(const _bstr_t& id) {
    const CLocation here("CDeviceType::SetDtmDevTypeID");
    Require(here);
    LogFailure(here, {}, [&] { SetValue(u"dtmDevTypeID", id); });
}

void CDeviceType::SetDtmDevTypeIDVersion(std::int32_t version) {
    const CLocation here("CDeviceType::SetDtmDevTypeIDVersion");
    Require(here);
    LogFailure(here, {}, [&] { SetValue(u"dtmDevTypeIDVersion", CConversions::to_string(version)); });
}

void CDeviceType::SetDeviceTypeInformationFromString(const _bstr_t& information) {
    const CLocation here("CDeviceType::SetDeviceTypeInformationFromString");
    Require(here);
    LogFailure(here, {}, [&] { SetValue(u"deviceTypeInformation", information); });
}

void CDeviceType::SetDeviceTypeInformationFromFile(const _bstr_t& path) {
    const CLocation here("CDeviceType::SetDeviceTypeInformationFromFile");
    Require(here);
    LogFailure(here, {}, [&] {
        std::string content;
        if (ReadWholeFile(path, content) != 0)
            throw CBaseException(here, ERROR_MISSING_FILE);
        // An empty file keeps the former information, though its path may still be stored below.
        // The content is taken as UTF-8.
        if (!content.empty())
            SetValue(u"deviceTypeInformation", _bstr_t::FromUtf8(content.c_str()));
        // The path is written only for a frame known to have FDT 1.2.1 or later. Without a status
        // the version is unknown and the path is left out.
        if (m_status != nullptr && m_status->GetFdtVersion() >= FdtVersion::Fdt_1_2_1)
            SetValue(u"deviceTypeInformationPath", path);
    });
}

// The new element belongs to the document but is not in the tree until it is inserted.
XMLElementPtr CDeviceType::CreateElement(const _bstr_t& name) const {
    return m_document->createNode(NODE_ELEMENT, u"fdt:" + name, DATA_TYPES_NAMESPACE)->asElement();
}

// Puts a new child where the schema wants it, in front of those of its own kind.
void CDeviceType::InsertChild(const XMLElementPtr& child) {
    // The names before the child's own are those it has to follow. For a DeviceBitmap they run
    // from VersionInformation to DtmDocuments; a name that is not listed has to follow all of
    // them.
    const auto place = std::ranges::find(CHILDREN, child->baseName());
    CXMLUtilities::InsertElementInOrder(m_element, child, {std::begin(CHILDREN), place});
}

// Looks at direct children only and reuses the one present, so repeated calls do not pile up
// containers. Setting m_isModified is left to the callers.
XMLNodePtr CDeviceType::GetOrAddChild(const _bstr_t& name) {
    if (const XMLNodePtr child = m_element->selectSingleNode(u"fdt:" + name))
        return child;
    const XMLElementPtr child = CreateElement(name);
    InsertChild(child);
    return child;
}

void CDeviceType::SetVersionInfo(const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version,
                                 const _bstr_t& date) {
    const CLocation here("CDeviceType::SetVersionInfo");
    Require(here);
    WithLocation(here, [&] {
        // Existing version information is overwritten in place, so there is no second element.
        const XMLElementPtr information = GetOrAddChild(u"VersionInformation")->asElement();
        information->setAttribute(u"name", name);
        information->setAttribute(u"vendor", vendor);
        information->setAttribute(u"version", version);
        information->setAttribute(u"date", date);
    });
    m_isModified = true;
}

void CDeviceType::AddDeviceIcon(GraphicState state, const _bstr_t& path) {
    const XMLNodePtr general = Require("CDeviceType::AddDeviceIcon")
                                   .selectSingleNode(u".//fdt:DeviceIcon[not(@deviceGraphicState)]");
    // A general icon is replaced, as only one without a state makes sense. An icon with a state is
    // always added, even if that state is already there.
    if (state == GRAPHIC_STATE_NONE && general) {
        general->asElement()->setAttribute(u"path", path);
    } else {
        const XMLElementPtr icon = CreateElement(u"DeviceIcon");
        // A missing attribute is what marks the general icon, both here and in GetDeviceIcon.
        if (state != GRAPHIC_STATE_NONE)
            icon->setAttribute(u"deviceGraphicState", FdtIconKindToString(state));
        icon->setAttribute(u"path", path);
        InsertChild(icon);
    }
    m_isModified = true;
}

void CDeviceType::AddDeviceBitmap(GraphicState state, const _bstr_t& path) {
    Require("CDeviceType::AddDeviceBitmap");
    const XMLElementPtr bitmap = CreateElement(u"DeviceBitmap");
    // Written for GRAPHIC_STATE_NONE as well, unlike with icons.
    bitmap->setAttribute(u"deviceGraphicState", FdtIconKindToString(state));
    bitmap->setAttribute(u"path", path);
    InsertChild(bitmap);
    m_isModified = true;
}

void CDeviceType::AddDtmDocument(DocumentClassification classification, std::uint32_t languageId,
                                 const DtmDocument& document) {
    Require("CDeviceType::AddDtmDocument");
    const XMLElementPtr element = CreateElement(u"DtmDocument");
    element->setAttribute(u"label", document.label);
    element->setAttribute(u"documentClassification", FdtDocumentClassificationToString(classification));
    // Language 0 stands for any and is expressed by leaving the attribute out.
    if (languageId != 0)
        element->setAttribute(u"documentLanguageId", CConversions::to_string(languageId));
    for (const DocumentForm& form : DOCUMENT_FORMS) {
        if (form.kind != document.kind)
            continue;
        // The table's names already have their prefix, so CreateElement, which adds one, does not
        // fit here.
        const XMLElementPtr reference =
            m_document->createNode(NODE_ELEMENT, form.element, DATA_TYPES_NAMESPACE)->asElement();
        reference->setAttribute(form.target, document.target);
        if (form.kind == DOCUMENT_EXE)
            reference->setAttribute(u"parameters", document.parameters);
        element->appendChild(reference);
    }
    // The container is fetched only now, so a failure while building the document leaves no empty
    // one behind.
    CXMLUtilities::InsertChildNode(GetOrAddChild(u"DtmDocuments"), element, false, true);
    m_isModified = true;
}

// Leaves m_isModified alone, so the entries added by ExtractRequiredProtocols do not mark the
// device type as changed.
void CDeviceType::AddCommunicationType(const XMLNodePtr& busCategory, const _bstr_t& type) {
    const XMLElementPtr entry = CreateElement(u"CommunicationTypeEntry");
    entry->setAttribute(u"communicationType", type);
    CXMLUtilities::InsertChildNode(busCategory, entry, false, true);
}

// Does not look for the protocol first: adding the same one twice gives two categories.
void CDeviceType::AddBusCategory(const _bstr_t& protocolId, const _bstr_t& protocolName,
                                 CommunicationType type) {
    Require("CDeviceType::AddBusCategory");
    const XMLElementPtr category = CreateElement(u"BusCategory");
    category->setAttribute(u"busCategory", protocolId);
    if (!protocolName.empty())
        category->setAttribute(u"busCategoryName", protocolName);
    // COMMUNICATION_BOTH passes this test and the next and gets two entries. Each type yields at
    // least one, so ExtractRequiredProtocols has nothing to add to categories made here.
    if (type == COMMUNICATION_REQUIRED || type == COMMUNICATION_BOTH)
        AddCommunicationType(category, u"required");
    if (type == COMMUNICATION_SUPPORTED || type == COMMUNICATION_BOTH)
        AddCommunicationType(category, u"supported");
    CXMLUtilities::InsertChildNode(GetOrAddChild(u"BusCategories"), category, false, true);
    m_isModified = true;
}

void CDeviceType::AddCurrentDataSetFormat(const _bstr_t& dataSetId, const _bstr_t& description) {
    Require("CDeviceType::AddCurrentDataSetFormat");
    const XMLNodePtr formats = GetOrAddChild(u"DataSetFormats");
    const XMLNodePtr present = formats->selectSingleNode(u"fdt:Current");
    // There is one current format at most: a second call rewrites the element that is there.
    const XMLElementPtr current = present ? present->asElement() : CreateElement(u"Current");
    current->setAttribute(u"dataSetID", dataSetId);
    // An empty description still overwrites an existing element's, or the former format's text
    // would remain. A new element simply goes without the attribute.
    if (present || !description.empty())
        current->setAttribute(u"description", description);
    if (!present)
        CXMLUtilities::InsertChildNode(formats, current, false, true);
    m_isModified = true;
}

void CDeviceType::AddSupportedDataSetFormat(const _bstr_t& dataSetId, LevelOfSupport level,
                                            const _bstr_t& description) {
    const CLocation here("CDeviceType::AddSupportedDataSetFormat");
    const XMLNodePtr formats = Require(here).selectSingleNode(u"fdt:DataSetFormats");
    // Needs the container that AddCurrentDataSetFormat makes. Without it the call is logged and
    // changes nothing; the caller gets no exception.
    if (!formats) {
        GetLogger().Log(LOG_LEVEL_ERROR, {}, here,
                        u"You should call CDeviceType::AddCurrentDataSetFormat first.", {});
        return;
    }
    const XMLElementPtr supported = CreateElement(u"Supported");
    supported->setAttribute(u"dataSetID", dataSetId);
    supported->setAttribute(u"levelOfSupport", FdtLevelOfSupportToString(level));
    supported->setAttribute(u"description", description);
    // Goes to the end, behind the current format and the supported ones added before.
    formats->appendChild(supported);
    m_isModified = true;
}
