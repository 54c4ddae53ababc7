#include "fdt/DTMInformationDocumentImpl.h"

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* VERSION = u"//FDTVersion";

XMLElementPtr CreateElement(const XMLDocumentPtr& document, const _bstr_t& name) {
    const _bstr_t uri = document->documentElement()->namespaceURI();
    return document->createNode(NODE_ELEMENT, name, uri)->asElement();
}

}  // namespace

void CDTMInformationDocumentImpl::TakeDocument(const XMLDocumentPtr& document) {
    CTranslator().TranslateAttributeValues(document);
    m_document = document;
}

void CDTMInformationDocumentImpl::LoadTemplate(const _bstr_t& text) {
    WithLocation("CDTMInformationDocumentImpl::LoadTemplate", [&] {
        m_document = nullptr;
        TakeDocument(GetXMLLoader().LoadFromString(text, false, g_fdtCommonNamespaceManager));
    });
}

void CDTMInformationDocumentImpl::LoadTemplateFromFile(const _bstr_t& path) {
    WithLocation("CDTMInformationDocumentImpl::LoadTemplateFromFile", [&] {
        m_document = nullptr;
        TakeDocument(GetXMLLoader().LoadFromFile(path, false, g_fdtCommonNamespaceManager));
    });
}

_bstr_t CDTMInformationDocumentImpl::GetXML() const {
    if (!m_document)
        throw CBaseException(CLocation("CDTMInformationDocumentImpl::GetXML"), ERROR_NOT_INITIALIZED);
    return m_document->xml();
}

bool CDTMInformationDocumentImpl::KnowsRelease() const {
    return m_status != nullptr && m_status->GetFdtVersion() >= FdtVersion::Fdt_1_2_1;
}

void CDTMInformationDocumentImpl::SetFdtVersion(const Version& version) {
    WithLocation("CDTMInformationDocumentImpl::SetFdtVersion", [&] {
        const auto set = [&](const OLECHAR* attribute, std::uint32_t number) {
            CXMLUtilities::SetAttributeValue(m_document, VERSION, attribute, CConversions::to_string(number));
        };
        set(u"major", version.major);
        set(u"minor", version.minor);
        if (!KnowsRelease())
            return;
        set(u"release", version.release);
        set(u"build", version.build);
    });
}

CDTMInformationDocumentImpl::Version CDTMInformationDocumentImpl::GetFdtVersion() const {
    return WithLocation("CDTMInformationDocumentImpl::GetFdtVersion", [&] {
        const auto get = [&](const OLECHAR* attribute) {
            return CConversions::to_ulong(CXMLUtilities::GetAttributeValue(m_document, VERSION, attribute));
        };
        Version version{.major = get(u"major"), .minor = get(u"minor")};
        if (KnowsRelease()) {
            version.release = get(u"release");
            version.build = get(u"build");
        }
        return version;
    });
}

void CDTMInformationDocumentImpl::SetVersionInformation(const _bstr_t& name, const _bstr_t& vendor,
                                                        const _bstr_t& version, const _bstr_t& date) {
    WithLocation("CDTMInformationDocumentImpl::SetVersionInformation", [&] {
        const _bstr_t information = u"//DtmInfo/fdt:VersionInformation";
        CXMLUtilities::SetAttributeValue(m_document, information, u"name", name);
        CXMLUtilities::SetAttributeValue(m_document, information, u"vendor", vendor);
        CXMLUtilities::SetAttributeValue(m_document, information, u"version", version);
        CXMLUtilities::SetAttributeValue(m_document, information, u"date", date);
    });
}

void CDTMInformationDocumentImpl::AddSchemaPath(const _bstr_t& busCategory, const _bstr_t& path) {
    const CLocation here("CDTMInformationDocumentImpl::AddSchemaPath");
    WithLocation(here, [&] {
        XMLNodePtr paths = m_document->selectSingleNode(u"//DtmSchemaPaths");
        if (!paths) {
            const XMLNodePtr information = m_document->selectSingleNode(u"//DtmInfo");
            if (!information)
                throw CBaseException(here, ERROR_INVALID_XML_FORMAT);
            paths = CreateElement(m_document, u"DtmSchemaPaths");
            CXMLUtilities::InsertElementInOrder(information, paths, {u"FDTVersion", u"VersionInformation"});
        }
        const XMLElementPtr entry = CreateElement(m_document, u"DtmSchemaPath");
        entry->setAttribute(u"fdt:busCategory", busCategory);
        entry->setAttribute(u"fdt:path", path);
        CXMLUtilities::InsertChildNode(paths, entry, false, true);
    });
}

void CDTMInformationDocumentImpl::AddDeviceType(const CDeviceType& deviceType) {
    WithLocation("CDTMInformationDocumentImpl::AddDeviceType", [&] {
        CXMLUtilities::InsertChildAt(m_document, u"//DtmDeviceTypes", deviceType.GetNode(), false, false);
    });
}

std::int32_t CDTMInformationDocumentImpl::GetDeviceTypeCount() const {
    return WithLocation("CDTMInformationDocumentImpl::GetDeviceTypeCount",
                        [&] { return m_document->selectNodes(u"//fdt:DtmDeviceType")->length(); });
}

bool CDTMInformationDocumentImpl::GetDeviceType(std::int32_t index, CDeviceType& deviceType) const {
    return WithLocation("CDTMInformationDocumentImpl::GetDeviceType", [&] {
        // A list answers nothing for a position outside of it.
        const XMLNodePtr element =
            m_document->selectNodes(u"//DtmDeviceTypes/fdt:DtmDeviceType")->item(index);
        if (!element)
            return false;
        deviceType.Attach(m_document, element->asElement(), m_status);
        return true;
    });
}

bool CDTMInformationDocumentImpl::ContainsDeviceType(const CDeviceType& deviceType) const {
    CDeviceType own;
    for (std::int32_t index = 0; GetDeviceType(index, own); ++index) {
        if (own.GetDtmDevTypeID() == deviceType.GetDtmDevTypeID() &&
            own.GetVerInfo_Name() == deviceType.GetVerInfo_Name())
            return true;
    }
    return false;
}
