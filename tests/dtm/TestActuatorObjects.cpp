/*
 * Sends the read commands of the actuator description to a simulated actuator and compares the
 * length of each answer with the total size of the parameters that the command fills. The sizes
 * come from a virtual memory and the commands from a table built with a capabilities file, so a
 * mismatch means that simulation and description disagree. Mismatches are collected, but an
 * unreadable capabilities file ends the comparison for that actuator type.
 */
#include <gtest/gtest.h>

#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/Operations.h"
#include "FF/CffExtractor.h"
#include "FF/FFViewService.h"
#include "dtm/DtmSpecific/ActuatorDescription.h"
#include "foundation/Paths.h"
#include "frame/ActuatorObjects.h"
#include "tests/support/SimulatedManagement.h"
#include "tests/support/TestDeviceModel.h"

namespace {

// Every object that the DTM reads must be as long in the simulated actuator as the parameters in it. One byte
// more or less would put all values behind it into the wrong parameters.
void CompareWithParameters(ActuatorType type, const _bstr_t& capabilitiesFile) {
    TestDeviceModel model;
    CMenuBuilder menus(model.parameters, model.services, nullptr);
    struct Environment : CMethodEnvironment {
    } environment;
    // The services are entered before COperations is given the environment.
    environment.commonServices = &model.services;
    COperations operations(environment);
    CVirtualMemory memory(model.services, u"OnlineParameters", true);
    CActuatorDescription description;
    description.AddParameters(memory, &model.services, operations, menus);

    CCffExtractor capabilities;
    ASSERT_TRUE(capabilities.Read(GetModuleDirectory() + u"CFF\\" + capabilitiesFile));
    CCommandSelector selector;
    CCommandAssembler commands(model.parameters, std::make_unique<CCommandDataAssembler>(model.parameters),
                               std::make_unique<CCommandDataDisassembler>(model.parameters));
    description.AddCommands(commands, selector, u"VALVE_ACTUATOR", capabilities);
    SimulatedManagement communication;
    CFFViewService views(commands, communication, u"VALVE_ACTUATOR");
    description.AddViews(views);

    const ActuatorObjects actuator(type);
    int compared = 0;
    const auto compare = [&](std::uint32_t number) {
        const auto* command =
            static_cast<const CFFCommand*>(commands.GetCommand(static_cast<std::int32_t>(number)));
        if (command == nullptr || command->GetKind() != COMMAND_READ)
            return;
        std::size_t size = 0;
        for (const CTransactionItem& item : command->GetTransaction(0)->responseItems) {
            // A single parameter missing from the memory drops the whole object, as its size could
            // not be added up.
            if (memory.FindParameter(item.parameterId) == nullptr)
                return;  // the DTM does not show this object
            size += memory.GetPrimitiveParameter(item.parameterId).GetRawSize();
        }
        const auto bytes = actuator.Read("", command->GetIndex(), command->GetSubindex());
        // The answer is hex text with two characters per byte. An object that the actuator does
        // not have counts as empty and so fails for any size above 0.
        EXPECT_EQ(bytes.value_or("").size(), 2 * size)
            << command->GetIndex() << "." << +command->GetSubindex();
        ++compared;
    };
    for (std::uint32_t number = 0; number < 2400; ++number)
        compare(number);
    // These numbers exceed the signed 32-bit range, so the cast in compare makes them negative:
    // 0xF0000001 becomes -268435455.
    for (std::uint32_t number = 0xF0000001; number <= 0xF000000C; ++number)
        compare(number);
    // Skipped objects raise no error, so without this minimum a run that compared nothing would
    // pass.
    EXPECT_GT(compared, 180);
}

TEST(ActuatorObjects, HaveRoomForJustTheirParameters) {
    CompareWithParameters(ActuatorType::FieldDiagnostics, u"ValveActuator.cff");
    CompareWithParameters(ActuatorType::Basic, u"ValveActuatorBasic.cff");
}

}  // namespace
