// The child DTMs below a channel.
#include "fdt/ChannelCall.h"
#include "fdt/DTMProxy.h"
#include "fdt/DtmDeviceList.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

// Answers the calls about the child DTMs below a channel. A child is reached through a CDTMProxy
// made from the owner DTM and the child's system tag, and the topology handler gets that proxy
// with the channel's id. ValidateAddChild tests the child's protocols with FitsChild before it
// asks the handler, and OnAddChild and OnRemoveChild share NotifyChildChange. These calls also
// work without a handler; SetChildrenAdresses needs one and gets it from RequireTopologyHandler.
IChannelTopologyHandler& CChannel::RequireTopologyHandler(const CLocation& here) const {
    if (m_properties.topologyHandler == nullptr)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    return *m_properties.topologyHandler;
}

HRESULT CChannel::ValidateAddChild(BSTR systemTag, VARIANT_BOOL* result) {
    const CLocation here("CChannel::ValidateAddChild");
    return Answer({.location = here, .condition = DTMCondition::IFdtChannelSubTopologyValidateAddChild},
                  result, [&](bool& accepted) {
                      CDTMProxy child(*m_properties.owner, _bstr_t::FromBSTR(systemTag));
                      CDTMParameterDocumentImpl parameters;
                      child.GetBusInformation(parameters);
                      // The handler is asked only about children that fit. A misfit ends in an
                      // exception, not in a plain refusal.
                      if (!FitsChild(parameters.GetDocument()))
                          throw CBaseException(here, ERROR_PROTOCOL_NOT_SUPPORTED);
                      if (m_properties.topologyHandler != nullptr)
                          accepted = m_properties.topologyHandler->ValidateChild(m_channelId, child, true);
                  });
}

// Whether the channel has one of the protocols that the child requires.
bool CChannel::FitsChild(const XMLDocumentPtr& parameters) {
    const XMLNodeListPtr categories =
        parameters->selectNodes(u"//fdt:DtmDeviceType/fdt:BusCategories/fdt:BusCategory");
    // One match is enough: a child that requires protocols A and B fits a channel that has only B.
    for (const XMLNodePtr category : categories) {
        const _bstr_t type =
            CXMLUtilities::GetAttributeValue(category, u"./fdt:CommunicationTypeEntry", u"communicationType");
        // A category with an empty type counts as required. One with another type is passed over,
        // even if the channel has its protocol.
        const bool isRequired = type.empty() || type == FdtCommunicationTypeToString(COMMUNICATION_REQUIRED);
        if (isRequired &&
            IsProtocolSupported(CXMLUtilities::GetAttributeValue(category, u".", u"busCategory")))
            return true;
    }
    // Also the answer for a child whose document lists no bus category.
    return false;
}

HRESULT CChannel::ValidateRemoveChild(BSTR systemTag, VARIANT_BOOL* result) {
    return Answer({.location = "CChannel::ValidateRemoveChild",
                   .condition = DTMCondition::IFdtChannelSubTopologyValidateRemoveChild},
                  result, [&](bool& accepted) {
                      CDTMProxy child(*m_properties.owner, _bstr_t::FromBSTR(systemTag));
                      // The last argument tells the handler the direction: false for a removal,
                      // true in ValidateAddChild. Without a handler the flag keeps the value it
                      // came in with.
                      if (m_properties.topologyHandler != nullptr)
                          accepted = m_properties.topologyHandler->ValidateChild(m_channelId, child, false);
                  });
}

HRESULT CChannel::OnAddChild(BSTR systemTag) {
    return NotifyChildChange(
        {.location = "CChannel::OnAddChild", .condition = DTMCondition::IFdtChannelSubTopologyOnAddChild},
        systemTag, true);
}

HRESULT CChannel::OnRemoveChild(BSTR systemTag) {
    return NotifyChildChange({.location = "CChannel::OnRemoveChild",
                              .condition = DTMCondition::IFdtChannelSubTopologyOnRemoveChild},
                             systemTag, false);
}

HRESULT CChannel::NotifyChildChange(const EntryPoint& entry, BSTR systemTag, bool added) {
    return Answer(entry, [&] {
        CDTMProxy child(*m_properties.owner, _bstr_t::FromBSTR(systemTag));
        if (m_properties.topologyHandler != nullptr)
            m_properties.topologyHandler->OnChildChanged(m_channelId, child, added);
    });
}

HRESULT CChannel::SetChildrenAdresses(BSTR deviceList, BSTR* result) {
    const CLocation here("CChannel::SetChildrenAdresses");
    return Answer({.location = here, .condition = DTMCondition::IFdtChannelSubTopology2SetChildrenAddresses},
                  result, [&](_bstr_t& text) {
                      // Fetched first, so that without a handler the list is not even read.
                      IChannelTopologyHandler& handler = RequireTopologyHandler(here);
                      CDtmDeviceList devices;
                      devices.SetXML(_bstr_t::FromBSTR(deviceList));
                      // The handler changes the list in place, and GetXML below writes out the
                      // result.
                      handler.SetChildrenAddresses(m_channelId, devices);
                      const _bstr_t changed = devices.GetXML();
                      // Comes before the assignment, so an exception from the check leaves the
                      // caller's text unset.
                      GetXMLLoader().Validate(here, changed, true);
                      text = changed;
                  });
}
