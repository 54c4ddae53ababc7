#include "DeviceModel/UploadService.h"

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"
#include "fdt/IModelServices.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

bool CUploadService::PrepareUpload() {
    ClearStaleCancel();
    return true;
}

void CUploadService::BeforeTransfer() {
    SaveDataSetBuffers();
    // An edit that stayed would be applied at the end, as if it had been read from the device.
    IParameterBufferAdministration& buffers =
        m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE).GetBufferAdministration();
    if (buffers.HasUnappliedChanges())
        buffers.DiscardWorkingCopy();
    OnBeforeUpload();
}

void CUploadService::TransferParameter(std::uint32_t id) {
    m_environment.communication.ReadParameter(id);
}

_bstr_t CUploadService::FormatParameterError(std::uint32_t id) const {
    return FormatText(Translate(u"UPLOAD_SERVICE_ERROR_READING_PARAM"),
                      {m_environment.commonServices.GetNameLookup().GetName(id), id});
}

void CUploadService::AfterSuccess() {
    IVirtualMemory& dataSet = m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    dataSet.GetBufferAdministration().DiscardWorkingCopy();  // edits made during the upload
    dataSet.RunAllUpdaters(UPDATERS_ON_RECEIVE);
    dataSet.GetBufferAdministration().ApplyWorkingCopy();
}

void CUploadService::AfterBreak(TransferResult result) {
    if (result == TRANSFER_CANCELLED)
        ReportProgress(100);
    RestoreDataSetBuffers();
}

void CUploadService::PublishDataSet(TransferResult result) {
    if (result == TRANSFER_CANCELLED)
        return;
    m_environment.publisher.SetDirty();
    // Values from the device are no edits, so the data set may not count as modified.
    m_environment.publisher.Publish(true, result == TRANSFER_SUCCEEDED);
}

void CUploadService::SaveDataSetBuffers() {
    m_backup.reset();  // never fall back on an earlier upload's
    const CAutoLock lock(&m_environment.parameters.GetLock());
    IVirtualMemory& dataSet = m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    m_backup = {*dataSet.GetBuffer(VALUE_BUFFER), *dataSet.GetBuffer(WORKING_COPY)};
}

void CUploadService::RestoreDataSetBuffers() {
    if (!m_backup)
        return;
    IVirtualMemory& dataSet = m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE);
    dataSet.GetBufferAdministration().ReplaceBuffers(m_backup->values, m_backup->workingCopy);
    dataSet.RunAllUpdaters(UPDATERS_ON_CHANGE);
}
