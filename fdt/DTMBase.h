// The door through which the frame enters a DTM: one method, with a leading underscore, for every method of
// the DTM's interfaces. Each one traces the call, asks whether it is allowed now, does the work and moves the
// state.
#pragma once

#include "fdt/CallFrame.h"
#include "fdt/DTMBaseImpl.h"
#include "fdt/PageLocks.h"
#include "foundation/Decouplers.h"

class CDTMBase : public CDTMBaseImpl,
                 public IDTMBaseCallback,
                 public IDecoupledMessages,
                 public IDTMBaseCustomization {
public:
    CDTMBase() : CDTMBaseImpl(static_cast<IDTMBaseCallback&>(*this)) {}
    ~CDTMBase() override;

    // The DTM keeps itself alive through its own interface until it has told the frame that it is prepared to
    // be released. After a false answer nothing is left of it.
    virtual bool Initialize(HMODULE module, const ComPtr<IDtm>& self);
    void Terminate();
    // Shown to user controls as part of the DTM's status.
    virtual _bstr_t GetDeviceDescription() { return {}; }

    // Stores the data set and lets the frame save it; a refused lock only means that nothing is stored.
    void StoreChanges();

    // IDtm
    HRESULT _Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result);
    HRESULT _InitNew(BSTR deviceType, VARIANT_BOOL* result);
    HRESULT _Config(BSTR userInformation, VARIANT_BOOL* result);
    HRESULT _SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result);
    HRESULT _PrepareToRelease(VARIANT_BOOL* result);
    HRESULT _PrepareToReleaseCommunication(VARIANT_BOOL* result);
    HRESULT _ReleaseCommunication(VARIANT_BOOL* result);
    HRESULT _PrepareToDelete(VARIANT_BOOL* result);
    HRESULT _SetLanguage(std::int32_t languageId, VARIANT_BOOL* result);
    HRESULT _GetFunctions(BSTR operationPhase, BSTR* functions);
    HRESULT _InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result);
    HRESULT _PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result);

    // IPersistStreamInit
    HRESULT _GetClassID(CLSID* classId);
    HRESULT _IsDirty();
    HRESULT _Load(IStream* stream);
    HRESULT _Save(IStream* stream, std::int32_t clearDirty);
    HRESULT _GetSizeMax(std::uint64_t* size);
    HRESULT _InitNew();

    // IDtmParameter, IDtmChannel, IDtmActiveXInformation, IDtmInformation, IDtmInformation2
    HRESULT _GetParameters(BSTR parameterPath, BSTR* document);
    HRESULT _SetParameters(BSTR parameterPath, BSTR document, VARIANT_BOOL* result);
    HRESULT _GetChannels(IChannelCollection** channels);
    HRESULT _GetActiveXGuid(BSTR functionCall, BSTR* classId);
    HRESULT _GetActiveXProgId(BSTR functionCall, BSTR* progId);
    HRESULT _GetInformation(BSTR* information);
    HRESULT _GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId, BSTR* identification);

    // IFdtEvents
    HRESULT _OnChildParameterChanged(BSTR systemTag);
    HRESULT _OnParameterChanged(BSTR systemTag, BSTR parameters);
    HRESULT _OnLockDataSet(BSTR systemTag, BSTR userName);
    HRESULT _OnUnlockDataSet(BSTR systemTag, BSTR userName, VARIANT_BOOL* result);

    // IDTMBaseServices
    HRESULT _CloseRequest(BSTR invokeId);
    HRESULT _Translate(BSTR key, BSTR* text);
    HRESULT _LockDataSet(VARIANT_BOOL* result);
    HRESULT _UnlockDataSet(VARIANT_BOOL* result);
    HRESULT _GetVersionInfo(BSTR* version);
    HRESULT _GetDTMInfo(BSTR* status);
    HRESULT _GetItem(BSTR name, VARIANT* value);
    HRESULT _SetItem(BSTR name, VARIANT value, VARIANT_BOOL* result);
    HRESULT _RegisterActiveXControl(BSTR progId, BSTR invokeId, IUserControl* control,
                                    VARIANT_BOOL lockDataSet, VARIANT_BOOL* result);
    HRESULT _UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result);

    // IDecoupledMessages
    void OnDecoupledMessage(UINT message, WPARAM wParam, LPARAM lParam) override;
    void AsynchronousReleaseDTM() override;

    // IDTMBaseCustomization
    ComPtr<IChannelCollection> OnCreateChannelCollection() override;

    // IDTMBaseCallback: what a DTM answers that has nothing of its own to say.
    void Callback_SetLanguage(const _bstr_t&) override {}
    bool Callback_IsDeviceTypeSupported(CDeviceType&) override { return false; }
    _bstr_t Callback_GetVersionInfo() override { return {}; }
    void Callback_FillInformationDocument(CDTMInformationDocumentImpl&) override {}
    _bstr_t Callback_GetInformation() override { return {}; }
    CLSID Callback_GetClassId() override { return GUID_NULL; }
    void Callback_GetLoggingConfiguration() override {}
    void Callback_Initialize(CDeviceType&) override {}
    _bstr_t Callback_GetTag() override { return u"_tag_not_available"; }
    bool Callback_SetCommunication() override { return true; }
    bool Callback_PrepareToReleaseCommunication(bool&) override { return true; }
    bool Callback_ReleaseCommunication() override { return true; }
    bool Callback_PrepareToRelease() override { return true; }
    bool Callback_PrepareToDelete() override { return true; }
    bool Callback_ExecuteFunction(std::int32_t, const _bstr_t&, bool&) override { return false; }
    void Callback_GetParameterDocument(CDTMParameterDocumentImpl&) override {}
    std::function<void()> Callback_SetParameterDocument(CDTMParameterDocumentImpl&) override { return {}; }
    void Callback_StateChanged(LibraryNotification) override {}
    void Callback_UpdateFunctions(const XMLDocumentPtr&, std::int32_t) override {}
    void Callback_GetItem(const _bstr_t&, _variant_t&) override {}
    bool Callback_SetItem(const _bstr_t&, const _variant_t&) override { return true; }
    void Callback_OnChildParameterChanged(const _bstr_t&) override {}
    _bstr_t Callback_GetDeviceIdentificationInformation(CDeviceType&, const _bstr_t&) override { return {}; }

