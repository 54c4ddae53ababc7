// Reads the device into the offline data set.
#pragma once

#include "DeviceModel/TransferService.h"

class CUploadService : public CTransferService {
public:
    explicit CUploadService(const CUpDownLoadEnvironment& environment)
        : CTransferService(environment, {u"UPLOAD_SERVICE_PROGRESS", u"Error during upload"}) {}

    // What was entered before the upload was asked for gives way to the device's values. Later edits stay.
    TransferResult PerformUploadFromDevice(const CDataSetEdits& formerEdits = {});

protected:
    virtual void OnBeforeUpload() {}

    void BeforeTransfer() override;
    void TransferParameter(std::uint32_t id) override;
    _bstr_t FormatParameterError(std::uint32_t id) const override;
    void AfterSuccess() override;
    void AfterCancel() override { ReportProgress(100); }
};
