// How user controls steer the edits of a data set and the worker. What needs no device is done at once.
#include <algorithm>

#include "DeviceModel/PrimitiveParameter.h"
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "dtm/DataSource.h"
#include "fdt/UILayoutDescriptionBuilder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

// Takes the requests that pages send as a kind, a data source and a text, and either carries them
// out on the calling thread or hands them to the worker. ManageEditSession looks the kind up in a
// table, checks that the device can be reached and that the queue has room, then calls the row's
// accepting method. That method does the work itself or posts the request, and the worker later
// runs the other method of the row. Online edits take a path of their own: they are sent to the
// worker, and the caller waits for the answer.
HRESULT CDTMCoreImpl::_ManageEditSession(std::int32_t dataSource, std::int32_t kind, BSTR request,
                                         VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_ManageEditSession");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](bool& isAccepted) {
        m_actuator.Require();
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

// Done at once is also what takes work away from the worker, however much of it there is.
const CDTMCoreImpl::PageRequest& CDTMCoreImpl::FindPageRequest(std::int32_t kind) {
    using Dtm = CDTMCoreImpl;
    using enum DeviceNeed;
    using enum QueuePlace;
    // An empty place means that the request never enters the queue by way of its row, so
    // ManageEditSession skips the limit on waiting requests for it.
    constexpr std::optional<QueuePlace> AtOnce;
    constexpr auto NotPossible = UI_EVENT_FF_REQUEST_FAILED;
    constexpr auto ActionsDone = UI_EVENT_EDIT_ACTIONS_DONE;
    // A row holds the kind, what it needs of the device, its place in the queue, the method that
    // accepts it and, for queued kinds, the method for the worker. The table is static because
    // callers receive a reference into it.
    static constexpr PageRequest requests[] = {
        {EDIT_CONSISTENCY, Nothing, AtOnce, &Dtm::CancelPreparation},
        {EDIT_APPLY, Nothing, AtOnce, &Dtm::ApplyEdits},
        {EDIT_DISCARD, Nothing, AtOnce, &Dtm::DiscardEdits},
        {EDIT_CANCEL_READS, Nothing, AtOnce, &Dtm::CancelRequests<EDIT_READ_PARAMETER>},
        {EDIT_CANCEL_WRITES, Nothing, AtOnce, &Dtm::CancelRequests<EDIT_WRITE_PARAMETER>},
        {EDIT_PRINT, Nothing, AtOnce, &Dtm::RequestPrinting},
        {EDIT_USER_DOCUMENTATION, Nothing, AtOnce, &Dtm::RegisterUserDocumentation},
        {EDIT_CLOSING, Nothing, AtOnce, &Dtm::AskAboutOpenEdits},
        {EDIT_APPLY_VALUE, Nothing, AtOnce, &Dtm::ApplyOfflineValue},
        {EDIT_NAVIGATION_LAYOUT, Nothing, AtOnce, &Dtm::ShowNavigationLayout},

        {EDIT_PREPARE_ONLINE, Nothing, Front, &Dtm::AnnouncePreparation, &Dtm::PrepareDevice},
        {EDIT_PRE_EDIT_ACTION, Connection, End, &Dtm::StartPreEditAction, &Dtm::RunPreEditAction,
         ActionsDone},
        {EDIT_POST_EDIT_ACTION, Connection, End, &Dtm::StartPostEditAction, &Dtm::RunPostEditAction,
         ActionsDone},
        {EDIT_READ_PARAMETER, ExpectedDevice, End, &Dtm::QueueRead, &Dtm::ReadParameter},
        {EDIT_WRITE_PARAMETER, ExpectedDevice, Front, &Dtm::QueueWrite, &Dtm::WriteParameter},
        {EDIT_READ_BUS_INFORMATION, ExpectedDevice, End, &Dtm::Queue, &Dtm::ReadBusInformation},
        {EDIT_SM_IDENTIFY, ExpectedDevice, End, &Dtm::Queue,
         &Dtm::AskDevice<&COnlineView::HandleSmIdentifyRequest>, NotPossible},
        {EDIT_SM_FIND_TAG, ExpectedDevice, End, &Dtm::Queue,
         &Dtm::AskDevice<&COnlineView::HandleSmFindTagRequest>, NotPossible},
        {EDIT_FMS_STATUS, ExpectedDevice, End, &Dtm::Queue,
         &Dtm::AskDevice<&COnlineView::HandleFmsStatusRequest>, NotPossible},
        {EDIT_FMS_GET_OD, ExpectedDevice, End, &Dtm::Queue,
         &Dtm::AskDevice<&COnlineView::HandleFmsGetOdRequest>, NotPossible},
        {EDIT_FMS_IDENTIFY, ExpectedDevice, End, &Dtm::Queue,
         &Dtm::AskDevice<&COnlineView::HandleFmsIdentifyRequest>, NotPossible},
        {EDIT_READ_VIEW, ExpectedDevice, End, &Dtm::Queue,
         &Dtm::AskDevice<&COnlineView::HandleReadViewRequest>},
        {EDIT_WRITE_ARRAY_ELEMENT, ExpectedDevice, End, &Dtm::Queue, &Dtm::WriteArrayElement},
    };
    // Other kinds only prepare the device.
    static constexpr PageRequest other = {-1, ExpectedDevice, End, &Dtm::Queue, &Dtm::PrepareDevice};
    // A kind without a row gets the fallback, which still needs the expected device and a free
    // place in the queue.
    const auto request = std::ranges::find(requests, kind, &PageRequest::kind);
    return request == std::end(requests) ? other : *request;
}

// The request is taken by value because its place is filled in from the table. The result is an
// answer to the page and not a sign of success: DiscardEdits and ApplyEdits, for example, return
// false after doing their work.
bool CDTMCoreImpl::ManageEditSession(CommandRequest request) {
    const PageRequest& page = FindPageRequest(request.kind);
    if (page.needs != DeviceNeed::Nothing && !CanReachDevice(request.dataSource))
        return false;
    if (page.place) {
        // The limit counts for both ends of the queue: with a maximum of 5 and 5 requests waiting,
        // even a write meant for the front is refused. ApplyOnlineEdits asks the worker directly
        // and does not pass through here.
        if (m_worker.GetCount() >= m_maxWaitingRequests)
            return false;
        request.place = *page.place;
    }
    return (this->*page.accept)(request);
}

// The handler is a template argument, so each instance has the plain signature that the table
// needs for a worker method.
template <void (COnlineView::*handle)(const _bstr_t& text)>
void CDTMCoreImpl::AskDevice(const CommandRequest& request) {
    (m_actuator->onlineView.*handle)(request.text);
}

// False also when there can be no worker.
bool CDTMCoreImpl::Queue(const CommandRequest& request) {
    return LogFailure("CDTMCoreImpl::Queue", GetTag(), false, [&] {
        CommandRequest posted = request;
        // Taken when the request is posted, not when the worker gets to it, so that a discard in
        // between can be noticed.
        posted.discards = m_actuator->writer.GetDiscards();
        return m_worker.Post(std::move(posted));
    });
}

// ---- Edits ------------------------------------------------------------------------------------------------

bool CDTMCoreImpl::DiscardEdits(const CommandRequest& request) {
    m_actuator->edits.DiscardEdits(MapParameterSet(request.dataSource));
    return false;
}

bool CDTMCoreImpl::AskAboutOpenEdits(const CommandRequest& request) {
    LogFailure("CDTMCoreImpl::AskAboutOpenEdits", GetTag(), [&] {
        // Other data sources are not asked about, and the page gets its answer at once.
        if (request.dataSource == DATA_SET_OFFLINE)
            ReportNotApplied([this] { m_actuator->edits.AskApplyOfflineChanges(); });
    });
    return true;
}

// The user must know that the value is still the old one, and why.
void CDTMCoreImpl::ReportNotApplied(const std::function<void()>& body) {
    // Only these two codes lead to a message for the user from here.
    const auto report = [this](const CBaseException& error) {
        if (error.GetCode() == ERROR_DATASET_CANNOT_BE_LOCKED || error.GetCode() == ERROR_NOT_SPECIFIED)
            SignalError(error.GetMessage());
    };
    WithReport("CDTMCoreImpl::ReportNotApplied", report, body);
}

// Offline edits are applied on this thread, while online edits block it until the worker has
// answered. Any other data source is ignored. False is returned after success too; a failed online
// write shows as an exception.
bool CDTMCoreImpl::ApplyEdits(const CommandRequest& request) {
    if (request.dataSource == DATA_SET_OFFLINE)
        ReportNotApplied([this] { m_actuator->edits.ApplyOfflineEdits(); });
    else if (request.dataSource == DATA_SET_ONLINE)
        ApplyOnlineEdits();
    return false;
}

void CDTMCoreImpl::ApplyOnlineEdits() {
    const CLocation here("CDTMCoreImpl::ApplyOnlineEdits");
    // Pages show the progress until they hear of the end: of the request, whatever becomes of it.
    const auto signalEnd = [this](void*) {
        // This runs as a deleter, possibly while an exception is under way, so nothing may be
        // thrown out of it.
        LogFailure("CDTMCoreImpl::ApplyOnlineEdits", {},
                   [this] { GetUIManager().NotifyAll(UI_EVENT_WRITE_ENDED, {}); });
    };
    // The announcement is a shared pointer to nothing with signalEnd as its deleter, which runs
    // even for a null pointer once the last copy is gone. Because the request exists before the
    // checks below, pages hear of the end also when the call is refused as busy or there is no
    // connection.
    CommandRequest request{.code = CommandCode::ApplyOnlineEdits,
                           .place = QueuePlace::Front,
                           .discards = m_actuator->writer.GetDiscards(),
                           .announcement = {nullptr, signalEnd}};
    // Must come before Ask, which would otherwise block a thread that is not able to wait for a
    // result.
    if (!GetAwaitedThreads().CanWaitForResult())
        RefuseAsBusy(here);
    std::optional<_bstr_t> answer;
    if (GetStateMachine().IsCommunicationSet())
        answer = m_worker.Ask(std::move(request));
    // An empty optional differs from every text, so a missing connection, a missing answer and any
    // answer but 1 all end in this exception.
    if (answer != u"1")
        throw CBaseException(here, ERROR_REQUEST_DENIED, u"Not all edits have reached the device.");
}

bool CDTMCoreImpl::ApplyOfflineValue(const CommandRequest& request) {
    LogFailure("CDTMCoreImpl::ApplyOfflineValue", GetTag(), [&] { ApplyOfflineValue(request.text); });
    return false;
}

// Expects an ApplyData element, at any depth, with the attributes parameterId and newValue. With
// parameterId 12 and newValue 7, parameter 12 is offered the text 7. Without the element nothing
// happens, and no layout is sent.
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
    // Sent for a refused value as well, and before the refusal is signalled.
    SendNavigationLayout(DATA_SET_OFFLINE);
    if (!refusal.empty())
        SignalError(refusal);
}

