/*
 * Reads a device list from XML and keeps the node of each device in a vector. The nodes still
 * belong to the parsed document, so what a caller changes in them appears in the text that GetXML
 * returns.
 */
#include "fdt/DtmDeviceList.h"

#include "foundation/Exception.h"
#include "foundation/XMLLoader.h"

void CDtmDeviceList::SetXML(const _bstr_t& text) {
    // Comes before parsing, so a load that throws leaves an empty list and not the former devices.
    Clear();
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"devList", u"x-schema:DTMDeviceListSchema.xml");
    m_document = GetXMLLoader().LoadFromString(text, true, namespaces);
    // Written with or without a prefix.
    const XMLNodeListPtr devices =
        m_document->selectNodes(u"/FDT/DeviceList/Device|/devList:FDT/devList:DeviceList/devList:Device");
    for (const XMLNodePtr device : devices)
        AddDtmDevice(device);
}

_bstr_t CDtmDeviceList::GetXML() const {
    if (!m_document)
        throw CBaseException(CLocation("CDtmDeviceList::GetXML"), ERROR_NOT_INITIALIZED);
    return m_document->xml();
}

// Extends the vector only; a node from elsewhere is not inserted into m_document and so does not
// appear in GetXML.
void CDtmDeviceList::AddDtmDevice(const XMLNodePtr& device) {
    if (!device)
        throw CBaseException(CLocation("CDtmDeviceList::AddDtmDevice"), ERROR_INVALID_FUNCTION_ARGUMENT);
    m_devices.push_back(device);
}

void CDtmDeviceList::Clear() {
    m_devices.clear();
    m_document.Reset();
}
