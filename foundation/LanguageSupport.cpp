#include "foundation/LanguageSupport.h"

#include <mutex>

#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupportImpl.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Clock.h"
#include "platform/Files.h"
#include "platform/Numbers.h"

namespace {

constexpr const OLECHAR* english = u"1033";
constexpr const OLECHAR* neutralEnglish = u"9";
constexpr DWORD fileTooLarge = 8;
constexpr std::uint64_t numberSize = 4;
constexpr std::uint64_t terminatorSize = 2;

using Lock = std::lock_guard<CRITICAL_SECTION>;

// Damage makes each try as slow as a load.
constexpr std::uint64_t pauseBetweenTries = 1000;

XMLDocumentPtr LoadLanguageFile(const _bstr_t& file) {
    const CLocation here("CLanguageSupportImpl::LoadLanguageFile");
    // The shared loader must not be locked below the language texts.
    CXMLLoaderImpl loader;
    loader.SetResolveExternals(true);
    XMLDocumentPtr document;
    const CBaseException failure =
        CatchFailure(here, [&] { document = loader.LoadFromFile(file, false, g_nullNamespaceManager); });
    if (failure.IsSet())
        throw CBaseException(here, ERROR_MISSING_RESOURCE, loader.GetLastErrorText());
    return document;
}

// Reads what a binary language file holds. Nothing in it is trusted.
class RecordReader {
public:
    explicit RecordReader(std::string_view bytes) : m_bytes(bytes) {}

    std::uint32_t Number(std::uint64_t at) const {
        std::uint32_t value = 0;
        for (std::uint64_t i = 0; i < numberSize; ++i)
            value |= std::uint32_t{Byte(at + i)} << 8 * i;
        return value;
    }

    // Takes a counted text with its terminator; false when it does not lie before the end of the file.
    bool TakeText(_bstr_t& text) {
        const std::uint64_t begin = m_position + numberSize;
        if (begin >= m_bytes.size())
            return false;
        const std::uint64_t end = begin + std::uint64_t{2} * Number(m_position);
        if (end >= m_bytes.size())
            return false;
        std::u16string characters;
        for (std::uint64_t at = begin; at < end; at += 2)
            characters += static_cast<OLECHAR>(Byte(at) | Byte(at + 1) << 8);
        text = characters.c_str();  // up to a NUL character inside
        m_position = end + terminatorSize;
        return true;
    }

private:
    std::uint8_t Byte(std::uint64_t at) const { return static_cast<std::uint8_t>(m_bytes[at]); }

    std::string_view m_bytes;
    std::uint64_t m_position = numberSize;  // behind the language id
};

std::string ReadLanguageFile(const _bstr_t& file) {
    std::string content;
    const DWORD error = ReadWholeFile(file, content);
    if (error == 0)
        return content;
    // The system's number serves as the error code.
    const DWORD code = error == fileTooLarge ? DWORD{ERROR_OUT_OF_MEMORY} : error;
    throw CBaseException(CLocation("CLanguageSupportImpl::ReadLanguageFile"), static_cast<ErrorCode>(code));
}

}  // namespace

bool CLanguageSupportImpl::HasText(const _bstr_t& key) {
    const Lock lock(m_lock);
    LoadMissingTexts();
    return m_texts.contains(key);
}

bool CLanguageSupportImpl::HasFallbackText(const _bstr_t& key) {
    const Lock lock(m_lock);
    return m_fallbackTexts.contains(key);
}

_bstr_t CLanguageSupportImpl::GetText(const _bstr_t& key) {
    const Lock lock(m_lock);
    LoadMissingTexts();
    const auto text = m_texts.find(key);
    return text != m_texts.end() ? text->second : GetFallbackText(key);
}

_bstr_t CLanguageSupportImpl::GetFallbackText(const _bstr_t& key) {
    const Lock lock(m_lock);
    const auto text = m_fallbackTexts.find(key);
    return text != m_fallbackTexts.end() ? text->second : m_missingTextMarker + key;
}

_bstr_t CLanguageSupportImpl::GetErrorTextKey(std::uint16_t code) {
    return u"ERROR_TEXT_" + _bstr_t::FromUtf8(std::to_string(code));
}

_bstr_t CLanguageSupportImpl::GetLcid() {
    const Lock lock(m_lock);
    return m_lcid;
}

void CLanguageSupportImpl::Clear() {
    const Lock lock(m_lock);
    m_texts.clear();
    m_chosenFile = {};
    m_source = {};
    m_lcid = {};
}

void CLanguageSupportImpl::SetMissingTextMarker(const _bstr_t& marker) {
    const Lock lock(m_lock);
    m_missingTextMarker = marker;
}

void CLanguageSupportImpl::SetText(const _bstr_t& key, const _bstr_t& text) {
    const Lock lock(m_lock);
    m_texts[key] = text;
}

bool CLanguageSupportImpl::SetClosestLanguage(const _bstr_t& file, const _bstr_t& lcid) {
    const Lock lock(m_lock);
    m_chosenFile = file;
    m_chosenLcid = lcid;
    return WithLocation("CLanguageSupportImpl::SetClosestLanguage", [&] { return LoadChosenLanguage(); });
}

_bstr_t CLanguageSupportImpl::GetClosestLanguage(const _bstr_t& lcid) const {
    constexpr std::int32_t primaryLanguage = 0x3FF;
    if (m_languages.contains(lcid))
        return lcid;
    std::int32_t number = 0;
    ReadNumber(lcid, number);
    const _bstr_t common = NumberText(number & primaryLanguage);
    return m_languages.contains(common) ? common : _bstr_t(neutralEnglish);
}

