// What the maker of a channel may do for it. The answers reach the caller of the channel.
#pragma once

#include "fdt/FdtInterfaces.h"

class CDTMProxy;
class CDtmDeviceList;

// Carries out the requests of the child DTMs below a channel. The context is the one that the channel was
// made with.
class IChannelCommunicationHandler {
public:
    virtual ~IChannelCommunicationHandler() = default;
    virtual bool ConnectRequest(IFdtCommunicationEvents* callback, const _bstr_t& invokeId,
                                const _bstr_t& protocolId, const _bstr_t& request, std::uint32_t context) = 0;
    virtual bool DisconnectRequest(const _bstr_t& invokeId, const _bstr_t& request,
                                   std::uint32_t context) = 0;
    virtual bool TransactionRequest(const _bstr_t& invokeId, const _bstr_t& request,
                                    std::uint32_t context) = 0;
    virtual bool ScanRequest(const _bstr_t& invokeId, std::uint32_t context) = 0;
    virtual bool ScanRequest(const _bstr_t& invokeId, const _bstr_t& request, std::uint32_t context) = 0;
    virtual bool CancelAction(const _bstr_t& invokeId, std::uint32_t context) = 0;
    virtual void Abort(const _bstr_t& document, std::uint32_t context) = 0;
    virtual bool SequenceBegin(const _bstr_t& request, std::uint32_t context) = 0;
    virtual bool SequenceEnd(const _bstr_t& request, std::uint32_t context) = 0;
    virtual bool SequenceStart(const _bstr_t& request, std::uint32_t context) = 0;
};

// Decides on the channel's parameters and on the child DTMs below it.
class IChannelTopologyHandler {
public:
    virtual ~IChannelTopologyHandler() = default;
    // Empty leaves the answer to the channel, "UNSUPPORTED" makes it empty.
    virtual _bstr_t GetChannelParameters(const _bstr_t& channelId, const _bstr_t& protocolId) = 0;
    virtual bool SetChannelParameters(const _bstr_t& channelId, const _bstr_t& protocolId,
                                      const _bstr_t& document) = 0;
    virtual void OnChildChanged(const _bstr_t& channelId, CDTMProxy& child, bool added) = 0;
    virtual bool ValidateChild(const _bstr_t& channelId, CDTMProxy& child, bool adding) = 0;
    virtual void SetChildrenAddresses(const _bstr_t& channelId, CDtmDeviceList& devices) = 0;
};
