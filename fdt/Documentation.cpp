/*
 * Builds an FDT documentation document in memory from a fixed skeleton and fills it call by call.
 * InitFromTemplate has to come first, as it creates the document and makes the skeleton's outer
 * list the current one. Pushing and popping lists moves that position down and up the tree, and
 * each new variable goes into the list that is current then. The variable added last takes the
 * status, unit and range, until a change of list clears it and such a call throws instead of
 * describing the wrong variable. GetXML can be called at any stage.
 */
#include "fdt/Documentation.h"

#include "foundation/Exception.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// Has to equal the default namespace that TEMPLATE declares; otherwise the lists and variables
// created later would lie in another namespace than the outer list.
constexpr const OLECHAR* DOCUMENTATION_NAMESPACE = u"x-schema:DTMDocumentationSchema.xml";
// Bound to the prefix fdt in TEMPLATE, so the two have to change together.
constexpr const OLECHAR* DATA_TYPES_NAMESPACE = u"x-schema:FDTDataTypesSchema.xml";
constexpr const OLECHAR* LIST = u"DocumentVariables";
constexpr const OLECHAR* VARIABLE = u"DocumentVariable";

// The empty attributes are places that InitFromTemplate fills by path, so a changed element name
// or nesting here needs the same change in the paths there.
constexpr const OLECHAR* TEMPLATE =
    u"<?xml version='1.0'?>"
    u"<FDT xmlns='x-schema:DTMDocumentationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
    u"xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' title=''>"
    u"<fdt:VersionInformation name='' vendor='' version='' date=''/>"
    u"<DocumentVariables fdt:name=''/>"
    u"</FDT>";

// Turns a call made out of order into ERROR_NOT_INITIALIZED, reported under the caller's name,
// before a null pointer is used.
template <class Pointer>
void Require(const CLocation& here, const Pointer& node) {
    if (!node)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
}

// Goes through createNode because the DOM's createElement takes no namespace. The new element is
// not yet part of the tree.
XMLElementPtr CreateElement(const XMLDocumentPtr& document, const _bstr_t& name, const _bstr_t& uri) {
    return document->createNode(NODE_ELEMENT, name, uri)->asElement();
}

// A new element below the parent, or on its own without one.
XMLElementPtr AddElement(const XMLDocumentPtr& document, const XMLElementPtr& parent, const _bstr_t& name) {
    // Always uses the data types namespace, so a name passed in needs the prefix fdt.
    const XMLElementPtr element = CreateElement(document, name, DATA_TYPES_NAMESPACE);
    if (parent)
        parent->appendChild(element);
    return element;
}

}  // namespace

void CDocumentation::InitFromTemplate(const _bstr_t& title, const _bstr_t& name, const _bstr_t& vendor,
                                      const _bstr_t& version, const _bstr_t& date, const _bstr_t& listName) {
    m_document = GetXMLLoader().LoadFromString(TEMPLATE, true, g_nullNamespaceManager);
    const _bstr_t information = u"/FDT/fdt:VersionInformation";
    CXMLUtilities::SetAttributeValue(m_document, u"/FDT", u"title", title);
    CXMLUtilities::SetAttributeValue(m_document, information, u"name", name);
    CXMLUtilities::SetAttributeValue(m_document, information, u"vendor", vendor);
    CXMLUtilities::SetAttributeValue(m_document, information, u"version", version);
    CXMLUtilities::SetAttributeValue(m_document, information, u"date", date);
    // Unlike the title and the version attributes, the list's name carries the prefix; a plain
    // name would be a different attribute.
    CXMLUtilities::SetAttributeValue(m_document, u"/FDT/DocumentVariables", u"fdt:name", listName);
    // The skeleton has a single DocumentVariables element, so this finds the outer list, on which
    // all nesting rests.
    m_list = m_document->selectSingleNode(u"//DocumentVariables")->asElement();
    m_variable = nullptr;
}

