/*
 * Joins the DTM's own modified flag with that of its device type, so that both are asked and reset
 * as one, and hands the device type over as XML text or by copy.
 */
#include "fdt/InternalPersistenceAdapter.h"

#include "fdt/DeviceType.h"

bool CInternalPersistenceAdapter::IsModified() {
    return m_isModified || m_deviceType.IsModified();
}

void CInternalPersistenceAdapter::ResetModified() {
    m_isModified = false;
    m_deviceType.ResetModified();
}

_bstr_t CInternalPersistenceAdapter::GetDeviceTypeXML() {
    return m_deviceType.WriteToXML();
}

void CInternalPersistenceAdapter::SetDeviceType(const CDeviceType& deviceType) {
    deviceType.CopyTo(m_deviceType);
}

bool CInternalPersistenceAdapter::IsDeviceTypeEmpty() {
    return !m_deviceType.GetElement();
}
