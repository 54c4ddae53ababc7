/*
 * Holds a document's content and settings and replaces the content as a whole. A load reads the
 * source, parses it into a detached tree, moves that tree's children under the document and then
 * validates them; a failure at any of these steps empties the document and keeps the error for
 * parseError. Settings and content share the document's lock, which XmlTreeGuard takes, while
 * reading a file and parsing start without a guard held here. Locks come from a pool that outlives
 * the documents.
 */
#include "platform/XmlDocument.h"

#include <algorithm>

#include "platform/XmlParser.h"
#include "platform/XmlSchema.h"

namespace {

// Take pops the head of a linked list or makes a new lock when the list is empty; GiveBack pushes
// one on the front. After A and B are given back in that order, Take hands out B first. Locks are
// reused and not deleted.
class LockPool {
public:
    XmlDocumentLock& Take(XmlDocument& document) {
        const std::lock_guard guard(m_mutex);
        if (m_free == nullptr)
            m_free = new XmlDocumentLock;
        XmlDocumentLock& lock = *m_free;
        // This also runs for a lock just made, whose nextFree therefore has to start as null.
        m_free = lock.nextFree;
        lock.document = &document;
        return lock;
    }
    void GiveBack(XmlDocumentLock& lock) {
        const std::lock_guard guard(m_mutex);
        lock.nextFree = std::exchange(m_free, &lock);
    }

private:
    std::mutex m_mutex;
    XmlDocumentLock* m_free = nullptr;
};

// Documents may live until the process ends, so this is never destroyed.
LockPool& Locks() {
    static LockPool& pool = *new LockPool;
    return pool;
}

constexpr const OLECHAR* selectionNamespaces = u"SelectionNamespaces";

void CheckProperty(const _bstr_t& name) {
    if (name != selectionNamespaces)
        throw _com_error(E_INVALIDARG, u"There is no such property: " + name);
}

// Collects depth first, each URI once and in order of first use: the element's own, then those of
// its attributes, then its children's. A declaration counts by its value, so a namespace that is
// declared but not used by a name is listed too. For <a xmlns="u1" xmlns:p="u2"/> the result is
// u1, u2.
void AddNamespaces(const XmlNode& node, std::vector<_bstr_t>& namespaces) {
    const auto add = [&](const _bstr_t& uri) {
        if (!uri.empty() && std::find(namespaces.begin(), namespaces.end(), uri) == namespaces.end())
            namespaces.push_back(uri);
    };
    if (node.IsElement())
        add(node.Name().NamespaceURI());
    for (const XmlNode* attribute = node.FirstAttribute(); attribute != nullptr;
         attribute = attribute->Next())
        add(attribute->IsDeclaration() ? attribute->Value() : attribute->Name().NamespaceURI());
    for (const XmlNode* child = node.FirstChild(); child != nullptr; child = child->Next())
        AddNamespaces(*child, namespaces);
}

}  // namespace

// Take runs before the base is constructed, which works because it only stores the document's
// address.
XmlDocument::XmlDocument() : XmlNode(Locks().Take(*this), NODE_DOCUMENT, nullptr) {}

XmlDocument::~XmlDocument() {
    Locks().GiveBack(*m_lock);
}

bool XmlDocument::load(const _bstr_t& path) {
    XmlSource source;
    XMLParseError error;
    {
        // The guard covers just the copy of the flag, so that other threads are not blocked while
        // the file is read.
        XmlTreeGuard guard(*this);
        source.resolveExternals = m_resolveExternals;
    }
    return ReadXmlFile(path, source, error) ? Load(source, error) : Fail(error);
}

bool XmlDocument::loadXML(const _bstr_t& text) {
    XmlSource source;
    XMLParseError error;
    return ReadXmlText(text, source, error) ? Load(source, error) : Fail(error);
}

// The tree is parsed with this document's own lock, so its nodes can be linked here without being
// adopted. The new content goes in before validation, because ValidateDocument checks the document
// itself; when that fails, Fail takes the content out again.
bool XmlDocument::Load(const XmlSource& source, XMLParseError& error) {
    const XmlTree content = ParseXml(source, *m_lock, error);
    if (content == nullptr)
        return Fail(error);
    ReplaceContent(content.get(), {});
    if (Validate(error))
        return true;
    if (error.srcText.empty() && error.line > 0)
        error.srcText = XmlSourceLine(source.text, error.line, error.linepos);
    error.url = source.path;
    return Fail(error);
}

// Takes its own reference to the schemas under the lock and validates after releasing it, so a
// concurrent setSchemas cannot drop the collection in use. With validation off or no schemas,
// every document passes.
bool XmlDocument::Validate(XMLParseError& error) {
    XMLSchemaCollectionPtr schemas;
    {
        XmlTreeGuard guard(*this);
        if (m_validateOnParse)
            schemas = m_schemas;
    }
    return !schemas || ValidateDocument(*this, *schemas, error);
}

