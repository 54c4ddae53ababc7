#include "dtm/Transfers.h"

#include "DeviceModel/DownloadService.h"
#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/UploadService.h"
#include "fdt/DataSetChange.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"

// What open pages and the frame hear of a transfer, and who does it.
struct CTransfers::Direction {
    UIEvent startEvent;
    UIEvent endEvent;
    const OLECHAR* endTexts[3];  // by TransferResult
    const OLECHAR* lockRefusal;  // the text key
    const OLECHAR* failure;      // for the frame
    CTransferService* (*getService)(IDeviceModel& model);
    bool (*prepare)(IDeviceModel& model);
    TransferResult (*perform)(IDeviceModel& model, const CDataSetEdits& formerEdits);
    void (IDTMNotification::*signalEnd)(const _bstr_t& invokeId, bool success);
};

const CTransfers::Direction& CTransfers::Describe(TransferDirection direction) {
    static constexpr Direction upload = {
        .startEvent = UI_EVENT_UPLOAD_STARTED,
        .endEvent = UI_EVENT_UPLOAD_ENDED,
        .endTexts = {u"Success", u"Failed", u"Canceled"},
        .lockRefusal = u"LOCKING_DATASET_FAILED_UPLOAD_PARAMETERS_NOT_PERFORMED",
        .failure = u"Upload parameters failed.",
        .getService = [](IDeviceModel& model) -> CTransferService* { return model.GetUploadService(); },
        .prepare = [](IDeviceModel&) { return true; },
        .perform =
            [](IDeviceModel& model, const CDataSetEdits& formerEdits) {
                return model.GetUploadService()->PerformUploadFromDevice(formerEdits);
            },
        .signalEnd = &IDTMNotification::SignalUploadFinished,
    };
    static constexpr Direction download = {
        .startEvent = UI_EVENT_DOWNLOAD_STARTED,
        .endEvent = UI_EVENT_DOWNLOAD_ENDED,
        .endTexts = {u"Success", u"Error", u"Canceled"},
        .lockRefusal = u"LOCKING_DATASET_FAILED_DOWNLOAD_PARAMETERS_NOT_PERFORMED",
        .failure = nullptr,
        .getService = [](IDeviceModel& model) -> CTransferService* { return model.GetDownloadService(); },
        .prepare = [](IDeviceModel& model) { return model.GetDownloadService()->PrepareDownload(); },
        .perform = [](IDeviceModel& model,
                      const CDataSetEdits&) { return model.GetDownloadService()->PerformDownloadToDevice(); },
        .signalEnd = &IDTMNotification::SignalDownloadFinished,
    };
    return direction == TransferDirection::FromDevice ? upload : download;
}

CTransfer::~CTransfer() {
    if (m_isReported)
        return;
    LogFailure("CTransfer::~CTransfer", {},
               [this] { m_owner.Report(*this, End() ? TRANSFER_CANCELLED : TRANSFER_FAILED); });
}

bool CTransfer::Cancel() {
    const std::scoped_lock guard(m_lock);
    if (m_isOver)
        return false;
    m_isCancelled = true;
    SetEvent(m_isAbandoned.Get());
    if (m_service != nullptr)
        m_service->Cancel();
    else
        m_reservation.reset();
    return true;
}

// Whoever hears of the end may change the data set at once.
void CTransfer::EndReservation() {
    const std::scoped_lock guard(m_lock);
    m_reservation.reset();
}

bool CTransfer::Begin(CTransferService& service) {
    const std::scoped_lock guard(m_lock);
    if (m_isCancelled)
        return false;
    service.ClearStaleCancel();
    m_service = &service;
    return true;
}

bool CTransfer::End() {
    const std::scoped_lock guard(m_lock);
    m_service = nullptr;
    m_isOver = true;
    return m_isCancelled;
}

std::shared_ptr<CTransfer> CTransfers::Accept(TransferDirection direction,
                                              const std::optional<_bstr_t>& invokeId) {
    const Direction& description = Describe(direction);
    const CLocation here("CTransfers::Accept");
    RequireService(here, description.getService(m_model));
    // Before the user is asked to give up his edits for the transfer.
    WithReport(
        here, [this](const CBaseException& error) { m_frame.SignalError(error.GetMessage()); },
        [&] { m_dataSet.RequireLatest(here); });
    if (!description.prepare(m_model))
        return nullptr;
    auto transfer = std::make_shared<CTransfer>(*this, direction, invokeId);
    transfer->m_reservation.emplace(m_dataSet.GetTransfers());
    transfer->m_formerEdits = CDataSetEdits(m_model.GetParameters().GetVirtualMemory(DATA_SET_OFFLINE));
    std::erase_if(m_accepted, [](const std::weak_ptr<CTransfer>& accepted) { return accepted.expired(); });
    m_accepted.push_back(transfer);
    m_pages.NotifyAll(description.startEvent, {});
    return transfer;
}

