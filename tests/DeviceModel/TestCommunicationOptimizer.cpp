#include <gtest/gtest.h>

#include "DeviceModel/CommandAssembler.h"
#include "DeviceModel/CommandSelection.h"
#include "DeviceModel/CommunicationOptimizer.h"
#include "DeviceModel/Parameters.h"

namespace {

TEST(CommunicationOptimizer, SkipsCommandsWhoseParametersAreAllRead) {
    CParameters parameters;
    CCommandSelector selector;
    CCommandAssembler assembler(parameters, nullptr, nullptr);
    const auto addCommand = [&](std::int32_t number, std::initializer_list<std::uint32_t> ids,
                                std::int32_t otherKind) {
        auto command = std::make_unique<CCommand>(u"Read");
        command->AddTransaction();
        for (const std::uint32_t id : ids) {
            command->AddResponseItem(id);
            selector.RegisterCommand(id, {number, 0}, COMMAND_READ);
        }
        command->GetTransaction(0)->responseItems.emplace_back().kind = otherKind;
        assembler.AddCommand(std::move(command), number);
    };
    addCommand(1, {10, 11}, ITEM_CONSTANT);
    addCommand(2, {12}, 9);

    CCommunicationOptimizer optimizer(selector, assembler, parameters, nullptr);
    EXPECT_TRUE(optimizer.IsReadNeeded(10));
    EXPECT_FALSE(optimizer.IsReadNeeded(11));
    optimizer.ForgetParameter(10);
    EXPECT_TRUE(optimizer.IsReadNeeded(11));
    optimizer.ForgetCommandOf(10);
    EXPECT_TRUE(optimizer.IsReadNeeded(10));
    optimizer.ResetReadParameters();
    EXPECT_TRUE(optimizer.IsReadNeeded(10));

    EXPECT_TRUE(optimizer.IsReadNeeded(12));
    EXPECT_TRUE(optimizer.IsReadNeeded(12)) << "what an unknown item brings is not known";
    EXPECT_FALSE(optimizer.IsReadNeeded(99)) << "no command reads it";
}

}  // namespace
