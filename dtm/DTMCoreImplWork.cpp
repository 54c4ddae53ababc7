// What the worker does with a request. Failures reach the queue, which logs them.
#include <algorithm>

#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "dtm/DataSource.h"
#include "fdt/UIEvents.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

struct CDTMCoreImpl::Command {
    CommandCode code;
    void (CDTMCoreImpl::*execute)(CommandRequest& request);
};

void CDTMCoreImpl::ExecuteCommand(CommandRequest& request) {
    static constexpr Command commands[] = {
        {CommandCode::Transfer, &CDTMCoreImpl::ExecuteTransfer},
        {CommandCode::EditSession, &CDTMCoreImpl::ExecuteEditSession},
        {CommandCode::Print, &CDTMCoreImpl::ExecutePrint},
        {CommandCode::InvokeMethod, &CDTMCoreImpl::ExecuteMethod},
        {CommandCode::ApplyOnlineEdits, &CDTMCoreImpl::ExecuteApplyOnlineEdits},
    };
    const auto command = std::ranges::find(commands, request.code, &Command::code);
    if (command == std::end(commands))
        return;
    const CLocation here("CDTMCoreImpl::ExecuteCommand");
    const CBaseException failure = CatchFailure(here, [&] { (this->*command->execute)(request); });
    TellOfDiscardedEdits();
    if (failure.IsSet())
        throw failure;
}

void CDTMCoreImpl::ExecuteTransfer(CommandRequest& request) {
    m_actuator->transfers.Run(*request.transfer);
}

void CDTMCoreImpl::ExecutePrint(CommandRequest& request) {
    const std::int32_t functionId = CFunctionManagerImpl::GetFunctionId(request.text);
    const bool isOnline = functionId == FUNCTION_ONLINE;
    // Without the expected device there are no values that could pass for its own.
    if (isOnline && !PrepareDevice())
        return;
    *request.answer =
        RequireService("CDTMCoreImpl::ExecutePrint", m_actuator->model.GetDocumentationService())
            .GetDocumentation(functionId, isOnline);
}

void CDTMCoreImpl::ExecuteMethod(CommandRequest& request) {
    RequireService("CDTMCoreImpl::ExecuteMethod", m_actuator->model.GetOperations())
        .StartMethodByName(request.text, request.secondText);
}

// ---- Requests of user controls ----------------------------------------------------------------------------

void CDTMCoreImpl::ExecuteEditSession(CommandRequest& request) {
    const PageRequest& page = FindPageRequest(request.kind);
    const auto refuse = [&] {
        if (page.refusal != 0)
            GetUIManager().NotifyAll(page.refusal, {});
    };
    if (!HasWhatItNeeds(page))
        return refuse();
    WithReport(
        "CDTMCoreImpl::ExecuteEditSession", [&](const CBaseException&) { refuse(); },
        [&] { (this->*page.perform)(request); });
}

bool CDTMCoreImpl::HasWhatItNeeds(const PageRequest& page) {
    if (page.needs == DeviceNeed::Nothing)
        return true;
    if (!GetStateMachine().IsCommunicationSet())
        return false;
    if (page.needs == DeviceNeed::Connection)
        return true;
    return PrepareDevice();
}

void CDTMCoreImpl::PrepareDevice(const CommandRequest&) {
    PrepareDevice();
}

bool CDTMCoreImpl::PrepareDevice() {
    const CLocation here("CDTMCoreImpl::PrepareDevice");
    const auto tellUser = [this](const CBaseException& error) {
        if (error.GetCode() == ERROR_DTM_BUSY)
            SignalError(error.GetMessage());
    };
    const bool isPrepared = LogFailure(here, GetTag(), false, [&] {
        return WithReport(here, tellUser, [this] { return m_actuator->preparation.PrepareOnlineAction(); });
    });
    TellOfDiscardedEdits();  // before pages hear of what follows
    // Each of those that wait would ask a silent device again.
    if (!isPrepared)
        CancelParameterRequests(EDIT_READ_PARAMETER, {}, true);
    return isPrepared;
}

// On whatever thread, for whomever the device was identified.
void CDTMCoreImpl::TellOfDiscardedEdits() {
    m_actuator->writer.TellOfDiscards([this] { SignalError(Translate(u"DEVICE_EXCHANGED")); });
}

