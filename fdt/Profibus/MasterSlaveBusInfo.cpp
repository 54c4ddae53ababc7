/*
 * Turns the MasterSlaveBus element of a bus information document into two text members and back.
 * Parse replaces whatever was held before, GetXML writes the members out again, and GetBusAddress
 * converts the address to a number when asked.
 */
#include "fdt/Profibus/MasterSlaveBusInfo.h"

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

void CMasterSlaveBusInfo::Parse(const _bstr_t& text) {
    WithLocation("CMasterSlaveBusInfo::Parse", [&] {
        const _bstr_t element = u"//BusInformation/MasterSlaveBus";
        // Emptied before the text is loaded, so that after a failed load, or with a document
        // without BusInformation, no values of the previous text are left.
        m_busAddress = m_busMasterConfigurationPart = {};
        ForgetAccessRights();
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
        if (CXMLUtilities::HasNode(document, u"//BusInformation")) {
            m_busAddress = CXMLUtilities::GetNodeValue(document, element + u"/@busAddress", true);
            // Going through a number brings the address to one spelling, whichever the text had.
            m_busAddress = CConversions::to_string(CConversions::to_ulong(m_busAddress));
            m_busMasterConfigurationPart =
                CXMLUtilities::GetNodeValue(document, element + u"/@busMasterConfigurationPart", true);
            ReadAccessRights(document, element);
        }
        SetModified();
    });
}

_bstr_t CMasterSlaveBusInfo::GetXML() {
    return WriteElement(u"MasterSlaveBus", {{u"busAddress", m_busAddress},
                                            {u"busMasterConfigurationPart", m_busMasterConfigurationPart}});
}

bool CMasterSlaveBusInfo::IsEqual(CBusInformation& other) {
    return LogFailure("CMasterSlaveBusInfo::IsEqual", {}, false, [&] {
        // Another kind of bus information makes the cast throw, and the failure then counts as not
        // equal. Access rights are not compared here.
        const auto& bus = dynamic_cast<CMasterSlaveBusInfo&>(other);
        return bus.GetBusAddress() == GetBusAddress() &&
               bus.m_busMasterConfigurationPart == m_busMasterConfigurationPart;
    });
}

std::unique_ptr<CBusInformation> CMasterSlaveBusInfo::Clone() const {
    return std::make_unique<CMasterSlaveBusInfo>(*this);
}

std::uint8_t CMasterSlaveBusInfo::GetBusAddress() const {
    return WithLocation("CMasterSlaveBusInfo::GetBusAddress",
                        [&] { return CConversions::to_byte(m_busAddress); });
}