// Device data sources are turned away before the text is parsed. True means that the documentation
// was handed to the service.
bool CDTMCoreImpl::RegisterUserDocumentation(const CommandRequest& request) {
    if (IsDeviceDataSource(request.dataSource))
        return false;
    const CLocation here("CDTMCoreImpl::RegisterUserDocumentation");
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(request.text, true, g_nullNamespaceManager);
    const std::uint32_t functionId = CConversions::to_uint(
        CXMLUtilities::GetAttributeValue(document, u"//UserDocumentation", u"functionId", true));
    const XMLNodePtr data = document->selectSingleNode(u"//UserDocumentation/DocumentationData");
    // Unlike a missing ApplyData element, this is an error that the caller gets to see.
    if (!data)
        throw CBaseException(here, ERROR_XML_ELEMENT_NOT_FOUND, u"DocumentationData");
    RequireService(here, m_actuator->model.GetDocumentationService())
        .RegisterFunctionDocumentation(static_cast<std::int32_t>(functionId), data->text());
    return true;
}

bool CDTMCoreImpl::ShowNavigationLayout(const CommandRequest& request) {
    SendNavigationLayout(request.dataSource);
    return false;
}

// ---- What the worker is to do -----------------------------------------------------------------------------

bool CDTMCoreImpl::AnnouncePreparation(const CommandRequest& request) {
    // The row for this kind asks nothing of the device, so the data source has to be checked here,
    // before anything is announced.
    if (!IsDeviceDataSource(request.dataSource))
        return false;
    CommandRequest announced = request;
    // The announcement travels inside the request, so it has to be attached before posting.
    announced.announcement = m_actuator->preparation.Announce();
    return Queue(announced);
}

