// How user controls steer the edits of a data set and the worker. What needs no device is done at once.
#include "DeviceModel/PrimitiveParameter.h"
#include "dtm/Actuator.h"
#include "dtm/AwaitedAnswer.h"
#include "dtm/DTMCoreImpl.h"
#include "dtm/DataSource.h"
#include "fdt/UILayoutDescriptionBuilder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

HRESULT CDTMCoreImpl::_ManageEditSession(std::int32_t dataSource, std::int32_t kind, BSTR request,
                                         VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_ManageEditSession");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](bool& isAccepted) {
        // Until then pages may still close, and what the user wants to keep is stored.
        if (GetState() == DTMState::Zombie)
            Trace("CDTMCoreImpl::_ManageEditSession - shutting down!!!");
        else
            isAccepted = ManageEditSession({.code = CommandCode::EditSession,
                                            .dataSource = dataSource,
                                            .kind = kind,
                                            .text = _bstr_t::FromBSTR(request)});
    });
}

// User controls know what is answered for each kind. A failure is another thing: it throws.
bool CDTMCoreImpl::ManageEditSession(const CommandRequest& request) {
    switch (request.kind) {
        case EDIT_APPLY:
            ApplyEdits(request.dataSource);
            return false;
        case EDIT_DISCARD:
            m_actuator->edits.DiscardEdits(MapParameterSet(request.dataSource));
            return false;
        case EDIT_CLOSING:
            LogFailure("CDTMCoreImpl::ManageEditSession", GetTag(), [&] {
                if (request.dataSource == DATA_SET_OFFLINE)
                    ReportNotApplied([&] { m_actuator->edits.AskApplyOfflineChanges(); });
            });
            return true;
        case EDIT_APPLY_VALUE:
            LogFailure("CDTMCoreImpl::ManageEditSession", GetTag(), [&] { ApplyOfflineValue(request.text); });
            return false;
        case EDIT_NAVIGATION_LAYOUT:
            SendNavigationLayout(request.dataSource);
            return false;
        default:
            return ManageDeviceSession(request);
    }
}

// The user must know that the stored data are still the old ones, and why.
template <class Body>
void CDTMCoreImpl::ReportNotApplied(Body body) {
    const auto report = [this](const CBaseException& error) {
        if (error.GetCode() == ERROR_DATASET_CANNOT_BE_LOCKED || error.GetCode() == ERROR_NOT_SPECIFIED)
            SignalError(error.GetMessage());
    };
    WithReport("CDTMCoreImpl::ReportNotApplied", report, body);
}

void CDTMCoreImpl::ApplyEdits(std::int32_t dataSource) {
    if (dataSource == DATA_SET_OFFLINE)
        return ReportNotApplied([this] { m_actuator->edits.ApplyOfflineEdits(); });
    if (dataSource != DATA_SET_ONLINE)
        return;
    CAwaitedAnswer answer;
    if (GetStateMachine().IsCommunicationSet())
        m_worker.Post({.code = CommandCode::ApplyOnlineEdits, .answer = answer.TakeSlot()},
                      QueuePlace::Front);
    if (answer.Wait() != u"1")
        throw CBaseException(CLocation("CDTMCoreImpl::ApplyEdits"), ERROR_REQUEST_DENIED,
                             u"Not all edits have reached the device.");
}

void CDTMCoreImpl::ApplyOfflineValue(const _bstr_t& text) {
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, true, g_nullNamespaceManager);
    const XMLNodePtr data = document->selectSingleNode(u"//ApplyData");
    if (!data)
        return;
    const std::uint32_t parameterId =
        CConversions::to_uint(CXMLUtilities::GetAttributeValue(data, {}, u"parameterId", true));
    const _bstr_t value = CXMLUtilities::GetAttributeValue(data, {}, u"newValue", true);
    _bstr_t refusal;
    ReportNotApplied([&] { refusal = m_actuator->edits.ApplyOfflineValue(parameterId, value); });
    SendNavigationLayout(DATA_SET_OFFLINE);
    if (!refusal.empty())
        SignalError(refusal);
}

