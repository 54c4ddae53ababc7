// What the device-neutral part of a DTM asks of the device-specific one. CDTMBase has a default for each.
#pragma once

#include <functional>

#include "fdt/DTMState.h"
#include "platform/XmlDom.h"

class CDeviceType;
class CDTMInformationDocumentImpl;
class CDTMParameterDocumentImpl;

class IDTMBaseCallback {
public:
    virtual ~IDTMBaseCallback() = default;
    virtual void Callback_SetLanguage(const _bstr_t& languageId) = 0;  // in decimal
    virtual bool Callback_IsDeviceTypeSupported(CDeviceType& deviceType) = 0;
    virtual _bstr_t Callback_GetVersionInfo() = 0;
    virtual void Callback_FillInformationDocument(CDTMInformationDocumentImpl& document) = 0;
    // A text that is not empty is the DTM's whole information document.
    virtual _bstr_t Callback_GetInformation() = 0;
    virtual CLSID Callback_GetClassId() = 0;
    virtual void Callback_GetLoggingConfiguration() = 0;
    virtual void Callback_Initialize(CDeviceType& deviceType) = 0;
    virtual _bstr_t Callback_GetTag() = 0;
    virtual bool Callback_SetCommunication() = 0;
    // With signalsLater set, the device-specific part itself reports the end of the release.
    virtual bool Callback_PrepareToReleaseCommunication(bool& signalsLater) = 0;
    virtual bool Callback_ReleaseCommunication() = 0;
    virtual bool Callback_PrepareToRelease() = 0;
    virtual bool Callback_PrepareToDelete() = 0;
    // With signalsLater set, the device-specific part itself reports the end of the function.
    virtual bool Callback_ExecuteFunction(std::int32_t functionId, const _bstr_t& invokeId,
                                          bool& signalsLater) = 0;
    virtual void Callback_GetParameterDocument(CDTMParameterDocumentImpl& document) = 0;
    // What takes the change back; empty when the document says nothing new.
    virtual std::function<void()> Callback_SetParameterDocument(CDTMParameterDocumentImpl& document) = 0;
    virtual void Callback_StateChanged(LibraryNotification notification) = 0;
    virtual void Callback_UpdateFunctions(const XMLDocumentPtr& functions, std::int32_t operationPhase) = 0;
    // An unknown name leaves the value empty.
    virtual void Callback_GetItem(const _bstr_t& name, _variant_t& value) = 0;
    virtual bool Callback_SetItem(const _bstr_t& name, const _variant_t& value) = 0;
    virtual void Callback_OnChildParameterChanged(const _bstr_t& systemTag) = 0;
    virtual _bstr_t Callback_GetDeviceIdentificationInformation(CDeviceType& deviceType,
                                                                const _bstr_t& protocolId) = 0;
};
