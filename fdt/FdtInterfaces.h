// The interfaces between a frame application, a DTM and its channels, as the FDT standard names them. The
// methods stand in the order of each interface's table; nobody may change it.
#pragma once

#include "fdt/ChannelCollection.h"
#include "platform/TypeLibrary.h"

// Being inline, this is one object for the whole program, however many sources include the header.
inline constexpr TypeLibraryId LIBID_Fdt100{"036D1471-387B-11D4-86E1-00E0987270B9"_guid, 1, 20100};

// ---- Communication: the parent component, and what it calls back -----------------------------------------

#define IFdtCommunicationEvents_METHODS(METHOD)                      \
    METHOD(OnAbort, (BSTR, communicationReference))                  \
    METHOD(OnConnectResponse, (BSTR, invokeId), (BSTR, response))    \
    METHOD(OnDisconnectResponse, (BSTR, invokeId), (BSTR, response)) \
    METHOD(OnTransactionResponse, (BSTR, invokeId), (BSTR, response))
// Each interface here is written in two steps: a list macro with one row per method, and
// COM_INTERFACE, which gets that list by name together with the base and the interface's id. A row
// holds the method's name and then one bracketed pair of type and name per parameter; pointers
// such as VARIANT_BOOL* or BSTR* are where the callee puts its answer. Callers reach a COM method
// by its place in the table, so a moved row would make them call the wrong one. Additions
// therefore get an interface of their own, as IFdtCommunicationEvents2 does for the connect
// response with a version.
COM_INTERFACE(IFdtCommunicationEvents, IDispatch, "036D1485-387B-11D4-86E1-00E0987270B9",
              IFdtCommunicationEvents_METHODS)

#define IFdtCommunicationEvents2_METHODS(METHOD) \
    METHOD(OnConnectResponseWithVersion, (BSTR, invokeId), (BSTR, parentVersion), (BSTR, response))
COM_INTERFACE(IFdtCommunicationEvents2, IDispatch, "7A0AEF6A-A9E7-4673-8F45-01B8AC28F55D",
              IFdtCommunicationEvents2_METHODS)

#define IFdtCommunication_METHODS(METHOD)                                                              \
    METHOD(Abort, (BSTR, document))                                                                    \
    METHOD(ConnectRequest, (IFdtCommunicationEvents*, callback), (BSTR, invokeId), (BSTR, protocolId), \
           (BSTR, request), (VARIANT_BOOL*, accepted))                                                 \
    METHOD(DisconnectRequest, (BSTR, invokeId), (BSTR, request), (VARIANT_BOOL*, accepted))            \
    METHOD(TransactionRequest, (BSTR, invokeId), (BSTR, request), (VARIANT_BOOL*, accepted))           \
    METHOD(GetSupportedProtocols, (BSTR*, protocols))                                                  \
    METHOD(SequenceBegin, (BSTR, request), (VARIANT_BOOL*, accepted))                                  \
    METHOD(SequenceStart, (BSTR, request), (VARIANT_BOOL*, accepted))                                  \
    METHOD(SequenceEnd, (BSTR, request), (VARIANT_BOOL*, accepted))
COM_INTERFACE(IFdtCommunication, IDispatch, "039ECFC4-9CA8-44E6-944D-B37F288A34D8", IFdtCommunication_METHODS)

// ---- What the frame offers: its container, which may have the other interfaces as well --------------------

#define IFdtContainer_METHODS(METHOD)                                   \
    METHOD(SaveRequest, (BSTR, systemTag), (VARIANT_BOOL*, accepted))   \
    METHOD(LockDataSet, (BSTR, systemTag), (VARIANT_BOOL*, locked))     \
    METHOD(UnlockDataSet, (BSTR, systemTag), (VARIANT_BOOL*, unlocked)) \
    METHOD(GetXMLSchemaPath, (BSTR*, folder))
COM_INTERFACE(IFdtContainer, IDispatch, "036D1487-387B-11D4-86E1-00E0987270B9", IFdtContainer_METHODS)

