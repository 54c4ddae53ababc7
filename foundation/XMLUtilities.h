// Reading, changing and building XML trees.
#pragma once

#include <vector>

#include "foundation/NamespaceManager.h"

class CXMLUtilities {
public:
    // Both return the inserted node, which is a copy when the clone flag is set.
    static XMLNodePtr InsertChildNode(const XMLNodePtr& parent, const XMLNodePtr& child, bool clone,
                                      bool insertFirst);
    static XMLNodePtr InsertChildAt(const XMLNodePtr& node, const _bstr_t& path, const XMLNodePtr& child,
                                    bool clone, bool insertFirst);
    // Puts the child behind the leading children with one of these names; in front when the list is empty.
    static void InsertElementInOrder(const XMLNodePtr& parent, const XMLNodePtr& child,
                                     const std::vector<_bstr_t>& precedingNames);
    static bool HasNode(const XMLNodePtr& node, const _bstr_t& path);
    static _bstr_t GetNodeValue(const XMLNodePtr& node, const _bstr_t& path, bool mustExist = false);
    static void SetNodeValue(const XMLNodePtr& node, const _bstr_t& path, const _bstr_t& value);
    // An empty path and "." both mean the node itself.
    static _bstr_t GetAttributeValue(const XMLNodePtr& node, const _bstr_t& path, const _bstr_t& name,
                                     bool mustExist = false);
    static void SetAttributeValue(const XMLNodePtr& node, const _bstr_t& path, const _bstr_t& name,
                                  const _bstr_t& value);
    static void RemoveXMLAttribute(const XMLNodePtr& node, const _bstr_t& name);
    static void RemoveXMLElement(const XMLNodePtr& node);
    static void ReplaceXMLElement(const XMLNodePtr& old, const XMLNodePtr& replacement);
    // A copy of a tree of elements under another name; an empty name keeps the node's own.
    static XMLElementPtr CloneNode(const XMLNodePtr& node, const _bstr_t& newName);
    // The text as a literal for a selection, so that no value can change what is selected.
    static _bstr_t QuoteForSelection(const _bstr_t& value);
};

// Builds a document element by element.
class CXMLDocumentWriter {
public:
    CXMLDocumentWriter();
    CXMLDocumentWriter(const XMLDocumentPtr& document, const XMLElementPtr& element);

    void AddElement(const _bstr_t& name);
    void AddElementNS(const _bstr_t& name, const _bstr_t& namespaceURI);
    void SetAttribute(const _bstr_t& name, const _variant_t& value);
    // True while there was an element to leave.
    bool MoveToParent();
    _bstr_t GetXML() const;
    const XMLDocumentPtr& GetDocument() const { return m_document; }
    const XMLElementPtr& GetCurrentElement() const { return m_element; }

private:
    void Append(const XMLNodePtr& element);

    XMLDocumentPtr m_document;
    XMLElementPtr m_element;  // empty while the writer stands on the document itself
};

// Walks the nodes that a path selects in a text.
class CXMLNodeIterator {
public:
    bool Load(const _bstr_t& xml, const _bstr_t& path, bool validate, INamespaceManager& namespaces);
    bool SelectNodes();
    bool MoveNext();
    const XMLNodePtr& GetCurrentNode() const { return m_node; }

private:
    XMLDocumentPtr m_document;
    XMLNodeListPtr m_nodes;
    XMLNodePtr m_node;
    _bstr_t m_path;
};
