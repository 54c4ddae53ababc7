/*
 * Supplies the steps of an upload to the common transfer: earlier edits are discarded, each
 * parameter is read from the device, and the updaters then derive what depends on the new values.
 */
#include "DeviceModel/UploadService.h"

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

TransferResult CUploadService::PerformUploadFromDevice(const CDataSetEdits& formerEdits) {
    // Must be set before Perform: BeforeTransfer discards these edits, and TakeBack restores them
    // if the upload breaks off.
    m_discardedEdits = formerEdits;
    return Perform();
}

void CUploadService::BeforeTransfer() {
    m_discardedEdits.Discard(GetOfflineDataSet());
    // Values derived from the discarded edits have to follow the data set back.
    GetOfflineDataSet().RunAllUpdaters(UPDATERS_ON_CHANGE);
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
    IVirtualMemory& dataSet = GetOfflineDataSet();
    // Recorded before the updaters run, so that GetLaterEdits can tell their changes from those of
    // the user.
    const CDataSetEdits edits(dataSet);  // made during the upload
    dataSet.RunAllUpdaters(UPDATERS_ON_RECEIVE);
    // What the DTM derives from the device's values is no edit.
    std::vector<std::uint32_t> derived = edits.GetLaterEdits(dataSet);
    // Changes to parameters of the device leave the list and so are not applied here; the rest
    // become plain values.
    std::erase_if(derived,
                  [&](std::uint32_t id) { return dataSet.GetPrimitiveParameter(id).IsDeviceParameter(); });
    dataSet.GetBufferAdministration().ApplyParameters(derived);
}
