/*
 * Keeps nodes in linked lists of children and attributes and decides when they are freed. A node
 * with outside references is a holder, counted in its document's lock and, in a detached tree, at
 * the top node too. A detached tree goes when its own count reaches zero, a document when neither
 * it nor its detached trees have holders. Methods that read or change links first take an
 * XmlTreeGuard; moves then go through Detach and Attach, which keep the counts right. Unheld nodes
 * are queued in the guard and deleted after it unlocks.
 */
#include "platform/XmlTree.h"

#include "platform/Counted.h"
#include "platform/XmlDocument.h"
#include "platform/XmlSelection.h"
#include "platform/XmlWriter.h"

namespace {

// Throws std::bad_cast for a node of another implementation of the interface.
XmlNode& Own(const XMLNodePtr& node) {
    return dynamic_cast<XmlNode&>(*node);
}

// The action must leave the links alone, because the next sibling is read after it returns.
template <class Action>
void ForEachNode(XmlNode& top, const Action& action) {
    action(top);
    for (XmlNode* attribute = top.FirstAttribute(); attribute != nullptr; attribute = attribute->Next())
        action(*attribute);
    for (XmlNode* child = top.FirstChild(); child != nullptr; child = child->Next())
        ForEachNode(*child, action);
}

const OLECHAR* FixedName(DOMNodeType type) {
    switch (type) {
        case NODE_TEXT:
            return u"#text";
        case NODE_CDATA_SECTION:
            return u"#cdata-section";
        case NODE_COMMENT:
            return u"#comment";
        default:
            return u"#document";
    }
}

[[noreturn]] void Refuse(const OLECHAR* reason) {
    throw _com_error(E_INVALIDARG, reason);
}

bool IsText(DOMNodeType type) {
    return type == NODE_TEXT || type == NODE_CDATA_SECTION;
}

bool IsWithin(const XmlNode& node, const XmlNode& top) {
    for (const XmlNode* above = &node; above != nullptr; above = above->Parent()) {
        if (above == &top)
            return true;
    }
    return false;
}

// A snapshot: it holds a reference to each node, so the list stays the same when the tree changes.
class XmlNodeList final : public Counted<IXMLDOMNodeList> {
public:
    explicit XmlNodeList(std::vector<XMLNodePtr> nodes) : m_nodes(std::move(nodes)) {}

    LONG length() override { return static_cast<LONG>(m_nodes.size()); }
    XMLNodePtr item(LONG index) override {
        return index >= 0 && index < length() ? m_nodes[static_cast<std::size_t>(index)] : XMLNodePtr();
    }
    XMLNodePtr nextNode() override { return m_next < length() ? item(m_next++) : XMLNodePtr(); }
    void reset() override { m_next = 0; }

private:
    std::vector<XMLNodePtr> m_nodes;
    LONG m_next = 0;
};

}  // namespace

// Without a colon, find gives npos and adding 1 wraps to 0, so the base is the whole name; p:item
// gives 2, the start of item. m_base reads m_written, which must therefore be initialised first.
XmlName::XmlName(_bstr_t written, _bstr_t namespaceURI)
    : m_written(std::move(written)),
      m_namespaceURI(std::move(namespaceURI)),
      m_base(m_written.str().find(u':') + 1) {}

bool IsNameCharacter(OLECHAR character) {
    const bool isLetter = (character | 0x20) >= 'a' && (character | 0x20) <= 'z';
    const bool isDigit = character >= '0' && character <= '9';
    if (character < 0x80)
        return isLetter || isDigit || character == '_' || character == '-' || character == '.';
    const bool isSign = character == 0xD7 || character == 0xF7 || (character >= 0x2000 && character < 0x2070);
    // Surrogates and whatever lies above them are refused, and with them characters outside the
    // basic plane.
    return character >= 0xC0 && character < 0xD800 && !isSign;
}

