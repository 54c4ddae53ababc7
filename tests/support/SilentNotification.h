// A frame that takes every notification without a word. Tests override what they look at.
#pragma once

#include "fdt/IDTMNotification.h"

// Takes each signal and does nothing with it, so that a test derives from this class and overrides
// just the signals it cares about. The save request and the audit trail transaction are the two
// that return a value, and both answer true, so the caller carries on as if the frame had agreed.
class SilentNotification : public IDTMNotification {
public:
    void SignalParameterChanged() override {}
    // Nothing is saved behind this answer; a test of a refused save has to override it.
    bool SignalSaveRequest() override { return true; }
    void SignalFunctionChanged() override {}
    void SignalFunctionFinished(const _bstr_t&, bool) override {}
    void SignalApplicationClosed(const _bstr_t&) override {}
    void SignalPreparedToRelease() override {}
    void SignalScanResponse(const _bstr_t&, const _bstr_t&) override {}
    void SignalError(const _bstr_t&) override {}
    void SignalOnlineStateChanged(bool) override {}
    void SignalPreparedToReleaseCommunication() override {}
    void SignalProgress(const _bstr_t&, std::int32_t, bool) override {}
    void SignalUploadFinished(const _bstr_t&, bool) override {}
    void SignalDownloadFinished(const _bstr_t&, bool) override {}
    void SignalPrint(std::int32_t, bool) override {}
    bool SignalAuditTrailTransaction(bool) override { return true; }
    void SignalAuditTrailEvent(const _bstr_t&) override {}
    void SignalExplorerNotice1(const _bstr_t&, const _bstr_t&) override {}
    void SignalExplorerNotice4(const _bstr_t&, const _bstr_t&) override {}
    void SignalExplorerNotice3(const _bstr_t&, const _bstr_t&) override {}
};
