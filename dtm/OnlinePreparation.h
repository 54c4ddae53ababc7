// Makes sure, before anything is done online for a user control, that the expected device is connected and
// that the online values are its own.
#pragma once

#include <memory>
#include <mutex>

#include "fdt/IContainerServices.h"
#include "fdt/IModelServices.h"

class CFFH1AccessSynchron;
class IDeviceModel;
class IVirtualMemory;

class COnlinePreparation {
public:
    COnlinePreparation(IDeviceModel& model, CFFH1AccessSynchron& access, IUINotification& pages,
                       IContainerServices& container)
        : m_model(model), m_access(access), m_pages(pages), m_container(container) {}

    // On the worker. False when another device is connected, or none. The user is told once. After another
    // device the answer stays until somebody forgets it.
    bool PrepareOnlineAction();
    // Aborts it when somebody else keeps the device for longer than that.
    void CloseConnection(DWORD milliseconds);

    // These are for every thread.
    // Another device may be connected from now on: its identity and its values are not known.
    void ForgetDevice();
    // Its values may have changed when there is another connection; behind one that was lost there may be
    // another device the next time.
    void ForgetConnection(bool isLost);
    // Whether the expected device is connected and the online values are its own.
    bool IsPrepared();
    // So that the user may try again, and on every new communication or address. True when the next
    // preparation will ask the device.
    bool ForgetFailure();
    // A request that begins with a preparation is about to be queued. It holds the answer, so that the
    // announcement goes with it when it is refused or dropped.
    [[nodiscard]] std::shared_ptr<void> Announce();
    // Breaks off the preparation that was announced or is running. True when one is running: it ends with the
    // answer that is under way.
    bool Cancel();

private:
    enum class Identity { Unknown, Confirmed, Mismatch };

    Identity GetIdentity();
    IVirtualMemory& GetOnlineDataSet();
    void CheckDeviceIdentity();
    void ReportFailure(const _bstr_t& reason);
    bool MakeDataSetConsistent();

    IDeviceModel& m_model;
    CFFH1AccessSynchron& m_access;
    IUINotification& m_pages;
    IContainerServices& m_container;

    std::mutex m_lock;
    Identity m_identity = Identity::Unknown;
    bool m_isSilenceKnown = false;  // to the user
    bool m_isRunning = false;
    std::weak_ptr<void> m_announcement;
};
