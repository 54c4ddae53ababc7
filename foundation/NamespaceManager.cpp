/*
 * Gathers prefix declarations in one text and hands it to the document's SelectionNamespaces
 * property, by which XPath selections resolve their prefixes.
 */
#include "foundation/NamespaceManager.h"

void CNamespaceManager::ApplyTo(const XMLDocumentPtr& document) {
    // With nothing declared, the document keeps the property it has.
    if (!m_declarations.empty())
        document->setProperty(u"SelectionNamespaces", m_declarations);
}

void CNamespaceManager::AddNamespace(const _bstr_t& prefix, const _bstr_t& namespaceURI) {
    // The blank at the end separates the declarations: "a" and "urn:b" add "xmlns:a='urn:b' ".
    m_declarations += (u"xmlns:" + prefix + u"='" + namespaceURI + u"' ").str();
}

CFdtCommonNamespaceManager::CFdtCommonNamespaceManager() {
    m_declarations.AddNamespace(u"fdt", u"x-schema:FDTDataTypesSchema.xml");
    m_declarations.AddNamespace(u"dtmInfo", u"x-schema:DTMInformationSchema.xml");
    m_declarations.AddNamespace(u"appId", u"x-schema:FDTApplicationIdSchema.xml");
    m_declarations.AddNamespace(u"func", u"x-schema:DTMFunctionsSchema.xml");
    m_declarations.AddNamespace(u"ops", u"x-schema:FDTOperationPhaseSchema.xml");
}
