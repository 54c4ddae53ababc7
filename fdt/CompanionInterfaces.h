// The interfaces that the companion libraries declare: how user controls and a DTM work together, and how a
// channel is set up.
#pragma once

#include "platform/TypeLibrary.h"

// Declares two type library ids and the COM interfaces between a DTM, its user controls and its
// channels. Each method list names the methods with their parameters as pairs of type and name,
// and COM_INTERFACE takes the list together with the base interface and the interface id. A
// control registers with the DTM under an invoke id and unregisters with an invoke id; in between
// it can use the DTM's services, dialogs, parameter access and method calls. A control that also
// has the notification interface can be sent events. A channel's parameters, id, tag and protocols
// are reached through IChannelConfiguration.
inline constexpr TypeLibraryId LIBID_Harrowgate{"DD211953-899F-40E4-AD06-8E63E0C6F43E"_guid, 1, 0};
// COM finds a type library by its GUID, so the ids here have to match those in the libraries
// themselves. The interfaces below follow the usual COM rules of ownership. A BSTR passed in stays
// the caller's, and a callee that wants to keep it makes a copy. A BSTR handed out through a BSTR*
// belongs to the caller, who frees it with SysFreeString, and a VARIANT handed out is cleared with
// VariantClear. VARIANT_TRUE is -1, not 1, so results are best compared with VARIANT_FALSE.
inline constexpr TypeLibraryId LIBID_Brindleway{"DF09513A-9193-473D-81AE-1F42E31CA6D7"_guid, 1, 0};

// ---- User controls ----------------------------------------------------------------------------------------

#define IUserControl_METHODS(METHOD)
// The list is empty: the interface adds nothing to IDispatch and serves to recognise a control and
// to type the pointer that RegisterActiveXControl takes. In the other lists the order is part of
// the binary contract, because COM callers reach a method by its place in the table. IUnknown
// fills places 0 to 2 and IDispatch 3 to 6, so CloseRequest of IDTMBaseServices is at 7 and
// Translate at 8. A method inserted between them would move Translate to 9, and a control built
// earlier would call the wrong one.
COM_INTERFACE(IUserControl, IDispatch, "036D1486-387B-11D4-86E1-00E0987270B9", IUserControl_METHODS)

// Optional: a control without it gets no events.
#define IUserControlNotification_METHODS(METHOD) METHOD(Notify, (std::int32_t, eventId), (VARIANT, text))
COM_INTERFACE(IUserControlNotification, IDispatch, "B8464836-297A-4AD8-9862-E5A5B78FBB18",
              IUserControlNotification_METHODS)

// ---- What a DTM offers its user controls ------------------------------------------------------------------

#define IDTMBaseServices_METHODS(METHOD)                                                       \
    METHOD(CloseRequest, (BSTR, invokeId))                                                     \
    METHOD(Translate, (BSTR, key), (BSTR*, text))                                              \
    METHOD(LockDataSet, (VARIANT_BOOL*, result))                                               \
    METHOD(UnlockDataSet, (VARIANT_BOOL*, result))                                             \
    METHOD(GetVersionInfo, (BSTR*, version))                                                   \
    METHOD(GetDTMInfo, (BSTR*, status))                                                        \
    METHOD(GetItem, (BSTR, name), (VARIANT*, value))                                           \
    METHOD(SetItem, (BSTR, name), (VARIANT, value), (VARIANT_BOOL*, result))                   \
    METHOD(RegisterActiveXControl, (BSTR, progId), (BSTR, invokeId), (IUserControl*, control), \
           (VARIANT_BOOL, lockDataSet), (VARIANT_BOOL*, result))                               \
    METHOD(UnregisterActiveXControl, (BSTR, invokeId), (VARIANT_BOOL, unlockDataSet), (VARIANT_BOOL*, result))
COM_INTERFACE(IDTMBaseServices, IDispatch, "70EBB744-50D3-41DE-A132-2E4A967D6B4A", IDTMBaseServices_METHODS)

#define IUserInteraction_METHODS(METHOD)                                                                   \
    METHOD(ShowMessage, (std::int32_t, messageType), (BSTR, title), (BSTR, text))                          \
    METHOD(AskQuestion, (std::int32_t, messageType), (BSTR, title), (BSTR, text), (std::int32_t, buttons), \
           (std::int32_t, defaultButton), (std::int32_t*, pressedButton))
