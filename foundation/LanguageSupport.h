// The texts that reach the user, looked up by key in the current language.
#pragma once

#include "platform/XmlDom.h"

class CLanguageSupport {
public:
    virtual ~CLanguageSupport() = default;
    virtual bool HasText(const _bstr_t& key) = 0;
    virtual bool HasFallbackText(const _bstr_t& key) = 0;
    // The language itself, or else the common one of its dialects, or else neutral English. True when other
    // texts were loaded. While there are none, a file that could not be read is tried again.
    virtual bool SetClosestLanguage(const _bstr_t& file, const _bstr_t& lcid) = 0;
    virtual void SetLanguageFromFile(const _bstr_t& file, const _bstr_t& lcid, bool keepExisting) = 0;
    virtual void SetLanguageFromBinaryFile(const _bstr_t& file, bool keepExisting) = 0;
    virtual void SetLanguageFromString(const _bstr_t& xml, const _bstr_t& lcid, bool keepExisting) = 0;
    virtual _bstr_t GetText(const _bstr_t& key) = 0;
    virtual _bstr_t GetErrorTextKey(std::uint16_t code) = 0;
    virtual _bstr_t GetLcid() = 0;
    virtual void Clear() = 0;
    virtual void SetMissingTextMarker(const _bstr_t& marker) = 0;
    virtual void SetText(const _bstr_t& key, const _bstr_t& text) = 0;
    virtual _bstr_t GetFallbackText(const _bstr_t& key) = 0;
};

CLanguageSupport& GetLanguageSupport();

_bstr_t Translate(const _bstr_t& key);
// An empty key means that there is no text.
_bstr_t TranslateOptional(const _bstr_t& key);
// The absolute path of a file that is named by a text key, or directly.
_bstr_t TranslatePath(const _bstr_t& keyOrPath);
// The text with its first "{0}" replaced by the value.
_bstr_t TranslateWithArgument(const _bstr_t& key, const _bstr_t& value);

// Replaces {KEY} in the attribute values of documents.
class CTranslator {
public:
    // Documents from outside may hold values in braces that are no keys: those can be kept.
    enum class UnknownKeys { Mark, Keep };
    // Attributes with the excepted name stay as they are.
    void TranslateAttributeValues(const XMLDocumentPtr& document, UnknownKeys unknownKeys = UnknownKeys::Mark,
                                  const _bstr_t& exceptedName = {});
};
