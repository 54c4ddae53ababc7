// What the DTM tells the frame. Every call is complete in itself: a frame that lacks the interface for it
// simply gets no notification.
#pragma once

#include "platform/BStr.h"

// Declares the outgoing signals as an abstract class, so that callers such as CPersistenceManager
// can report an event without handling the frame's interfaces themselves. Most signals return
// nothing, so their caller cannot tell whether the frame heard them; SignalSaveRequest and
// SignalAuditTrailTransaction answer with a bool.
class IDTMNotification {
public:
    virtual ~IDTMNotification() = default;
    virtual void SignalParameterChanged() = 0;
    // CPersistenceManager ignores the answer. It keeps the data-set lock after asking and returns
    // it in WriteToStream, once the save has caught up with the last stored change.
    virtual bool SignalSaveRequest() = 0;
    virtual void SignalFunctionChanged() = 0;
    virtual void SignalFunctionFinished(const _bstr_t& invokeId, bool success) = 0;
    virtual void SignalApplicationClosed(const _bstr_t& invokeId) = 0;
    virtual void SignalPreparedToRelease() = 0;
    virtual void SignalScanResponse(const _bstr_t& invokeId, const _bstr_t& response) = 0;
    virtual void SignalError(const _bstr_t& text) = 0;
    virtual void SignalOnlineStateChanged(bool online) = 0;
    virtual void SignalPreparedToReleaseCommunication() = 0;
    virtual void SignalProgress(const _bstr_t& title, std::int32_t percentage, bool show) = 0;
    virtual void SignalUploadFinished(const _bstr_t& invokeId, bool success) = 0;
    virtual void SignalDownloadFinished(const _bstr_t& invokeId, bool success) = 0;
    virtual void SignalPrint(std::int32_t functionId, bool checkPrintable) = 0;
    virtual bool SignalAuditTrailTransaction(bool start) = 0;
    virtual void SignalAuditTrailEvent(const _bstr_t& document) = 0;
    virtual void SignalExplorerNotice1(const _bstr_t& first, const _bstr_t& second) = 0;
    virtual void SignalExplorerNotice4(const _bstr_t& first, const _bstr_t& second) = 0;
    virtual void SignalExplorerNotice3(const _bstr_t& first, const _bstr_t& second) = 0;
};
