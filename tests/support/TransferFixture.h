// Upload and download between the simulated device and the small device model.
#pragma once

#include <gtest/gtest.h>

#include "DeviceModel/DownloadService.h"
#include "DeviceModel/IIdentificationService.h"
#include "DeviceModel/PersistenceService.h"
#include "DeviceModel/UploadService.h"
#include "tests/support/TestDeviceModel.h"
#include "tests/support/TestDtm.h"

// One flag drives both answers, so they cannot contradict each other: with isExpected false, the
// expected type is not connected and another device has been found.
class TestIdentification : public IIdentificationService {
public:
    bool IsExpectedDeviceTypeConnected() override { return isExpected; }
    bool HasFoundAnotherDevice() override { return !isExpected; }
    _bstr_t GetLastErrorText() override { return {}; }

    bool isExpected = true;
};

// The members depend on their order: the environment is built from those above it, and upload and
// download from the environment. Moving one up would pass on objects not yet constructed.
class TransferFixture : public testing::Test {
protected:
    static void SetList(CTransferService& service, const std::vector<std::uint32_t>& ids) {
        // Clearing first makes ids the complete list; an empty one leaves nothing to transfer.
        service.RemoveAllParameters();
        for (const std::uint32_t id : ids)
            service.AddParameter(id);
    }
    static void Edit(CPrimitiveParameter& parameter, const _bstr_t& text) {
        _bstr_t error;
        // A refused text fails the test with the parameter's own error but lets it run on.
        EXPECT_TRUE(parameter.SetFromEngineeringValue(text, error)) << error;
    }
    // Of all that has been entered so far.
    TransferResult Upload() { return upload.PerformUploadFromDevice(CDataSetEdits(model.offline)); }
    // As they would travel to the device.
    _bstr_t GetBytes(std::int32_t kind, std::uint32_t id) {
        // Must stay alive until the request is assembled, as the bytes are to come from the data
        // set of this kind.
        const CDataSetSelection selection(model.parameters, kind);
        return model.device.GetCommandAssembler().AssembleRequest(
            model.device.GetCommandIdentifierForWriting(id));
    }

    TestDeviceModel model;
    TestStatus status;
    TestContainer container;
    CPersistenceService persistence{model.parameters};
    TestIdentification identification;
    const CUpDownLoadEnvironment environment{model.device,       model.parameters, model.services,
                                             model.notification, identification,   status,
                                             persistence,        container};
    CUploadService upload{environment};
    CDownloadService download{environment};
};