protected:
    // The frame of an entry point, see AnswerCall: traces the call and keeps the DTM in use while it lasts.
    // An entry point without a result leaves `result` out.
    //
    //     return Answer({.location = "CDTMBase::_Config", .condition = DTMCondition::IDtmConfig}, result,
    //                   [&](bool& accepted) { ... });
    template <class... ResultAndWork>
    HRESULT Answer(const EntryPoint& entry, ResultAndWork&&... resultAndWork) {
        Trace(entry.location);
        return AnswerUntraced(entry, std::forward<ResultAndWork>(resultAndWork)...);
    }
    template <class Work>
    HRESULT AnswerUntraced(const EntryPoint& entry, Work&& work) {
        const CActivities::Activity activity(GetActivities());
        return AnswerCall(this, entry, [&] {
            RefuseIfTerminated(entry.location);
            work();
        });
    }
    template <class Out, class Work>
    HRESULT AnswerUntraced(const EntryPoint& entry, Out* result, Work&& work) {
        const CActivities::Activity activity(GetActivities());
        return AnswerCall(this, entry, result, [&](auto& value) {
            RefuseIfTerminated(entry.location);
            work(value);
        });
    }
    void Trace(const CLocation& here, const OLECHAR* message = u"") noexcept;

private:
    void RefuseIfTerminated(const CLocation& here);
    void CreateMessageDecoupler();
    void CloseMessageDecoupler();
    void BuildSchemaCache();
    void StoreIfConfigured();
    bool IsThisDevice(BSTR systemTag);
    bool TakeParameters(const CLocation& here, const _bstr_t& text, std::optional<CDataSetLock>& lock);
    _bstr_t BuildInformation();
    void TraceAnswer(const CLocation& here, const _bstr_t& message, const BSTR* text);
    void ForgetCommunication();
    void LeaveFrame();
    bool PutOffRelease();

    CPageLocks m_pageLocks{GetPersistenceManager()};
    ComPtr<IDtm> m_self;
    CMessageDecoupler* m_decoupler = nullptr;  // goes with its window
};
