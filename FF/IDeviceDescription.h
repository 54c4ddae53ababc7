// What makes a device model that of one type of device. Asked while the device model starts, in the order of
// the methods.
#pragma once

#include <functional>

#include "FF/CffExtractor.h"
#include "FF/FFIdentificationService.h"

class CCommandAssembler;
class CCommandSelector;
class CDownloadService;
class CFFViewService;
class CUploadService;
class IMenuBuilder;
class IOperations;
class IVirtualMemory;

using ParameterTest = std::function<bool(std::uint32_t parameterId)>;

class IDeviceDescription {
public:
    virtual ~IDeviceDescription() = default;
    // The commands go to the virtual field device with this tag, and only to blocks that the file knows.
    virtual void AddCommands(CCommandAssembler& assembler, CCommandSelector& selector, const _bstr_t& vfdTag,
                             const CCffExtractor& capabilities) = 0;
    // Pages show nothing that this very device lacks.
    virtual void AddMenus(IMenuBuilder& menus, const ParameterTest& isInDevice) = 0;
    // Once for the online data set, with the common services, and once for the offline one, without them.
    // Both must be filled in the same way.
    virtual void AddParameters(IVirtualMemory& dataSet, ICommonServices* services, IOperations& operations,
                               IMenuBuilder& menus) = 0;
    virtual void AddViews(CFFViewService& views) = 0;
    virtual void AddTransferLists(CUploadService& upload, CDownloadService& download) = 0;
    // The type comes from the capabilities file.
    virtual CDeviceIdentity GetIdentity(std::uint16_t deviceType) = 0;
};
