// The frame's interfaces, each valid on the calling thread and empty when the frame gave none. Ask again for
// every use; nobody keeps them.
#pragma once

#include "fdt/FdtInterfaces.h"
#include "platform/ComCall.h"

class IFdtInterfaceAccess {
public:
    virtual ~IFdtInterfaceAccess() = default;
    virtual ComPtr<IFdtCommunication> GetFdtCommunication() = 0;
    virtual ComPtr<IFdtContainer> GetContainer() = 0;

    // An interface that the container may or may not have, such as IDtmEvents.
    template <class I>
    ComPtr<I> GetFrameInterface() {
        return QueryOptional<I>(GetContainer());
    }
    ComPtr<IDtmEvents> GetDtmEvents() { return GetFrameInterface<IDtmEvents>(); }
    ComPtr<IScanResponseEvents> GetScanResponseEvents() { return GetFrameInterface<IScanResponseEvents>(); }
    ComPtr<IDtmAuditTrailEvents> GetAuditTrailEvents() { return GetFrameInterface<IDtmAuditTrailEvents>(); }
};
