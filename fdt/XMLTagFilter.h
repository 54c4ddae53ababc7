// Brings the DTM's documents into the form that the frame's FDT version understands.
#pragma once

#include "fdt/IDTMStatus.h"
#include "foundation/CatchLadder.h"
#include "foundation/XMLLoader.h"

// The filters change the text in place and never throw; a text that cannot be read stays as it is.
class CXMLTagFilterBase {
public:
    explicit CXMLTagFilterBase(IDTMStatus& status) : m_status(status) {}
    virtual ~CXMLTagFilterBase() = default;
    virtual void FilterParameterDocument(_bstr_t& document) = 0;
    virtual void FilterInformationDocument(_bstr_t& document) = 0;
    virtual void FilterFunctionsDocument(_bstr_t& document) = 0;

protected:
    // Each change is logged at the level, under the document's name.
    void RemoveXMLAttribute(const XMLNodePtr& element, const _bstr_t& attribute, const _bstr_t& documentName,
                            std::int32_t level);
    void RemoveXMLElement(const XMLNodePtr& element, const _bstr_t& documentName, std::int32_t level);
    void ReplaceXMLElement(const XMLNodePtr& element, const XMLNodePtr& replacement,
                           const _bstr_t& documentName, std::int32_t level);

    IDTMStatus& m_status;  // the tag, for the log

private:
    // The work answers what the log says about the change.
    template <class Work>
    void Change(const CLocation& here, std::int32_t level, Work&& work);
};

// For the version that the documents are written for.
class CXMLTagFilter_1_2_1 : public CXMLTagFilterBase {
public:
    using CXMLTagFilterBase::CXMLTagFilterBase;
    void FilterParameterDocument(_bstr_t&) override {}
    void FilterInformationDocument(_bstr_t&) override {}
    void FilterFunctionsDocument(_bstr_t&) override {}
};

class CXMLTagFilter_1_2 : public CXMLTagFilterBase {
public:
    using CXMLTagFilterBase::CXMLTagFilterBase;
    void FilterParameterDocument(_bstr_t& document) override;
    void FilterInformationDocument(_bstr_t& document) override;
    void FilterFunctionsDocument(_bstr_t& document) override;
    void FilterDtmDeviceType(const XMLNodePtr& deviceType);

private:
    template <class Work>
    void Filter(const CLocation& here, _bstr_t& text, Work&& work);
    template <class Removals>
    void Remove(const XMLNodePtr& node, const Removals& removals, const _bstr_t& documentName);
    void ConvertStandardFunctions(const XMLDocumentPtr& document, const OLECHAR* path,
                                  const OLECHAR* newName);
    void RenameAttribute(const XMLElementPtr& element, const _bstr_t& name, const _bstr_t& newName);
};

// Gives the frame a document that its schemas accept: as it is, or filtered. Throws when they refuse both;
// the text then stays filtered.
inline void AdaptToFrame(_bstr_t& document, const CLocation& here, CXMLTagFilterBase& filter,
                         void (CXMLTagFilterBase::*adapt)(_bstr_t&)) {
    const auto validate = [&](const _bstr_t& name) { GetXMLLoader().Validate(name, document, true); };
    if (!CatchFailure(here, [&] { validate({}); }).IsSet())
        return;
    (filter.*adapt)(document);
    validate(here);
}
