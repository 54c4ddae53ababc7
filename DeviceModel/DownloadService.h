// Writes the offline data set to the device.
#pragma once

#include "DeviceModel/TransferService.h"

class CUntransferredSettings;

class CDownloadService : public CTransferService {
public:
    explicit CDownloadService(const CUpDownLoadEnvironment& environment)
        : CTransferService(environment, {u"DOWNLOAD_SERVICE_PROGRESS", u"Error during download"}) {}

    // On the frame's thread, before the download is queued. Asks the user about unapplied edits; false when
    // they are to be kept.
    bool PrepareDownload();
    // Fails at the first parameter that the device refuses, and writes none after it.
    TransferResult PerformDownloadToDevice() { return Perform(); }
    // Names the settings that are still to be set on the device itself.
    void ExplainSuccess() override;
    void SetUntransferredSettings(CUntransferredSettings* settings) { m_untransferredSettings = settings; }

protected:
    virtual void OnBeforeDownload() {}

    void BeforeTransfer() override { OnBeforeDownload(); }
    void TransferParameter(std::uint32_t id) override;
    _bstr_t FormatParameterError(std::uint32_t id) const override;

private:
    bool IsHiddenPassword(std::uint32_t id) const;
    bool NamesUnitOfDownload(std::uint32_t id) const;

    CUntransferredSettings* m_untransferredSettings = nullptr;
};
