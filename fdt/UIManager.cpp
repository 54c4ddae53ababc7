/*
 * Keeps the list of open ActiveX controls, sends them events and asks the frame to open or close
 * them. RegisterControl puts a control's interface into the global interface table; NotifyAll and
 * NotifyControl queue events under its cookie, and Deliver fetches the interface back by that
 * cookie. m_lock guards the list, the count of open controls and the closing flag, and is released
 * before the frame is called. Shutdown closes the controls and refuses events until Reopen,
 * whereas Terminate also stops the queue and releases the controls that are left.
 */
#include "fdt/UIManager.h"

#include <algorithm>

#include "fdt/Functions.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/Decouplers.h"
#include "foundation/GIT.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/ComCall.h"

namespace {

constexpr std::int32_t anyFunction = -1;
constexpr const OLECHAR* emptyFunctionCall =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
    u"xmlns:func='x-schema:DTMFunctionsSchema.xml' xmlns:appId='x-schema:FDTApplicationIdSchema.xml' "
    u"xmlns:ops='xschema:FDTOperationPhaseSchema.xml' ><FDTFunctionCall func:functionId='0' /></FDT>";

// The thread may be the frame's, and what is waited for may need it.
template <class Condition>
void WaitShortlyFor(Condition isFulfilled) {
    // Gives up after about 100 ms, so callers must cope with a condition that is still not
    // fulfilled. It must not be called with m_lock held, since the condition may take it.
    const DWORD start = GetTickCount();
    while (!isFulfilled() && GetTickCount() - start <= 100) {
        Threading::PumpMessages();
        Sleep(10);
    }
}

void Deliver(DWORD cookie, std::int32_t eventId, const _bstr_t& text) {
    const auto control = GetGIT().GetInterfaceFromGlobal<IUserControl>(cookie);
    // A control that does not implement the notification interface is passed over.
    if (const auto listener = QueryOptional<IUserControlNotification>(control))
        Tell(*listener, &IUserControlNotification::Notify, eventId, _variant_t(text));
}

struct CloseRequest : IDecoupledFunctionObject {
    CloseRequest(CActivities& activities, IContainerServices& container, const _bstr_t& controlId)
        : activity(activities), container(container), controlId(controlId) {}
    void Execute() override { container.CloseActiveXRequest(controlId, false); }

    const CActivities::Activity activity;
    IContainerServices& container;
    const _bstr_t controlId;
};

}  // namespace

CUIManager::CUIManager(IContainerServices& container, IDTMNotification& notification, CActivities& activities)
    : m_container(container), m_notification(notification), m_activities(activities) {}

void CUIManager::Shutdown() {
    {
        const std::scoped_lock guard(m_lock);
        if (std::exchange(m_isClosing, true))
            return;
    }
    // Nothing can be queued after this, because Post checks the closing flag under the same lock
    // that has just set it.
    m_queue.Flush([](const Notification&) { return true; });
    CloseAll();
    WaitForDelivery();
}

void CUIManager::Reopen() {
    {
        const std::scoped_lock guard(m_lock);
        m_isClosing = false;
    }
    StartDelivery();  // for those that have come meanwhile
}

void CUIManager::Terminate() {
    Shutdown();
    m_queue.Stop();
    std::vector<RegisteredUserControl> controls;
    {
        const std::scoped_lock guard(m_lock);
        // Once the list is empty, a late UnregisterControl finds nothing and returns, so no
        // control is released twice. The queue was stopped before, so that no delivery meets a
        // revoked cookie.
        controls.swap(m_controls);
    }
    for (const RegisteredUserControl& control : controls)
        Release(control);
}

// The frame closes the controls, and each one unregisters itself.
void CUIManager::CloseAll() {
    std::vector<RegisteredUserControl> controls;
    {
        const std::scoped_lock guard(m_lock);
        // A copy, because the controls unregister themselves while the frame closes them, which
        // changes m_controls and needs the lock.
        controls = m_controls;
    }
    if (!HasOpenControls()) {
        GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, CLocation("CUIManager::CloseAll"),
                        u"No ActiveX control is left open!", {});
        return;
    }
    for (const RegisteredUserControl& control : controls)
        m_container.CloseActiveXRequest(control.controlId, false);
    WaitShortlyFor([this] { return !HasOpenControls(); });
}

void CUIManager::WaitForDelivery() {
    // The queue is not to stay paused: a pause that succeeds is undone at once.
    if (m_queue.Pause(100))
        m_queue.Resume();
}

// Most DTMs of a plant never show a page, and need no thread for it.
void CUIManager::StartDelivery() {
    // Held across the check and the start, so that Shutdown cannot set the flag between them.
    const std::scoped_lock guard(m_lock);
    if (!m_isClosing)
        m_queue.Start([](const Notification& event) { Deliver(event.cookie, event.eventId, event.text); });
}