#define IDtmEvents_METHODS(METHOD)                                                                         \
    METHOD(OnParameterChanged, (BSTR, systemTag), (BSTR, parameters))                                      \
    METHOD(OnErrorMessage, (BSTR, systemTag), (BSTR, message))                                             \
    METHOD(OnProgress, (BSTR, systemTag), (BSTR, title), (std::int32_t, percentage), (VARIANT_BOOL, show)) \
    METHOD(OnUploadFinished, (BSTR, invokeId), (VARIANT_BOOL, success))                                    \
    METHOD(OnDownloadFinished, (BSTR, invokeId), (VARIANT_BOOL, success))                                  \
    METHOD(OnApplicationClosed, (BSTR, invokeId))                                                          \
    METHOD(OnFunctionChanged, (BSTR, systemTag))                                                           \
    METHOD(OnChannelFunctionChanged, (BSTR, channelPath))                                                  \
    METHOD(OnPrint, (BSTR, systemTag), (BSTR, functionCall))                                               \
    METHOD(OnNavigation, (BSTR, systemTag))                                                                \
    METHOD(OnOnlineStateChanged, (BSTR, systemTag), (VARIANT_BOOL, online))                                \
    METHOD(OnPreparedToRelease, (BSTR, systemTag))                                                         \
    METHOD(OnPreparedToReleaseCommunication, (BSTR, systemTag))                                            \
    METHOD(OnInvokedFunctionFinished, (BSTR, invokeId), (VARIANT_BOOL, success))                           \
    METHOD(OnScanResponse, (BSTR, invokeId), (BSTR, response))
COM_INTERFACE(IDtmEvents, IDispatch, "F15BA42E-BBF1-42ED-8009-7F664A002CFB", IDtmEvents_METHODS)

#define IDtmEvents2_METHODS(METHOD) METHOD(OnStateChanged, (BSTR, systemTag), (BSTR, transition))
COM_INTERFACE(IDtmEvents2, IDispatch, "494FFD2B-6E58-4E42-80DB-85EBDF6E2CF5", IDtmEvents2_METHODS)

#define IDtmAuditTrailEvents_METHODS(METHOD)                                 \
    METHOD(OnStartTransaction, (BSTR, systemTag), (VARIANT_BOOL*, accepted)) \
    METHOD(OnAuditTrailEvent, (BSTR, systemTag), (BSTR, event))              \
    METHOD(OnEndTransaction, (BSTR, systemTag), (VARIANT_BOOL*, accepted))
COM_INTERFACE(IDtmAuditTrailEvents, IDispatch, "036D1479-387B-11D4-86E1-00E0987270B9",
              IDtmAuditTrailEvents_METHODS)

#define IFdtActiveX_METHODS(METHOD)                                                                       \
    METHOD(OpenActiveXControlRequest, (BSTR, systemTag), (BSTR, functionCall), (VARIANT_BOOL*, accepted)) \
    METHOD(CloseActiveXControlRequest, (BSTR, invokeId), (VARIANT_BOOL*, accepted))
COM_INTERFACE(IFdtActiveX, IDispatch, "5959F485-2C51-4A55-80A7-DD3C45D8BAF2", IFdtActiveX_METHODS)

#define IFdtDialog_METHODS(METHOD) METHOD(UserDialog, (BSTR, systemTag), (BSTR, message), (BSTR*, response))
COM_INTERFACE(IFdtDialog, IDispatch, "15C19931-6161-11D4-A0A9-005004011A04", IFdtDialog_METHODS)

#define IFdtTopology_METHODS(METHOD)                                                 \
    METHOD(GetDtmForSystemTag, (BSTR, systemTag), (IUnknown**, dtm))                 \
    METHOD(ReleaseDtmForSystemTag, (BSTR, systemTag), (VARIANT_BOOL*, released))     \
    METHOD(GetChildNodes, (BSTR, systemTag), (BSTR, channelPath), (BSTR*, children)) \
    METHOD(CreateChild, (BSTR, child), (BSTR, channelPath), (BSTR*, systemTag))      \
    METHOD(DeleteChild, (BSTR, child), (BSTR, channelPath), (VARIANT_BOOL*, deleted))
