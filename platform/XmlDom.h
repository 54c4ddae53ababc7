// The XML document tree. Reference counts are atomic and every document has one recursive lock, so that
// documents and nodes may be handed between threads. A node keeps its whole document alive.
//
// Every failing call raises _com_error; using an empty pointer raises E_POINTER.
//
// Selections are paths of the forms that the system uses, not full XPath: [n] counts from 0 within one
// parent, and an unprefixed name matches what is written without a prefix, whatever the default namespace.
// A text inside a path stands in quotes of either kind; the same quote within the text is written twice.
#pragma once

#include <vector>

#include "platform/ComPtr.h"
#include "platform/Variant.h"

class IXMLDOMNode;
class IXMLDOMElement;
class IXMLDOMDocument2;
class IXMLDOMNodeList;
class IXMLDOMSchemaCollection;

using XMLNodePtr = ComPtr<IXMLDOMNode>;
using XMLElementPtr = ComPtr<IXMLDOMElement>;
using XMLDocumentPtr = ComPtr<IXMLDOMDocument2>;
using XMLNodeListPtr = ComPtr<IXMLDOMNodeList>;
using XMLSchemaCollectionPtr = ComPtr<IXMLDOMSchemaCollection>;

enum DOMNodeType {
    NODE_ELEMENT = 1,
    NODE_ATTRIBUTE = 2,
    NODE_TEXT = 3,
    NODE_CDATA_SECTION = 4,
    NODE_PROCESSING_INSTRUCTION = 7,
    NODE_COMMENT = 8,
    NODE_DOCUMENT = 9,
};

class IXMLDOMNode {
public:
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

    virtual DOMNodeType nodeType() = 0;
    virtual _bstr_t nodeName() = 0;  // as written, with its prefix
    virtual _bstr_t baseName() = 0;
    virtual _bstr_t prefix() = 0;
    virtual _bstr_t namespaceURI() = 0;
    // VT_NULL for elements and documents, else VT_BSTR.
    virtual _variant_t nodeValue() = 0;
    virtual void setNodeValue(const _bstr_t& value) = 0;
    virtual _bstr_t text() = 0;
    virtual void setText(const _bstr_t& value) = 0;
    // Loadable on its own: declarations in scope that the node uses are repeated.
    virtual _bstr_t xml() = 0;

    virtual XMLNodePtr parentNode() = 0;
    virtual XMLNodePtr firstChild() = 0;
    virtual XMLNodePtr lastChild() = 0;
    virtual XMLNodePtr previousSibling() = 0;
    virtual XMLNodePtr nextSibling() = 0;
    virtual XMLNodeListPtr childNodes() = 0;
    virtual XMLDocumentPtr ownerDocument() = 0;  // empty for the document itself

    // A node that has a parent moves, a node of another document is adopted. Each returns the inserted node.
    virtual XMLNodePtr appendChild(const XMLNodePtr& child) = 0;
    virtual XMLNodePtr insertBefore(const XMLNodePtr& child, const XMLNodePtr& next) = 0;
    virtual XMLNodePtr replaceChild(const XMLNodePtr& child, const XMLNodePtr& old) = 0;
    virtual XMLNodePtr removeChild(const XMLNodePtr& child) = 0;
    virtual XMLNodePtr cloneNode(bool deep) = 0;

    virtual XMLNodeListPtr selectNodes(const _bstr_t& path) = 0;
    virtual XMLNodePtr selectSingleNode(const _bstr_t& path) = 0;

    // The attributes in their order; empty for everything but elements.
    virtual std::vector<XMLNodePtr> attributes() = 0;
    // The node as an element; empty when it is none.
    virtual XMLElementPtr asElement() = 0;
    // Where the node began in the text that it was read from; 0 when it was not read.
    virtual LONG sourceLine() = 0;

protected:
    virtual ~IXMLDOMNode() = default;
};