bool CLanguageSupportImpl::LoadChosenLanguage() {
    const bool isNewFile = m_chosenFile != m_source;
    if (!isNewFile && GetClosestLanguage(m_chosenLcid) == m_lcid)
        return false;
    m_nextTry = ClockNow() + pauseBetweenTries;
    const XMLDocumentPtr document = LoadLanguageFile(m_chosenFile);
    // What the chosen language lacks is shown in English.
    if (isNewFile)
        LoadTexts(document, english, false, true);
    m_source = m_chosenFile;
    const _bstr_t closest = GetClosestLanguage(m_chosenLcid);
    if (closest != m_lcid)
        LoadTexts(document, closest, false, false);
    return true;
}

void CLanguageSupportImpl::LoadMissingTexts() {
    if (!m_chosenFile.empty() && m_source.empty() && ClockNow() >= m_nextTry)
        CatchFailure("CLanguageSupportImpl::LoadMissingTexts", [&] { LoadChosenLanguage(); });
}

void CLanguageSupportImpl::SetLanguageFromFile(const _bstr_t& file, const _bstr_t& lcid, bool keepExisting) {
    const Lock lock(m_lock);
    if (file == m_source && lcid == m_lcid)
        return;
    WithLocation("CLanguageSupportImpl::SetLanguageFromFile", [&] {
        LoadTexts(LoadLanguageFile(file), lcid, keepExisting, lcid == english);
        m_source = file;
    });
}

void CLanguageSupportImpl::SetLanguageFromString(const _bstr_t& xml, const _bstr_t& lcid, bool keepExisting) {
    const Lock lock(m_lock);
    WithLocation("CLanguageSupportImpl::SetLanguageFromString", [&] {
        const XMLDocumentPtr document = CreateDOMDocument();
        if (!document->loadXML(xml))
            throw _com_error(E_FAIL, document->parseError().reason);
        LoadTexts(document, lcid, keepExisting, false);
        m_source = {};
    });
}

void CLanguageSupportImpl::LoadTexts(const XMLDocumentPtr& document, const _bstr_t& lcid, bool keepExisting,
                                     bool fillFallback) {
    Texts languages;
    for (const XMLNodePtr language : document->selectNodes(u"//languages/language"))
        languages.emplace(CXMLUtilities::GetAttributeValue(language, {}, u"lcid"),
                          CXMLUtilities::GetAttributeValue(language, {}, u"code"));
    const auto language = languages.find(lcid);
    if (language == languages.end())
        throw CBaseException(CLocation("CLanguageSupportImpl::LoadTexts"), ERROR_LANGUAGE_NOT_SUPPORTED,
                             lcid);
    const _bstr_t path = u"//locale[@code=" + CXMLUtilities::QuoteForSelection(language->second) + u"]";
    Texts texts = keepExisting ? m_texts : Texts();
    for (const XMLNodePtr locale : document->selectNodes(path)) {
        const XMLNodePtr key = locale->selectSingleNode(u"../@key");
        if (!key)
            continue;
        const _bstr_t text = locale->text();
        texts[key->text()] = text;
        if (fillFallback)
            m_fallbackTexts[key->text()] = text;
    }
    m_languages = std::move(languages);
    m_texts = std::move(texts);
    m_lcid = lcid;
}

void CLanguageSupportImpl::SetLanguageFromBinaryFile(const _bstr_t& file, bool keepExisting) {
    const Lock lock(m_lock);
    if (file == m_source)
        return;
    WithLocation("CLanguageSupportImpl::SetLanguageFromBinaryFile", [&] {
        const std::string content = ReadLanguageFile(file);
        if (!keepExisting)
            Clear();
        ReadRecords(content);
        m_source = file;
    });
}

void CLanguageSupportImpl::ReadRecords(std::string_view bytes) {
    if (bytes.size() <= numberSize)
        return;
    RecordReader reader(bytes);
    m_lcid = _bstr_t::FromUtf8(std::to_string(reader.Number(0)));
    _bstr_t key;
    _bstr_t text;
    while (reader.TakeText(key) && reader.TakeText(text))
        SetText(key, text);
}

_bstr_t Translate(const _bstr_t& key) {
    return GetLanguageSupport().GetText(key);
}

_bstr_t TranslateOptional(const _bstr_t& key) {
    return key.empty() ? key : Translate(key);
}

_bstr_t TranslatePath(const _bstr_t& keyOrPath) {
    CLanguageSupport& language = GetLanguageSupport();
    const bool isKey = language.HasText(keyOrPath) || language.HasFallbackText(keyOrPath);
    return MakeAbsolutePath(isKey ? language.GetText(keyOrPath) : keyOrPath);
}

_bstr_t TranslateWithArgument(const _bstr_t& key, const _bstr_t& value) {
    return CStringUtilities::ReplaceFirst(Translate(key), u"{0}", value);
}

void CTranslator::TranslateAttributeValues(const XMLDocumentPtr& document, UnknownKeys unknownKeys,
                                           const _bstr_t& exceptedName) {
    if (!document)
        throw CBaseException(CLocation("CTranslator::TranslateAttributeValues"),
                             ERROR_INVALID_FUNCTION_ARGUMENT);
    CLanguageSupport& language = GetLanguageSupport();
    for (const XMLNodePtr attribute : document->selectNodes(u"//@*")) {
        const _bstr_t value = attribute->text();
        const std::u16string_view text = value;
        if (text.size() < 2 || text.front() != u'{' || text.back() != u'}' ||
            attribute->nodeName() == exceptedName)
            continue;
        const _bstr_t key = text.substr(1, text.size() - 2);
        if (unknownKeys == UnknownKeys::Mark || language.HasText(key) || language.HasFallbackText(key))
            attribute->setText(language.GetText(key));
    }
}
