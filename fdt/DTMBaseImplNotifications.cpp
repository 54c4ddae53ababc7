// What the DTM tells the frame.
#include "fdt/DTMBaseImpl.h"
#include "fdt/PageProgIds.h"
#include "fdt/UIEvents.h"
#include "foundation/XMLLoader.h"

namespace {

constexpr const OLECHAR* topologyScanNamespace = u"x-schema:DTMTopologyScanSchema.xml";
constexpr const OLECHAR* emptyTopologyScan =
    u"<?xml version='1.0'?>\t\t\t\t\t\t\t\t"
    u"<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml' "
    u"xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' "
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >\t\t\t\t\t\t\t\t</TopologyScan>";

bool IsTopologyScan(const _bstr_t& response) {
    const CBaseException failure = CatchFailure("CDTMBaseImpl::SignalScanResponse", [&] {
        CXMLLoader& loader = GetXMLLoader();
        loader.CheckNamespace(loader.LoadFromString(response, false, g_nullNamespaceManager),
                              topologyScanNamespace);
    });
    return !failure.IsSet();
}

}  // namespace

void CDTMBaseImpl::SignalParameterChanged() {
    NotifyFrame("CDTMBaseImpl::SignalParameterChanged", u"OnParameterChanged failed!",
                &IDtmEvents::OnParameterChanged, GetSystemTag(), _bstr_t());
}

bool CDTMBaseImpl::SignalSaveRequest() {
    const CLocation here("CDTMBaseImpl::SignalSaveRequest");
    return LogFailure(here, GetTag(), false, [&] {
        const ComPtr<IFdtContainer> container = GetContainer();
        if (!container)
            return false;
        const auto answer = Ask(*container, &IFdtContainer::SaveRequest, GetSystemTag());
        if (FAILED(answer.result)) {
            LogFrameFailure(LOG_LEVEL_ERROR, here, u"SaveRequest failed!", answer.result);
            return false;
        }
        if (!answer.value)
            GetLogger().Log(LOG_LEVEL_ERROR, GetTag(), here, u"SaveRequest was not accepted!", {});
        return answer.value;
    });
}

void CDTMBaseImpl::SignalFunctionChanged() {
    NotifyFrame("CDTMBaseImpl::SignalFunctionChanged", u"OnFunctionChanged failed!",
                &IDtmEvents::OnFunctionChanged, GetSystemTag());
}

void CDTMBaseImpl::SignalFunctionFinished(const _bstr_t& invokeId, bool success) {
    NotifyFrame("CDTMBaseImpl::SignalFunctionFinished", u"OnInvokedFunctionFinished failed!",
                &IDtmEvents::OnInvokedFunctionFinished, invokeId, success);
}

void CDTMBaseImpl::SignalApplicationClosed(const _bstr_t& invokeId) {
    NotifyFrame("CDTMBaseImpl::SignalApplicationClosed", u"OnApplicationClosed failed!",
                &IDtmEvents::OnApplicationClosed, invokeId);
}

// Nobody changes the tag any more, and a copy might fail for want of memory.
void CDTMBaseImpl::SignalPreparedToRelease() {
    NotifyFrame("CDTMBaseImpl::SignalPreparedToRelease", u"OnPreparedToRelease failed!",
                &IDtmEvents::OnPreparedToRelease, m_systemTag);
}

void CDTMBaseImpl::SignalError(const _bstr_t& text) {
    NotifyFrame("CDTMBaseImpl::SignalError", u"OnErrorMessage failed!", &IDtmEvents::OnErrorMessage,
                GetSystemTag(), text);
}

void CDTMBaseImpl::SignalOnlineStateChanged(bool online) {
    NotifyFrame("CDTMBaseImpl::SignalOnlineStateChanged", u"OnOnlineStateChanged failed!",
                &IDtmEvents::OnOnlineStateChanged, GetSystemTag(), online);
}

void CDTMBaseImpl::SignalPreparedToReleaseCommunication() {
    NotifyFrame("CDTMBaseImpl::SignalPreparedToReleaseCommunication",
                u"OnPreparedToReleaseCommunication failed!", &IDtmEvents::OnPreparedToReleaseCommunication,
                GetSystemTag());
}

// Whoever shows progress waits for the thread that keeps the display moving.
void CDTMBaseImpl::SignalProgress(const _bstr_t& title, std::int32_t percentage, bool show) {
    const CAwaitedThreads::Work work(m_awaitedThreads);
    NotifyFrame("CDTMBaseImpl::SignalProgress", u"OnProgress failed!", &IDtmEvents::OnProgress,
                GetSystemTag(), title, percentage, show);
}

