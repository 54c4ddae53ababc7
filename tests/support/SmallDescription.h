// A device type with two parameters of its own and a view that carries both.
#pragma once

#include "DeviceModel/CommandAssembler.h"
#include "DeviceModel/CommandSelection.h"
#include "DeviceModel/DownloadService.h"
#include "DeviceModel/IMenuBuilder.h"
#include "DeviceModel/ParameterFactory.h"
#include "DeviceModel/UploadService.h"
#include "FF/FFViewService.h"
#include "FF/IDeviceDescription.h"

// Describes a device type with a 16 bit number and an 8 bit set of switches, and gives each a read
// and a write command, a place in the view and one in both transfer lists. The parameter ids tie
// these parts together, so a further parameter has to be added in each of the methods that name
// them.
class SmallDescription : public IDeviceDescription {
public:
    enum ParameterId : std::uint32_t { LEVEL = 1, SWITCHES = 2 };
    // Each parameter is one object; none of these indexes is taken in the simulated actuator.
    static constexpr std::uint16_t FIRST_OBJECT = 600;
    // Parameter objects are numbered from 600 by id, so ids up to 10 stay below the view; id 11
    // would fall on it.
    static constexpr std::uint16_t VIEW_OBJECT = 610;

    void AddMenus(IMenuBuilder& menus, const ParameterTest&) override {
        // The same name that SmallDeviceModel::Start passes for the online menus.
        menus.StartMenuTree(u"Online.UICtrl", false);
    }
    void AddParameters(IVirtualMemory& dataSet, ICommonServices* services, IOperations&,
                       IMenuBuilder&) override {
        CParameterFactory factory(dataSet, services);
        factory.CreateNumericParameter(LEVEL, u"LEVEL", TYPE_UINT16);
        factory.CreateBitEnumParameter(SWITCHES, u"SWITCHES", TYPE_BIT_ENUM8);
    }
    void AddCommands(CCommandAssembler& assembler, CCommandSelector& selector, const _bstr_t& vfdTag,
                     const CCffExtractor&) override {
        std::int32_t number = 0;
        for (const ParameterId id : {LEVEL, SWITCHES}) {
            // LEVEL becomes object 600 and SWITCHES object 601.
            const std::uint16_t index = FIRST_OBJECT + id - LEVEL;
            for (const CommandKind kind : {COMMAND_READ, COMMAND_WRITE}) {
                // The number goes up with each command: LEVEL is read by 1 and written by 2,
                // SWITCHES by 3 and 4. Assembler and selector must get the same number, or a
                // parameter would lead to the wrong command.
                auto command = std::make_unique<CFFCommand>(++number, vfdTag, index, kind);
                kind == COMMAND_READ ? command->AddResponseItem(id) : command->AddRequestItem(id);
                assembler.AddCommand(std::move(command), number);
                selector.RegisterCommand(id, {number, 0}, kind);
            }
        }
    }
    void AddViews(CFFViewService& views) override {
        views.StartBlock(VIEW_OBJECT);
        views.AddView(u"All", std::vector<std::uint32_t>{LEVEL, SWITCHES});
    }
    void AddTransferLists(CUploadService& upload, CDownloadService& download) override {
        for (const ParameterId id : {LEVEL, SWITCHES}) {
            upload.AddParameter(id);
            download.AddParameter(id);
        }
    }
    // Only the device type follows the caller; the other values are fixed.
    CDeviceIdentity GetIdentity(std::uint16_t deviceType) override { return {0x4000, deviceType, 1, 1}; }
};