bool CDTMCoreImpl::ManageDeviceSession(const CommandRequest& request) {
    const bool isForDevice = IsDeviceDataSource(request.dataSource);
    // What takes work away from the worker is done however much of it there is.
    if (request.kind == EDIT_CONSISTENCY && request.text == u"CancelConsistencyUpload") {
        m_actuator->preparation.Cancel();
        return false;
    }
    if (isForDevice && (request.kind == EDIT_CANCEL_READS || request.kind == EDIT_CANCEL_WRITES)) {
        CancelParameterRequests(
            request.kind == EDIT_CANCEL_READS ? EDIT_READ_PARAMETER : EDIT_WRITE_PARAMETER, {}, true);
        return true;
    }
    if (m_worker.GetCount() >= m_maxWaitingRequests)
        return false;
    switch (request.kind) {
        case EDIT_READ_PARAMETER:
            return RequestRead(CConversions::to_uint(request.text), request.dataSource, {},
                               QueuePlace::End) != ReadAnswer::Refused;
        case EDIT_WRITE_PARAMETER:
            return RequestWrite(CConversions::to_uint(request.text), request.dataSource, {},
                                QueuePlace::Front);
        case EDIT_PREPARE_ONLINE: {
            m_actuator->ForgetReadParameters();
            CommandRequest announced = request;
            announced.announcement = m_actuator->preparation.Announce();
            return PostEditSession(announced, QueuePlace::Front);
        }
        case EDIT_PRINT:
            return PostEditSession(request, QueuePlace::Front);
        case EDIT_PRE_EDIT_ACTION:
        case EDIT_POST_EDIT_ACTION:
            return HasEditAction(request) && StartEditAction(request);
        default:
            return PostEditSession(request, QueuePlace::End);
    }
}

// False also when there can be no worker.
bool CDTMCoreImpl::PostEditSession(const CommandRequest& request, QueuePlace place) {
    return LogFailure("CDTMCoreImpl::PostEditSession", GetTag(), false,
                      [&] { return m_worker.Post(request, place); });
}

// ---- Methods that run before or after an edit -------------------------------------------------------------

bool CDTMCoreImpl::HasEditAction(const CommandRequest& request) {
    if (!CanReachDevice(request.dataSource))
        return false;
    const std::int32_t dataSet = MapParameterSet(request.dataSource);
    if (request.kind == EDIT_POST_EDIT_ACTION) {
        const auto* const parameter = dynamic_cast<const CPrimitiveParameter*>(
            m_actuator->model.GetParameters().GetVirtualMemory(dataSet).GetParameter(
                CConversions::to_uint(request.text)));
        return parameter != nullptr && parameter->GetPostEditActionId() != 0;
    }
    const _bstr_t viewData = RequireService("CDTMCoreImpl::HasEditAction", m_actuator->model.GetUIService())
                                 .GetViewData(dataSet, request.text);
    return CXMLUtilities::GetAttributeValue(
               GetXMLLoader().LoadFromString(viewData, false, g_nullNamespaceManager), u"ViewData",
               u"preEditActionFlag") == u"1";
}

// Pages show the action until they hear of its end.
bool CDTMCoreImpl::StartEditAction(const CommandRequest& request) {
    const XMLDocumentPtr page = GetXMLLoader().LoadFromString(
        u"<MethodPage>\t<UILayoutDescription/>\t<ControlData/>\t<Response/>\t</MethodPage>", false,
        g_nullNamespaceManager);
    CUILayoutDescriptionBuilder builder(page);
    builder.AddGenericView(1);
    builder.AddCaptionControl(1, CStringUtilities::Trim(Translate(u"DTMCOREIMPL_EDITACTION_RUN")));
    GetUIManager().NotifyAll(UI_EVENT_METHOD_PAGE, builder.GetXML());
    if (PostEditSession(request, QueuePlace::End))
        return true;
    GetUIManager().NotifyAll(UI_EVENT_EDIT_ACTIONS_DONE, {});
    return false;
}
