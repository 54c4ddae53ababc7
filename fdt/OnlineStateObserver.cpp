/*
 * Passes changes of the DTM state on to the frame and to the open user controls. Initialize
 * registers this object with the tracker for five states, and Unregister takes the registrations
 * back. OnStateChanged picks the form for the frame by FDT version: a plain online flag for 1.2,
 * otherwise an XML document with both states and any communication error. Both forms go through
 * TellFrame, which logs failures instead of throwing, so the user controls are told even when the
 * frame could not be.
 */
#include "fdt/OnlineStateObserver.h"

#include "fdt/DTMStateMachine.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/DocumentOutline.h"
#include "foundation/Logger.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/ComCall.h"

namespace {

constexpr const OLECHAR* emptyTransition =
    u"<FDT xmlns='x-schema:DTMStateSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >"
    u"\t<DtmStateTransition>"
    u"\t\t<PreviousState fdt:dtmStateMachine='' />"
    u"\t\t<CurrentState fdt:dtmStateMachine='' />"
    u"</DtmStateTransition></FDT>";

}  // namespace

void COnlineStateObserver::Initialize() {
    using enum DTMState;
    for (const DTMState state : {Online, CommunicationSet, GoingOffline, GoingOnline, Configured})
        m_cookies.push_back(m_tracker.Register(state, *this));
}

void COnlineStateObserver::Unregister() {
    // The exchange empties m_cookies before the first call, so each cookie is given back once and
    // a second Unregister does nothing.
    for (const std::uint32_t cookie : std::exchange(m_cookies, {}))
        m_tracker.Unregister(cookie);
}

void COnlineStateObserver::OnStateChanged(DTMState previous, DTMState current, const _bstr_t& reason) {
    // Changes to or from Configured are kept from the frame, but the user controls below still
    // hear of them.
    if (previous != DTMState::Configured && current != DTMState::Configured) {
        if (m_status.GetFdtVersion() == FdtVersion::Fdt_1_2)
            UseIDtmEvents(previous, current);
        else
            UseIDtmEvents2(previous, current, reason);
    }
    // Online to CommunicationSet with an error document shows the controls "Aborted"; the same
    // change with an empty reason shows the usual state name.
    const bool isAborted = current == DTMState::CommunicationSet && !reason.empty();
    const _bstr_t state = isAborted ? u"Aborted" : CDTMStateMachine::GetStateName(current);
    m_userControls.NotifyAll(UI_EVENT_STATUS, u"<DTMInfo state='" + state + u"' />");
}

void COnlineStateObserver::UseIDtmEvents(DTMState previous, DTMState current) {
    using enum DTMState;
    const bool isOnline = previous == GoingOnline && current == Online;
    const bool isOffline = (previous == GoingOffline || previous == Online) && current == CommunicationSet;
    // At most one of the two is true, so sending isOnline as false means offline. Online to
    // GoingOffline sends nothing yet, and neither does GoingOnline to CommunicationSet, because
    // the frame was never told of being online.
    if (isOnline || isOffline)
        TellFrame("COnlineStateObserver::UseIDtmEvents", &IDtmEvents::OnOnlineStateChanged,
                  [&] { return isOnline; });
}

void COnlineStateObserver::UseIDtmEvents2(DTMState previous, DTMState current, const _bstr_t& reason) {
    TellFrame("COnlineStateObserver::UseIDtmEvents2", &IDtmEvents2::OnStateChanged,
              [&] { return MakeTransitionDocument(previous, current, reason); });
}

template <class I, class Parameter, class Content>
void COnlineStateObserver::TellFrame(const CLocation& here, HRESULT (I::*method)(BSTR, Parameter),
                                     const Content& makeContent) {
    const _bstr_t tag = m_status.GetTag();
    LogFailure(here, tag, [&] {
        const auto events = QueryOptional<I>(m_container.GetContainer());
        const HRESULT result =
            events ? Tell(*events, method, m_status.GetSystemTag(), makeContent()) : E_FAIL;
        if (FAILED(result))
            GetLogger().Log(LOG_LEVEL_ERROR, tag, here, u"Failed!", CConversions::to_string(result));
    });
}

_bstr_t COnlineStateObserver::GetFdtStateName(DTMState state) {
    switch (state) {
        case DTMState::GoingOffline:
            return u"goingOffline";
        case DTMState::Online:
            return u"online";
        case DTMState::GoingOnline:
            return u"goingOnline";
        case DTMState::CommunicationSet:
            return u"communicationSet";
        // Other states give an empty text, which leaves the attribute empty in the transition
        // document.
        default:
            return {};
    }
}

_bstr_t COnlineStateObserver::MakeTransitionDocument(DTMState previous, DTMState current,
                                                     const _bstr_t& reason) {
    const CLocation here("COnlineStateObserver::MakeTransitionDocument");
    const _bstr_t tag = m_status.GetTag();
    CXMLLoader& loader = GetXMLLoader();
    XMLNodePtr error;
    // A reason that cannot be read is logged and leaves error empty, so the transition is still
    // reported, just without the error element.
    if (!reason.empty())
        LogFailure(here, tag, [&] {
            error = loader.LoadFromString(reason, false, g_fdtCommonNamespaceManager)
                        ->selectSingleNode(u"//fdt:CommunicationError");
        });

    const XMLDocumentPtr document = loader.LoadFromString(emptyTransition, false, g_nullNamespaceManager);
    if (error)
        CXMLUtilities::InsertChildAt(document, u"//DtmStateTransition", error, true, false);
    CXMLUtilities::SetNodeValue(document, u"//PreviousState/@fdt:dtmStateMachine", GetFdtStateName(previous));
    CXMLUtilities::SetNodeValue(document, u"//CurrentState/@fdt:dtmStateMachine", GetFdtStateName(current));
    const _bstr_t text = document->xml();
    LogDocument(LOG_LEVEL_LIBRARY_TRACE, tag, here, {}, text);
    return text;
}
