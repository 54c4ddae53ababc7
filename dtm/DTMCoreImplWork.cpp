// What the worker does with a request. Failures reach the queue, which logs them.
#include <algorithm>

#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "dtm/DataSource.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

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
    if (command != std::end(commands))
        (this->*command->execute)(request);
}

void CDTMCoreImpl::ExecuteTransfer(CommandRequest& request) {
    m_actuator->transfers.Run(*request.transfer);
}

void CDTMCoreImpl::ExecutePrint(CommandRequest& request) {
    const std::int32_t functionId = CFunctionManagerImpl::GetFunctionId(request.text);
    const bool isOnline = functionId == FUNCTION_ONLINE;
    // Without the expected device there are no values that could pass for its own.
    if (isOnline && !m_actuator->preparation.PrepareOnlineAction())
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
    const CLocation here("CDTMCoreImpl::ExecuteEditSession");
    if (request.kind == EDIT_PRINT) {
        RequireService(here, m_actuator->model.GetDocumentationService())
            .RequestPrinting(CConversions::to_int(request.text));
    } else if (IsDeviceDataSource(request.dataSource)) {
        ExecuteOnlineRequest(request);
    } else if (request.kind == EDIT_USER_DOCUMENTATION) {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(request.text, true, g_nullNamespaceManager);
        const std::uint32_t functionId = CConversions::to_uint(
            CXMLUtilities::GetAttributeValue(document, u"//UserDocumentation", u"functionId", true));
        RequireService(here, m_actuator->model.GetDocumentationService())
            .RegisterFunctionDocumentation(
                static_cast<std::int32_t>(functionId),
                CXMLUtilities::GetNodeValue(document, u"//UserDocumentation/DocumentationData"));
    }
}

void CDTMCoreImpl::ExecuteOnlineRequest(const CommandRequest& request) {
    const bool needsConnection = request.kind != EDIT_PREPARE_ONLINE;
    if (request.kind == EDIT_CONSISTENCY || (needsConnection && !GetStateMachine().IsCommunicationSet()))
        return;
    if (request.kind == EDIT_PRE_EDIT_ACTION || request.kind == EDIT_POST_EDIT_ACTION)
        ExecuteEditAction(request);
    const bool isPrepared = LogFailure("CDTMCoreImpl::ExecuteOnlineRequest", GetTag(), false,
                                       [this] { return m_actuator->preparation.PrepareOnlineAction(); });
    if (!isPrepared) {
        // What pages have asked for counts as read already.
        m_actuator->ForgetReadParameters();
        m_actuator->onlineView.RefuseRequest(request.kind);
        return;
    }
    switch (request.kind) {
        case EDIT_READ_PARAMETER:
            return ReadParameter(CConversions::to_uint(request.text));
        case EDIT_WRITE_PARAMETER:
            return m_actuator->writer.WriteParameter(CConversions::to_uint(request.text));
        case EDIT_READ_BUS_INFORMATION:
            BuildBusInformation(true);
            return;
        default:
            return m_actuator->onlineView.HandleRequest(request.kind, request.text);
    }
}

void CDTMCoreImpl::ReadParameter(std::uint32_t id) {
    const CLocation here("CDTMCoreImpl::ReadParameter");
    // Pages show the error of the first read. With the others that wait it would come again and again.
    const auto dropReads = [this](const CBaseException& error) {
        if (error.GetCode() != ERROR_DEVICE_MODEL)
            return;
        m_worker.Drop([](const CommandRequest& waiting) {
            return waiting.code == CommandCode::EditSession && waiting.kind == EDIT_READ_PARAMETER;
        });
        m_actuator->ForgetReadParameters();
    };
    WithReport(here, dropReads, [&] {
        RequireService(here, m_actuator->model.GetCommunicationService())
            .HandleCommunicationRequest({.kind = REQUEST_READ, .parameterId = id});
    });
}

void CDTMCoreImpl::ExecuteEditAction(const CommandRequest& request) {
    constexpr std::int32_t editActionEnded = 1601;
    const bool isBefore = request.kind == EDIT_PRE_EDIT_ACTION;
    LogFailure("CDTMCoreImpl::ExecuteEditAction", GetTag(), [&] {
        const CLocation here("CDTMCoreImpl::ExecuteEditAction");
        IUIService& pages = RequireService(here, m_actuator->model.GetUIService());
        const std::int32_t dataSet = MapParameterSet(request.dataSource);
        if (!RequireService(here, m_actuator->model.GetIdentificationService())
                 .IsExpectedDeviceTypeConnected())
            SignalError(Translate(isBefore ? u"PREEDIT_ACTION_DEVICE_DISCONNECT"
                                           : u"POSTEDIT_ACTION_DEVICE_DISCONNECT"));
        else if (isBefore)
            pages.ExecutePreEditActions(dataSet, request.text);
        else
            pages.ExecutePostEditAction(dataSet, CConversions::to_uint(request.text));
    });
    GetUIManager().NotifyAll(editActionEnded, {});
}

void CDTMCoreImpl::ExecuteApplyOnlineEdits(CommandRequest& request) {
    if (!m_actuator->preparation.PrepareOnlineAction())
        return;
    if (m_actuator->writer.WriteModifiedParameters() && request.answer)
        *request.answer = u"1";
    request.answer = nullptr;  // whoever waits need not wait for the device's pause
    m_worker.Rest(m_settings.waitingTimeAfterWriting);
}
