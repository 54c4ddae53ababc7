// The language texts as tables that are loaded from files.
#pragma once

#include <map>

#include "foundation/LanguageSupport.h"
#include "platform/Synchronization.h"

// Keeps two separate tables of texts, one for the current language and one for English, so a key
// can be present in one and absent from the other. The file and language code that were asked for
// have fields of their own beside those of the loaded texts.
class CLanguageSupportImpl : public CLanguageSupport {
public:
    bool HasText(const _bstr_t& key) override;
    bool HasFallbackText(const _bstr_t& key) override;
    bool SetClosestLanguage(const _bstr_t& file, const _bstr_t& lcid) override;
    void SetLanguageFromFile(const _bstr_t& file, const _bstr_t& lcid, bool keepExisting) override;
    void SetLanguageFromBinaryFile(const _bstr_t& file, bool keepExisting) override;
    void SetLanguageFromString(const _bstr_t& xml, const _bstr_t& lcid, bool keepExisting) override;
    _bstr_t GetText(const _bstr_t& key) override;
    _bstr_t GetErrorTextKey(std::uint16_t code) override;
    _bstr_t GetLcid() override;
    void Clear() override;
    void SetMissingTextMarker(const _bstr_t& marker) override;
    void SetText(const _bstr_t& key, const _bstr_t& text) override;
    _bstr_t GetFallbackText(const _bstr_t& key) override;

private:
    using Texts = std::map<_bstr_t, _bstr_t>;

    _bstr_t GetClosestLanguage(const _bstr_t& lcid) const;
    bool LoadChosenLanguage();
    void LoadMissingTexts();
    // The two flags are bools side by side, so the compiler does not notice a caller who swaps
    // them.
    void LoadTexts(const XMLDocumentPtr& document, const _bstr_t& lcid, bool keepExisting, bool fillFallback);
    // The view owns nothing: the buffer behind it has to outlive the call.
    void ReadRecords(std::string_view bytes);

    _bstr_t m_chosenFile;
    _bstr_t m_chosenLcid;
    std::uint64_t m_nextTry = 0;
    _bstr_t m_source;   // the file of the current texts
    Texts m_languages;  // of that file: their codes
    _bstr_t m_lcid;
    Texts m_texts;
    Texts m_fallbackTexts;  // English
    // A thread that owns a critical section may enter it again.
    CRITICAL_SECTION m_lock;
    _bstr_t m_missingTextMarker = u"##";
};
