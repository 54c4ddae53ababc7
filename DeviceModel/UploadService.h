// Reads the device into the offline data set.
#pragma once

#include <optional>

#include "DeviceModel/BinaryBuffer.h"
#include "DeviceModel/TransferService.h"

class CUploadService : public CTransferService {
public:
    explicit CUploadService(const CUpDownLoadEnvironment& environment)
        : CTransferService(environment, {u"UPLOAD_SERVICE_PROGRESS", u"Error during upload"}) {}

    // On the frame's thread, before the upload is queued.
    bool PrepareUpload();
    // Whatever breaks it off leaves the offline data set as it was, unapplied edits included.
    TransferResult PerformUploadFromDevice() { return Perform(); }

protected:
    virtual void OnBeforeUpload() {}

    void BeforeTransfer() override;
    void TransferParameter(std::uint32_t id) override;
    _bstr_t FormatParameterError(std::uint32_t id) const override;
    void AfterSuccess() override;
    void AfterBreak(TransferResult result) override;
    void PublishDataSet(TransferResult result) override;

private:
    struct Backup {
        CBinaryBuffer values;
        CBinaryBuffer workingCopy;
    };

    void SaveDataSetBuffers();
    void RestoreDataSetBuffers();

    std::optional<Backup> m_backup;  // of the last upload
};