XmlNamePtr MakeXmlName(const _bstr_t& written, const _bstr_t& namespaceURI) {
    const std::u16string& text = written.str();
    const std::size_t colon = text.find(u':');
    // True where a name, or its part after the colon, must begin. In p:item the colon sets it
    // again, so i is checked as a first character. A leading or second colon fails as a character;
    // an empty text or a trailing colon leaves the flag set at the end.
    bool isStart = true;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (i == colon && !isStart) {
            isStart = true;
            continue;
        }
        const OLECHAR c = text[i];
        const bool cannotStart = c == '-' || c == '.' || (c >= '0' && c <= '9');
        if (!IsNameCharacter(c) || (isStart && cannotStart))
            Refuse(u"A name holds a character that cannot stand there.");
        isStart = false;
    }
    if (isStart)
        Refuse(u"A name is missing.");
    return std::make_shared<XmlName>(written, namespaceURI);
}

// Frees a node with its whole subtree, whatever the reference counts say. It does not unlink the
// node from a parent, so that must have happened before.
void XmlTreeDeleter::operator()(XmlNode* node) const {
    for (XmlNodeRange* range : {&node->m_attributes, &node->m_children}) {
        for (XmlNode* child = range->first; child != nullptr;) {
            XmlNode* next = child->m_next;
            (*this)(child);
            child = next;
        }
    }
    delete node;
}

// The node can move to another document while this thread waits, so the locks are compared again
// once held, and the attempt is repeated if they changed. std::lock avoids a deadlock between
// threads that take the same two mutexes in opposite order.
XmlTreeGuard::XmlTreeGuard(const XmlNode& node, const XmlNode& other) {
    for (;;) {
        m_first = node.m_lock;
        m_second = other.m_lock;
        if (m_first == m_second) {
            m_first->mutex.lock();
        } else {
            std::lock(m_first->mutex, m_second->mutex);
        }
        if (m_first == node.m_lock && m_second == other.m_lock)
            return;
        m_first->mutex.unlock();
        if (m_first != m_second)
            m_second->mutex.unlock();
    }
}

XmlTreeGuard::~XmlTreeGuard() {
    m_first->mutex.unlock();
    if (m_first != m_second)
        m_second->mutex.unlock();
    // The next node is read before the deleter gets the current one.
    while (m_unheld != nullptr)
        XmlTreeDeleter()(std::exchange(m_unheld, m_unheld->m_next));
}

// The queue runs through m_next, so the node must have no siblings: it was just unlinked or is the
// top of its tree.
void XmlTreeGuard::DeleteLater(XmlNode& top) {
    top.m_next = std::exchange(m_unheld, &top);
}

// A document is left out here because the count in its lock decides over it.
void XmlTreeGuard::LeaveTree(XmlNode& top, ULONG holders) {
    if (top.m_type == NODE_DOCUMENT)
        return;
    top.m_heldNodes -= holders;
    if (top.m_heldNodes == 0)
        DeleteLater(top);
}

// This count includes detached trees, so one held node in such a tree keeps the whole document
// alive.
void XmlTreeGuard::LeaveDocument(XmlDocumentLock& lock, ULONG holders) {
    lock.heldNodes -= holders;
    if (lock.heldNodes == 0)
        DeleteLater(*lock.document);
}

void XmlTreeGuard::DiscountHolder(XmlNode& node) {
    LeaveTree(node.Top(), 1);
    LeaveDocument(*node.m_lock, 1);
}

// A subtree without holders is queued for deletion. One with holders becomes a tree of its own and
// takes their number along; the document's count stays the same, since the nodes keep their lock.
// An old tree that was itself detached may lose its last holder here and is then queued too.
void XmlTreeGuard::Detach(XmlNode& node) {
    if (node.m_parent == nullptr)
        return;
    ULONG holders = 0;
    ForEachNode(node, [&](XmlNode& part) { holders += part.m_references != 0 ? 1 : 0; });
    XmlNode& top = node.Top();
    if (holders == 0) {
        node.m_parent->Unlink(node);
        DeleteLater(node);
        return;
    }
    // What the prefixes mean is only known here.
    ForEachNode(node, [](XmlNode& part) { part.KeepNamespace(); });
    node.m_parent->Unlink(node);
    node.m_heldNodes = holders;
    LeaveTree(top, holders);
}

