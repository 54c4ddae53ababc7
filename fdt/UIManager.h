// The DTM's open user controls, and the events that reach them.
#pragma once

#include <vector>

#include "fdt/CompanionInterfaces.h"
#include "fdt/IContainerServices.h"
#include "fdt/IDTMNotification.h"
#include "fdt/IModelServices.h"
#include "fdt/UIEvents.h"
#include "foundation/Activities.h"
#include "foundation/WorkerQueue.h"

class IFunction;

class CUIManager : public IUINotification {
public:
    // Every event and every close request on its way counts as an activity of the DTM.
    CUIManager(IContainerServices& container, IDTMNotification& notification, CActivities& activities);
    ~CUIManager() override = default;
    CUIManager(const CUIManager&) = delete;
    CUIManager& operator=(const CUIManager&) = delete;

    // Closes every control and drops every event from now on. An event that is just being delivered gets a
    // short time to end: this call may come from inside it.
    void Shutdown();
    // The DTM stays after all.
    void Reopen();
    // Lets go of the controls that the frame has left open, and ends the delivery.
    void Terminate();

    // The text is the control's ProgID, alone or followed by ".", a function id and "=FunctionId".
    void RegisterControl(const _bstr_t& progId, const _bstr_t& controlId,
                         const ComPtr<IUserControl>& control);
    void UnregisterControl(const _bstr_t& controlId);
    bool HasOpenControls();
    bool IsControlOpen(const _bstr_t& progId, std::int32_t functionId);

    // Events are delivered later, on a thread of their own, in the order in which they were sent.
    void NotifyAll(std::int32_t eventId, const _bstr_t& text) override;
    void NotifyControl(const _bstr_t& progId, std::int32_t eventId, const _bstr_t& text) override;

    bool OpenUserInterface(const IFunction& function);
    // The frame is asked on another thread, so that a control may ask for its own end.
    bool RequestCloseActiveX(const _bstr_t& controlId);

private:
    struct RegisteredUserControl {
        DWORD cookie = 0;  // in the global interface table; 0 for a control without interface
        _bstr_t controlId;
        _bstr_t progId;
    };
    struct Notification {
        CActivities::Activity activity;
        DWORD cookie;
        std::int32_t eventId;
        _bstr_t text;
    };

    const RegisteredUserControl* FindControl(const _bstr_t& progId, std::int32_t functionId) const;
    void DestroyControl(const RegisteredUserControl& control);
    void Release(const RegisteredUserControl& control);
    bool IsClosing();
    void CloseAll();
    void Post(const RegisteredUserControl& control, std::int32_t eventId, const _bstr_t& text);
    void StartDelivery();
    void WaitForDelivery();

    IContainerServices& m_container;
    IDTMNotification& m_notification;
    CActivities& m_activities;
    std::mutex m_lock;  // for the following members
    std::vector<RegisteredUserControl> m_controls;
    std::size_t m_openControls = 0;  // also counts one that is being let go
    bool m_isClosing = false;
    Threading::CWorkerQueue<Notification> m_queue;
};
