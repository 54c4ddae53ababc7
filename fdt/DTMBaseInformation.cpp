// What the frame and the DTM's user controls learn from the DTM, and what they may change: its documents,
// functions, channels and items.
#include "fdt/DTMBase.h"
#include "fdt/DTMInformationDocumentImpl.h"
#include "fdt/DataSetChange.h"
#include "foundation/Conversions.h"
#include "foundation/DocumentOutline.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"

// ---- Documents --------------------------------------------------------------------------------------------

HRESULT CDTMBase::_GetParameters(BSTR, BSTR* document) {
    const CLocation here("CDTMBase::_GetParameters");
    const HRESULT answer =
        Answer({.location = here, .condition = DTMCondition::IDtmParameter}, document, [&](_bstr_t& text) {
            text = GetParameterDocument().GetParameters();
            AdaptToFrame(text, here, GetFdtVersionExtender().GetTagFilter(),
                         &CXMLTagFilterBase::FilterParameterDocument);
        });
    TraceAnswer(here, u"Returned parameter document", document);
    return answer;
}

HRESULT CDTMBase::_SetParameters(BSTR, BSTR document, VARIANT_BOOL* result) {
    const CLocation here("CDTMBase::_SetParameters");
    const _bstr_t text = _bstr_t::FromBSTR(document);
    LogDocument(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, u"Received parameter document", text);
    return AnswerUntraced({.location = here}, result, [&](bool& accepted) {
        std::optional<CDataSetLock> lock;
        const CBaseException error = CatchFailure(here, [&] { accepted = TakeParameters(here, text, lock); });
        if (!error.IsSet())
            return;
        SignalError(error.GetMessage());
        SignalError(CBaseException(here, ERROR_PARAMETER_DOCUMENT_NOT_ACCEPTED).GetMessage());
        LogException(error, GetTag());
    });
}

// The lock stays with the caller, who still has to report a failure.
bool CDTMBase::TakeParameters(const CLocation& here, const _bstr_t& text, std::optional<CDataSetLock>& lock) {
    VerifyCondition(DTMCondition::IDtmParameter);
    if (GetUserInfo().GetUserLevel() == USER_LEVEL_OBSERVER)
        throw CBaseException(here, ERROR_PERMISSION_NOT_GRANTED);
    CDTMParameterDocumentImpl parameters;
    parameters.Initialize(text);
    if (!lock.emplace(GetPersistenceManager()))
        return false;
    CDataSetChange change(GetPersistenceManager(), *this, CDataSetChange::Origin::Frame);
    GetXMLLoader().CheckNamespace(GetXMLLoader().LoadFromString(text, true, g_fdtCommonNamespaceManager),
                                  u"x-schema:DTMParameterSchema.xml");
    if (const CDataSetChange::Undo undo = Callback_SetParameterDocument(parameters))
        change.Store(DataSetState::ValidModified, undo);
    return true;
}

HRESULT CDTMBase::_GetInformation(BSTR* information) {
    const CLocation here("CDTMBase::_GetInformation");
    const HRESULT answer = Answer({.location = here, .condition = DTMCondition::IDtmInformation}, information,
                                  [&](_bstr_t& text) {
                                      text = Callback_GetInformation();
                                      if (text.empty())
                                          text = BuildInformation();
                                      AdaptToFrame(text, here, GetFdtVersionExtender().GetTagFilter(),
                                                   &CXMLTagFilterBase::FilterInformationDocument);
                                  });
    TraceAnswer(here, u"Returned information XML", information);
    return answer;
}

_bstr_t CDTMBase::BuildInformation() {
    CDTMInformationDocumentImpl document;
    document.SetDTMStatus(this);
    Callback_FillInformationDocument(document);
    return document.GetXML();
}

void CDTMBase::TraceAnswer(const CLocation& here, const _bstr_t& message, const BSTR* text) {
    if (text != nullptr)
        LogDocument(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, message, _bstr_t::FromBSTR(*text));
}