// Expects a node without a parent. Its holders are added to the top of the new tree, unless that
// is a document, whose lock counts them. Between documents, the new lock gets them and is set in
// each part before the old document is discounted, which may queue that for deletion.
void XmlTreeGuard::Attach(XmlNode& parent, XmlNode& node, XmlNode* next) {
    const ULONG holders = std::exchange(node.m_heldNodes, 0);
    XmlDocumentLock& from = *node.m_lock;
    XmlDocumentLock& to = *parent.m_lock;
    XmlNode& top = parent.Top();
    if (top.m_type != NODE_DOCUMENT)
        top.m_heldNodes += holders;
    parent.Link(node, next);
    if (&from == &to)
        return;
    to.heldNodes += holders;
    ForEachNode(node, [&](XmlNode& part) { part.m_lock = &to; });
    LeaveDocument(from, holders);
}

XmlNode::XmlNode(XmlDocumentLock& lock, DOMNodeType type, XmlNamePtr name, _bstr_t value, LONG line)
    : m_lock(&lock), m_type(type), m_line(line), m_name(std::move(name)), m_value(std::move(value)) {}

ULONG XmlNode::AddRef() {
    const ULONG references = ++m_references;
    // Only code that has the lock gives out nodes that nobody holds yet.
    if (references == 1)
        CountHolder();
    return references;
}

void XmlNode::CountHolder() {
    ++m_lock.load()->heldNodes;
    XmlNode& top = Top();
    if (top.m_type != NODE_DOCUMENT)
        ++top.m_heldNodes;
}

// References are dropped without the lock while others remain. The last one needs it, because the
// holder counts change. If another thread took a reference during the wait, 1 became 2, the
// decrement gives 1, and the node stays counted.
ULONG XmlNode::Release() {
    ULONG references = m_references;
    while (references > 1) {
        if (m_references.compare_exchange_weak(references, references - 1))
            return references - 1;
    }
    XmlTreeGuard guard(*this);
    references = --m_references;
    if (references == 0)
        guard.DiscountHolder(*this);
    return references;
}

_bstr_t XmlNode::nodeName() {
    return m_name != nullptr ? m_name->Written() : _bstr_t(FixedName(m_type));
}

_bstr_t XmlNode::baseName() {
    return m_name != nullptr ? _bstr_t(m_name->Base()) : _bstr_t();
}

_bstr_t XmlNode::prefix() {
    return m_name != nullptr ? _bstr_t(m_name->Prefix()) : _bstr_t();
}

_bstr_t XmlNode::namespaceURI() {
    XmlTreeGuard guard(*this);
    return m_name != nullptr ? ScopedNamespace() : _bstr_t();
}

_variant_t XmlNode::nodeValue() {
    if (IsElement() || m_type == NODE_DOCUMENT)
        return _variant_t::Null();
    XmlTreeGuard guard(*this);
    return m_value;
}

void XmlNode::setNodeValue(const _bstr_t& value) {
    if (IsElement() || m_type == NODE_DOCUMENT)
        Refuse(u"This kind of node has no value.");
    const std::u16string& text = value.str();
    // A final hyphen would run into the closing --> and form a double hyphen.
    if (m_type == NODE_COMMENT && (text.ends_with(u'-') || text.find(u"--") != text.npos))
        Refuse(u"A comment cannot hold two hyphens in a row.");
    if (m_type == NODE_PROCESSING_INSTRUCTION && text.find(u"?>") != text.npos)
        Refuse(u"A processing instruction cannot hold its own end.");
    XmlTreeGuard guard(*this);
    m_value = value;
}

_bstr_t XmlNode::text() {
    XmlTreeGuard guard(*this);
    if (!IsElement() && m_type != NODE_DOCUMENT)
        return m_value;
    std::u16string text;
    AppendText(text);
    return text;
}

void XmlNode::AppendText(std::u16string& text) const {
    // Comments and processing instructions below an element add nothing.
    if (IsText(m_type))
        text += m_value;
    for (const XmlNode* child = FirstChild(); child != nullptr; child = child->m_next)
        child->AppendText(text);
}

