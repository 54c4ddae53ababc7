/*
 * Reads, edits and builds DOM trees. The CXMLUtilities functions keep no state and work directly
 * on the nodes they are given, so their edits show at once in the caller's document.
 * CXMLDocumentWriter holds a document and a current element, which moves down with each added
 * element and up with MoveToParent. CXMLNodeIterator parses a text through the shared loader,
 * keeps the path, and then steps through the selection; Load has to come before MoveNext.
 */
#include "foundation/XMLUtilities.h"

#include <algorithm>

#include "foundation/CatchLadder.h"
#include "foundation/XMLLoader.h"

namespace {

void RequireNode(const CLocation& here, const XMLNodePtr& node) {
    if (!node)
        throw CBaseException(here, ERROR_INVALID_FUNCTION_ARGUMENT);
}

// Whatever the tree refuses is the caller's fault.
template <class Change>
void ChangeTree(const CLocation& here, Change&& change) {
    // CatchFailure hands back the failure instead of letting it escape, so the caller sees the
    // same argument error whatever the DOM reported.
    if (CatchFailure(here, std::forward<Change>(change)).IsSet())
        throw CBaseException(here, ERROR_INVALID_FUNCTION_ARGUMENT);
}

XMLNodePtr SelectOrSelf(const XMLNodePtr& node, const _bstr_t& path) {
    // An empty path or "." gives back the node without a query. Any other path may select nothing,
    // so callers have to test the result.
    return path.empty() || path == u"." ? node : node->selectSingleNode(path);
}

bool HasName(const XMLNodePtr& node, const _bstr_t& name) {
    // nodeName includes the prefix and baseName does not: an element p:Item matches both "p:Item"
    // and "Item".
    return node->nodeName() == name || node->baseName() == name;
}

}  // namespace

XMLNodePtr CXMLUtilities::InsertChildNode(const XMLNodePtr& parent, const XMLNodePtr& child, bool clone,
                                          bool insertFirst) {
    const XMLNodePtr first = parent->firstChild();
    // Without cloning, the DOM moves the child itself, which takes it out of its former place. The
    // copy is deep.
    const XMLNodePtr added = clone ? child->cloneNode(true) : child;
    // An empty parent has no first child to insert before, so the child is appended whatever
    // insertFirst says.
    return first && insertFirst ? parent->insertBefore(added, first) : parent->appendChild(added);
}

XMLNodePtr CXMLUtilities::InsertChildAt(const XMLNodePtr& node, const _bstr_t& path, const XMLNodePtr& child,
                                        bool clone, bool insertFirst) {
    return InsertChildNode(node->selectSingleNode(path), child, clone, insertFirst);
}

void CXMLUtilities::InsertElementInOrder(const XMLNodePtr& parent, const XMLNodePtr& child,
                                         const std::vector<_bstr_t>& precedingNames) {
    if (!parent)
        return;
    XMLNodePtr next = parent->firstChild();
    // Captures next by reference, so each test sees the child that the loop has reached.
    const auto precedes = [&](const _bstr_t& name) { return HasName(next, name); };
    // Stops at the first child whose name is not listed. With children A, C, B and the names A and
    // B, the new child lands before C, and the later B is not considered.
    while (next && std::ranges::any_of(precedingNames, precedes))
        next = next->nextSibling();
    if (next)
        parent->insertBefore(child, next);
    else
        parent->appendChild(child);
}

bool CXMLUtilities::HasNode(const XMLNodePtr& node, const _bstr_t& path) {
    return node && node->selectSingleNode(path);
}

_bstr_t CXMLUtilities::GetNodeValue(const XMLNodePtr& node, const _bstr_t& path, bool mustExist) {
    const CLocation here("CXMLUtilities::GetNodeValue");
    RequireNode(here, node);
    const XMLNodePtr selected = node->selectSingleNode(path);
    const bool hasValue = selected && selected->nodeType() != NODE_ELEMENT;
    // An element is refused even when mustExist is false, because the DOM keeps no value on
    // elements; the path has to end in an attribute or a text. When nothing is selected, only
    // mustExist makes it an error.
    if (selected ? !hasValue : mustExist)
        throw CBaseException(here, ERROR_INVALID_XPATH, path);
    return hasValue ? selected->nodeValue().ToText() : _bstr_t();
}

void CXMLUtilities::SetNodeValue(const XMLNodePtr& node, const _bstr_t& path, const _bstr_t& value) {
    if (!node)
        return;
    // A path that selects nothing leaves the tree unchanged without an error.
    if (const XMLNodePtr selected = node->selectSingleNode(path))
        selected->setNodeValue(value);
}

_bstr_t CXMLUtilities::GetAttributeValue(const XMLNodePtr& node, const _bstr_t& path, const _bstr_t& name,
                                         bool mustExist) {
    const CLocation here("CXMLUtilities::GetAttributeValue");
    RequireNode(here, node);
    const XMLNodePtr selected = SelectOrSelf(node, path);
    // The path may also select a text or an attribute, which has no attributes of its own; that
    // counts as missing.
    if (!selected || selected->nodeType() != NODE_ELEMENT) {
        if (mustExist)
            throw CBaseException(here, ERROR_INVALID_XPATH, path);
        return {};
    }
    // Goes through the attributes instead of querying, so that HasName can accept a name without
    // its prefix. The first match wins.
    for (const XMLNodePtr& attribute : selected->attributes()) {
        if (HasName(attribute, name))
            return attribute->nodeValue().ToText();
    }
    if (mustExist)
        throw CBaseException(here, ERROR_MISSING_ATTRIBUTE_IN_XML, name);
    // Without mustExist, a missing attribute and an empty one look the same to the caller.
    return {};
}

