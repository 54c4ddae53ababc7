// The COM class of the DTM. It does nothing itself: every method leads to the method of the same name, with a
// leading underscore, of the DTM inside. No exception passes to the frame.
#pragma once

#include "dtm/DTMCoreImpl.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"
#include "platform/Stream.h"

inline constexpr TypeLibraryId LIBID_TorvalinkLib{"F287D388-A44D-40DC-BF6D-9A3AF150DBF9"_guid, 1, 0};

// Empty: the interface adds no methods of its own to those of IDispatch.
#define IDTMCore_METHODS(METHOD)
// Although it derives from IDispatch, a client that asks the object for IDispatch gets that of
// IDtm, as the interface map below lays down.
COM_INTERFACE(IDTMCore, IDispatch, "C9784E61-EC9A-4F27-A434-6C00EFD4B49E", IDTMCore_METHODS)

#define DTM_FORWARD(method, ...)                                                                           \
    HRESULT method(COM_LIST(COM_PARAMETER, __VA_ARGS__)) override {                                        \
        return AnswerFailure([&] { return m_core._##method(COM_LIST(COM_PARAMETER_NAME, __VA_ARGS__)); }); \
    }

class CDTMCore : public ComObjectRoot,
                 public DispatchImpl<IDTMCore, LIBID_TorvalinkLib>,
                 public DispatchImpl<IDtm, LIBID_Fdt100>,
                 public DispatchImpl<IDtmActiveXInformation, LIBID_Fdt100>,
                 public DispatchImpl<IDTMBaseServices, LIBID_Harrowgate>,
                 public DispatchImpl<IDtmInformation, LIBID_Fdt100>,
                 public DispatchImpl<IDtmParameter, LIBID_Fdt100>,
                 public DispatchImpl<IFdtEvents, LIBID_Fdt100>,
                 public DispatchImpl<IDtmChannel, LIBID_Fdt100>,
                 public DispatchImpl<IFdtCommunicationEvents, LIBID_Fdt100>,
                 public DispatchImpl<IDtmDocumentation, LIBID_Fdt100>,
                 public DispatchImpl<IDtmInformation2, LIBID_Fdt100>,
                 public DispatchImpl<IDtmOnlineParameter, LIBID_Fdt100>,
                 public IPersistStreamInit,
                 public DispatchImpl<IUserInteraction, LIBID_Brindleway>,
                 public DispatchImpl<IParameterAccess, LIBID_Brindleway>,
                 public DispatchImpl<IMethodInteraction, LIBID_Brindleway>,
                 public DispatchImpl<IObserveUIAccess, LIBID_WexmoorLib> {
public:
    using Interfaces =
        InterfaceMap<IDTMCore, AnsweredBy<IDispatch, IDtm>, IDtm, IDtmActiveXInformation, IDTMBaseServices,
                     IDtmInformation, IDtmParameter, IFdtEvents, IPersistStreamInit, IDtmChannel,
                     IDtmOnlineParameter, IDtmDocumentation, IFdtCommunicationEvents, IParameterAccess,
                     IUserInteraction, IMethodInteraction, IDtmInformation2, IObserveUIAccess>;

    // Hands the DTM inside a pointer to this object as its IDtm. When the DTM cannot be
    // initialised the answer is E_FAIL.
    HRESULT FinalConstruct();
    // Ends the DTM while m_core is still complete; its destructor runs only afterwards, with this
    // object.
    void FinalRelease() {
        GiveBack("CDTMCore::FinalRelease", [this] { m_core.Terminate(); });
    }

    // Each list expands to one override per method. ShowMessage, for example, becomes a function
    // that calls m_core._ShowMessage with the same arguments inside AnswerFailure. A method added
    // to one of these lists therefore does not compile until the DTM inside has its counterpart
    // with the underscore.
    IDtm_METHODS(DTM_FORWARD);
    IDtmActiveXInformation_METHODS(DTM_FORWARD);
    IDTMBaseServices_METHODS(DTM_FORWARD);
    IDtmInformation_METHODS(DTM_FORWARD);
    IDtmInformation2_METHODS(DTM_FORWARD);
    IDtmParameter_METHODS(DTM_FORWARD);
    IFdtEvents_METHODS(DTM_FORWARD);
    IDtmChannel_METHODS(DTM_FORWARD);
    IDtmDocumentation_METHODS(DTM_FORWARD);
    // For this interface, IDtmDocumentation, IObserveUIAccess and the three of the Brindleway
    // library, CDTMCoreImpl declares the counterparts itself. Those for the other lists here it
    // inherits.
    IDtmOnlineParameter_METHODS(DTM_FORWARD);
    // The one interface here that is not for dispatch, so the class derives from it directly; its
    // calls take the same way inside.
    IPersistStreamInit_METHODS(DTM_FORWARD);
    IUserInteraction_METHODS(DTM_FORWARD);
    IParameterAccess_METHODS(DTM_FORWARD);
    IMethodInteraction_METHODS(DTM_FORWARD);
    IObserveUIAccess_METHODS(DTM_FORWARD);

    // Answers to communication requests reach the DTM through an object of their own.
    HRESULT OnAbort(BSTR) override { return S_OK; }
    // These overrides are written out because IFdtCommunicationEvents has no DTM_FORWARD line
    // above. A caller gets S_OK, but the texts are dropped and m_core hears nothing.
    HRESULT OnConnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnDisconnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnTransactionResponse(BSTR, BSTR) override { return S_OK; }

private:
    // Part of this object and not allocated separately, so both live equally long. It is
    // constructed with the object but ready for calls only after FinalConstruct.
    CDTMCoreImpl m_core;
};

#undef DTM_FORWARD
