#include <gtest/gtest.h>

#include <thread>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/Parameters.h"
#include "DeviceModel/VirtualMemory.h"

namespace {

TEST(DataSetSelectionThreads, IsSeenByItsThreadAlone) {
    CCommonServices services;
    CVirtualMemory offline(services, u"OfflineParameters", false);
    CVirtualMemory online(services, u"OnlineParameters", true);
    CParameters parameters, others;
    for (CParameters* const each : {&parameters, &others}) {
        each->AddVirtualMemory(offline, DATA_SET_OFFLINE);
        each->AddVirtualMemory(online, DATA_SET_ONLINE);
        each->SelectVirtualMemory(DATA_SET_ONLINE);
    }
    {
        const CDataSetSelection selection(parameters, DATA_SET_OFFLINE);
        EXPECT_FALSE(parameters.GetCurrentVirtualMemory().IsOnline());
        EXPECT_TRUE(others.GetCurrentVirtualMemory().IsOnline());
        std::thread([&] { EXPECT_TRUE(parameters.GetCurrentVirtualMemory().IsOnline()); }).join();
        {
            const CDataSetSelection inner(parameters, DATA_SET_ONLINE);
            EXPECT_TRUE(parameters.GetCurrentVirtualMemory().IsOnline());
        }
        EXPECT_FALSE(parameters.GetCurrentVirtualMemory().IsOnline());
        EXPECT_THROW(CDataSetSelection(parameters, 3), std::exception);
        EXPECT_FALSE(parameters.GetCurrentVirtualMemory().IsOnline());
    }
    EXPECT_TRUE(parameters.GetCurrentVirtualMemory().IsOnline());
}

}  // namespace
