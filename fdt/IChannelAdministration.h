// Making the DTM's channels and keeping them in its channel collection.
#pragma once

#include "fdt/ChannelCollection.h"

class CDTMBase;
class IChannelCommunicationHandler;
class IChannelTopologyHandler;

enum ChannelFlags : std::uint32_t {
    CHANNEL_COMMUNICATION = 1,
    CHANNEL_MODULE_SLOT = 2,
    CHANNEL_PROCESS_VALUE = 4,
};

// Nothing here is owned; all of it must outlive the channel.
struct ChannelProperties {
    std::uint32_t flags = CHANNEL_COMMUNICATION;
    CDTMBase* owner = nullptr;
    IChannelCommunicationHandler* communicationHandler = nullptr;
    IChannelTopologyHandler* topologyHandler = nullptr;
    std::uint32_t communicationContext = 0;  // handed to every call of the communication handler
};

class IChannelAdministration {
public:
    virtual ~IChannelAdministration() = default;
    virtual void AddChannel(const _bstr_t& channelId, const ComPtr<IFdtChannel>& channel) = 0;
    // Empty when the channel cannot be made.
    virtual ComPtr<IFdtChannel> CreateChannel(const ChannelProperties& properties) = 0;
    virtual ComPtr<IChannelCollection> GetChannelCollection() = 0;
    virtual void ClearChannelCollection() = 0;
};