void XmlNode::setText(const _bstr_t& value) {
    if (!IsElement())
        return setNodeValue(value);
    XmlTreeGuard guard(*this);
    // Detach unlinks the first child in each round, so the loop ends. Children that are still held
    // live on as trees of their own.
    while (m_children.first != nullptr)
        guard.Detach(*m_children.first);
    // Link touches no counts, which suits a new node that nobody holds yet. An empty value leaves
    // no text node behind.
    if (!value.empty())
        Link(*new XmlNode(*m_lock, NODE_TEXT, nullptr, value), nullptr);
}

_bstr_t XmlNode::xml() {
    XmlTreeGuard guard(*this);
    return WriteXml(*this);
}

// The returned pointer is made before the guard goes, so its AddRef runs under the lock, as
// CountHolder needs. Attributes report no parent, though m_parent links them to their element.
XMLNodePtr XmlNode::parentNode() {
    XmlTreeGuard guard(*this);
    return m_type == NODE_ATTRIBUTE ? nullptr : m_parent;
}

XMLNodePtr XmlNode::firstChild() {
    XmlTreeGuard guard(*this);
    return m_children.first;
}

XMLNodePtr XmlNode::lastChild() {
    XmlTreeGuard guard(*this);
    return m_children.last;
}

XMLNodePtr XmlNode::previousSibling() {
    XmlTreeGuard guard(*this);
    return m_type == NODE_ATTRIBUTE ? nullptr : m_previous;
}

XMLNodePtr XmlNode::nextSibling() {
    XmlTreeGuard guard(*this);
    return m_type == NODE_ATTRIBUTE ? nullptr : m_next;
}

XMLNodeListPtr XmlNode::childNodes() {
    XmlTreeGuard guard(*this);
    std::vector<XMLNodePtr> nodes;
    for (XmlNode* child = FirstChild(); child != nullptr; child = child->m_next)
        nodes.emplace_back(child);
    return XMLNodeListPtr::Attach(new XmlNodeList(std::move(nodes)));
}

std::vector<XMLNodePtr> XmlNode::attributes() {
    XmlTreeGuard guard(*this);
    std::vector<XMLNodePtr> nodes;
    for (XmlNode* attribute = FirstAttribute(); attribute != nullptr; attribute = attribute->m_next)
        nodes.emplace_back(attribute);
    return nodes;
}

XMLDocumentPtr XmlNode::ownerDocument() {
    if (m_type == NODE_DOCUMENT)
        return {};
    XmlTreeGuard guard(*this);
    // A detached node still has its document's lock and so reports that document.
    return m_lock.load()->document;
}

XMLNodePtr XmlNode::appendChild(const XMLNodePtr& child) {
    return Place(child, nullptr, nullptr);
}

XMLNodePtr XmlNode::insertBefore(const XMLNodePtr& child, const XMLNodePtr& next) {
    return Place(child, next ? &Own(next) : nullptr, nullptr);
}

XMLNodePtr XmlNode::replaceChild(const XMLNodePtr& child, const XMLNodePtr& old) {
    return Place(child, nullptr, &Own(old));
}

XMLNodePtr XmlNode::removeChild(const XMLNodePtr& child) {
    XmlNode& node = Own(child);
    XmlTreeGuard guard(*this);
    if (node.m_parent != this || node.m_type == NODE_ATTRIBUTE)
        Refuse(u"The node to remove is no child of this node.");
    // The child pointer is a holder, so the node survives as a tree of its own.
    guard.Detach(node);
    return child;
}

// With neither next nor replaced, the child goes last. The checks come before the first change, so
// a refused call leaves the tree as it was.
XMLNodePtr XmlNode::Place(const XMLNodePtr& child, XmlNode* next, XmlNode* replaced) {
    XmlNode& node = Own(child);
    XmlTreeGuard guard(*this, node);
    const XmlNode* neighbour = replaced != nullptr ? replaced : next;
    if (neighbour != nullptr && (neighbour->m_parent != this || neighbour->m_type == NODE_ATTRIBUTE))
        Refuse(u"The place to insert at is no child of this node.");
    CheckPlace(node, replaced);
    if (replaced != nullptr)
        next = replaced->m_next;
    // The node is about to leave the list and cannot mark the place. With children A, B, C,
    // replacing A by B makes next B, so it moves on to C; once A and B are detached, B goes in
    // before C.
    if (next == &node)
        next = next->m_next;
    guard.Detach(node);
    if (replaced != nullptr && replaced != &node)
        guard.Detach(*replaced);
    guard.Attach(*this, node, next);
    return child;
}

