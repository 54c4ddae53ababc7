/*
 * Parses XML files and texts into DOM documents, on request checked against a schema cache that is
 * filled here. A load creates and configures the document, parses it, turns a parse error into the
 * last error text and an exception, and applies the namespaces at the end. One lock guards the
 * cache, the unread schema paths, the last error text and the switch for externals; the helpers
 * that create documents, format errors and add single schemas expect their caller to hold it.
 */
#include "foundation/XMLLoader.h"

#include <cstdio>

#include "foundation/CatchLadder.h"
#include "foundation/Logger.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "platform/Files.h"

namespace {

CBaseException InvalidFormat(const CLocation& here, const _bstr_t& details) {
    return CBaseException(here, ERROR_INVALID_XML_FORMAT, details);
}

_bstr_t DescribeFailure(const _bstr_t& name, const CBaseException& failure) {
    return u"XML validation at -->" + name + u"<-- failed!\n" + failure.GetDetails();
}

}  // namespace

// Valid means that LoadFromString did not throw; the document itself is dropped. Any failure
// caught on the way, not just a parse error, becomes a warning in the log and false.
bool CXMLLoaderImpl::IsValid(const _bstr_t& name, const _bstr_t& xml, bool validate) {
    const CLocation here("CXMLLoaderImpl::IsValid");
    const CBaseException failure =
        CatchFailure(here, [&] { LoadFromString(xml, validate, g_nullNamespaceManager); });
    if (!failure.IsSet())
        return true;
    GetLogger().Log(LOG_LEVEL_WARNING, {}, here, failure.GetMessage(), DescribeFailure(name, failure));
    return false;
}

// Runs the same trial load as IsValid but throws. Whatever the failure was, the caller gets
// ERROR_INVALID_XML_FORMAT, with the name and the original details in the text.
void CXMLLoaderImpl::Validate(const _bstr_t& name, const _bstr_t& xml, bool validate) {
    const CLocation here("CXMLLoaderImpl::Validate");
    const CBaseException failure =
        CatchFailure(here, [&] { LoadFromString(xml, validate, g_nullNamespaceManager); });
    if (failure.IsSet())
        throw InvalidFormat(here, DescribeFailure(name, failure));
}

XMLDocumentPtr CXMLLoaderImpl::LoadFromFile(const _bstr_t& path, bool validate,
                                            INamespaceManager& namespaces) {
    const std::scoped_lock lock(m_lock);
    const XMLDocumentPtr document = CreateDOMDocument(validate);
    // Replaces the false set at creation, and must come before the load to have an effect. A
    // validated file never resolves externals, whatever the switch says.
    document->setResolveExternals(m_resolveExternals && !validate);
    if (!document->load(MakeAbsolutePath(path))) {
        FormatParseError(document);
        throw InvalidFormat("CXMLLoaderImpl::LoadFromFile", m_lastErrorText);
    }
    namespaces.ApplyTo(document);
    return document;
}

XMLDocumentPtr CXMLLoaderImpl::LoadFromString(const _bstr_t& xml, bool validate,
                                              INamespaceManager& namespaces) {
    const std::scoped_lock lock(m_lock);
    const XMLDocumentPtr document = CreateDOMDocument(validate);
    // A document may fail for want of a schema that can be read by now.
    if (!document->loadXML(xml) && !(validate && AddUnreadSchemas() && document->loadXML(xml))) {
        // If new schemas led to a second attempt, the error described is that of the second parse.
        FormatParseError(document);
        throw InvalidFormat("CXMLLoaderImpl::LoadFromString", m_lastErrorText);
    }
    namespaces.ApplyTo(document);
    return document;
}

// Texts come from outside, so a document follows no external references unless a file load asks for it.
XMLDocumentPtr CXMLLoaderImpl::CreateDOMDocument(bool validate) {
    XMLDocumentPtr document = ::CreateDOMDocument();
    document->setResolveExternals(false);
    // Without a cache the document is still parsed, only unchecked. The load then succeeds for any
    // well-formed text, and the warning below is the only sign.
    document->setValidateOnParse(validate && m_schemaCache);
    if (validate && m_schemaCache)
        document->setSchemas(m_schemaCache);
    else if (validate)
        GetLogger().Log(LOG_LEVEL_WARNING, {}, CLocation("CXMLLoaderImpl::CreateDOMDocument"),
                        u"XML validation not possible. Schema cache is not available yet!", {});
    return document;
}

void CXMLLoaderImpl::FormatParseError(const XMLDocumentPtr& document) {
    const XMLParseError error = document->parseError();
    char numbers[128];
    // The labels take 54 characters and the numbers at most 8 + 3 * 11 = 41, so the 95 fit into
    // the buffer.
    std::snprintf(numbers, sizeof numbers,
                  "Error #: %x\n Line #: %d\n LinePos #: %d\n Position in File #: %d",
                  static_cast<unsigned>(error.errorCode), error.line, error.linepos, error.filepos);
    m_lastErrorText = _bstr_t::FromUtf8(numbers);
    const auto add = [this](const OLECHAR* label, const _bstr_t& text) {
        if (!text.empty())
            m_lastErrorText += label + text;
    };
    add(u"\n Reason in File #: ", error.reason);
    // What is no file of ours holds values of the device, which must not reach the log.
    if (!error.url.empty())
        add(u"\n Source Text #: ", error.srcText);
    add(u"\n Document URL #: ", error.url);
}

// A successful load does not clear the text, so it may stem from an earlier failure. AddSchemas
// and ReleaseSchemaCache do clear it.
_bstr_t CXMLLoaderImpl::GetLastErrorText() {
    const std::scoped_lock lock(m_lock);
    return m_lastErrorText;
}

