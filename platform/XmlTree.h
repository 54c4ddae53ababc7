// The nodes behind platform/XmlDom.h.
//
// Every document has one lock that guards all nodes made for it, inside its tree and outside. What nobody
// outside holds is deleted as a whole: a tree that was taken out of the document, when its last held node is
// released; the document with its tree, when none of its nodes is held any more.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "platform/XmlDom.h"

class XmlNode;
class XmlDocument;

class XmlName {
public:
    XmlName(_bstr_t written, _bstr_t namespaceURI);

    const _bstr_t& Written() const { return m_written; }
    const _bstr_t& NamespaceURI() const { return m_namespaceURI; }
    bool HasPrefix() const { return m_base != 0; }
    std::u16string_view Prefix() const { return View().substr(0, m_base == 0 ? 0 : m_base - 1); }
    std::u16string_view Base() const { return View().substr(m_base); }

private:
    std::u16string_view View() const { return m_written; }

    _bstr_t m_written;
    _bstr_t m_namespaceURI;
    std::size_t m_base;  // where the part behind the prefix begins
};
using XmlNamePtr = std::shared_ptr<const XmlName>;

// Letters, digits and the few signs that names are made of; a colon is none.
bool IsNameCharacter(OLECHAR character);

// The lock of a document. A node may move to another document while a thread waits for its lock, so locks
// outlive their documents and serve later ones.
struct XmlDocumentLock {
    std::recursive_mutex mutex;
    XmlDocument* document = nullptr;
    XmlDocumentLock* nextFree = nullptr;
    ULONG heldNodes = 0;  // how many nodes of the document are referenced, itself included
};

struct XmlNodeRange {
    XmlNode* first = nullptr;
    XmlNode* last = nullptr;
};

struct XmlTreeDeleter {
    void operator()(XmlNode* node) const;
};
// A node with everything below it.
using XmlTree = std::unique_ptr<XmlNode, XmlTreeDeleter>;

// Refuses what is no name in XML.
XmlNamePtr MakeXmlName(const _bstr_t& written, const _bstr_t& namespaceURI);

class XmlNode : public virtual IXMLDOMNode {
public:
    XmlNode(XmlDocumentLock& lock, DOMNodeType type, XmlNamePtr name, _bstr_t value = {}, LONG line = 0);
    XmlNode(const XmlNode&) = delete;
    XmlNode& operator=(const XmlNode&) = delete;
    virtual ~XmlNode() = default;

    ULONG AddRef() override;
    ULONG Release() override;
    DOMNodeType nodeType() override { return m_type; }
    _bstr_t nodeName() override;
    _bstr_t baseName() override;
    _bstr_t prefix() override;
    _bstr_t namespaceURI() override;
    _variant_t nodeValue() override;
    void setNodeValue(const _bstr_t& value) override;
    _bstr_t text() override;
    void setText(const _bstr_t& value) override;
    _bstr_t xml() override;
    XMLNodePtr parentNode() override;
    XMLNodePtr firstChild() override;
    XMLNodePtr lastChild() override;
    XMLNodePtr previousSibling() override;
    XMLNodePtr nextSibling() override;
    XMLNodeListPtr childNodes() override;
    XMLDocumentPtr ownerDocument() override;
    XMLNodePtr appendChild(const XMLNodePtr& child) override;
    XMLNodePtr insertBefore(const XMLNodePtr& child, const XMLNodePtr& next) override;
    XMLNodePtr replaceChild(const XMLNodePtr& child, const XMLNodePtr& old) override;
    XMLNodePtr removeChild(const XMLNodePtr& child) override;
    XMLNodePtr cloneNode(bool deep) override;
    XMLNodeListPtr selectNodes(const _bstr_t& path) override;
    XMLNodePtr selectSingleNode(const _bstr_t& path) override;
    std::vector<XMLNodePtr> attributes() override;
    XMLElementPtr asElement() override { return {}; }
    LONG sourceLine() override { return m_line; }

