// A DTM's channels, and the collection in which the companion library keeps them.
#pragma once

#include "platform/Interface.h"

#define IFdtChannel_METHODS(METHOD)                                                            \
    METHOD(GetChannelPath, (BSTR*, path))                                                      \
    METHOD(GetChannelParameters, (BSTR, parameterPath), (BSTR, protocolId), (BSTR*, document)) \
    METHOD(SetChannelParameters, (BSTR, parameterPath), (BSTR, protocolId), (BSTR, document),  \
           (VARIANT_BOOL*, result))
COM_INTERFACE(IFdtChannel, IDispatch, "036D1488-387B-11D4-86E1-00E0987270B9", IFdtChannel_METHODS)

// The key of an item is its channel's id, or its position counted from 1.
#define IChannelCollection_METHODS(METHOD)   \
    METHOD(GetCount, (std::int32_t*, count)) \
    METHOD(GetItem, (VARIANT, key), (IFdtChannel**, channel))
COM_INTERFACE(IChannelCollection, IDispatch, "E4F31A10-45BF-11D4-BBB3-0060080993FF",
              IChannelCollection_METHODS)

#define IChannelCollectionAdministration_METHODS(METHOD)    \
    METHOD(Add, (BSTR, channelId), (IFdtChannel*, channel)) \
    METHOD(Clear)
COM_INTERFACE(IChannelCollectionAdministration, IDispatch, "230EF792-64B5-4769-8777-704D4C9E8265",
              IChannelCollectionAdministration_METHODS)

inline constexpr CLSID CLSID_ChannelDictionary = "1F876E6A-6836-4A46-A725-71C7CC9E8772"_guid;
