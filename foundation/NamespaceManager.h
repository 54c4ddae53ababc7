// The prefixes under which selections on a document name its namespaces.
#pragma once

#include "platform/XmlDom.h"

// Gives documents the prefixes that their selections use. Callers work with the interface alone:
// the null variant leaves the document as it is, one variant collects what it is given, and one
// brings a fixed set.
class INamespaceManager {
public:
    virtual ~INamespaceManager() = default;
    virtual void ApplyTo(const XMLDocumentPtr& document) = 0;
    virtual void AddNamespace(const _bstr_t& prefix, const _bstr_t& namespaceURI) = 0;
};

class CNullNamespaceManager : public INamespaceManager {
public:
    void ApplyTo(const XMLDocumentPtr&) override {}
    void AddNamespace(const _bstr_t&, const _bstr_t&) override {}
};

class CNamespaceManager : public INamespaceManager {
public:
    void ApplyTo(const XMLDocumentPtr& document) override;
    void AddNamespace(const _bstr_t& prefix, const _bstr_t& namespaceURI) override;

private:
    _bstr_t m_declarations;
};

// fdt, dtmInfo, appId, func and ops; the set is fixed.
class CFdtCommonNamespaceManager : public INamespaceManager {
public:
    CFdtCommonNamespaceManager();
    void ApplyTo(const XMLDocumentPtr& document) override { m_declarations.ApplyTo(document); }
    // Additions are dropped silently, so no user of the shared instance can change the prefixes
    // for the others.
    void AddNamespace(const _bstr_t&, const _bstr_t&) override {}

private:
    CNamespaceManager m_declarations;
};

extern CNullNamespaceManager g_nullNamespaceManager;
// Its constructor fills it at start-up; constructors of globals in other translation units cannot
// count on that having happened.
extern CFdtCommonNamespaceManager g_fdtCommonNamespaceManager;
