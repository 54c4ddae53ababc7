// The requests to the communication component as FDT documents.
#pragma once

#include <initializer_list>

#include "FF/FFRecords.h"

// Every document is a template whose empty attributes are filled in, or taken away when they are optional and
// have no value. An attribute is selected by its written name, which occurs once.
namespace RequestDocuments {

#define FF_DOCUMENT(namespaces, content) \
    u"<?xml version=\"1.0\"?>\t\t<FDT "  \
    u"xmlns=\"x-schema:FdtFFH1CommunicationSchema.xml\"" namespaces u">\t\t" content u"\t\t</FDT>"
#define FF_TYPES u" xmlns:fftypes=\"x-schema:FdtFFDataTypesSchema.xml\""
#define FF_FDT u" xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\""
#define FF_FMS u" xmlns:fms=\"x-schema:FdtFFFmsSchema.xml\""
#define FF_ADDRESS u"<fftypes:DataLinkAddress linkId=\"\" nodeId=\"\" selector=\"\"/>"
#define FF_INDEX u"<fms:AccessSpecificationVar><fftypes:Index fdt:index=\"\"/></fms:AccessSpecificationVar>"
#define FF_SUBINDEX u"<fftypes:SubIndex subIndex=\"\"/>"
#define FF_DATA u"<fdt:CommunicationData byteArray=\"\"/>"
// An element with the communication reference as its first attribute.
#define FF_REQUEST(element, attributes, content) \
    u"<" element u" fftypes:communicationReference=\"\"" attributes u">" content u"</" element u">"

inline constexpr const OLECHAR* CONNECT = FF_DOCUMENT(u"", u"<ConnectRequest/>");
inline constexpr const OLECHAR* DISCONNECT =
    FF_DOCUMENT(FF_TYPES, FF_REQUEST(u"DisconnectRequest", u"", u""));
inline constexpr const OLECHAR* ABORT = FF_DOCUMENT(FF_TYPES, FF_REQUEST(u"Abort", u"", u""));
inline constexpr const OLECHAR* SM_IDENTIFY =
    FF_DOCUMENT(FF_FMS FF_FDT FF_TYPES, FF_REQUEST(u"SmIdentifyRequest", u"", FF_ADDRESS));
inline constexpr const OLECHAR* SM_FIND_PHYSICAL_DEVICE = FF_DOCUMENT(
    FF_TYPES FF_FDT, FF_REQUEST(u"SmFindTagQuery", u"", FF_ADDRESS u"<SmQueryPhysicalDevice fdt:tag=\"\"/>"));
inline constexpr const OLECHAR* SM_FIND_VFD = FF_DOCUMENT(
    FF_TYPES FF_FDT,
    FF_REQUEST(u"SmFindTagQuery", u"", FF_ADDRESS u"<SmQueryVFD fdt:tag=\"\" fftypes:vfdTag=\"\"/>"));
inline constexpr const OLECHAR* SM_FIND_FB =
    FF_DOCUMENT(FF_TYPES FF_FDT,
                FF_REQUEST(u"SmFindTagQuery", u"", FF_ADDRESS u"<SmQueryFB fdt:tag=\"\" elementID=\"\"/>"));
inline constexpr const OLECHAR* FMS_INITIATE =
    FF_DOCUMENT(FF_FDT FF_TYPES FF_FMS,
                u"<fms:FmsInitiateRequest connectOption=\"\" fftypes:communicationReference=\"\" "
                u"fdt:tag=\"\" versionOdCalling=\"\" profileNumberCalling=\"\" "
                u"accessProtectionSupportedCalling=\"\" "
                u"passwordAndAccessGroupsCallingAvailable="
                u"\"\">" FF_ADDRESS u"<fftypes:VfdTag vfdTag=\"\"/></fms:FmsInitiateRequest>");
inline constexpr const OLECHAR* FMS_ABORT = FF_DOCUMENT(
    FF_TYPES FF_FMS,
    FF_REQUEST(u"fms:FmsAbortRequest", u" abortIdentifier=\"\" abortReason=\"\" abortDetail=\"\"", u""));
inline constexpr const OLECHAR* FMS_STATUS =
    FF_DOCUMENT(FF_TYPES FF_FMS, FF_REQUEST(u"fms:FmsStatusRequest", u"", u""));
inline constexpr const OLECHAR* FMS_IDENTIFY =
    FF_DOCUMENT(FF_TYPES FF_FMS, FF_REQUEST(u"fms:FmsIdentifyRequest", u"", u""));
inline constexpr const OLECHAR* FMS_READ =
    FF_DOCUMENT(FF_TYPES FF_FDT FF_FMS, FF_REQUEST(u"fms:FmsReadRequest", u"", FF_INDEX));
inline constexpr const OLECHAR* FMS_READ_ELEMENT =
    FF_DOCUMENT(FF_TYPES FF_FDT FF_FMS, FF_REQUEST(u"fms:FmsReadRequest", u"", FF_INDEX FF_SUBINDEX));
inline constexpr const OLECHAR* FMS_WRITE =
    FF_DOCUMENT(FF_TYPES FF_FDT FF_FMS, FF_REQUEST(u"fms:FmsWriteRequest", u"", FF_INDEX FF_DATA));
inline constexpr const OLECHAR* FMS_WRITE_ELEMENT = FF_DOCUMENT(
    FF_TYPES FF_FDT FF_FMS, FF_REQUEST(u"fms:FmsWriteRequest", u"", FF_INDEX FF_SUBINDEX FF_DATA));
#define FF_GET_OD(object)                                                                 \
    FF_DOCUMENT(FF_TYPES FF_FDT FF_FMS,                                                   \
                FF_REQUEST(u"fms:FmsGetOdRequest", u" allAttributes=\"\" startFlag=\"\"", \
                           u"<fms:AccessSpecificationOd><" object u"/></fms:AccessSpecificationOd>"))
inline constexpr const OLECHAR* FMS_GET_OD = FF_GET_OD(u"fftypes:Index fdt:index=\"\"");
inline constexpr const OLECHAR* FMS_GET_OD_FROM = FF_GET_OD(u"fms:StartIndex fdt:index=\"\"");
// By the kind of the name.
inline constexpr const OLECHAR* FMS_GET_OD_BY_NAME[] = {
    FF_GET_OD(u"fms:VariableName fdt:name=\"\""), FF_GET_OD(u"fms:VariableListName fdt:name=\"\""),
    FF_GET_OD(u"fms:DomainName fdt:name=\"\""),   FF_GET_OD(u"fms:EventName fdt:name=\"\""),
    FF_GET_OD(u"fms:PiName fdt:name=\"\""),
};

#undef FF_GET_OD
#undef FF_REQUEST
#undef FF_DATA
#undef FF_SUBINDEX
#undef FF_INDEX
#undef FF_ADDRESS
#undef FF_FMS
#undef FF_FDT
#undef FF_TYPES
#undef FF_DOCUMENT

}  // namespace RequestDocuments