// Only this exact text cancels, and it is answered with false; any other text changes nothing and
// is answered with true.
bool CDTMCoreImpl::CancelPreparation(const CommandRequest& request) {
    if (request.text != u"CancelConsistencyUpload")
        return true;
    // The result, which Callback_SetParameterDocument uses to choose how long it waits, does not
    // matter here because nobody waits.
    m_actuator->preparation.Cancel();
    return false;
}

// The text is the parameter's number. Every answer but Refused counts as accepted.
bool CDTMCoreImpl::QueueRead(const CommandRequest& request) {
    return RequestRead(CConversions::to_uint(request.text), request.dataSource, {}, request.place) !=
           ReadAnswer::Refused;
}

// The place comes from the table: writes go to the front, ahead of reads that are already waiting.
bool CDTMCoreImpl::QueueWrite(const CommandRequest& request) {
    return RequestWrite(CConversions::to_uint(request.text), request.dataSource, {}, request.place);
}

// The kind is fixed at compile time, so one body serves both the row that cancels reads and the
// row that cancels writes.
template <EditSessionKind kind>
bool CDTMCoreImpl::CancelRequests(const CommandRequest& request) {
    if (IsDeviceDataSource(request.dataSource))
        CancelParameterRequests(kind, {}, true);
    return true;
}

