// The document node: loading, properties and the making of nodes.
#pragma once

#include "platform/XmlSelection.h"
#include "platform/XmlTree.h"

struct XmlSource;

// Both a tree node and the public document interface. The private methods form one chain: Load
// parses, Validate checks, and Fail and ReplaceContent store the outcome.
class XmlDocument final : public XmlNode, public IXMLDOMDocument2 {
public:
    XmlDocument();
    ~XmlDocument() override;

    bool load(const _bstr_t& path) override;
    bool loadXML(const _bstr_t& text) override;
    XMLParseError parseError() override;
    void setValidateOnParse(bool validate) override;
    void setResolveExternals(bool resolve) override;
    void setSchemas(const XMLSchemaCollectionPtr& schemas) override;
    XMLSchemaCollectionPtr schemas() override;
    void setProperty(const _bstr_t& name, const _variant_t& value) override;
    _variant_t getProperty(const _bstr_t& name) override;
    std::vector<_bstr_t> namespaces() override;
    XMLElementPtr documentElement() override;
    XMLElementPtr createElement(const _bstr_t& name) override;
    XMLNodePtr createAttribute(const _bstr_t& name) override;
    XMLNodePtr createTextNode(const _bstr_t& text) override;
    XMLNodePtr createNode(DOMNodeType type, const _bstr_t& name, const _bstr_t& namespaceURI) override;

    // Takes no lock itself. setProperty replaces the object behind this reference, so it stays
    // stable only while the caller holds the document's lock.
    const XmlPrefixes& SelectionNamespaces() const { return m_selectionNamespaces; }

private:
    bool Load(const XmlSource& source, XMLParseError& error);
    bool Validate(XMLParseError& error);
    bool Fail(const XMLParseError& error);
    void ReplaceContent(XmlNode* content, const XMLParseError& error);

    // The outcome of the last load; a successful parse resets it to S_OK before validation.
    XMLParseError m_parseError;
    bool m_validateOnParse = true;
    bool m_resolveExternals = false;
    // May be empty, and then m_validateOnParse has no effect.
    XMLSchemaCollectionPtr m_schemas;
    // The text as it was set, for getProperty; m_selectionNamespaces is the same text parsed, and
    // setProperty writes both under one guard.
    _bstr_t m_selectionNamespacesText;
    XmlPrefixes m_selectionNamespaces;
};