void XmlNode::CheckPlace(const XmlNode& child, const XmlNode* replaced) const {
    const bool isDocument = m_type == NODE_DOCUMENT;
    if (!isDocument && !IsElement())
        Refuse(u"This kind of node has no children.");
    if (child.m_type == NODE_DOCUMENT || child.m_type == NODE_ATTRIBUTE)
        Refuse(u"This kind of node cannot be a child.");
    // Putting an ancestor below its own descendant would close the parent links into a cycle.
    if (IsWithin(*this, child))
        Refuse(u"A node cannot be put into itself.");
    if (!isDocument)
        return;
    if (IsText(child.m_type))
        Refuse(u"Text cannot stand outside the root element.");
    // An element that is being moved or replaced does not count, so the root can change its place
    // or be swapped.
    for (const XmlNode* other = FirstChild(); other != nullptr; other = other->m_next) {
        if (child.IsElement() && other->IsElement() && other != &child && other != replaced)
            Refuse(u"A document has only one root element.");
    }
}

XMLNodePtr XmlNode::cloneNode(bool deep) {
    if (m_type == NODE_DOCUMENT)
        throw _com_error(E_NOTIMPL);
    XmlTreeGuard guard(*this);
    return Copy(deep).release();
}

// The copy stands outside the tree, where its prefixes no longer resolve. A namespace found
// through the ancestors is therefore stored in a new name; otherwise the name is shared.
// Attributes are copied even when deep is false.
XmlTree XmlNode::Copy(bool deep) const {
    XmlNamePtr name = m_name;
    if (name != nullptr && name->NamespaceURI() != ScopedNamespace())
        name = std::make_shared<XmlName>(name->Written(), ScopedNamespace());
    XmlTree copy(IsElement() ? new XmlElement(*m_lock, std::move(name))
                             : new XmlNode(*m_lock, m_type, std::move(name), m_value));
    for (const XmlNode* attribute = FirstAttribute(); attribute != nullptr; attribute = attribute->m_next)
        copy->Link(*attribute->Copy(false).release(), nullptr);
    for (const XmlNode* child = deep ? FirstChild() : nullptr; child != nullptr; child = child->m_next)
        copy->Link(*child->Copy(true).release(), nullptr);
    return copy;
}

XMLNodeListPtr XmlNode::selectNodes(const _bstr_t& path) {
    XmlTreeGuard guard(*this);
    const std::vector<XmlNode*> nodes =
        SelectXml(*this, path, m_lock.load()->document->SelectionNamespaces(), false);
    // The list takes its references while the guard still holds the lock; the raw pointers are not
    // protected beyond that.
    return XMLNodeListPtr::Attach(new XmlNodeList({nodes.begin(), nodes.end()}));
}

XMLNodePtr XmlNode::selectSingleNode(const _bstr_t& path) {
    XmlTreeGuard guard(*this);
    const std::vector<XmlNode*> nodes =
        SelectXml(*this, path, m_lock.load()->document->SelectionNamespaces(), true);
    return nodes.empty() ? nullptr : nodes.front();
}

bool XmlNode::IsDeclaration() const {
    return m_type == NODE_ATTRIBUTE && (m_name->Written() == u"xmlns" || m_name->Prefix() == u"xmlns");
}

XmlNode& XmlNode::Top() {
    XmlNode* top = this;
    while (top->m_parent != nullptr)
        top = top->m_parent;
    return *top;
}

// Compares the name as written, prefix included; the namespace plays no part.
XmlNode* XmlNode::FindAttribute(std::u16string_view name) const {
    XmlNode* attribute = FirstAttribute();
    while (attribute != nullptr && std::u16string_view(attribute->m_name->Written()) != name)
        attribute = attribute->m_next;
    return attribute;
}

