#pragma once

#include "fdt/ChannelCollection.h"

// Where a DTM gets the object that keeps its channels.
class IDTMBaseCustomization {
public:
    virtual ComPtr<IChannelCollection> OnCreateChannelCollection() = 0;

protected:
    ~IDTMBaseCustomization() = default;
};
