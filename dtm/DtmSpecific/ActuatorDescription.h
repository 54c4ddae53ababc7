// What makes the device model that of the valve actuator. The bodies stand beside the tables that they read.
#pragma once

#include "FF/IDeviceDescription.h"

class CActuatorDescription : public IDeviceDescription {
public:
    // Of the data sets that are filled from now on. Empty: none.
    void SetDefaultEntryCode(const _bstr_t& code) { m_defaultEntryCode = code; }

    void AddMenus(IMenuBuilder& menus, const ParameterTest& isInDevice) override;
    void AddParameters(IVirtualMemory& dataSet, ICommonServices* services, IOperations& operations,
                       IMenuBuilder& menus) override;
    void AddCommands(CCommandAssembler& assembler, CCommandSelector& selector, const _bstr_t& vfdTag,
                     const CCffExtractor& capabilities) override;
    void AddViews(CFFViewService& views) override;
    void AddTransferLists(CUploadService& upload, CDownloadService& download) override;
    CDeviceIdentity GetIdentity(std::uint16_t deviceType) override;

private:
    _bstr_t m_defaultEntryCode;
};