// After Push A and Push B, list B lies within A, and one Pop makes A current again.
void CDocumentation::PushVariableList(const _bstr_t& name) {
    Require("CDocumentation::PushVariableList", m_list);
    const XMLElementPtr list = CreateElement(m_document, LIST, DOCUMENTATION_NAMESPACE);
    list->setAttribute(u"fdt:name", name);
    CXMLUtilities::InsertElementInOrder(m_list, list, {LIST});
    // Only now does the position move, so an exception from the insertion leaves the former list
    // current.
    m_list = list;
    m_variable = nullptr;
}

void CDocumentation::PopVariableList() {
    m_variable = nullptr;
    if (!m_list)
        return;
    const XMLNodePtr parent = m_list->parentNode();
    // The outer list's parent is the FDT element, so one Pop too many leaves the outer list
    // current and only clears the variable.
    if (parent->nodeName() == LIST)
        m_list = parent->asElement();
}

void CDocumentation::AddDocumentVariable(const _bstr_t& name, const _bstr_t& display, VariableStatus status) {
    Require("CDocumentation::AddDocumentVariable", m_list);
    // Becomes the current variable before SetStatusFlag is called below, since that method writes
    // to m_variable.
    m_variable = CreateElement(m_document, VARIABLE, DOCUMENTATION_NAMESPACE);
    m_variable->setAttribute(u"fdt:name", name);
    m_variable->setAttribute(u"fdt:display", display);
    CXMLUtilities::InsertElementInOrder(m_list, m_variable, {LIST, VARIABLE});
    SetStatusFlag(status);
}

void CDocumentation::SetStatusFlag(VariableStatus status) {
    Require("CDocumentation::SetStatusFlag", m_variable);
    // Without a status nothing is written, and a flag set earlier on this variable stays as it is.
    if (status != VARIABLE_WITHOUT_STATUS)
        m_variable->setAttribute(u"fdt:statusFlag", FdtStatusFlagToString(status));
}

void CDocumentation::AddUnit(const _bstr_t& unit) {
    Require("CDocumentation::AddUnit", m_variable);
    // An empty unit adds no element, but the check above comes first, so the call still needs a
    // variable.
    if (unit.empty())
        return;
    // Has no parent yet: the branch is completed down to its entry and enters the document only
    // with the last statement.
    const XMLElementPtr element = AddElement(m_document, {}, u"fdt:Unit");
    const XMLElementPtr enumerator = AddElement(m_document, element, u"fdt:EnumeratorVariable");
    const XMLElementPtr variable = AddElement(m_document, enumerator, u"fdt:Variable");
    const XMLElementPtr entry = AddElement(m_document, variable, u"fdt:EnumeratorEntry");
    entry->setAttribute(u"index", u"1");
    entry->setAttribute(u"name", unit);
    CXMLUtilities::InsertElementInOrder(m_variable, element, {});
}

void CDocumentation::AddRange(const _bstr_t& lower, const _bstr_t& upper) {
    Require("CDocumentation::AddRange", m_variable);
    // One bound is enough for a range. With lower "0" and an empty upper, both bound elements are
    // written, the upper one with an empty number.
    if (lower.empty() && upper.empty())
        return;
    const XMLElementPtr ranges = AddElement(m_document, {}, u"fdt:Ranges");
    const XMLElementPtr range = AddElement(m_document, ranges, u"fdt:Range");
    const auto addBound = [&](const _bstr_t& name, const _bstr_t& number) {
        const XMLElementPtr bound = AddElement(m_document, range, name);
        AddElement(m_document, bound, u"fdt:NumberData")->setAttribute(u"number", number);
    };
    addBound(u"fdt:LowerRange", lower);
    addBound(u"fdt:UpperRange", upper);
    CXMLUtilities::InsertElementInOrder(m_variable, ranges, {u"fdt:Unit"});
}

_bstr_t CDocumentation::GetXML() const {
    // Before InitFromTemplate this gives an empty string, where the methods that add something
    // throw.
    return m_document ? m_document->xml() : _bstr_t();
}