COM_INTERFACE(IFdtTopology, IDispatch, "036D147A-387B-11D4-86E1-00E0987270B9", IFdtTopology_METHODS)

#define IScanResponseEvents_METHODS(METHOD) METHOD(OnScanResponse, (BSTR, invokeId), (BSTR, response))
COM_INTERFACE(IScanResponseEvents, IDispatch, "515590B9-5177-474A-9310-708A3E785B2B",
              IScanResponseEvents_METHODS)

#define IExplorerViewEvents_METHODS(METHOD)          \
    METHOD(OnNotice1, (BSTR, first), (BSTR, second)) \
    METHOD(OnNotice2, (BSTR, first), (BSTR, second)) \
    METHOD(OnNotice3, (BSTR, first), (BSTR, second)) \
    METHOD(OnNotice4, (BSTR, first), (BSTR, second))
COM_INTERFACE(IExplorerViewEvents, IDispatch, "2357691C-E69A-4E0A-A8AA-EB7F1D080CEF",
              IExplorerViewEvents_METHODS)

// ---- What the DTM answers ---------------------------------------------------------------------------------

#define IDtm_METHODS(METHOD)                                                                       \
    METHOD(Environment, (BSTR, systemTag), (IFdtContainer*, container), (VARIANT_BOOL*, result))   \
    METHOD(InitNew, (BSTR, deviceType), (VARIANT_BOOL*, result))                                   \
    METHOD(Config, (BSTR, userInformation), (VARIANT_BOOL*, result))                               \
    METHOD(SetCommunication, (IFdtCommunication*, communication), (VARIANT_BOOL*, result))         \
    METHOD(PrepareToRelease, (VARIANT_BOOL*, result))                                              \
    METHOD(PrepareToReleaseCommunication, (VARIANT_BOOL*, result))                                 \
    METHOD(ReleaseCommunication, (VARIANT_BOOL*, result))                                          \
    METHOD(PrepareToDelete, (VARIANT_BOOL*, result))                                               \
    METHOD(SetLanguage, (std::int32_t, languageId), (VARIANT_BOOL*, result))                       \
    METHOD(GetFunctions, (BSTR, operationPhase), (BSTR*, functions))                               \
    METHOD(InvokeFunctionRequest, (BSTR, invokeId), (BSTR, functionCall), (VARIANT_BOOL*, result)) \
    METHOD(PrivateDialogEnabled, (VARIANT_BOOL, enabled), (VARIANT_BOOL*, result))
COM_INTERFACE(IDtm, IDispatch, "036D1481-387B-11D4-86E1-00E0987270B9", IDtm_METHODS)

#define IDtmActiveXInformation_METHODS(METHOD)                     \
    METHOD(GetActiveXGuid, (BSTR, functionCall), (BSTR*, classId)) \
    METHOD(GetActiveXProgId, (BSTR, functionCall), (BSTR*, progId))
COM_INTERFACE(IDtmActiveXInformation, IDispatch, "036D1480-387B-11D4-86E1-00E0987270B9",
              IDtmActiveXInformation_METHODS)

#define IDtmInformation_METHODS(METHOD) METHOD(GetInformation, (BSTR*, information))
COM_INTERFACE(IDtmInformation, IDispatch, "036D147F-387B-11D4-86E1-00E0987270B9", IDtmInformation_METHODS)

#define IDtmInformation2_METHODS(METHOD)                                               \
    METHOD(GetDeviceIdentificationInformation, (BSTR, deviceType), (BSTR, protocolId), \
           (BSTR*, identification))
COM_INTERFACE(IDtmInformation2, IDispatch, "C2934CC6-B72D-4611-890F-1C6531D1F8EB", IDtmInformation2_METHODS)

#define IDtmParameter_METHODS(METHOD)                               \
    METHOD(GetParameters, (BSTR, parameterPath), (BSTR*, document)) \
    METHOD(SetParameters, (BSTR, parameterPath), (BSTR, document), (VARIANT_BOOL*, result))