// Returns false in every case, so that callers can return its result directly.
bool XmlDocument::Fail(const XMLParseError& error) {
    ReplaceContent(nullptr, error);
    return false;
}

// One guard spans the error, the removal and the insertion, so a thread that takes the lock sees
// either the old state or the new one. A null content only empties the document.
void XmlDocument::ReplaceContent(XmlNode* content, const XMLParseError& error) {
    XmlTreeGuard guard(*this);
    m_parseError = error;
    while (FirstChild() != nullptr)
        guard.Detach(*FirstChild());
    while (content != nullptr && content->FirstChild() != nullptr) {
        XmlNode& child = *content->FirstChild();
        // A node has to leave its old parent before it is linked here. Unlinking also makes the
        // next sibling the first child, which moves the loop on and keeps the order.
        content->Unlink(child);
        Link(child, nullptr);
    }
}

XMLParseError XmlDocument::parseError() {
    XmlTreeGuard guard(*this);
    return m_parseError;
}

void XmlDocument::setValidateOnParse(bool validate) {
    XmlTreeGuard guard(*this);
    m_validateOnParse = validate;
}

void XmlDocument::setResolveExternals(bool resolve) {
    XmlTreeGuard guard(*this);
    m_resolveExternals = resolve;
}

void XmlDocument::setSchemas(const XMLSchemaCollectionPtr& schemas) {
    XMLSchemaCollectionPtr old = schemas;  // released without the lock
    // Declared after old on purpose: locals are destroyed in reverse order, so the lock is
    // released first.
    XmlTreeGuard guard(*this);
    std::swap(m_schemas, old);
}

XMLSchemaCollectionPtr XmlDocument::schemas() {
    XmlTreeGuard guard(*this);
    return m_schemas;
}

void XmlDocument::setProperty(const _bstr_t& name, const _variant_t& value) {
    CheckProperty(name);
    // Conversion and parsing come before the guard and the assignments, so a value that raises
    // leaves both members as they were, and the text and its parsed form change together.
    const _bstr_t text = value.ToText();
    XmlPrefixes prefixes = ParsePrefixes(text);
    XmlTreeGuard guard(*this);
    m_selectionNamespacesText = text;
    m_selectionNamespaces = std::move(prefixes);
}

_variant_t XmlDocument::getProperty(const _bstr_t& name) {
    CheckProperty(name);
    XmlTreeGuard guard(*this);
    return m_selectionNamespacesText;
}

std::vector<_bstr_t> XmlDocument::namespaces() {
    XmlTreeGuard guard(*this);
    std::vector<_bstr_t> namespaces;
    AddNamespaces(*this, namespaces);
    return namespaces;
}

// Skips what may stand before the root, such as comments and processing instructions; empty when
// there is no element.
XMLElementPtr XmlDocument::documentElement() {
    XmlTreeGuard guard(*this);
    XmlNode* node = FirstChild();
    while (node != nullptr && !node->IsElement())
        node = node->Next();
    return node != nullptr ? node->asElement() : XMLElementPtr();
}

XMLElementPtr XmlDocument::createElement(const _bstr_t& name) {
    return createNode(NODE_ELEMENT, name, {})->asElement();
}

XMLNodePtr XmlDocument::createAttribute(const _bstr_t& name) {
    return createNode(NODE_ATTRIBUTE, name, {});
}

XMLNodePtr XmlDocument::createTextNode(const _bstr_t& text) {
    XMLNodePtr node = createNode(NODE_TEXT, {}, {});
    node->setNodeValue(text);
    return node;
}

// The name and namespace are ignored for types that carry no name, such as text and comments. The
// new node uses this document's lock but has no parent yet.
XMLNodePtr XmlDocument::createNode(DOMNodeType type, const _bstr_t& name, const _bstr_t& namespaceURI) {
    const bool hasName =
        type == NODE_ELEMENT || type == NODE_ATTRIBUTE || type == NODE_PROCESSING_INSTRUCTION;
    if (type == NODE_DOCUMENT)
        throw _com_error(E_INVALIDARG, u"A document is not made by another one.");
    XmlNamePtr nodeName = hasName ? MakeXmlName(name, namespaceURI) : nullptr;
    XmlTreeGuard guard(*this);
    // Elements need their own class, as asElement in createElement depends on it.
    if (type == NODE_ELEMENT)
        return new XmlElement(*m_lock, std::move(nodeName));
    return new XmlNode(*m_lock, type, std::move(nodeName));
}

XMLDocumentPtr CreateDOMDocument() {
    return new XmlDocument;
}
