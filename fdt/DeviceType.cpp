#include "fdt/DeviceType.h"

#include <cstdio>

#include "foundation/CatchLadder.h"
#include "foundation/Logger.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

const XMLElementPtr& RequireElement(const CLocation& here, const XMLElementPtr& element) {
    if (!element)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    return element;
}

// "2024-05-31" as "5/31/2024".
_bstr_t FormatShortDate(const _bstr_t& date) {
    unsigned year = 0;
    unsigned month = 0;
    unsigned day = 0;
    char end = 0;
    const bool isDate = std::sscanf(date.ToUtf8().c_str(), "%4u-%2u-%2u%c", &year, &month, &day, &end) == 3 &&
                        month >= 1 && month <= 12 && day >= 1 && day <= 31;
    if (!isDate)
        throw _com_error(DISP_E_TYPEMISMATCH);
    return _bstr_t::FromUtf8(std::to_string(month) + "/" + std::to_string(day) + "/" + std::to_string(year));
}

}  // namespace

CDeviceType::CDeviceType(const _bstr_t& xml, IDTMStatus* status) : m_status(status) {
    CDeviceType::ReadFromXML(xml);
    m_isModified = true;
}

void CDeviceType::ReadFromXML(const _bstr_t& text) {
    const CLocation here("CDeviceType::ReadFromXML");
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, CLocation("CDeviceType::LoadFromXML"), {}, {});
    WithLocation(here, [&] {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(text, false, g_fdtCommonNamespaceManager);
        const XMLNodePtr element = document->selectSingleNode(u"//fdt:DtmDeviceType");
        if (!element)
            throw CBaseException(here, ERROR_INVALID_XML_FORMAT, text);
        m_document = document;
        m_element = element->asElement();
        m_isModified = false;
    });
}

_bstr_t CDeviceType::WriteToXML() {
    return RequireElement("CDeviceType::WriteToXML", m_element)->xml();
}

void CDeviceType::Attach(const XMLDocumentPtr& document, const XMLElementPtr& element, IDTMStatus* status) {
    m_document = document;
    m_element = element;
    m_status = status;
    m_isModified = false;
}

_bstr_t CDeviceType::GetVerInfo_Name() const {
    return CXMLUtilities::GetNodeValue(RequireElement("CDeviceType::GetVerInfo_Name", m_element),
                                       u"fdt:VersionInformation/@name", true);
}

_bstr_t CDeviceType::GetVerInfo_Vendor() const {
    return CXMLUtilities::GetNodeValue(RequireElement("CDeviceType::GetVerInfo_Vendor", m_element),
                                       u"fdt:VersionInformation/@vendor");
}

_bstr_t CDeviceType::GetVerInfo_Version() const {
    return CXMLUtilities::GetNodeValue(RequireElement("CDeviceType::GetVerInfo_Version", m_element),
                                       u"fdt:VersionInformation/@version");
}

_bstr_t CDeviceType::GetVerInfo_Date(bool formatted) const {
    const _bstr_t date = CXMLUtilities::GetNodeValue(
        RequireElement("CDeviceType::GetVerInfo_Date", m_element), u"fdt:VersionInformation/@date");
    return formatted && !date.empty() ? FormatShortDate(date) : date;
}