HRESULT CDTMBase::_GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId,
                                                      BSTR* identification) {
    const CLocation here("CDTMBase::_GetDeviceIdentificationInformation");
    return Answer({.location = here, .condition = DTMCondition::IDtmInformation2}, identification,
                  [&](_bstr_t& text) {
                      const auto tellFrame = [&](ErrorCode code) {
                          SignalError(CBaseException(here, code).GetMessage());
                      };
                      const _bstr_t protocol = _bstr_t::FromBSTR(protocolId);
                      CDeviceType offered(_bstr_t::FromBSTR(deviceType), this);
                      if (!offered.HasProtocol(protocol))
                          return tellFrame(ERROR_PROTOCOL_NOT_SUPPORTED);
                      if (!Callback_IsDeviceTypeSupported(offered))
                          return tellFrame(ERROR_DEVICE_TYPE_NOT_SUPPORTED);
                      text = Callback_GetDeviceIdentificationInformation(offered, protocol);
                      if (!FileExists(CombinePath(GetXmlSchemaPath(), protocol)))
                          tellFrame(ERROR_PROTOCOL_SCHEMA_NOT_FOUND);
                  });
}

HRESULT CDTMBase::_GetVersionInfo(BSTR* version) {
    return Answer({.location = "CDTMBase::_GetVersionInfo"}, version,
                  [&](_bstr_t& text) { text = GetVersionInfo(); });
}

HRESULT CDTMBase::_GetDTMInfo(BSTR* status) {
    return Answer({.location = "CDTMBase::_GetDTMInfo", .reportsError = true}, status, [&](_bstr_t& text) {
        text = u"<DTMInfo/>";
        const std::pair<const OLECHAR*, _bstr_t> attributes[] = {
            {u"state", CDTMStateMachine::GetStateName(GetState())},
            {u"dataSetState", FdtDataSetStateToString(static_cast<std::int32_t>(GetDataSetState()))},
            {u"tag", Callback_GetTag()},
            {u"deviceDescription", GetDeviceDescription()},
            {u"name", GetDeviceType().GetVerInfo_Name()},
            {u"userLevel", FdtUserLevelToString(GetUserInfo().GetUserLevel())},
            {u"isPrivateDialogEnabled", CConversions::to_string(IsPrivateDialogEnabled())},
            {u"modifiedInDevice", CConversions::to_string(IsModifiedInDevice())},
        };
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
        for (const auto& [name, value] : attributes)
            document->documentElement()->setAttribute(name, value);
        text = document->xml();
    });
}

// ---- Functions, language and user controls ----------------------------------------------------------------

HRESULT CDTMBase::_SetLanguage(std::int32_t languageId, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_SetLanguage", .condition = DTMCondition::IDtmSetLanguage}, result,
                  [&](bool& accepted) {
                      Callback_SetLanguage(CConversions::to_string(languageId));
                      SignalFunctionChanged();
                      accepted = true;
                  });
}

HRESULT CDTMBase::_Translate(BSTR key, BSTR* text) {
    return AnswerUntraced({.location = "CDTMBase::_Translate"}, text,
                          [&](_bstr_t& translated) { translated = Translate(_bstr_t::FromBSTR(key)); });
}

HRESULT CDTMBase::_GetFunctions(BSTR operationPhase, BSTR* functions) {
    const CLocation here("CDTMBase::_GetFunctions");
    return Answer({.location = here, .condition = DTMCondition::IDtmGetFunctions}, functions,
                  [&](_bstr_t& text) {
                      text = GetFunctionManager().GetXML(_bstr_t::FromBSTR(operationPhase));
                      AdaptToFrame(text, here, GetFdtVersionExtender().GetTagFilter(),
                                   &CXMLTagFilterBase::FilterFunctionsDocument);
                  });
}

