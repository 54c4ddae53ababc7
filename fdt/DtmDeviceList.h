// The devices below a channel, as the frame lists them.
#pragma once

#include <vector>

#include "platform/XmlDom.h"

class CDtmDeviceList {
public:
    void SetXML(const _bstr_t& text);
    // With all that was changed in the devices' elements.
    _bstr_t GetXML() const;
    void AddDtmDevice(const XMLNodePtr& device);
    const std::vector<XMLNodePtr>& GetDevices() const { return m_devices; }
    void Clear();

private:
    XMLDocumentPtr m_document;
    std::vector<XMLNodePtr> m_devices;
};
