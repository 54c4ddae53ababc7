// What only the frame can do for the DTM. The calls that answer false, empty or nothing have logged why.
#pragma once

#include <vector>

#include "fdt/FdtInterfaces.h"

class IContainerServices {
public:
    virtual ~IContainerServices() = default;
    virtual bool OpenActiveXRequest(const _bstr_t& functionCall) = 0;
    // Decoupled: the frame is asked later, on its own thread; the answer only says that it will be.
    virtual bool CloseActiveXRequest(const _bstr_t& invokeId, bool decoupled) = 0;
    virtual bool LockDataSet() = 0;
    virtual bool UnlockDataSet() = 0;
    // What is got must be given back with ReleaseDTMForSystemTag; CDTMProxy does both.
    virtual ComPtr<IUnknown> GetDTMForSystemTag(const _bstr_t& systemTag) = 0;
    virtual bool ReleaseDTMForSystemTag(const _bstr_t& systemTag) = 0;
    virtual bool IsProtocolRequired(const _bstr_t& childSystemTag, const _bstr_t& protocolId) = 0;
    // The system tags of the DTMs below.
    virtual std::vector<_bstr_t> GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath) = 0;
    virtual _bstr_t UserDialog(const _bstr_t& message) = 0;
    virtual ComPtr<IFdtContainer> GetContainer() = 0;

    // These throw. The channel is one of this DTM, the child a text between caller and frame.
    virtual std::vector<_bstr_t> GetChildren(const _bstr_t& channelName) = 0;
    virtual void DeleteChild(const _bstr_t& channelName, const _bstr_t& child) = 0;
    virtual _bstr_t CreateChild(const _bstr_t& channelName, const _bstr_t& child) = 0;
};