void CDTMBaseImpl::SignalUploadFinished(const _bstr_t& invokeId, bool success) {
    NotifyFrame("CDTMBaseImpl::SignalUploadFinished", u"OnUploadFinished failed!",
                &IDtmEvents::OnUploadFinished, invokeId, success);
}

void CDTMBaseImpl::SignalDownloadFinished(const _bstr_t& invokeId, bool success) {
    NotifyFrame("CDTMBaseImpl::SignalDownloadFinished", u"OnDownloadFinished failed!",
                &IDtmEvents::OnDownloadFinished, invokeId, success);
}

void CDTMBaseImpl::SignalPrint(std::int32_t functionId, bool checkPrintable) {
    const CLocation here("CDTMBaseImpl::SignalPrint");
    LogFailure(here, GetTag(), [&] {
        const _bstr_t functionCall = m_functionManager.BuildPrintFunctionCall(functionId, checkPrintable);
        NotifyFrame(here, u"OnPrint failed!", &IDtmEvents::OnPrint, GetSystemTag(), functionCall);
    });
}

void CDTMBaseImpl::SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response) {
    const CLocation here("CDTMBaseImpl::SignalScanResponse");
    const OLECHAR* const failure = u"OnScanResponse failed!";
    if (IsTopologyScan(response)) {
        NotifyFrame(here, failure, &IDtmEvents::OnScanResponse, invokeId, response);
        return;
    }
    LogFailure(here, GetTag(), [&] {
        if (GetScanResponseEvents()) {
            NotifyFrame(here, failure, &IScanResponseEvents::OnScanResponse, invokeId, response);
            return;
        }
        // A frame of the older version waits for an answer, which it can only get in its own form.
        const ComPtr<IDtmEvents> events = GetDtmEvents();
        if (events && GetFdtVersion() == FdtVersion::Fdt_1_2)
            Tell(*events, &IDtmEvents::OnScanResponse, invokeId, _bstr_t(emptyTopologyScan));
    });
}

bool CDTMBaseImpl::SignalAuditTrailTransaction(bool start) {
    const CLocation here("CDTMBaseImpl::SignalAuditTrailTransaction");
    return LogFailure(here, GetTag(), false, [&] {
        const ComPtr<IDtmAuditTrailEvents> events = GetAuditTrailEvents();
        if (!events)
            return false;
        const auto method =
            start ? &IDtmAuditTrailEvents::OnStartTransaction : &IDtmAuditTrailEvents::OnEndTransaction;
        const auto answer = Ask(*events, method, GetSystemTag());
        if (SUCCEEDED(answer.result) && answer.value)
            return true;
        LogFrameFailure(LOG_LEVEL_ERROR, here,
                        start ? u"OnStartTransaction failed!" : u"OnEndTransaction failed!", answer.result);
        return false;
    });
}

void CDTMBaseImpl::SignalAuditTrailEvent(const _bstr_t& document) {
    const CLocation here("CDTMBaseImpl::SignalAuditTrailEvent");
    LogFailure(here, GetTag(), [&] {
        GetXMLLoader().Validate(u"CDTMBaseImpl::SignalAuditTrailEvent", document, true);
        if (const ComPtr<IDtmAuditTrailEvents> events = GetAuditTrailEvents())
            Tell(*events, &IDtmAuditTrailEvents::OnAuditTrailEvent, GetSystemTag(), document);
    });
}

void CDTMBaseImpl::SignalExplorerNotice1(const _bstr_t& first, const _bstr_t& second) {
    NotifyExplorer("CDTMBaseImpl::SignalExplorerNotice1", &IExplorerViewEvents::OnNotice1, first, second);
}

void CDTMBaseImpl::SignalExplorerNotice4(const _bstr_t& first, const _bstr_t& second) {
    NotifyExplorer("CDTMBaseImpl::SignalExplorerNotice4", &IExplorerViewEvents::OnNotice4, first, second);
}

void CDTMBaseImpl::SignalExplorerNotice3(const _bstr_t& first, const _bstr_t& second) {
    NotifyExplorer("CDTMBaseImpl::SignalExplorerNotice3", &IExplorerViewEvents::OnNotice3, first, second);
}

void CDTMBaseImpl::NotifyExplorer(const CLocation& here, HRESULT (IExplorerViewEvents::*method)(BSTR, BSTR),
                                  const _bstr_t& first, const _bstr_t& second) {
    LogFailure(here, GetTag(), [&] {
        const auto events = GetFrameInterface<IExplorerViewEvents>();
        if (!events)
            return;
        Tell(*events, method, first, second);
        m_uiManager.NotifyControl(EXPLORER_PAGE, UI_EVENT_EXPLORER_NOTICE, second);
    });
}
