// A child DTM, which the frame knows by its system tag.
#pragma once

#include "fdt/IContainerServices.h"

class CBusInformation;
class CDTMParameterDocumentImpl;

// Asks the frame for the child when it is first needed, and gives it back at the end.
class CDTMProxy {
public:
    CDTMProxy(IContainerServices& container, const _bstr_t& systemTag)
        : m_container(container), m_systemTag(systemTag) {}
    ~CDTMProxy() { ReleaseDTM(); }
    CDTMProxy(const CDTMProxy&) = delete;
    CDTMProxy& operator=(const CDTMProxy&) = delete;

    const ComPtr<IUnknown>& LoadDTM();
    void ReleaseDTM();

    // The child's whole parameter document, bus information included.
    void GetBusInformation(CDTMParameterDocumentImpl& document);
    void SetParameterDocument(const CDTMParameterDocumentImpl& document);
    // Throws when the child did not take it over.
    void SetBusInformation(CBusInformation& busInformation);

private:
    IContainerServices& m_container;
    _bstr_t m_systemTag;
    ComPtr<IUnknown> m_dtm;
};