void CTransfers::Cancel(const _bstr_t& invokeId) {
    for (const std::weak_ptr<CTransfer>& accepted : std::vector(m_accepted)) {
        const std::shared_ptr<CTransfer> transfer = accepted.lock();
        if (!transfer || transfer->GetInvokeId() != invokeId || !transfer->Cancel())
            continue;
        const Direction& direction = Describe(transfer->GetDirection());
        m_pages.NotifyAll(direction.endEvent, direction.endTexts[TRANSFER_CANCELLED]);
    }
}

void CTransfers::StopWaiting() {
    const std::scoped_lock guard(m_lock);
    if (m_waiting != nullptr)
        SetEvent(m_waiting->GetAbandonment());
}

bool CTransfers::IsWaiting() {
    const std::scoped_lock guard(m_lock);
    return m_waiting != nullptr;
}

void CTransfers::SetWaiting(CTransfer* transfer) {
    const std::scoped_lock guard(m_lock);
    m_waiting = transfer;
}

void CTransfers::Run(CTransfer& transfer) {
    SetWaiting(&transfer);
    std::shared_ptr<void> waiting(nullptr, [this](void*) { SetWaiting(nullptr); });
    // Until the frame has heard of the end: that is when it saves.
    const CDataSetLock lock(m_dataSet, transfer.GetAbandonment());
    waiting.reset();
    const auto tellUser = [this](const CBaseException& error) { m_frame.SignalError(error.GetMessage()); };
    Report(transfer, LogFailure("CTransfers::Run", {}, TRANSFER_FAILED, [&] {
               return WithReport("CTransfers::Perform", tellUser,
                                 [&] { return Perform(transfer, lock.GetAnswer()); });
           }));
}

TransferResult CTransfers::Perform(CTransfer& transfer, LockAnswer lock) {
    const Direction& direction = Describe(transfer.GetDirection());
    CTransferService& service = RequireService("CTransfers::Perform", direction.getService(m_model));
    if (!transfer.Begin(service))
        return TRANSFER_CANCELLED;
    // Somebody else may have got it just when this one gave up.
    if (lock != LockAnswer::Granted || !m_dataSet.HoldsLock()) {
        m_frame.SignalError(
            Translate(lock == LockAnswer::NotYet ? u"DATASET_LOCK_NOT_ANSWERED" : direction.lockRefusal));
        return TRANSFER_FAILED;
    }
    CDataSetChange change(m_dataSet, m_status, CDataSetChange::Origin::Transfer);
    const TransferResult result = direction.perform(m_model, transfer.m_formerEdits);
    const bool isCancelled = transfer.End();
    if (result == TRANSFER_SUCCEEDED) {
        service.Keep();
        change.Store(DataSetState::AllDataLoaded, [&] { service.TakeBack(); });
    } else if (m_dataSet.IsModified()) {
        change.Store([] {});  // the device may have been changed half-way
    }
    // The end of the connection breaks off a transfer as well; the frame still waits for it then.
    return result == TRANSFER_CANCELLED && !isCancelled ? TRANSFER_FAILED : result;
}

// Whatever fails, the others hear of the end.
void CTransfers::Report(CTransfer& transfer, TransferResult result) {
    const CLocation here("CTransfers::Report");
    transfer.m_isReported = true;
    transfer.End();  // it may not even have begun
    transfer.EndReservation();
    const Direction& direction = Describe(transfer.GetDirection());
    GiveBack(here, [&] {
        if (result != TRANSFER_SUCCEEDED)
            m_frame.SignalProgress({}, 100, false);
    });
    GiveBack(here, [&] {
        if (result == TRANSFER_FAILED && direction.failure != nullptr)
            m_frame.SignalError(direction.failure);
    });
    GiveBack(here, [&] {
        if (result == TRANSFER_SUCCEEDED)
            direction.getService(m_model)->ExplainSuccess();
    });
    GiveBack(here, [&] { m_pages.NotifyAll(direction.endEvent, direction.endTexts[result]); });
    if (transfer.GetInvokeId() && result != TRANSFER_CANCELLED)
        (m_frame.*direction.signalEnd)(*transfer.GetInvokeId(), result == TRANSFER_SUCCEEDED);
}
