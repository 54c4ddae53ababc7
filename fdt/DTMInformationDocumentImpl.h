// The DTM information document: what the DTM is and which device types it serves.
#pragma once

#include <memory>

#include "fdt/DeviceType.h"

class CDTMInformationDocumentImpl {
public:
    // Tells the frame's FDT version; without it the frame counts as one of the oldest version.
    void SetDTMStatus(IDTMStatus* status) { m_status = status; }

    void LoadTemplate(const _bstr_t& text);
    void LoadTemplateFromFile(const _bstr_t& path);
    _bstr_t GetXML() const;
    const XMLDocumentPtr& GetDocument() const { return m_document; }

    // Release and build exist only for frames that know them.
    struct Version {
        std::uint32_t major = 0;
        std::uint32_t minor = 0;
        std::uint32_t release = 0;
        std::uint32_t build = 0;
    };
    void SetFdtVersion(const Version& version);
    Version GetFdtVersion() const;
    void SetVersionInformation(const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version,
                               const _bstr_t& date);
    void AddSchemaPath(const _bstr_t& busCategory, const _bstr_t& path);

    void AddDeviceType(const CDeviceType& deviceType);
    std::int32_t GetDeviceTypeCount() const;
    // Makes the device type work on this document's own element; false when there is none at that position,
    // counted from 0.
    bool GetDeviceType(std::int32_t index, CDeviceType& deviceType) const;
    bool ContainsDeviceType(const CDeviceType& deviceType) const;

private:
    void TakeDocument(const XMLDocumentPtr& document);
    bool KnowsRelease() const;

    XMLDocumentPtr m_document;
    IDTMStatus* m_status = nullptr;  // not owned
};
