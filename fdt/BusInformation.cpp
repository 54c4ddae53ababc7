#include "fdt/BusInformation.h"

#include "fdt/HART/SlaveAddressInfo.h"
#include "fdt/Profibus/MasterSlaveBusInfo.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* PROFIBUS = u"036D1499-387B-11D4-86E1-00E0987270B9";
constexpr const OLECHAR* HART = u"036D1498-387B-11D4-86E1-00E0987270B9";

// Line ends and tabs would turn into blanks when the text is read.
_bstr_t EscapeAttributeValue(const _bstr_t& value) {
    _bstr_t escaped;
    for (const OLECHAR character : value.str()) {
        const bool isPlain =
            character >= u' ' && std::u16string_view(u"&<>'").find(character) == _bstr_t::npos;
        escaped += isPlain ? _bstr_t(std::u16string_view(&character, 1))
                           : u"&#" + CConversions::to_string(std::uint32_t{character}) + u";";
    }
    return escaped;
}

}  // namespace

std::map<_bstr_t, std::unique_ptr<CBusInformation>> g_busInformationPrototypes;

std::unique_ptr<CBusInformation> CreateBusInformation(const _bstr_t& busCategory) {
    if (CStringUtilities::IsEqual(busCategory, PROFIBUS, true))
        return std::make_unique<CMasterSlaveBusInfo>();
    if (CStringUtilities::IsEqual(busCategory, HART, true))
        return std::make_unique<CSlaveAddressInfo>();
    const auto prototype = g_busInformationPrototypes.find(busCategory);
    return prototype != g_busInformationPrototypes.end() ? prototype->second->Clone() : nullptr;
}

void CBusInformation::ReadFromXML(const _bstr_t& text) {
    WithLocation("CBusInformation::ReadFromXML", [&] {
        if (!text.empty())
            Parse(text);
        m_isModified = false;
    });
}

XMLNodePtr CBusInformation::GetClonedNode() {
    return WithLocation("CBusInformation::GetClonedNode", [&]() -> XMLNodePtr {
        const _bstr_t text = GetXML();
        if (text.empty())
            return {};
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
        const XMLNodePtr information = document->selectSingleNode(u"//BusInformation");
        return information ? information->cloneNode(true) : nullptr;
    });
}

void CAddressInformation::ReadAccessRights(const XMLDocumentPtr& document, const _bstr_t& element) {
    m_readAccess = CXMLUtilities::GetNodeValue(document, element + u"/@fdt:readAccess");
    m_writeAccess = CXMLUtilities::GetNodeValue(document, element + u"/@fdt:writeAccess");
}

_bstr_t CAddressInformation::WriteElement(const _bstr_t& element,
                                          std::initializer_list<Attribute> attributes) const {
    _bstr_t text =
        u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml' "
        u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >\n<" +
        element + u" ";
    const auto write = [&](const Attribute& attribute) {
        text += attribute.name + (u"='" + EscapeAttributeValue(attribute.value)) + u"' ";
    };
    for (const Attribute& attribute : attributes)
        write(attribute);
    for (const Attribute& right :
         {Attribute{u"fdt:readAccess", m_readAccess}, Attribute{u"fdt:writeAccess", m_writeAccess}}) {
        if (!right.value.empty())
            write(right);
    }
    return text + u"/>\n</BusInformation>";
}
