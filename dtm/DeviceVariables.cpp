#include "dtm/DeviceVariables.h"

#include "FF/BusInfoBuilder.h"
#include "FF/FFH1AccessSynchron.h"
#include "dtm/OnlinePreparation.h"
#include "fdt/DTMParameterDocumentImpl.h"
#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

struct ExportedVariable {
    const OLECHAR* path;
    const OLECHAR* value;
    const OLECHAR* element;  // where the document lacks it
};

constexpr ExportedVariable PD_TAG = {
    u"//fdt:DtmVariable[@name='Vfd.0.PdTag']", u".//fdt:StringData/@string",
    u"<fdt:DtmVariable name='Vfd.0.PdTag' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:Value>"
    u"<fdt:Variant dataType='ascii'><fdt:StringData string=''/></fdt:Variant></fdt:Value></fdt:DtmVariable>"};
constexpr ExportedVariable ADDRESS = {
    u"//fdt:DtmVariable[@name='Vfd.0.Address']", u".//fdt:NumberData/@number",
    u"<fdt:DtmVariable name='Vfd.0.Address' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:Value>"
    u"<fdt:Variant dataType='int'><fdt:NumberData number=''/></fdt:Variant></fdt:Value></fdt:DtmVariable>"};

XMLNodePtr GetVariables(const XMLDocumentPtr& document) {
    if (const XMLNodePtr variables = document->selectSingleNode(u"//ExportedVariables/fdt:DtmVariables"))
        return variables;
    XMLNodePtr exported = document->selectSingleNode(u"//ExportedVariables");
    if (!exported) {
        const XMLNodePtr device = document->selectSingleNode(u"//DtmDevice");
        if (!device)
            throw _com_error(E_POINTER);
        exported = device->appendChild(document->createNode(NODE_ELEMENT, u"ExportedVariables",
                                                            document->documentElement()->namespaceURI()));
    }
    const XMLElementPtr variables =
        document->createNode(NODE_ELEMENT, u"fdt:DtmVariables", u"x-schema:FDTDataTypesSchema.xml")
            ->asElement();
    variables->setAttribute(u"name", u"DTM Variables");
    return exported->appendChild(variables);
}

void Write(const XMLNodePtr& variables, const ExportedVariable& variable, const _bstr_t& value) {
    XMLNodePtr element = variables->selectSingleNode(variable.path);
    if (!element) {
        const XMLDocumentPtr made =
            GetXMLLoader().LoadFromString(variable.element, false, g_nullNamespaceManager);
        element = CXMLUtilities::InsertChildNode(variables, made->documentElement(), true, false);
    }
    CXMLUtilities::SetNodeValue(element, variable.value, value);
}

// The bus information has the address twice, and frames that know nothing of it change the variable.
std::uint32_t FindNewAddress(const CFFBusInfoBuilder& busInformation, const XMLDocumentPtr& document,
                             std::uint32_t previous) {
    for (const std::uint32_t address : {busInformation.GetThisNode(), busInformation.GetNodeId()}) {
        if (address != previous)
            return address;
    }
    const XMLNodePtr variable = document->selectSingleNode(ADDRESS.path);
    return variable ? CConversions::to_uint(CXMLUtilities::GetNodeValue(variable, ADDRESS.value)) : previous;
}

}  // namespace

void CDeviceVariables::UpdateExportedVariables(CDTMParameterDocumentImpl& document) const {
    const XMLNodePtr variables = GetVariables(document.GetDocument());
    Write(variables, PD_TAG, m_tag.WriteToXML());
    Write(variables, ADDRESS, CConversions::to_string(m_busInformation.GetThisNode()));
}

std::uint32_t CDeviceVariables::ReadAddress(const CDTMParameterDocumentImpl& document) const {
    const std::unique_ptr<CBusInformation> offered = m_busInformation.Clone();
    document.PassXmlTo(*offered);
    const std::uint32_t previous = m_busInformation.GetThisNode();
    const std::uint32_t address =
        FindNewAddress(static_cast<const CFFBusInfoBuilder&>(*offered), document.GetDocument(), previous);
    const bool isLost = address == 0 && previous != 0;
    if (address > 255 || isLost)
        throw CBaseException(CLocation("CDeviceVariables::ReadAddress"), ERROR_INVALID_FUNCTION_ARGUMENT,
                             CConversions::to_string(address));
    return address;
}

bool CDeviceVariables::NamesOtherDevice(const CDTMParameterDocumentImpl& document) const {
    return ReadAddress(document) != m_busInformation.GetThisNode();
}

std::function<void()> CDeviceVariables::ApplyParameterDocument(const CDTMParameterDocumentImpl& document) {
    const std::unique_ptr<CBusInformation> offered = m_busInformation.Clone();
    document.PassXmlTo(*offered);
    const std::uint32_t address = ReadAddress(document);
    const std::uint32_t formerAddress = m_busInformation.GetThisNode();
    if (address != formerAddress)
        static_cast<CFFBusInfoBuilder&>(*offered).SetNodeAddress(address);  // refuses what no device can have

    const _bstr_t formerTag = m_tag.WriteToXML();
    const XMLNodePtr tagNode = document.GetDocument()->selectSingleNode(u"//FDT/DtmDevice/@fdt:tag");
    const _bstr_t tag = tagNode ? tagNode->text() : formerTag;
    if (tag == formerTag && !m_busInformation.IsNews(offered->GetXML())) {
        // The project has it already; here it may be forgotten.
        const _bstr_t pdTag = static_cast<CFFBusInfoBuilder&>(*offered).GetPdTag();
        if (pdTag != UNKNOWN_PD_TAG && pdTag != m_busInformation.GetPdTag())
            m_busInformation.SetPdTag(pdTag);
        return {};
    }

    const _bstr_t formerInformation = m_busInformation.GetXML();
    const auto apply = [this](const _bstr_t& newTag, const _bstr_t& information, std::uint32_t newAddress) {
        if (newAddress != m_busInformation.GetThisNode()) {
            m_access.SetDeviceNodeId(static_cast<std::uint16_t>(newAddress));
            m_preparation.ForgetDevice();
            m_preparation.ForgetFailure();
        }
        m_busInformation.Parse(information);
        m_tag.SetValue(newTag);
    };
    apply(tag, offered->GetXML(), address);
    return [=] { apply(formerTag, formerInformation, formerAddress); };
}
