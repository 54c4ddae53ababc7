#include "DeviceModel/BrandingManager.h"

#include "foundation/CatchLadder.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* informationPath = u"/DTMBrandingData/DTMInformationXML/FDT";

XMLNodePtr GetDeviceTypeList(const XMLNodePtr& information) {
    if (const XMLNodePtr list = information->selectSingleNode(u"./DtmInfo/DtmDeviceTypes"))
        return list;
    return information->selectSingleNode(u"./DtmInfo")
        ->appendChild(information->ownerDocument()->createNode(NODE_ELEMENT, u"DtmDeviceTypes",
                                                               u"x-schema:DTMInformationSchema.xml"));
}

}  // namespace

bool CBrandingManager::Initialize(const _bstr_t& fileName) {
    const std::scoped_lock guard(m_lock);
    m_fileName = fileName;
    ReadFile();
    return static_cast<bool>(m_document);
}

XMLDocumentPtr CBrandingManager::GetDocument() const {
    const std::scoped_lock guard(m_lock);
    if (!m_document && !m_fileName.empty())
        ReadFile();
    return m_document;
}

void CBrandingManager::ReadFile() const {
    LogFailure("CBrandingManager::ReadFile", {}, [&] {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromFile(MakeAbsolutePath(m_fileName), false, g_nullNamespaceManager);
        if (CXMLUtilities::HasNode(document, u"/DTMBrandingData"))
            m_document = document;
    });
}

XMLNodePtr CBrandingManager::GetDTMInformation() const {
    const XMLDocumentPtr document = GetDocument();
    if (!document)
        return nullptr;
    // A file with a fault still gives what stands before it.
    XMLNodePtr information;
    LogFailure("CBrandingManager::GetDTMInformation", {}, [&] {
        information = document->selectSingleNode(informationPath)->cloneNode(true);
        CXMLUtilities::GetAttributeValue(information, u"./DtmInfo/fdt:VersionInformation", u"version", true);
        const XMLNodePtr list = GetDeviceTypeList(information);
        for (const XMLNodePtr type : document->selectNodes(u"//SupportedDeviceTypes/DeviceType"))
            CXMLUtilities::InsertChildNode(
                list, type->selectSingleNode(u"./DeviceTypeInfoXML/fdt:DtmDeviceType"), true, false);
    });
    return information;
}

XMLNodePtr CBrandingManager::GetDeviceIdentInformation(const _bstr_t& deviceType,
                                                       const _bstr_t& protocolId) const {
    const XMLDocumentPtr document = GetDocument();
    if (!document)
        return nullptr;
    return LogFailure("CBrandingManager::GetDeviceIdentInformation", {}, XMLNodePtr(), [&]() -> XMLNodePtr {
        const _bstr_t path = GetDeviceTypePath(deviceType, u"DTMDeviceIdentInfoXML");
        for (const XMLNodePtr entry : document->selectNodes(path)) {
            const XMLNodePtr id = entry->selectSingleNode(u"./@protocolId");
            if (id && CStringUtilities::IsEqual(id->text(), protocolId, true))
                return entry->selectSingleNode(u"./FDT");
        }
        return nullptr;
    });
}

_bstr_t CBrandingManager::GetDevicePicturePath(const _bstr_t& deviceType) const {
    return GetPath("CBrandingManager::GetDevicePicturePath", GetDeviceTypePath(deviceType, u"DevicePicture"));
}

_bstr_t CBrandingManager::GetLargeDevicePicturePath(const _bstr_t& deviceType) const {
    const _bstr_t& name = deviceType.empty() ? m_deviceTypeName : deviceType;
    return GetPath("CBrandingManager::GetLargeDevicePicturePath",
                   name.empty() ? u"//LargeDevicePicture" : GetDeviceTypePath(name, u"LargeDevicePicture"));
}

_bstr_t CBrandingManager::GetDeviceIconPath(const _bstr_t& deviceType) const {
    return GetPath("CBrandingManager::GetDeviceIconPath", GetDeviceTypePath(deviceType, u"DeviceIcon"));
}

_bstr_t CBrandingManager::GetCFFFilePath(const _bstr_t& deviceType) const {
    return GetPath("CBrandingManager::GetCFFFilePath", GetDeviceTypePath(deviceType, u"CFFFile"));
}

_bstr_t CBrandingManager::GetCompanyLogoPath() const {
    return GetPath("CBrandingManager::GetCompanyLogoPath", u"/DTMBrandingData/CompanyLogo");
}

_bstr_t CBrandingManager::GetAboutFilePath() const {
    return GetPath("CBrandingManager::GetAboutFilePath", u"/DTMBrandingData/AboutFile");
}

_bstr_t CBrandingManager::GetCompanyHomePageURL() const {
    const XMLDocumentPtr document = GetDocument();
    if (!document)
        return {};
    return LogFailure("CBrandingManager::GetCompanyHomePageURL", {}, _bstr_t(), [&] {
        return CXMLUtilities::GetAttributeValue(document, u"/DTMBrandingData/CompanyLogo", u"homePage");
    });
}

_bstr_t CBrandingManager::GetPath(const CLocation& here, const _bstr_t& elementPath) const {
    const XMLDocumentPtr document = GetDocument();
    if (!document)
        return {};
    return LogFailure(here, {}, _bstr_t(), [&] {
        return MakeAbsolutePath(CXMLUtilities::GetAttributeValue(document, elementPath, u"path", true));
    });
}

_bstr_t CBrandingManager::GetDeviceTypePath(const _bstr_t& deviceType, const OLECHAR* element) {
    return u"/DTMBrandingData/SupportedDeviceTypes/DeviceType[@name=" +
           CXMLUtilities::QuoteForSelection(deviceType) + u"]/" + element;
}
