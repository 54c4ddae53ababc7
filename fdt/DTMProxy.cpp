#include "fdt/DTMProxy.h"

#include "fdt/BusInformation.h"
#include "fdt/DTMParameterDocumentImpl.h"
#include "foundation/CatchLadder.h"
#include "platform/ComCall.h"

namespace {

constexpr const OLECHAR* wholeDocument = u"FDT";

ComPtr<IDtmParameter> GetParameterInterface(const CLocation& here, const ComPtr<IUnknown>& dtm) {
    ComPtr<IDtmParameter> parameters = QueryOptional<IDtmParameter>(dtm);
    if (!parameters)
        throw CBaseException(here, ERROR_INTERFACE_NOT_SUPPORTED, u"IDtmParameter");
    return parameters;
}

}  // namespace

const ComPtr<IUnknown>& CDTMProxy::LoadDTM() {
    if (!m_dtm)
        m_dtm = m_container.GetDTMForSystemTag(m_systemTag);
    if (!m_dtm)
        throw CBaseException(CLocation("CDTMProxy::LoadDTM"), ERROR_DTM_NOT_IN_TOPOLOGY);
    return m_dtm;
}

void CDTMProxy::ReleaseDTM() {
    if (!m_dtm)
        return;
    LogFailure("CDTMProxy::ReleaseDTM", {}, [&] { m_container.ReleaseDTMForSystemTag(m_systemTag); });
    m_dtm.Reset();
}

void CDTMProxy::GetBusInformation(CDTMParameterDocumentImpl& document) {
    const auto parameters = GetParameterInterface("CDTMProxy::GetBusInformation", LoadDTM());
    document.LoadTemplate(Ask(*parameters, &IDtmParameter::GetParameters, wholeDocument).value);
}

void CDTMProxy::SetParameterDocument(const CDTMParameterDocumentImpl& document) {
    const CLocation here("CDTMProxy::SetParameterDocument");
    const auto parameters = GetParameterInterface(here, LoadDTM());
    const auto answer = Ask(*parameters, &IDtmParameter::SetParameters, wholeDocument, document.GetXML());
    if (FAILED(answer.result) || !answer.value)
        throw CBaseException(here, ERROR_PARAMETER_DOCUMENT_NOT_ACCEPTED);
}

void CDTMProxy::SetBusInformation(CBusInformation& busInformation) {
    const CLocation here("CDTMProxy::SetBusInformation");
    WithLocation(here, [&] {
        CDTMParameterDocumentImpl document;
        document.Initialize();
        GetBusInformation(document);
        document.SetBusInformation(busInformation);
        SetParameterDocument(document);

        GetBusInformation(document);
        const std::unique_ptr<CBusInformation> accepted = busInformation.Clone();
        document.PassXmlTo(*accepted);
        if (!accepted->IsEqual(busInformation))
            throw CBaseException(here, ERROR_PARAMETER_DOCUMENT_NOT_ACCEPTED);
    });
}
