// Loads every XML document of the system and checks those of the frame against the FDT schemas.
#pragma once

#include <filesystem>
#include <set>
#include <vector>

#include "foundation/NamespaceManager.h"
#include "platform/Synchronization.h"

// Callers load XML text or files through this interface and choose per call whether to validate.
// The schema cache, the last error text and the setting for externals belong to the loader rather
// than to a document, so changing them affects everyone who shares it. CXMLLoaderImpl implements
// the interface, and code such as CXMLNodeIterator::Load reaches a loader through GetXMLLoader.
class CXMLLoader {
public:
    // True when the text loads; a failure is logged under the name.
    virtual bool IsValid(const _bstr_t& name, const _bstr_t& xml, bool validate) = 0;
    // Has no result, unlike IsValid, so a caller cannot branch on the outcome.
    virtual void Validate(const _bstr_t& name, const _bstr_t& xml, bool validate) = 0;
    virtual XMLDocumentPtr LoadFromFile(const _bstr_t& path, bool validate,
                                        INamespaceManager& namespaces) = 0;
    virtual XMLDocumentPtr LoadFromString(const _bstr_t& xml, bool validate,
                                          INamespaceManager& namespaces) = 0;
    // There is one text per loader, not one per document, so read it right after the call it
    // belongs to.
    virtual _bstr_t GetLastErrorText() = 0;
    virtual void ReleaseSchemaCache() = 0;
    virtual XMLSchemaCollectionPtr GetSchemaCache() = 0;
    virtual void SetSchemaCache(const XMLSchemaCollectionPtr& cache) = 0;
    virtual bool CreateSchemaCache(const _bstr_t& folder, const std::vector<_bstr_t>& fileNames) = 0;
    virtual bool CreateSchemaCacheFromFolder(const _bstr_t& folder, bool recursive) = 0;
    // Returns when the document uses the namespace, throws otherwise.
    virtual void CheckNamespace(const XMLDocumentPtr& document, const _bstr_t& namespaceURI) = 0;
    virtual void SetResolveExternals(bool resolve) = 0;
    // Virtual, so that deleting an implementation through this interface runs its own destructor.
    virtual ~CXMLLoader() = default;
};

class CXMLLoaderImpl : public CXMLLoader {
public:
    bool IsValid(const _bstr_t& name, const _bstr_t& xml, bool validate) override;
    void Validate(const _bstr_t& name, const _bstr_t& xml, bool validate) override;
    XMLDocumentPtr LoadFromFile(const _bstr_t& path, bool validate, INamespaceManager& namespaces) override;
    XMLDocumentPtr LoadFromString(const _bstr_t& xml, bool validate, INamespaceManager& namespaces) override;
    _bstr_t GetLastErrorText() override;
    void ReleaseSchemaCache() override;
    XMLSchemaCollectionPtr GetSchemaCache() override;
    void SetSchemaCache(const XMLSchemaCollectionPtr& cache) override;
    bool CreateSchemaCache(const _bstr_t& folder, const std::vector<_bstr_t>& fileNames) override;
    bool CreateSchemaCacheFromFolder(const _bstr_t& folder, bool recursive) override;
    void CheckNamespace(const XMLDocumentPtr& document, const _bstr_t& namespaceURI) override;
    void SetResolveExternals(bool resolve) override;

private:
    XMLDocumentPtr CreateDOMDocument(bool validate);
    void FormatParseError(const XMLDocumentPtr& document);
    // Both containers come by reference, so nested calls can add to the same list and share the
    // same set of folders.
    void AddSchemasOfFolder(const _bstr_t& folder, std::vector<_bstr_t>& paths, bool recursive,
                            std::set<std::filesystem::path>& entered);
    bool AddSchemas(const std::vector<_bstr_t>& paths);
    bool AddSchema(const _bstr_t& path);
    // Takes no paths, because its input is m_unreadSchemas.
    bool AddUnreadSchemas();
    static _bstr_t GetFileNameOfPath(const _bstr_t& path);

    _bstr_t m_lastErrorText;
    XMLSchemaCollectionPtr m_schemaCache;
    std::vector<_bstr_t> m_unreadSchemas;  // files that could not be read yet
    CRITICAL_SECTION m_lock;
    // Off until SetResolveExternals is called.
    bool m_resolveExternals = false;
};

// A reference, so callers have no null to check and must not delete the loader.
CXMLLoader& GetXMLLoader();