void CUIManager::RegisterControl(const _bstr_t& progId, const _bstr_t& controlId,
                                 const ComPtr<IUserControl>& control) {
    StartDelivery();
    // Stays 0 for a control without an interface. It is listed and counts as open like the others,
    // but Post sends it nothing.
    DWORD cookie = 0;
    if (control)
        cookie = WithLocation("CUIManager::RegisterControl",
                              [&] { return GetGIT().RegisterInterface(control.Get(), IUserControl::iid); });
    {
        const std::scoped_lock guard(m_lock);
        m_controls.push_back({cookie, controlId, progId});
        ++m_openControls;
    }
    m_notification.SignalFunctionChanged();
}

void CUIManager::UnregisterControl(const _bstr_t& controlId) {
    RegisteredUserControl control;
    {
        const std::scoped_lock guard(m_lock);
        const auto found = std::ranges::find_if(m_controls, [&](const RegisteredUserControl& each) {
            return CStringUtilities::IsEqual(each.controlId, controlId, true);
        });
        if (found == m_controls.end())
            return;
        control = *found;
        // The order matters from here on: off the list, the control gets no new events; then its
        // queued ones are flushed and a delivery under way is given time to end; only then is its
        // interface revoked.
        m_controls.erase(found);
    }
    m_queue.Flush([&](const Notification& event) { return event.cookie == control.cookie; });
    WaitForDelivery();
    DestroyControl(control);
    if (!IsClosing())
        m_notification.SignalFunctionChanged();
}

void CUIManager::DestroyControl(const RegisteredUserControl& control) {
    Release(control);
    m_notification.SignalApplicationClosed(control.controlId);
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, CLocation("CUIManager::DestroyControl"),
                    u"ActiveX is released", {});
}

void CUIManager::Release(const RegisteredUserControl& control) {
    GetGIT().RevokeInterface(control.cookie);
    const std::scoped_lock guard(m_lock);
    // Counted down only after the interface is revoked. The count can therefore be above the size
    // of the list for a while, and CloseAll waits for the count, not for the list.
    --m_openControls;
}

bool CUIManager::IsClosing() {
    const std::scoped_lock guard(m_lock);
    return m_isClosing;
}

bool CUIManager::HasOpenControls() {
    const std::scoped_lock guard(m_lock);
    return m_openControls != 0;
}

bool CUIManager::IsControlOpen(const _bstr_t& progId, std::int32_t functionId) {
    const std::scoped_lock guard(m_lock);
    // The pointer from FindControl leads into m_controls and holds only as long as the lock does.
    return FindControl(progId, functionId) != nullptr;
}

// A control that serves one function only is registered with that function's id.
const CUIManager::RegisteredUserControl* CUIManager::FindControl(const _bstr_t& progId,
                                                                 std::int32_t functionId) const {
    constexpr std::u16string_view suffix = u"=FunctionId";
    // For the program id "A.B" and function 5 this gives "A.B.5=FunctionId". A control registered
    // under such a name must match it entirely, while one registered as plain "A.B" matches
    // whatever function is asked for. With anyFunction the number is -1, so NotifyControl is meant
    // for the plain ones.
    const _bstr_t withFunction = progId + u"." + CConversions::to_string(functionId) + suffix.data();
    const auto found = std::ranges::find_if(m_controls, [&](const RegisteredUserControl& control) {
        return control.progId == (control.progId.str().ends_with(suffix) ? withFunction : progId);
    });
    return found != m_controls.end() ? &*found : nullptr;
}

void CUIManager::NotifyAll(std::int32_t eventId, const _bstr_t& text) {
    // Can be held for the whole loop, because Post only queues and calls no control.
    const std::scoped_lock guard(m_lock);
    for (const RegisteredUserControl& control : m_controls)
        Post(control, eventId, text);
}

void CUIManager::NotifyControl(const _bstr_t& progId, std::int32_t eventId, const _bstr_t& text) {
    const std::scoped_lock guard(m_lock);
    if (const RegisteredUserControl* const control = FindControl(progId, anyFunction))
        Post(*control, eventId, text);
}

// Called with the lock held, so that no event follows a control that has left.
void CUIManager::Post(const RegisteredUserControl& control, std::int32_t eventId, const _bstr_t& text) {
    if (control.cookie != 0 && !m_isClosing)
        m_queue.Post(std::make_unique<Notification>(CActivities::Activity(m_activities), control.cookie,
                                                    eventId, text));
}

bool CUIManager::OpenUserInterface(const IFunction& function) {
    return LogFailure("CUIManager::OpenUserInterface", {}, false, [&] {
        const XMLDocumentPtr call =
            GetXMLLoader().LoadFromString(emptyFunctionCall, false, g_fdtCommonNamespaceManager);
        // The template carries function id 0, which is replaced by the wanted one before the frame
        // gets the call.
        CXMLUtilities::SetNodeValue(call, u"//@func:functionId", CConversions::to_string(function.GetId()));
        return m_container.OpenActiveXRequest(call->xml());
    });
}

bool CUIManager::RequestCloseActiveX(const _bstr_t& controlId) {
    if (IsClosing())
        return false;
    auto request = std::make_unique<CloseRequest>(m_activities, m_container, controlId);
    // When this fails, the request still belongs to the unique_ptr and goes with it, together with
    // its activity. True tells only that the request was handed over, not that the frame has
    // closed the control.
    if (!CInvokeDecoupler().Invoke(request.get()))
        return false;
    request.release();  // it belongs to its thread
    return true;
}
