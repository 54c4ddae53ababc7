/*
 * Reads the slave address of a HART device from a bus information document, checks that it is a
 * number, and keeps and writes it as text.
 */
#include "fdt/HART/SlaveAddressInfo.h"

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

void CSlaveAddressInfo::Parse(const _bstr_t& text) {
    WithLocation("CSlaveAddressInfo::Parse", [&] {
        const _bstr_t element = u"//BusInformation/SlaveAddress";
        // Reset first, so that a document without a SlaveAddress element leaves no old address or
        // access rights behind.
        m_slaveAddress = {};
        ForgetAccessRights();
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
        if (CXMLUtilities::HasNode(document, element)) {
            m_slaveAddress = CXMLUtilities::GetNodeValue(document, element + u"/@slaveAddress", true);
            CConversions::to_ulong(m_slaveAddress);  // throws when it is no number
            ReadAccessRights(document, element);
        }
        SetModified();
    });
}

_bstr_t CSlaveAddressInfo::GetXML() {
    return WriteElement(u"SlaveAddress", {{u"slaveAddress", m_slaveAddress}});
}

bool CSlaveAddressInfo::IsEqual(CBusInformation& other) {
    return LogFailure("CSlaveAddressInfo::IsEqual", {}, false, [&] {
        // Compares texts, so "1" and "01" differ; access rights do not count. The cast to a
        // reference throws for another kind of bus information, which then counts as not equal.
        return dynamic_cast<CSlaveAddressInfo&>(other).m_slaveAddress == m_slaveAddress;
    });
}

std::unique_ptr<CBusInformation> CSlaveAddressInfo::Clone() const {
    return std::make_unique<CSlaveAddressInfo>(*this);
}