class IXMLDOMElement : public virtual IXMLDOMNode {
public:
    virtual XMLNodePtr getAttributeNode(const _bstr_t& name) = 0;  // by its written name; empty when absent
    virtual _variant_t getAttribute(const _bstr_t& name) = 0;      // VT_NULL when absent
    virtual void setAttribute(const _bstr_t& name, const _variant_t& value) = 0;
    virtual void removeAttribute(const _bstr_t& name) = 0;
    // Adds an attribute node, in place of one of the same name.
    virtual void setAttributeNode(const XMLNodePtr& attribute) = 0;
};

// A snapshot in document order.
class IXMLDOMNodeList {
public:
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
    virtual LONG length() = 0;
    virtual XMLNodePtr item(LONG index) = 0;  // empty outside the list
    virtual XMLNodePtr nextNode() = 0;
    virtual void reset() = 0;

    class Iterator {
    public:
        Iterator(IXMLDOMNodeList* list, LONG index) : m_list(list), m_index(index) {}
        XMLNodePtr operator*() const { return m_list->item(m_index); }
        Iterator& operator++() {
            ++m_index;
            return *this;
        }
        bool operator!=(const Iterator& other) const { return m_index != other.m_index; }

    private:
        IXMLDOMNodeList* m_list;
        LONG m_index;
    };

protected:
    virtual ~IXMLDOMNodeList() = default;
};

// for (const XMLNodePtr node : document->selectNodes(path)); the pointer is walked, so that it keeps the
// list.
inline IXMLDOMNodeList::Iterator begin(const XMLNodeListPtr& list) {
    return {&*list, 0};
}
inline IXMLDOMNodeList::Iterator end(const XMLNodeListPtr& list) {
    return {&*list, list->length()};
}

struct XMLParseError {
    HRESULT errorCode = S_OK;
    _bstr_t url;
    _bstr_t reason;
    _bstr_t srcText;
    LONG line = 0;
    LONG linepos = 0;
    LONG filepos = 0;
};

class IXMLDOMDocument2 : public virtual IXMLDOMNode {
public:
    // Both answer false when the text does not parse or, with validation, breaks its schema; parseError tells
    // why.
    virtual bool load(const _bstr_t& path) = 0;
    virtual bool loadXML(const _bstr_t& text) = 0;
    virtual XMLParseError parseError() = 0;

    virtual void setValidateOnParse(bool validate) = 0;  // initially true; needs schemas to have an effect
    virtual void setResolveExternals(bool resolve) = 0;  // initially false; only load() ever follows them
    virtual void setSchemas(const XMLSchemaCollectionPtr& schemas) = 0;
    virtual XMLSchemaCollectionPtr schemas() = 0;
    // "SelectionNamespaces": declarations of the form xmlns:p='uri', separated by blanks.
    virtual void setProperty(const _bstr_t& name, const _variant_t& value) = 0;
    virtual _variant_t getProperty(const _bstr_t& name) = 0;
    // Every namespace that the document uses.
    virtual std::vector<_bstr_t> namespaces() = 0;

    virtual XMLElementPtr documentElement() = 0;
    virtual XMLElementPtr createElement(const _bstr_t& name) = 0;
    virtual XMLNodePtr createAttribute(const _bstr_t& name) = 0;
    virtual XMLNodePtr createTextNode(const _bstr_t& text) = 0;
    virtual XMLNodePtr createNode(DOMNodeType type, const _bstr_t& name, const _bstr_t& namespaceURI) = 0;
};

// x-schema schemas by namespace.
class IXMLDOMSchemaCollection {
public:
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;
    // Reads the schema file; a file that is no schema raises the reason. Answers the names of those rules in
    // it that documents will not be checked against.
    virtual _bstr_t add(const _bstr_t& namespaceURI, const _bstr_t& path) = 0;
    virtual bool contains(const _bstr_t& namespaceURI) = 0;

protected:
    virtual ~IXMLDOMSchemaCollection() = default;
};

XMLDocumentPtr CreateDOMDocument();
XMLSchemaCollectionPtr CreateSchemaCollection();
