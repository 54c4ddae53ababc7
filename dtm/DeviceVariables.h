// What a DTM parameter document says of the device's place: its tag, its address and the bus information. For
// the frame's thread.
#pragma once

#include <functional>

#include "foundation/Persistence.h"

class CDTMParameterDocumentImpl;
class CFFBusInfoBuilder;
class CFFH1AccessSynchron;
class COnlinePreparation;

class CDeviceVariables {
public:
    CDeviceVariables(CStringObject& tag, CFFBusInfoBuilder& busInformation, CFFH1AccessSynchron& access,
                     COnlinePreparation& preparation)
        : m_tag(tag), m_busInformation(busInformation), m_access(access), m_preparation(preparation) {}

    void UpdateExportedVariables(CDTMParameterDocumentImpl& document) const;
    // Whether the document is for a device at another address.
    bool NamesOtherDevice(const CDTMParameterDocumentImpl& document) const;
    // What takes the change back; empty when the document says nothing new. One that throws has changed
    // nothing.
    std::function<void()> ApplyParameterDocument(const CDTMParameterDocumentImpl& document);

private:
    std::uint32_t ReadAddress(const CDTMParameterDocumentImpl& document) const;

    CStringObject& m_tag;
    CFFBusInfoBuilder& m_busInformation;
    CFFH1AccessSynchron& m_access;
    COnlinePreparation& m_preparation;
};
