// What the frame asks the device for: uploads, downloads and documentation.
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

HRESULT CDTMCoreImpl::_UploadRequest(BSTR invokeId, BSTR, VARIANT_BOOL* result) {
    return Answer(
        {.location = "CDTMCoreImpl::_UploadRequest", .condition = DTMCondition::IDtmOnlineParameter}, result,
        [&](bool& isAccepted) {
            isAccepted = RequestTransfer(TransferDirection::FromDevice, _bstr_t::FromBSTR(invokeId));
        });
}

HRESULT CDTMCoreImpl::_DownloadRequest(BSTR invokeId, BSTR, VARIANT_BOOL* result) {
    return Answer(
        {.location = "CDTMCoreImpl::_DownloadRequest", .condition = DTMCondition::IDtmOnlineParameter},
        result, [&](bool& isAccepted) {
            isAccepted = RequestTransfer(TransferDirection::ToDevice, _bstr_t::FromBSTR(invokeId));
        });
}

HRESULT CDTMCoreImpl::_CancelAction(BSTR invokeId, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMCoreImpl::_CancelAction"}, result, [&](bool& isDone) {
        m_actuator->transfers.Cancel(_bstr_t::FromBSTR(invokeId));
        isDone = true;
    });
}

void CDTMCoreImpl::Synchronize(std::int32_t direction) {
    RequestTransfer(
        direction == SYNCHRONIZE_FROM_DEVICE ? TransferDirection::FromDevice : TransferDirection::ToDevice,
        {});
}

bool CDTMCoreImpl::RequestTransfer(TransferDirection direction, const std::optional<_bstr_t>& invokeId) {
    if (m_release)  // there is no channel any more, or soon
        return false;
    const std::shared_ptr<CTransfer> transfer = m_actuator->transfers.Accept(direction, invokeId);
    if (!transfer)
        return false;
    // A transfer that the worker does not take reports its own failure at the end of this scope.
    LogFailure("CDTMCoreImpl::RequestTransfer", GetTag(), [&] {
        m_worker.Post({.code = CommandCode::Transfer, .place = QueuePlace::Front, .transfer = transfer});
    });
    return true;
}

HRESULT CDTMCoreImpl::_GetDocumentation(BSTR functionCall, BSTR* result) {
    return Answer({.location = "CDTMCoreImpl::_GetDocumentation"}, result, [&](_bstr_t& document) {
        IOperations* const operations = m_actuator->model.GetOperations();
        if (operations != nullptr && operations->IsMethodRunning()) {
            SignalError(Translate(u"NO_PRINTING_METHOD_RUNNING"));
            return;
        }
        VerifyCondition(DTMCondition::IDtmDocumentation);
        const _bstr_t call = _bstr_t::FromBSTR(functionCall);
        const std::int32_t functionId = CFunctionManagerImpl::GetFunctionId(call);
        GetFunctionManager().CheckFunctionAvailable(functionId, true);
        if (functionId != FUNCTION_ONLINE && m_worker.IsResting()) {
            document = DocumentWithoutDevice(call);
            return;
        }
        const std::optional<_bstr_t> answer =
            m_worker.Ask({.code = CommandCode::Print, .place = QueuePlace::Front, .text = call});
        document = answer ? *answer : DocumentWithoutDevice(call);
    });
}

// On the caller's thread, when the worker waits for it, rests or is closed.
_bstr_t CDTMCoreImpl::DocumentWithoutDevice(const _bstr_t& functionCall) {
    const CLocation here("CDTMCoreImpl::DocumentWithoutDevice");
    const std::int32_t functionId = CFunctionManagerImpl::GetFunctionId(functionCall);
    // An upload has put half of the device's values among those of the project.
    const bool canBeTold = functionId == FUNCTION_ONLINE ? m_actuator->preparation.IsPrepared()
                                                         : GetPersistenceManager().GetTransfers().IsIdle() ||
                                                               m_actuator->transfers.IsWaiting();
    if (!canBeTold)
        RefuseAsBusy(here);
    return RequireService(here, m_actuator->model.GetDocumentationService())
        .GetDocumentation(functionId, false);
}

// The frame asks for the document inside the notice: the worker must be free for that.
bool CDTMCoreImpl::RequestPrinting(const CommandRequest& request) {
    RequestPrinting(request.text);
    return true;
}

void CDTMCoreImpl::RequestPrinting(const _bstr_t& functionId) {
    RequireService("CDTMCoreImpl::RequestPrinting", m_actuator->model.GetDocumentationService())
        .RequestPrinting(CConversions::to_int(functionId));
}

HRESULT CDTMCoreImpl::_GetObserveParameters(BSTR* result) {
    const CLocation here("CDTMCoreImpl::_GetObserveParameters");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](_bstr_t& parameters) {
        parameters = RequireService(here, m_actuator->model.GetObserveService()).GetObserveParameters();
    });
}
