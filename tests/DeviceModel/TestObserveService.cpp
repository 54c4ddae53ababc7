#include "DeviceModel/ObserveService.h"

#include <gtest/gtest.h>

#include "tests/support/TestDeviceModel.h"

namespace {

TEST(ObserveServiceTest, DescribesItsParametersAndTellsOfChanges) {
    TestDeviceModel model;
    CObserveService service(model.parameters, model.userInterfaces);
    service.AddObserveParameter(POSITION);
    service.AddObserveParameter(TORQUE);
    service.AddObserveParameter(POSITION);
    service.RemoveObserveParameter(MODE);
    service.RemoveObserveParameter(TORQUE);
    EXPECT_EQ(model.userInterfaces.Take(), std::vector<std::string>(3, "all 1700 "));
    const std::string text = service.GetObserveParameters().ToUtf8();
    EXPECT_NE(text.find("<ObserveUIParams><Parameter parameterID=\"18087936\" name=\"POSITION\" "
                        "label=\"position\" unit=\"percent\"/></ObserveUIParams>"),
              text.npos)
        << text;

    service.AddObserveParameter(1);
    EXPECT_EQ(service.GetObserveParameters(), u"");
}

}  // namespace