// ---- Methods that run before or after an edit -------------------------------------------------------------

bool CDTMCoreImpl::StartPreEditAction(const CommandRequest& request) {
    const _bstr_t viewData =
        RequireService("CDTMCoreImpl::StartPreEditAction", m_actuator->model.GetUIService())
            .GetViewData(MapParameterSet(request.dataSource), request.text);
    const bool hasAction = CXMLUtilities::GetAttributeValue(
                               GetXMLLoader().LoadFromString(viewData, false, g_nullNamespaceManager),
                               u"ViewData", u"preEditActionFlag") == u"1";
    // StartEditAction comes second so that pages are shown a running action only if there is one.
    return hasAction && StartEditAction(request);
}

// The cast gives null for a parameter that is not primitive, and an id of 0 stands for no action.
// In both cases the answer is false and nothing is shown or queued.
bool CDTMCoreImpl::StartPostEditAction(const CommandRequest& request) {
    const auto* const parameter =
        dynamic_cast<const CPrimitiveParameter*>(m_actuator->model.GetParameters()
                                                     .GetVirtualMemory(MapParameterSet(request.dataSource))
                                                     .GetParameter(CConversions::to_uint(request.text)));
    return parameter != nullptr && parameter->GetPostEditActionId() != 0 && StartEditAction(request);
}

// Pages show the action until they hear of its end.
bool CDTMCoreImpl::StartEditAction(const CommandRequest& request) {
    const XMLDocumentPtr page = GetXMLLoader().LoadFromString(
        u"<MethodPage>\t<UILayoutDescription/>\t<ControlData/>\t<Response/>\t</MethodPage>", false,
        g_nullNamespaceManager);
    CUILayoutDescriptionBuilder builder(page);
    builder.AddGenericView(1);
    builder.AddCaptionControl(1, CStringUtilities::Trim(Translate(u"DTMCOREIMPL_EDITACTION_RUN")));
    // Shown before the request is queued; otherwise a quick worker could report the end before
    // pages had heard of the start.
    GetUIManager().NotifyAll(UI_EVENT_METHOD_PAGE, builder.GetXML());
    if (Queue(request))
        return true;
    // The worker will never report on a request that it did not take, so the page shown above has
    // to be ended here.
    GetUIManager().NotifyAll(UI_EVENT_EDIT_ACTIONS_DONE, {});
    return false;
}
