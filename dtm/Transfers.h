// Uploads and downloads from the frame's request to the end that the frame hears of.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "DeviceModel/DataSetEdits.h"
#include "DeviceModel/TransferService.h"
#include "fdt/IDTMNotification.h"
#include "fdt/IModelServices.h"
#include "foundation/Activities.h"
#include "platform/ThreadSupport.h"

class CPersistenceManager;
class CTransfers;
enum class LockAnswer;
class IDTMStatus;
class IDeviceModel;

enum class TransferDirection { FromDevice, ToDevice };

// Goes with the request for the worker. Whoever drops the request has nothing else to do: the frame and open
// pages are then told that the transfer has failed.
class CTransfer {
public:
    // Without an invoke id it is a synchronisation, of whose end the frame hears nothing.
    CTransfer(CTransfers& owner, TransferDirection direction, const std::optional<_bstr_t>& invokeId)
        : m_owner(owner), m_direction(direction), m_invokeId(invokeId) {}
    ~CTransfer();
    CTransfer(const CTransfer&) = delete;
    CTransfer& operator=(const CTransfer&) = delete;

    TransferDirection GetDirection() const { return m_direction; }
    const std::optional<_bstr_t>& GetInvokeId() const { return m_invokeId; }

    // One that waits will not begin, one that runs ends before its next parameter. False when it is over.
    bool Cancel();

private:
    friend class CTransfers;

    // False when it was cancelled while it waited.
    bool Begin(CTransferService& service);
    // Whether somebody has cancelled it. Nobody can from now on.
    bool End();
    void EndReservation();
    HANDLE GetAbandonment() const { return m_isAbandoned.Get(); }

    CTransfers& m_owner;
    const TransferDirection m_direction;
    const std::optional<_bstr_t> m_invokeId;
    CDataSetEdits m_formerEdits;
    std::mutex m_lock;                                   // a cancel must reach this transfer and no later one
    std::optional<CActivities::Activity> m_reservation;  // keeps the user from changing the data set
    CTransferService* m_service = nullptr;               // while it runs
    const HandleOwner m_isAbandoned{CreateEventW(true, false)};  // it need not wait for the data set any more
    bool m_isCancelled = false;
    bool m_isOver = false;
    bool m_isReported = false;
};

class CTransfers {
public:
    CTransfers(IDeviceModel& model, CPersistenceManager& dataSet, IDTMStatus& status, IDTMNotification& frame,
               IUINotification& pages)
        : m_model(model), m_dataSet(dataSet), m_status(status), m_frame(frame), m_pages(pages) {}

    // These two are for the frame's thread. Null when the transfer may not begin, perhaps because the user
    // wants to keep unapplied edits; else open pages have heard that it begins.
    std::shared_ptr<CTransfer> Accept(TransferDirection direction, const std::optional<_bstr_t>& invokeId);
    // Nothing happens for a transfer that is over.
    void Cancel(const _bstr_t& invokeId);

    // On the worker. The frame hears of a success once the data set is stored.
    void Run(CTransfer& transfer);
    // On every thread: the one that runs does not wait for the frame's lock any longer, and fails without it.
    void StopWaiting();
    // Whether the one that runs still waits for the lock, and has changed nothing.
    bool IsWaiting();

private:
    friend class CTransfer;
    struct Direction;

    static const Direction& Describe(TransferDirection direction);
    void SetWaiting(CTransfer* transfer);
    TransferResult Perform(CTransfer& transfer, LockAnswer lock);
    void Report(CTransfer& transfer, TransferResult result);

    IDeviceModel& m_model;
    CPersistenceManager& m_dataSet;
    IDTMStatus& m_status;
    IDTMNotification& m_frame;
    IUINotification& m_pages;
    std::vector<std::weak_ptr<CTransfer>> m_accepted;
    std::mutex m_lock;  // for the following member
    CTransfer* m_waiting = nullptr;
};