void CXMLUtilities::SetAttributeValue(const XMLNodePtr& node, const _bstr_t& path, const _bstr_t& name,
                                      const _bstr_t& value) {
    RequireNode("CXMLUtilities::SetAttributeValue", node);
    const XMLNodePtr target = SelectOrSelf(node, path);
    if (!target)
        return;
    // Matches the exact name, unlike GetAttributeValue: if only p:id exists, setting id adds a
    // second attribute.
    if (const XMLNodePtr attribute = target->selectSingleNode(u"./@" + name))
        attribute->setNodeValue(value);
    else
        target->asElement()->setAttribute(name, value);
}

void CXMLUtilities::RemoveXMLAttribute(const XMLNodePtr& node, const _bstr_t& name) {
    ChangeTree("CXMLUtilities::RemoveXMLAttribute", [&] { node->asElement()->removeAttribute(name); });
}

void CXMLUtilities::RemoveXMLElement(const XMLNodePtr& node) {
    ChangeTree("CXMLUtilities::RemoveXMLElement", [&] { node->parentNode()->removeChild(node); });
}

void CXMLUtilities::ReplaceXMLElement(const XMLNodePtr& old, const XMLNodePtr& replacement) {
    ChangeTree("CXMLUtilities::ReplaceXMLElement",
               [&] { old->parentNode()->replaceChild(replacement, old); });
}

XMLElementPtr CXMLUtilities::CloneNode(const XMLNodePtr& node, const _bstr_t& newName) {
    const CLocation here("CXMLUtilities::CloneNode");
    RequireNode(here, node);
    const _bstr_t name = newName.empty() ? node->nodeName() : newName;
    // The node's own document creates the copy in the same namespace, so it can go into the same
    // tree. It has no parent until the caller inserts it.
    const XMLNodePtr created = node->ownerDocument()->createNode(NODE_ELEMENT, name, node->namespaceURI());
    if (!created)
        throw CBaseException(here, ERROR_UNKNOWN, u"Fail to create new XML node.");
    const XMLElementPtr copy = created->asElement();
    // An attribute node can belong to one element only, so the copy needs clones.
    for (const XMLNodePtr& attribute : node->attributes())
        copy->setAttributeNode(attribute->cloneNode(true));
    for (XMLNodePtr child = node->firstChild(); child; child = child->nextSibling())
        copy->appendChild(CloneNode(child, {}));
    return copy;
}

_bstr_t CXMLUtilities::QuoteForSelection(const _bstr_t& value) {
    std::u16string literal = u"'";
    for (const OLECHAR character : value.str())
        literal.append(character == u'\'' ? 2 : 1, character);
    return literal + u"'";
}

// No current element yet, so the first one added becomes the root.
CXMLDocumentWriter::CXMLDocumentWriter() : m_document(CreateDOMDocument()) {}

// Continues in the caller's tree, below the given element.
CXMLDocumentWriter::CXMLDocumentWriter(const XMLDocumentPtr& document, const XMLElementPtr& element)
    : m_document(document), m_element(element) {}

void CXMLDocumentWriter::AddElement(const _bstr_t& name) {
    Append(m_document->createElement(name));
}

void CXMLDocumentWriter::AddElementNS(const _bstr_t& name, const _bstr_t& namespaceURI) {
    Append(m_document->createNode(NODE_ELEMENT, name, namespaceURI));
}

void CXMLDocumentWriter::Append(const XMLNodePtr& element) {
    const XMLNodePtr parent = m_element ? XMLNodePtr(m_element) : XMLNodePtr(m_document);
    // The new element becomes the current one, so the next is nested in it. Adding a and b, moving
    // to the parent and adding c gives a with the children b and c.
    m_element = parent->appendChild(element)->asElement();
}

void CXMLDocumentWriter::SetAttribute(const _bstr_t& name, const _variant_t& value) {
    m_element->setAttribute(name, value);
}

bool CXMLDocumentWriter::MoveToParent() {
    // Tests before moving, so leaving the root still returns true; the call after that returns
    // false.
    if (!m_element)
        return false;
    const XMLNodePtr parent = m_element->parentNode();
    m_element = parent ? parent->asElement() : nullptr;
    return true;
}

_bstr_t CXMLDocumentWriter::GetXML() const {
    return m_document->xml();
}

bool CXMLNodeIterator::Load(const _bstr_t& xml, const _bstr_t& path, bool validate,
                            INamespaceManager& namespaces) {
    m_document = GetXMLLoader().LoadFromString(xml, validate, namespaces);
    // Kept so that SelectNodes can run the query again on the same document, for instance after
    // the tree has changed.
    m_path = path;
    return SelectNodes();
}

bool CXMLNodeIterator::SelectNodes() {
    m_nodes = m_document->selectNodes(m_path);
    m_nodes->reset();
    // True even when nothing matched; only MoveNext tells whether there is a node.
    return true;
}

bool CXMLNodeIterator::MoveNext() {
    // The reset list stands before its first node, so call this before GetCurrentNode. At the end
    // m_node becomes empty.
    m_node = m_nodes->nextNode();
    return static_cast<bool>(m_node);
}