// The reference is that of the channel for System Management and for the channel itself, and that of the
// connection to the virtual field device for everything after its initiation.
class CFFH1XMLBuilder {
public:
    static _bstr_t ConnectRequest() { return RequestDocuments::CONNECT; }
    static _bstr_t DisconnectRequest(const _bstr_t& reference);
    static _bstr_t Abort(const _bstr_t& reference);
    static _bstr_t SmIdentifyRequest(const _bstr_t& reference, const CDataLinkAddress& address);
    static _bstr_t SmFindTagQuery(const _bstr_t& reference, const CDataLinkAddress& address,
                                  const CSmQuery& query);

    static _bstr_t FmsInitiate(const CFmsInitiateRequest& request);
    static _bstr_t FmsAbort(const _bstr_t& reference, const CFmsAbortReason& reason = {});
    static _bstr_t FmsStatus(const _bstr_t& reference);
    static _bstr_t FmsIdentify(const _bstr_t& reference);
    static _bstr_t FmsRead(const _bstr_t& reference, const CFmsObject& object);
    static _bstr_t FmsWrite(const _bstr_t& reference, const CFmsObject& object, const _bstr_t& bytes);
    static _bstr_t FmsGetOd(const _bstr_t& reference, const CFmsGetOdRequest& request);

private:
    struct Value {
        const OLECHAR* attribute;  // as written
        std::optional<_bstr_t> text;
    };
    static _bstr_t Fill(const OLECHAR* document, std::initializer_list<Value> values,
                        const std::optional<CDataLinkAddress>& address = {});
};
