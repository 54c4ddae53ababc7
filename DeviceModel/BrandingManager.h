// What the DTM is and which device types it serves, as the branding file says.
#pragma once

#include <mutex>

#include "foundation/Exception.h"
#include "platform/XmlDom.h"

// No operation throws: what the file lacks is logged and answered empty. Names are matched exactly. Paths
// come back absolute.
class CBrandingManager {
public:
    bool Initialize(const _bstr_t& fileName);

    // A copy of the DTM information, completed with the supported device types.
    XMLNodePtr GetDTMInformation() const;
    XMLNodePtr GetDeviceIdentInformation(const _bstr_t& deviceType, const _bstr_t& protocolId) const;
    _bstr_t GetDevicePicturePath(const _bstr_t& deviceType) const;
    // An empty name means the current device type, and without one the first picture of the file.
    _bstr_t GetLargeDevicePicturePath(const _bstr_t& deviceType) const;
    _bstr_t GetDeviceIconPath(const _bstr_t& deviceType) const;
    _bstr_t GetCFFFilePath(const _bstr_t& deviceType) const;
    _bstr_t GetCompanyLogoPath() const;
    _bstr_t GetAboutFilePath() const;
    _bstr_t GetCompanyHomePageURL() const;

    // Made once, when the device model has started.
    void SetDeviceTypeName(const _bstr_t& deviceType) { m_deviceTypeName = deviceType; }

private:
    _bstr_t GetPath(const CLocation& here, const _bstr_t& elementPath) const;
    static _bstr_t GetDeviceTypePath(const _bstr_t& deviceType, const OLECHAR* element);

    // Reads the file again when it could not be read before.
    XMLDocumentPtr GetDocument() const;
    void ReadFile() const;

    mutable std::mutex m_lock;
    _bstr_t m_fileName;
    mutable XMLDocumentPtr m_document;
    _bstr_t m_deviceTypeName;
};