HRESULT CDTMBase::_InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_InvokeFunctionRequest",
                   .condition = DTMCondition::IDtmInvokeFunctionRequest},
                  result, [&](bool& accepted) {
                      GetFunctionManager().ExecuteFunction(_bstr_t::FromBSTR(invokeId),
                                                           _bstr_t::FromBSTR(functionCall));
                      accepted = true;
                  });
}

HRESULT CDTMBase::_PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result) {
    return Answer(
        {.location = "CDTMBase::_PrivateDialogEnabled", .condition = DTMCondition::IDtmPrivateDialogEnabled},
        result, [&](bool& accepted) {
            CanOpenPrivateDialog(CConversions::from_variant_bool(enabled));
            accepted = true;
        });
}

HRESULT CDTMBase::_GetActiveXGuid(BSTR functionCall, BSTR* classId) {
    return Answer(
        {.location = "CDTMBase::_GetActiveXGuid", .condition = DTMCondition::IDtmActiveXInformation}, classId,
        [&](_bstr_t& text) {
            text = GetFunctionManager().FindActiveXClassId(_bstr_t::FromBSTR(functionCall));
        });
}

HRESULT CDTMBase::_GetActiveXProgId(BSTR functionCall, BSTR* progId) {
    return Answer(
        {.location = "CDTMBase::_GetActiveXProgId", .condition = DTMCondition::IDtmActiveXInformation},
        progId, [&](_bstr_t& text) {
            text = GetFunctionManager().FindActiveXProgId(_bstr_t::FromBSTR(functionCall));
        });
}

HRESULT CDTMBase::_RegisterActiveXControl(BSTR progId, BSTR invokeId, IUserControl* control,
                                          VARIANT_BOOL lockDataSet, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_RegisterActiveXControl"}, result, [&](bool& accepted) {
        const _bstr_t id = _bstr_t::FromBSTR(invokeId);
        GetUIManager().RegisterControl(_bstr_t::FromBSTR(progId), id, ComPtr<IUserControl>(control));
        accepted = !CConversions::from_variant_bool(lockDataSet) || m_pageLocks.Open(id);
    });
}

HRESULT CDTMBase::_UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_UnregisterActiveXControl"}, result, [&](bool& accepted) {
        const _bstr_t id = _bstr_t::FromBSTR(invokeId);
        GetUIManager().UnregisterControl(id);
        m_pageLocks.Close(id, CConversions::from_variant_bool(unlockDataSet));
        accepted = true;
    });
}

// The frame may end the DTM during the request.
void CDTMBase::OnDecoupledMessage(UINT message, WPARAM, LPARAM) {
    if (message != WM_DECOUPLED_REQUEST)
        return;
    const CActivities::Activity activity(GetActivities());
    LogFailure("CDTMBase::OnDecoupledMessage", GetTag(), [&] { RunDecoupledCloseRequests(); });
}

// ---- Channels and items -----------------------------------------------------------------------------------

HRESULT CDTMBase::_GetChannels(IChannelCollection** channels) {
    return Answer({.location = "CDTMBase::_GetChannels", .condition = DTMCondition::IDtmChannel}, channels,
                  [&](ComPtr<IChannelCollection>& collection) { collection = GetChannelCollection(); });
}

HRESULT CDTMBase::_GetItem(BSTR name, VARIANT* value) {
    if (value == nullptr)
        return E_POINTER;
    // After a failure the caller's value stays as it was.
    return AnswerUntraced({.location = "CDTMBase::_GetItem", .reportsError = true}, [&] {
        _variant_t item;
        Callback_GetItem(_bstr_t::FromBSTR(name), item);
        *value = ComValue<VARIANT>::Give(item);
    });
}

HRESULT CDTMBase::_SetItem(BSTR name, VARIANT value, VARIANT_BOOL* result) {
    return AnswerUntraced(
        {.location = "CDTMBase::_SetItem", .reportsError = true}, result,
        [&](bool& accepted) { accepted = Callback_SetItem(_bstr_t::FromBSTR(name), _variant_t(value)); });
}
