// The data set as the frame stores it, its lock, and what the frame tells about data sets.
#include "fdt/DTMBase.h"
#include "fdt/DataSetChange.h"

// Answers the frame's calls to load, save, lock and watch the data set, mostly by handing them to
// the persistence manager or the page locks. Apart from _GetClassID, the entry points run inside
// Answer or AnswerUntraced, so their work counts as an activity and passes RefuseIfTerminated
// first. Parameter changes and external locks that the frame reports must also pass IsThisDevice.
// StoreChanges is called from within the DTM and has no HRESULT, so it logs its failures.
HRESULT CDTMBase::_GetClassID(CLSID* classId) {
    const CLocation here("CDTMBase::_GetClassID");
    Trace(here);
    // Also answered once the DTM has left the frame.
    return AnswerCall(this, {.location = here, .failure = E_FAIL}, classId,
                      [&](CLSID& answer) { answer = Callback_GetClassId(); });
}

// The HRESULT of Answer is dropped because S_OK and S_FALSE carry the answer here. A refused or
// failed call leaves isDirty false and so gives S_FALSE.
HRESULT CDTMBase::_IsDirty() {
    bool isDirty = false;
    Answer({.location = "CDTMBase::_IsDirty"}, [&] { isDirty = GetPersistenceManager().IsDirty(); });
    return isDirty ? S_OK : S_FALSE;
}

HRESULT CDTMBase::_Load(IStream* stream) {
    const CLocation here("CDTMBase::_Load");
    // Traced by hand so that a call with a null stream is traced too; AnswerUntraced then keeps it
    // from being traced twice.
    Trace(here);
    if (stream == nullptr)
        return E_POINTER;
    const EntryPoint entry{.location = here, .condition = DTMCondition::IPersistLoad, .failure = E_FAIL};
    return AnswerUntraced(entry, [&] {
        GetPersistenceManager().Load(stream);
        // Comes after Load, so that a Load that throws leaves the state as it was.
        SetState(DTMState::ExistingCreated);
    });
}

HRESULT CDTMBase::_Save(IStream* stream, std::int32_t clearDirty) {
    const CLocation here("CDTMBase::_Save");
    Trace(here);
    if (stream == nullptr)
        return E_POINTER;
    const EntryPoint entry{.location = here, .condition = DTMCondition::IPersistSave, .failure = E_FAIL};
    return AnswerUntraced(entry, [&] { GetPersistenceManager().Save(stream, clearDirty != 0); });
}

HRESULT CDTMBase::_GetSizeMax(std::uint64_t* size) {
    return Answer({.location = "CDTMBase::_GetSizeMax", .failure = E_FAIL}, size,
                  [&](std::uint64_t& answer) { answer = GetPersistenceManager().GetSizeMax(); });
}

HRESULT CDTMBase::_InitNew() {
    // The suffix tells this call in the trace from the _InitNew of IDtm, which takes a device
    // type.
    return Answer({.location = "CDTMBase::_InitNew (IPersistInit)",
                   .condition = DTMCondition::IPersistInitNew,
                   .failure = E_FAIL},
                  [&] { SetState(DTMState::NewCreated); });
}

HRESULT CDTMBase::_CloseRequest(BSTR invokeId) {
    return Answer({.location = "CDTMBase::_CloseRequest"},
                  [&] { GetUIManager().RequestCloseActiveX(_bstr_t::FromBSTR(invokeId)); });
}

HRESULT CDTMBase::_LockDataSet(VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_LockDataSet"}, result,
                  [&](bool& isLocked) { isLocked = m_pageLocks.Take(); });
}

HRESULT CDTMBase::_UnlockDataSet(VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_UnlockDataSet"}, result, [&](bool& isGivenBack) {
        m_pageLocks.GiveBack();
        // GiveBack's outcome is not asked for: the answer is true unless it throws.
        isGivenBack = true;
    });
}

HRESULT CDTMBase::_OnChildParameterChanged(BSTR systemTag) {
    return Answer({.location = "CDTMBase::_OnChildParameterChanged"},
                  [&] { Callback_OnChildParameterChanged(_bstr_t::FromBSTR(systemTag)); });
}

// Frames may tell every DTM what happens to any of them.
bool CDTMBase::IsThisDevice(BSTR systemTag) {
    const _bstr_t tag = _bstr_t::FromBSTR(systemTag);
    // An event without a tag counts as meant for this DTM. With the system tag "A", the tags ""
    // and "A" pass and "B" does not.
    return tag.empty() || tag == GetSystemTag();
}

HRESULT CDTMBase::_OnParameterChanged(BSTR systemTag, BSTR) {
    return Answer({.location = "CDTMBase::_OnParameterChanged"}, [&] {
        if (IsThisDevice(systemTag))
            GetPersistenceManager().OnChangeTold();
    });
}

HRESULT CDTMBase::_OnLockDataSet(BSTR systemTag, BSTR) {
    return Answer({.location = "CDTMBase::_OnLockDataSet"}, [&] {
        if (IsThisDevice(systemTag))
            GetPersistenceManager().OnExternalLock(true);
    });
}

HRESULT CDTMBase::_OnUnlockDataSet(BSTR systemTag, BSTR, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_OnUnlockDataSet"}, result, [&](bool&) {
        if (IsThisDevice(systemTag))
            GetPersistenceManager().OnExternalLock(false);
    });
}

void CDTMBase::StoreChanges() {
    const CLocation here("CDTMBase::StoreChanges");
    LogFailure(here, here, [&] {
        // Built before IsModified is asked, and alive until the lambda ends, so the question and
        // the storing both fall within one change.
        CDataSetChange change(GetPersistenceManager(), *this, CDataSetChange::Origin::Device);
        if (GetPersistenceManager().IsModified())
            change.Store([] {});
    });
}
