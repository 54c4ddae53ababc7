// What every part of a DTM object may know about it, and change. Safe on every thread.
#pragma once

#include "fdt/DTMState.h"
#include "platform/BStr.h"

class IDTMStatus {
public:
    virtual ~IDTMStatus() = default;
    // A state that is already reached changes nothing. The reason is an FDT communication error document when
    // the connection was lost, else empty.
    virtual void SetState(DTMState state, bool force = false, const _bstr_t& reason = {}) = 0;
    // The same for a thread that others need: it calls neither the frame nor a page. They hear of it, in
    // order, when another thread tells them or sets a state.
    virtual void RecordState(DTMState state, const _bstr_t& reason = {}) = 0;
    virtual void TellStates() = 0;
    virtual void SetDataSetState(DataSetState state) = 0;
    virtual void SetIsCommunicating(bool communicating) = 0;
    virtual DTMState GetState() = 0;
    virtual DataSetState GetDataSetState() = 0;
    // Both throw when the call is not allowed now: one of the DTM by others, one of the frame by the DTM.
    virtual void VerifyCondition(DTMCondition condition) = 0;
    virtual void VerifyCondition(FdtFrameMethod method) = 0;
    virtual bool IsBusy() = 0;
    virtual void SetBusy(bool busy) = 0;
    virtual _bstr_t GetTag() = 0;
    virtual _bstr_t GetSystemTag() = 0;
    virtual _bstr_t GetVersionInfo() = 0;
    virtual bool IsPrivateDialogEnabled() = 0;
    virtual void CanOpenPrivateDialog(bool enabled) = 0;
    virtual FdtVersion GetFdtVersion() = 0;
    virtual _bstr_t GetAuxiliaryText() = 0;
    virtual void SetAuxiliaryText(const _bstr_t& text) = 0;
    virtual void SetIsModifiedInDevice(bool modified) = 0;
    virtual bool IsModifiedInDevice() = 0;
    virtual _bstr_t GetLanguage() = 0;  // empty: the language belongs to the texts, not to the DTM
};