COM_INTERFACE(IDtmParameter, IDispatch, "036D147D-387B-11D4-86E1-00E0987270B9", IDtmParameter_METHODS)

#define IFdtEvents_METHODS(METHOD)                                    \
    METHOD(OnChildParameterChanged, (BSTR, systemTag))                \
    METHOD(OnParameterChanged, (BSTR, systemTag), (BSTR, parameters)) \
    METHOD(OnLockDataSet, (BSTR, systemTag), (BSTR, userName))        \
    METHOD(OnUnlockDataSet, (BSTR, systemTag), (BSTR, userName), (VARIANT_BOOL*, result))
COM_INTERFACE(IFdtEvents, IDispatch, "036D1478-387B-11D4-86E1-00E0987270B9", IFdtEvents_METHODS)

#define IDtmChannel_METHODS(METHOD) METHOD(GetChannels, (IChannelCollection**, channels))
COM_INTERFACE(IDtmChannel, IDispatch, "036D1489-387B-11D4-86E1-00E0987270B9", IDtmChannel_METHODS)

#define IDtmDocumentation_METHODS(METHOD) METHOD(GetDocumentation, (BSTR, functionCall), (BSTR*, document))
COM_INTERFACE(IDtmDocumentation, IDispatch, "036D147C-387B-11D4-86E1-00E0987270B9", IDtmDocumentation_METHODS)

#define IDtmOnlineParameter_METHODS(METHOD)                                                   \
    METHOD(CancelAction, (BSTR, invokeId), (VARIANT_BOOL*, result))                           \
    METHOD(DownloadRequest, (BSTR, invokeId), (BSTR, parameterPath), (VARIANT_BOOL*, result)) \
    METHOD(UploadRequest, (BSTR, invokeId), (BSTR, parameterPath), (VARIANT_BOOL*, result))
COM_INTERFACE(IDtmOnlineParameter, IDispatch, "036D1483-387B-11D4-86E1-00E0987270B9",
              IDtmOnlineParameter_METHODS)

// ---- What a channel answers (IFdtChannel itself stands with the collection) -------------------------------

#define IFdtChannelSubTopology_METHODS(METHOD)                              \
    METHOD(ScanRequest, (BSTR, invokeId), (VARIANT_BOOL*, result))          \
    METHOD(ValidateAddChild, (BSTR, systemTag), (VARIANT_BOOL*, result))    \
    METHOD(ValidateRemoveChild, (BSTR, systemTag), (VARIANT_BOOL*, result)) \
    METHOD(OnAddChild, (BSTR, systemTag))                                   \
    METHOD(OnRemoveChild, (BSTR, systemTag))
COM_INTERFACE(IFdtChannelSubTopology, IDispatch, "036D1484-387B-11D4-86E1-00E0987270B9",
              IFdtChannelSubTopology_METHODS)

#define IFdtChannelSubTopology2_METHODS(METHOD) \
    METHOD(SetChildrenAdresses, (BSTR, deviceList), (BSTR*, result))
COM_INTERFACE(IFdtChannelSubTopology2, IDispatch, "6359FBF1-D373-4202-90E8-E696C37739D4",
              IFdtChannelSubTopology2_METHODS)

#define IFdtChannelScan_METHODS(METHOD)                                             \
    METHOD(ScanRequest, (BSTR, invokeId), (BSTR, request), (VARIANT_BOOL*, result)) \
    METHOD(CancelAction, (BSTR, invokeId), (VARIANT_BOOL*, result))
COM_INTERFACE(IFdtChannelScan, IDispatch, "64A4310D-F9EE-411D-B4F9-51D3360DF359", IFdtChannelScan_METHODS)

#define IFdtFunctionBlockData_METHODS(METHOD)                          \
    METHOD(SetFailSafeData, (BSTR, document), (VARIANT_BOOL*, result)) \
    METHOD(GetFailSafeData, (BSTR, parameterPath), (BSTR*, document))
COM_INTERFACE(IFdtFunctionBlockData, IDispatch, "036D1475-387B-11D4-86E1-00E0987270B9",
              IFdtFunctionBlockData_METHODS)