COM_INTERFACE(IUserInteraction, IDispatch, "784AD341-6D8D-40BE-8D35-60954412B711", IUserInteraction_METHODS)

#define IParameterAccess_METHODS(METHOD)                                                                 \
    METHOD(GetLayoutDescription, (BSTR, progId), (std::int32_t, dataSource), (BSTR*, layout))            \
    METHOD(GetViewDataEx, (BSTR, progId), (std::int32_t, dataSource), (std::int32_t, number),            \
           (BSTR*, viewData))                                                                            \
    METHOD(GetViewData, (std::int32_t, dataSource), (BSTR, view), (BSTR*, viewData))                     \
    METHOD(GetParameterDescription, (std::int32_t, dataSource), (std::uint32_t, parameterId),            \
           (std::int32_t*, parameterType), (BSTR*, description))                                         \
    METHOD(SetEngineeringValue, (std::int32_t, dataSource), (std::uint32_t, parameterId), (BSTR, value), \
           (BSTR*, refusal))                                                                             \
    METHOD(RequestParameterRead, (std::int32_t, dataSource), (BSTR, requestKey),                         \
           (std::uint32_t, parameterId), (VARIANT_BOOL, atFront), (VARIANT_BOOL*, result))               \
    METHOD(RequestParameterWrite, (std::int32_t, dataSource), (BSTR, requestKey),                        \
           (std::uint32_t, parameterId), (VARIANT_BOOL, atFront), (VARIANT_BOOL*, result))               \
    METHOD(CancelParameterReads, (BSTR, requestKey), (VARIANT_BOOL, all), (VARIANT_BOOL*, result))       \
    METHOD(CancelParameterWrites, (BSTR, requestKey), (VARIANT_BOOL, all), (VARIANT_BOOL*, result))      \
    METHOD(ManageEditSession, (std::int32_t, dataSource), (std::int32_t, kind), (BSTR, request),         \
           (VARIANT_BOOL*, result))                                                                      \
    METHOD(GetUserInterfaceKind, (BSTR, functionCall), (std::int32_t*, kind))                            \
    METHOD(GetLayoutDescriptionEx, (BSTR, progId), (std::int32_t, dataSource), (std::int32_t, number),   \
           (BSTR*, layout))
COM_INTERFACE(IParameterAccess, IDispatch, "DA3367B7-D428-4EC1-B193-ADE5705DCC33", IParameterAccess_METHODS)

#define IMethodInteraction_METHODS(METHOD)                                          \
    METHOD(InvokeMethod, (BSTR, argument), (BSTR, method), (VARIANT_BOOL*, result)) \
    METHOD(CancelMethod, (std::int32_t, reserved), (VARIANT_BOOL*, result))         \
    METHOD(SetMethodResponse, (BSTR, response), (VARIANT_BOOL*, result))
COM_INTERFACE(IMethodInteraction, IDispatch, "71CBCEDA-2813-4B89-A42A-5C6A45A381AF",
              IMethodInteraction_METHODS)

// ---- Channels ---------------------------------------------------------------------------------------------

#define IChannelConfiguration_METHODS(METHOD)                                                      \
    METHOD(SetParameterXML, (BSTR, document))                                                      \
    METHOD(GetParameterXML, (BSTR*, document))                                                     \
    METHOD(IsChannelProtected, (VARIANT_BOOL*, result))                                            \
    METHOD(GetChannelFlags, (std::uint32_t*, flags))                                               \
    METHOD(GetChannelId, (BSTR*, id))                                                              \
    METHOD(SetChannelId, (BSTR, id))                                                               \
    METHOD(GetChannelTag, (BSTR*, tag))                                                            \
    METHOD(SetChannelTag, (BSTR, tag))                                                             \
    METHOD(GetSupportedProtocolsXML, (BSTR*, protocols))                                           \
    METHOD(AddSupportedProtocol, (BSTR, protocolId), (BSTR, protocolName))                         \
    METHOD(Reserved1, (BSTR, first), (BSTR, second), (BSTR, third), (BSTR, fourth), (BSTR, fifth)) \
    METHOD(Reserved2, (BSTR, first), (BSTR, second))
COM_INTERFACE(IChannelConfiguration, IDispatch, "1FDCA682-BC31-4637-8A27-A7A143D008E4",
              IChannelConfiguration_METHODS)