// Goes from the node outwards, so the nearest declaration wins. An empty prefix asks for plain
// xmlns. An attribute reaches its element through m_parent. The result points into the declaring
// attribute and becomes invalid with it.
const _bstr_t* XmlNode::FindDeclaration(std::u16string_view prefix) const {
    for (const XmlNode* node = this; node != nullptr; node = node->m_parent) {
        for (const XmlNode* attribute = node->FirstAttribute(); attribute != nullptr;
             attribute = attribute->m_next) {
            const XmlName& name = *attribute->m_name;
            if (attribute->IsDeclaration() && (name.HasPrefix() ? name.Base() : u"") == prefix)
                return &attribute->m_value;
        }
    }
    return nullptr;
}

// A URI stored in the name goes first. A name without a prefix is not looked up, so a default
// xmlns has no effect on it here. An undeclared prefix gives the empty URI.
const _bstr_t& XmlNode::ScopedNamespace() const {
    const _bstr_t& own = m_name->NamespaceURI();
    if (!own.empty() || !m_name->HasPrefix())
        return own;
    const _bstr_t* declared = FindDeclaration(m_name->Prefix());
    return declared != nullptr ? *declared : own;
}

void XmlNode::KeepNamespace() {
    if (m_name == nullptr || !m_name->HasPrefix() || !m_name->NamespaceURI().empty())
        return;
    // A new name is made because the old one may be shared with copies of this node.
    m_name = std::make_shared<XmlName>(m_name->Written(), ScopedNamespace());
}

// A null next means the end of the list. Holder counts are left to the caller.
void XmlNode::Link(XmlNode& node, XmlNode* next) {
    XmlNodeRange& range = RangeOf(node);
    node.m_parent = this;
    node.m_next = next;
    node.m_previous = next != nullptr ? next->m_previous : range.last;
    (node.m_previous != nullptr ? node.m_previous->m_next : range.first) = &node;
    (next != nullptr ? next->m_previous : range.last) = &node;
}

void XmlNode::Unlink(XmlNode& node) {
    XmlNodeRange& range = RangeOf(node);
    (node.m_previous != nullptr ? node.m_previous->m_next : range.first) = node.m_next;
    (node.m_next != nullptr ? node.m_next->m_previous : range.last) = node.m_previous;
    // Without a parent the node is the top of its own tree, and its m_next is free for the queue
    // in the guard.
    node.m_parent = node.m_previous = node.m_next = nullptr;
}

XMLNodePtr XmlElement::getAttributeNode(const _bstr_t& name) {
    XmlTreeGuard guard(*this);
    return FindAttribute(name);
}

_variant_t XmlElement::getAttribute(const _bstr_t& name) {
    XmlTreeGuard guard(*this);
    const XmlNode* attribute = FindAttribute(name);
    return attribute != nullptr ? _variant_t(attribute->Value()) : _variant_t::Null();
}

void XmlElement::setAttribute(const _bstr_t& name, const _variant_t& value) {
    const _bstr_t text = value.ToText();
    XmlTreeGuard guard(*this);
    // An existing attribute keeps its node, so whoever holds it sees the new value. setNodeValue
    // takes a guard of its own, so the mutex must let the same thread lock it again.
    if (XmlNode* attribute = FindAttribute(name))
        return attribute->setNodeValue(text);
    // A bad name throws before anything is linked.
    Link(*new XmlNode(*m_lock, NODE_ATTRIBUTE, MakeXmlName(name, {}), text), nullptr);
}

void XmlElement::removeAttribute(const _bstr_t& name) {
    XmlTreeGuard guard(*this);
    if (XmlNode* attribute = FindAttribute(name))
        guard.Detach(*attribute);
}

void XmlElement::setAttributeNode(const XMLNodePtr& attribute) {
    XmlNode& node = Own(attribute);
    if (node.Type() != NODE_ATTRIBUTE)
        Refuse(u"The node is no attribute.");
    XmlTreeGuard guard(*this, node);
    if (node.Parent() == this)
        return;
    guard.Detach(node);
    XmlNode* old = FindAttribute(node.Name().Written());
    // Read before Detach clears the link, so that the new attribute takes the place of the old
    // one.
    XmlNode* next = old != nullptr ? old->Next() : nullptr;
    if (old != nullptr)
        guard.Detach(*old);
    guard.Attach(*this, node, next);
}