// Also when its own preparation has met the other device: what is in the edit's place now, nobody has
// entered.
bool CDTMCoreImpl::IsForFormerDevice(const CommandRequest& request) {
    const COnlineWriter& writer = m_actuator->writer;
    return !writer.AreDiscardsTold() || request.discards != writer.GetDiscards();
}

void CDTMCoreImpl::ReadParameter(const CommandRequest& request) {
    const CLocation here("CDTMCoreImpl::ReadParameter");
    const std::uint32_t id = CConversions::to_uint(request.text);
    // Each of the others that wait would last as long. What the device refuses says nothing about them.
    const auto dropReads = [this](const CBaseException& error) {
        if (error.GetCode() == ERROR_NO_RESPONSE_AVAILABLE)
            CancelParameterRequests(EDIT_READ_PARAMETER, {}, true);
    };
    WithReport(here, dropReads, [&] {
        RequireService(here, m_actuator->model.GetCommunicationService())
            .HandleCommunicationRequest({.kind = REQUEST_READ, .parameterId = id});
    });
}

void CDTMCoreImpl::WriteParameter(const CommandRequest& request) {
    if (!IsForFormerDevice(request))
        ReportNotApplied([&] { m_actuator->writer.WriteParameter(CConversions::to_uint(request.text)); });
}

void CDTMCoreImpl::WriteArrayElement(const CommandRequest& request) {
    if (!IsForFormerDevice(request))
        ReportNotApplied([&] { m_actuator->onlineView.HandleWriteSingleArrayElementRequest(request.text); });
}

void CDTMCoreImpl::ReadBusInformation(const CommandRequest&) {
    BuildBusInformation(true);
}

void CDTMCoreImpl::RunPreEditAction(const CommandRequest& request) {
    RunEditAction(u"PREEDIT_ACTION_DEVICE_DISCONNECT", [&](IUIService& pages) {
        pages.ExecutePreEditActions(MapParameterSet(request.dataSource), request.text);
    });
}

void CDTMCoreImpl::RunPostEditAction(const CommandRequest& request) {
    RunEditAction(u"POSTEDIT_ACTION_DEVICE_DISCONNECT", [&](IUIService& pages) {
        pages.ExecutePostEditAction(MapParameterSet(request.dataSource), CConversions::to_uint(request.text));
    });
}

// Pages show the action until they hear of its end.
template <class Action>
void CDTMCoreImpl::RunEditAction(const OLECHAR* refusal, Action action) {
    LogFailure("CDTMCoreImpl::RunEditAction", GetTag(), [&] {
        const CLocation here("CDTMCoreImpl::RunEditAction");
        if (RequireService(here, m_actuator->model.GetIdentificationService())
                .IsExpectedDeviceTypeConnected())
            action(RequireService(here, m_actuator->model.GetUIService()));
        else
            SignalError(Translate(refusal));
    });
    GetUIManager().NotifyAll(UI_EVENT_EDIT_ACTIONS_DONE, {});
    PrepareDevice();  // for the page that follows
}

// What only shows the device's answers is as good with the next one.
std::list<CDeviceWorker::Queue::Request> CDTMCoreImpl::DropWorkForFormerDevice() {
    return m_worker.Drop([](const CommandRequest& request) {
        switch (request.code) {
            case CommandCode::Transfer:
            case CommandCode::InvokeMethod:
            case CommandCode::ApplyOnlineEdits:
                return true;
            case CommandCode::EditSession:
                return request.kind == EDIT_WRITE_PARAMETER || request.kind == EDIT_WRITE_ARRAY_ELEMENT;
            default:
                return false;
        }
    });
}

void CDTMCoreImpl::ExecuteApplyOnlineEdits(CommandRequest& request) {
    if (!PrepareDevice() || IsForFormerDevice(request))
        return;
    const bool hasEdits =
        !m_actuator->model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE).GetModifiedParameters().empty();
    if (m_actuator->writer.WriteModifiedParameters() && request.answer)
        *request.answer = u"1";
    if (hasEdits)
        m_worker.Rest(m_settings.waitingTimeAfterWriting);
}
