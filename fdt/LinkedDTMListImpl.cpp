/*
 * Lists the child DTMs below a channel and reads the tag, device type name and bus information of
 * each through a short-lived CDTMProxy. Refresh makes an entry for each system tag that the
 * container names and keeps those that ReadChildData could fill. A new bus information goes to the
 * child first and is then read back.
 */
#include "fdt/LinkedDTMListImpl.h"

#include "fdt/DTMParameterDocumentImpl.h"
#include "fdt/DTMProxy.h"
#include "foundation/CatchLadder.h"
#include "foundation/XMLUtilities.h"

CLinkedDTMImpl::CLinkedDTMImpl(IContainerServices& container, const _bstr_t& systemTag,
                               std::unique_ptr<CBusInformation> busInformation)
    : m_container(container), m_systemTag(systemTag), m_busInformation(std::move(busInformation)) {}

bool CLinkedDTMImpl::ReadChildData() {
    return LogFailure("CLinkedDTMImpl::ReadChildData", {}, false, [&] {
        CDTMProxy child(m_container, m_systemTag);
        CDTMParameterDocumentImpl parameters;
        child.GetBusInformation(parameters);
        const XMLDocumentPtr& document = parameters.GetDocument();
        m_tag = CXMLUtilities::GetNodeValue(document, u"//DtmDevice/@fdt:tag");
        m_deviceTypeName =
            CXMLUtilities::GetNodeValue(document, u"//fdt:DtmDeviceType/fdt:VersionInformation/@name");
        parameters.PassXmlTo(*m_busInformation);
        return true;
    });
}

void CLinkedDTMImpl::SetBusInformation(const _bstr_t& text) {
    CDTMProxy child(m_container, m_systemTag);
    // The text is parsed into a clone, so an exception from Parse or from the child leaves
    // m_busInformation as it was.
    const std::unique_ptr<CBusInformation> wanted = m_busInformation->Clone();
    wanted->Parse(text);
    child.SetBusInformation(*wanted);
    // A failed read-back is only logged; the child has taken the new bus information by then.
    ReadChildData();
}

CLinkedDTMImpl& CLinkedDTMListImpl::GetAt(std::int32_t index) {
    if (index < 0 || index >= Size())
        throw CBaseException(CLocation("CLinkedDTMListImpl::GetAt"), ERROR_INVALID_INDEX);
    return *m_entries[index];
}

void CLinkedDTMListImpl::Refresh(const _bstr_t& systemTag, const _bstr_t& channelPath,
                                 const _bstr_t& busCategory) {
    // Destroys the entries, so references from an earlier GetAt end here. If a later step throws,
    // the old children are gone as well.
    Clear();
    for (const _bstr_t& child : m_container.GetLinkedDTMs(systemTag, channelPath)) {
        std::unique_ptr<CBusInformation> busInformation = CreateBusInformation(busCategory);
        if (!busInformation)
            throw CBaseException(CLocation("CLinkedDTMListImpl::Refresh"), ERROR_PROTOCOL_NOT_SUPPORTED,
                                 busCategory);
        auto entry = std::make_unique<CLinkedDTMImpl>(m_container, child, std::move(busInformation));
        if (entry->ReadChildData())
            m_entries.push_back(std::move(entry));
    }
}
