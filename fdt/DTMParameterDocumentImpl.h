// The DTM parameter document: the state, device type, channels and bus information of one DTM.
#pragma once

#include "fdt/BusInformation.h"
#include "fdt/ChannelCollection.h"
#include "fdt/DTMState.h"

class CDTMBaseImpl;

class CDTMParameterDocumentImpl {
public:
    // With an owner, GetParameters fills the document with the owner's present state. Without one it only
    // holds a document that comes from elsewhere, and leaves texts in braces that are no keys as they are.
    explicit CDTMParameterDocumentImpl(CDTMBaseImpl* owner = nullptr) : m_owner(owner) {}
    CDTMParameterDocumentImpl(const CDTMParameterDocumentImpl&) = delete;
    CDTMParameterDocumentImpl& operator=(const CDTMParameterDocumentImpl&) = delete;

    // An empty text stands for the built-in template.
    void Initialize(const _bstr_t& text = {});
    void LoadTemplate(const _bstr_t& text);
    void LoadTemplateFromFile(const _bstr_t& path);
    _bstr_t GetParameters();
    _bstr_t GetXML() const;
    const XMLDocumentPtr& GetDocument() const { return m_document; }

    _bstr_t GetTag() const;
    void SetTag(const _bstr_t& tag);
    DataSetState GetDataSetState() const;
    void SetDataSetState(DataSetState state);
    bool IsModifiedInDevice() const;
    void SetModifiedInDevice(bool modified);
    bool HasExportedVariables() const;
    void SetBusInformation(CBusInformation& busInformation);
    void PassXmlTo(CBusInformation& busInformation) const;

private:
    void TakeDocument(const XMLDocumentPtr& document);
    void FillTemplate();
    void FillDeviceType();
    void FillChannels();

    XMLDocumentPtr m_document;
    CDTMBaseImpl* m_owner;
};

inline std::unique_ptr<CDTMParameterDocumentImpl> CreateParameterDocument() {
    return std::make_unique<CDTMParameterDocumentImpl>();
}