void CXMLLoaderImpl::ReleaseSchemaCache() {
    const std::scoped_lock lock(m_lock);
    m_lastErrorText = {};
    m_schemaCache = nullptr;
    // Unread paths may exist only together with a cache: AddSchema uses the cache without testing
    // it, and a later validating load would get there through AddUnreadSchemas.
    m_unreadSchemas.clear();
}

XMLSchemaCollectionPtr CXMLLoaderImpl::GetSchemaCache() {
    const std::scoped_lock lock(m_lock);
    return m_schemaCache;
}

void CXMLLoaderImpl::SetSchemaCache(const XMLSchemaCollectionPtr& cache) {
    const std::scoped_lock lock(m_lock);
    m_schemaCache = cache;
    // The paths failed for the previous cache, and the new one may be null, so none may be left
    // for a retry.
    m_unreadSchemas.clear();
}

bool CXMLLoaderImpl::CreateSchemaCache(const _bstr_t& folder, const std::vector<_bstr_t>& fileNames) {
    std::vector<_bstr_t> paths;
    for (const _bstr_t& name : fileNames)
        paths.push_back(CombinePath(folder, name));
    return AddSchemas(paths);
}

bool CXMLLoaderImpl::CreateSchemaCacheFromFolder(const _bstr_t& folder, bool recursive) {
    std::vector<_bstr_t> paths;
    // Holds the resolved paths of the folders entered so far. The whole recursion shares it, so a
    // link to a parent folder cannot make it endless.
    std::set<std::filesystem::path> entered;
    AddSchemasOfFolder(folder, paths, recursive, entered);
    return AddSchemas(paths);
}

void CXMLLoaderImpl::AddSchemasOfFolder(const _bstr_t& folder, std::vector<_bstr_t>& paths, bool recursive,
                                        std::set<std::filesystem::path>& entered) {
    std::error_code error;
    if (!entered.insert(std::filesystem::canonical(NativePath(folder), error)).second)
        return;  // a link led back
    for (const FileEntry& entry : ListFolder(folder)) {
        const _bstr_t path = CombinePath(folder, entry.name);
        // Passes over files and folders with a leading dot, before any recursion into them.
        if (CStringUtilities::StartsWith(entry.name, u"."))
            continue;
        if ((entry.attributes & FILE_ATTRIBUTE_DIRECTORY) != 0) {
            if (recursive)
                AddSchemasOfFolder(path, paths, recursive, entered);
        } else if (CStringUtilities::EndsWith(CStringUtilities::ToLower(entry.name), u".xml")) {
            // The ending was compared in lower case, so "A.XML" is taken too.
            paths.push_back(path);
        }
    }
}

// Extends an existing cache instead of replacing it. True means that at least one schema was new
// and could be added; a repeated call for the same files returns false although they are all
// there.
bool CXMLLoaderImpl::AddSchemas(const std::vector<_bstr_t>& paths) {
    const std::scoped_lock lock(m_lock);
    m_lastErrorText = {};
    if (!m_schemaCache)
        m_schemaCache = CreateSchemaCollection();
    bool added = false;
    // AddSchema stands on the left of the || so that every path is tried, even after a success.
    for (const _bstr_t& path : paths)
        added = AddSchema(path) || added;
    return added;
}

bool CXMLLoaderImpl::AddUnreadSchemas() {
    bool added = false;
    // The list is emptied first because AddSchema appends the paths that fail again; looping over
    // the member itself would break the iteration.
    for (const _bstr_t& path : std::exchange(m_unreadSchemas, {}))
        added = AddSchema(path) || added;
    return added;
}

bool CXMLLoaderImpl::AddSchema(const _bstr_t& path) {
    // Only the file name counts: "C:\s\a.xml" becomes "x-schema:a.xml". Of two files with the same
    // name in different folders, the first one added stays and the other is passed over.
    const _bstr_t namespaceURI = u"x-schema:" + GetFileNameOfPath(path);
    if (m_schemaCache->contains(namespaceURI))
        return false;
    const CLocation here("CXMLLoaderImpl::AddSchema");
    _bstr_t unknownRules;
    const CBaseException failure =
        CatchFailure(here, [&] { unknownRules = m_schemaCache->add(namespaceURI, path); });
    if (!unknownRules.empty())
        GetLogger().Log(LOG_LEVEL_WARNING, path, here, u"Documents are not checked against these rules:",
                        unknownRules);
    if (!failure.IsSet())
        return true;
    // Removing the path first keeps it in the list just once, however often it fails.
    std::erase(m_unreadSchemas, path);
    m_unreadSchemas.push_back(path);
    LogException(failure);
    GetLogger().Write(path);
    return false;
}

_bstr_t CXMLLoaderImpl::GetFileNameOfPath(const _bstr_t& path) {
    // Only the backslash separates; a path written with "/" comes back whole.
    return CStringUtilities::GetTextAfterLast(path, u"\\");
}

// Returns quietly at the first match. A document that uses no namespace at all is refused as well,
// and the exception carries the namespace that was wanted.
void CXMLLoaderImpl::CheckNamespace(const XMLDocumentPtr& document, const _bstr_t& namespaceURI) {
    for (const _bstr_t& used : document->namespaces()) {
        if (used == namespaceURI)
            return;
    }
    throw InvalidFormat("CXMLLoaderImpl::CheckNamespace", namespaceURI);
}

// Takes effect with the next LoadFromFile that does not validate; texts are never affected.
void CXMLLoaderImpl::SetResolveExternals(bool resolve) {
    const std::scoped_lock lock(m_lock);
    m_resolveExternals = resolve;
}
