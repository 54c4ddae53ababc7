/*
 * Carries one upload or download from the first check to the last clean-up. Perform compares the
 * connected device type with the expected one, then TransferDataSet selects the offline data set,
 * has the stored values held and passes the listed parameters through the hooks of the derived
 * service. An exception or a cancel request leads to TakeBack, while a success leaves the choice
 * between Keep and TakeBack to the caller. The two atomic flags connect a running transfer with
 * Cancel and ClearStaleCancel on other threads.
 */
#include "DeviceModel/TransferService.h"

#include <algorithm>

#include "DeviceModel/AutoFlag.h"
#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IIdentificationService.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/PersistenceService.h"
#include "fdt/IDTMNotification.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"

namespace {

constexpr DWORD pauseBeforeTransfer = 20;  // milliseconds

}  // namespace

// An id that was added twice is still contained after one call. An id that is not in the list is
// ignored.
void CTransferService::RemoveParameter(std::uint32_t id) {
    const auto found = std::ranges::find(m_parameterIds, id);
    if (found != m_parameterIds.end())
        m_parameterIds.erase(found);
}

bool CTransferService::ContainsParameter(std::uint32_t id) const {
    return std::ranges::find(m_parameterIds, id) != m_parameterIds.end();
}

// While a transfer runs, the request is meant for that transfer and has to stay.
void CTransferService::ClearStaleCancel() {
    if (!m_isRunning)
        m_isCancelRequested = false;
}

void CTransferService::ReportProgress(std::int32_t percentage) {
    m_environment.notification.SignalProgress(Translate(m_texts.progressKey), percentage, percentage != 100);
}

void CTransferService::ReportWrongDevice() {
    ReportProgress(100);
    m_environment.notification.SignalError(Translate(u"ERROR_CONNECTED_DEVICE"));
}

IVirtualMemory& CTransferService::GetOfflineDataSet() const {
    return m_environment.parameters.GetVirtualMemory(DATA_SET_OFFLINE);
}

void CTransferService::Keep() {
    m_environment.storedValues.ReleaseValues();
}

// The stored values come back first, so that the discarded edits are put on top of them. The
// updaters run last, when both are in place.
void CTransferService::TakeBack() {
    m_environment.storedValues.RestoreValues();
    m_discardedEdits.Restore(GetOfflineDataSet());
    GetOfflineDataSet().RunAllUpdaters(UPDATERS_ON_CHANGE);
}

TransferResult CTransferService::Perform() {
    const CAutoFlag running(m_isRunning);
    ReportProgress(0);
    // Taken before the device type is checked, so that a connection that changes during the check
    // is noticed by RequireConnection.
    const std::uint32_t connection =
        m_environment.parameters.GetVirtualMemory(DATA_SET_ONLINE).GetConnection();
    TransferResult result = TRANSFER_FAILED;
    if (m_environment.identificationService.IsExpectedDeviceTypeConnected())
        result = LogFailure("CTransferService::Perform", {}, TRANSFER_FAILED,
                            [&] { return TransferDataSet(connection); });
    else
        ReportWrongDevice();
    // A request that has been served, or that came too late to be, would otherwise end the next
    // transfer before its first parameter.
    m_isCancelRequested = false;
    return result;
}

TransferResult CTransferService::TransferDataSet(std::uint32_t connection) {
    Sleep(pauseBeforeTransfer);
    const CDataSetSelection selection(m_environment.parameters, DATA_SET_OFFLINE);
    // Must come before BeforeTransfer, which may already change the data set; TakeBack relies on
    // the values held here.
    m_environment.storedValues.HoldValues();
    const CBaseException failure = CatchFailure("CTransferService::TransferDataSet", [&] {
        BeforeTransfer();
        TransferParameters(connection);
        if (!m_isCancelRequested)
            AfterSuccess();
    });
    if (failure.IsSet())
        LogException(failure);
    // A request that arrives as late as during AfterSuccess still counts and is taken back. A
    // failure outweighs a cancel request.
    const bool isCancelled = !failure.IsSet() && m_isCancelRequested;
    if (!failure.IsSet() && !isCancelled) {
        ReportProgress(100);
        return TRANSFER_SUCCEEDED;
    }
    TakeBack();
    if (!isCancelled)
        return TRANSFER_FAILED;
    AfterCancel();
    return TRANSFER_CANCELLED;
}

// The rest would pass to or from another device.
void CTransferService::RequireConnection(std::uint32_t connection) {
    if (m_environment.parameters.GetVirtualMemory(DATA_SET_ONLINE).GetConnection() == connection)
        return;
    m_environment.notification.SignalError(Translate(u"DEVICE_COMMUNICATION_ERROR"));
    throw CBaseException(CLocation("CTransferService::RequireConnection"), ERROR_NO_CONNECTION);
}

void CTransferService::TransferParameters(std::uint32_t connection) {
    // With an empty list the loop reports nothing, so this is the only step between 0 and 100.
    if (m_parameterIds.empty())
        ReportProgress(50);
    const double count = static_cast<double>(m_parameterIds.size());
    for (std::size_t i = 0; i < m_parameterIds.size() && !m_isCancelRequested; ++i) {
        RequireConnection(connection);
        TransferOrExplain(m_parameterIds[i]);
        // Checked again after the transfer, because the connection may have changed while the
        // parameter was passing.
        RequireConnection(connection);
        // Four parameters give 0, 25, 50 and 75; 100 is left to TransferDataSet, once AfterSuccess
        // is through.
        ReportProgress(static_cast<std::int32_t>(static_cast<double>(i) / count * 100));
    }
}

// Logs which parameter failed while its id is still known, then throws the failure on, so that
// TransferDataSet ends the list and takes everything back.
void CTransferService::TransferOrExplain(std::uint32_t id) {
    const CLocation here("CTransferService::TransferOrExplain");
    const CBaseException failure = CatchFailure(here, [&] { TransferParameter(id); });
    if (!failure.IsSet())
        return;
    m_environment.commonServices.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, m_texts.parameterError,
                                                            FormatParameterError(id));
    throw failure;
}
