// The requests of the child DTMs below a channel. Whoever made the channel carries them out.
#include "fdt/ChannelCall.h"

// Passes the requests that arrive at a channel on to the communication handler in its properties,
// together with the context stored beside it. Each operation hands its location and DTMCondition
// to Answer, which runs the work. Requests made only of strings go through AskHandler, while
// ConnectRequest and Abort bring their own work. GetSupportedProtocols asks the channel's
// configuration and needs no handler. A missing handler shows only inside the work, where
// RequireCommunicationHandler throws ERROR_NOT_INITIALIZED.
IChannelCommunicationHandler& CChannel::RequireCommunicationHandler(const CLocation& here) const {
    if (m_properties.communicationHandler == nullptr)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    return *m_properties.communicationHandler;
}

HRESULT CChannel::Abort(BSTR document) {
    const CLocation here("CChannel::Abort");
    // There is no flag to fill, so the work takes no parameter and only an exception can tell of a
    // failure.
    return Answer({.location = here, .condition = DTMCondition::IFdtCommunicationAbort}, [&] {
        RequireCommunicationHandler(here).Abort(_bstr_t::FromBSTR(document),
                                                m_properties.communicationContext);
    });
}

HRESULT CChannel::ConnectRequest(IFdtCommunicationEvents* callback, BSTR invokeId, BSTR protocolId,
                                 BSTR request, VARIANT_BOOL* accepted) {
    const CLocation here("CChannel::ConnectRequest");
    return Answer({.location = here, .condition = DTMCondition::IFdtCommunicationConnectRequest}, accepted,
                  [&](bool& isAccepted) {
                      // Fetched before the protocol test: with no handler and a foreign protocol,
                      // the error is ERROR_NOT_INITIALIZED.
                      IChannelCommunicationHandler& handler = RequireCommunicationHandler(here);
                      const _bstr_t protocol = _bstr_t::FromBSTR(protocolId);
                      // A protocol that the channel lacks does not reach the handler, and the
                      // exception carries the id that was asked for.
                      if (!IsProtocolSupported(protocol))
                          throw CBaseException(here, ERROR_PROTOCOL_NOT_SUPPORTED, protocol);
                      isAccepted = handler.ConnectRequest(callback, _bstr_t::FromBSTR(invokeId), protocol,
                                                          _bstr_t::FromBSTR(request),
                                                          m_properties.communicationContext);
                  });
}

HRESULT CChannel::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) {
    // The texts reach the handler in the order given here. Both are BSTR, so swapping them would
    // still compile.
    return AskHandler({.location = "CChannel::DisconnectRequest",
                       .condition = DTMCondition::IFdtCommunicationDisconnectRequest},
                      accepted, &IChannelCommunicationHandler::DisconnectRequest, invokeId, request);
}

HRESULT CChannel::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) {
    return AskHandler({.location = "CChannel::TransactionRequest",
                       .condition = DTMCondition::IFdtCommunicationTransactionRequest},
                      accepted, &IChannelCommunicationHandler::TransactionRequest, invokeId, request);
}

HRESULT CChannel::GetSupportedProtocols(BSTR* protocols) {
    return Answer(
        {.location = "CChannel::GetSupportedProtocols",
         .condition = DTMCondition::IFdtCommunicationGetSupportedProtocols},
        protocols, [&](_bstr_t& text) {
            // The channel asks itself through IChannelConfiguration, so the answer is what that
            // interface reports at the moment of the call.
            text = Ask<IChannelConfiguration>(*this, &IChannelConfiguration::GetSupportedProtocolsXML).value;
        });
}

HRESULT CChannel::SequenceBegin(BSTR request, VARIANT_BOOL* accepted) {
    return AskHandler(
        {.location = "CChannel::SequenceBegin", .condition = DTMCondition::IFdtCommunicationSequenceBegin},
        accepted, &IChannelCommunicationHandler::SequenceBegin, request);
}

HRESULT CChannel::SequenceStart(BSTR request, VARIANT_BOOL* accepted) {
    return AskHandler(
        {.location = "CChannel::SequenceStart", .condition = DTMCondition::IFdtCommunicationSequenceStart},
        accepted, &IChannelCommunicationHandler::SequenceStart, request);
}

HRESULT CChannel::SequenceEnd(BSTR request, VARIANT_BOOL* accepted) {
    return AskHandler(
        {.location = "CChannel::SequenceEnd", .condition = DTMCondition::IFdtCommunicationSequenceEnd},
        accepted, &IChannelCommunicationHandler::SequenceEnd, request);
}

// The handler has two ScanRequest overloads, and the number of texts selects one: a single text
// means the overload with invokeId and context.
HRESULT CChannel::ScanRequest(BSTR invokeId, VARIANT_BOOL* result) {
    return AskHandler(
        {.location = "CChannel::ScanRequest", .condition = DTMCondition::IFdtChannelSubTopologyScanRequest},
        result, &IChannelCommunicationHandler::ScanRequest, invokeId);
}

// Two texts select the longer overload. Both scans carry the same location, so only the condition
// tells them apart.
HRESULT CChannel::ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    return AskHandler(
        {.location = "CChannel::ScanRequest", .condition = DTMCondition::IFdtChannelScanScanRequest}, result,
        &IChannelCommunicationHandler::ScanRequest, invokeId, request);
}

HRESULT CChannel::CancelAction(BSTR invokeId, VARIANT_BOOL* result) {
    return AskHandler(
        {.location = "CChannel::CancelAction", .condition = DTMCondition::IFdtChannelScanCancelAction},
        result, &IChannelCommunicationHandler::CancelAction, invokeId);
}
