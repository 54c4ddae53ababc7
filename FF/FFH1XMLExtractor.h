// Reads one response of the communication component.
#pragma once

#include <initializer_list>

#include "FF/FFRecords.h"
#include "platform/XmlDom.h"

// A missing attribute and a text that is no such number throw.
class CFFH1XMLExtractor {
public:
    // Throws for a text that does not parse, and for a failure of the communication itself.
    explicit CFFH1XMLExtractor(const _bstr_t& response);

    // Empty unless the device refused the request.
    std::optional<CSmStandardResponse> FindSmStandardResponse() const;
    std::optional<CFmsServiceError> FindFmsServiceError() const;
    std::optional<CFmsInitiateError> FindFmsInitiateError() const;
    bool IsFmsAbortConfirmed() const;

    // One of the positive answers below.
    template <class Answer>
    Answer Read() const;

private:
    bool Has(const _bstr_t& path) const;
    // Of the first path that leads to an attribute.
    _bstr_t GetText(std::initializer_list<const OLECHAR*> paths) const;
    _bstr_t GetReference() const;
    // A device may refuse in the words of another service, and that must not pass for an empty answer.
    void RequireAnswer() const;
    template <class Value>
    std::optional<Value> Find(const _bstr_t& path, Value (*convert)(const _bstr_t& text)) const;
    CErrorInfo GetErrorInfo() const;
    CEnumeratorEntry GetDescription(const _bstr_t& entry) const;
    std::vector<std::uint32_t> GetIndexList() const;
    void ReadReply(CSmReplyVFD& reply) const;

    XMLDocumentPtr m_document;
};

template <>
CSmIdentifyResponse CFFH1XMLExtractor::Read() const;
template <>
CSmReplyPhysicalDevice CFFH1XMLExtractor::Read() const;
template <>
CSmReplyVFD CFFH1XMLExtractor::Read() const;
template <>
CSmReplyFB CFFH1XMLExtractor::Read() const;
template <>
CFmsInitiateResponse CFFH1XMLExtractor::Read() const;
template <>
CFmsReadResponse CFFH1XMLExtractor::Read() const;
template <>
CFmsWriteResponse CFFH1XMLExtractor::Read() const;  // throws unless the response confirms a write
template <>
CFmsStatusResponse CFFH1XMLExtractor::Read() const;
template <>
CFmsIdentifyResponse CFFH1XMLExtractor::Read() const;
template <>
CFmsGetOdResponse CFFH1XMLExtractor::Read() const;