    // The tree itself. These need the document's lock, or a tree that nobody else knows yet.
    DOMNodeType Type() const { return m_type; }
    bool IsElement() const { return m_type == NODE_ELEMENT; }
    bool IsDeclaration() const;                      // xmlns or xmlns:...
    const XmlName& Name() const { return *m_name; }  // of elements, attributes and processing instructions
    const _bstr_t& Value() const { return m_value; }
    XmlNode* Parent() const { return m_parent; }  // for attributes the element
    XmlNode* Previous() const { return m_previous; }
    XmlNode* Next() const { return m_next; }
    XmlNode* FirstChild() const { return m_children.first; }
    XmlNode* FirstAttribute() const { return m_attributes.first; }
    XmlNode& Top();
    XmlNode* FindAttribute(std::u16string_view name) const;
    void AppendText(std::u16string& text) const;
    // What a prefix, or the empty prefix, is declared as here; null when it is not.
    const _bstr_t* FindDeclaration(std::u16string_view prefix) const;
    // A name that was given with a prefix alone belongs to the namespace that the prefix means here.
    const _bstr_t& ScopedNamespace() const;
    // Puts a node without parent in front of the next one, or at the end.
    void Link(XmlNode& node, XmlNode* next);
    void Unlink(XmlNode& node);

protected:
    friend class XmlTreeGuard;
    friend struct XmlTreeDeleter;

    XMLNodePtr Place(const XMLNodePtr& child, XmlNode* next, XmlNode* replaced);
    XmlTree Copy(bool deep) const;

    std::atomic<XmlDocumentLock*> m_lock;

private:
    void CountHolder();
    XmlNodeRange& RangeOf(const XmlNode& child) {
        return child.m_type == NODE_ATTRIBUTE ? m_attributes : m_children;
    }
    void KeepNamespace();
    void CheckPlace(const XmlNode& child, const XmlNode* replaced) const;

    std::atomic<ULONG> m_references = 0;
    ULONG m_heldNodes = 0;  // at the top of a tree outside the document: how many of its nodes are referenced
    const DOMNodeType m_type;
    const LONG m_line;
    XmlNamePtr m_name;
    _bstr_t m_value;
    XmlNode* m_parent = nullptr;
    XmlNode* m_previous = nullptr;
    XmlNode* m_next = nullptr;
    XmlNodeRange m_children;
    XmlNodeRange m_attributes;
};

// Holds the lock of one node's document, or those of two. What is left without holder is deleted after the
// locks are given back.
class XmlTreeGuard {
public:
    explicit XmlTreeGuard(const XmlNode& node) : XmlTreeGuard(node, node) {}
    XmlTreeGuard(const XmlNode& node, const XmlNode& other);
    ~XmlTreeGuard();
    XmlTreeGuard(const XmlTreeGuard&) = delete;
    XmlTreeGuard& operator=(const XmlTreeGuard&) = delete;

    void DiscountHolder(XmlNode& node);
    // Takes the node out of its tree; deletes it when nobody holds any part of it.
    void Detach(XmlNode& node);
    // Puts a node without parent below another, also of the other document.
    void Attach(XmlNode& parent, XmlNode& node, XmlNode* next);

private:
    void LeaveTree(XmlNode& top, ULONG holders);
    void LeaveDocument(XmlDocumentLock& lock, ULONG holders);
    void DeleteLater(XmlNode& top);

    XmlDocumentLock* m_first;
    XmlDocumentLock* m_second;
    XmlNode* m_unheld = nullptr;  // a chain of tops, since giving back must not need memory
};

class XmlElement final : public XmlNode, public IXMLDOMElement {
public:
    XmlElement(XmlDocumentLock& lock, XmlNamePtr name, LONG line = 0)
        : XmlNode(lock, NODE_ELEMENT, std::move(name), {}, line) {}

    XMLElementPtr asElement() override { return this; }
    XMLNodePtr getAttributeNode(const _bstr_t& name) override;
    _variant_t getAttribute(const _bstr_t& name) override;
    void setAttribute(const _bstr_t& name, const _variant_t& value) override;
    void removeAttribute(const _bstr_t& name) override;
    void setAttributeNode(const XMLNodePtr& attribute) override;
};
