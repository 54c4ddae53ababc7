/*
 * Gives the three interfaces declared in the header their descriptions.
 */
#include "fdt/ChannelCollection.h"

#include "platform/InterfaceDescription.h"

COM_DESCRIBE_INTERFACE(IFdtChannel)
COM_DESCRIBE_INTERFACE(IChannelCollection)
COM_DESCRIBE_INTERFACE(IChannelCollectionAdministration)
