/*
 * Turns configured parameters into FDT channels and registers them with the channel
 * administration. ExportChannels walks the ids and hands each a running number. ExportChannel
 * creates and configures one channel and gives it a parameter document, which is a fixed XML
 * template with its empty attributes filled in. Failures are caught per channel and come out as
 * false, not as exceptions.
 */
#include "FF/FFExportService.h"

#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/DTMBase.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// Every attribute that BuildChannelParameterDocument sets is already present here, since it
// addresses them by path. The signal type and the protection flag are not set there and stay as
// written.
constexpr const OLECHAR* CHANNEL_PARAMETERS =
    u"<?xml version='1.0'?>"
    u"<FDT xmlns='x-schema:FdtFFChannelParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
    u"xmlns:fftypes='x-schema:FdtFFDataTypesSchema.xml'>"
    u"<FDTChannelType><fdt:VersionInformation name='' vendor='' version='' date=''/></FDTChannelType>"
    u"<FDTChannel fdt:tag='' fdt:id='' protectedByChannelAssignment='0' number='0' dataType='' "
    u"fdt:signalType='output'/></FDT>";

// Enumerations are named by their width, like plain unsigned numbers. There are no names for 24
// bits, so those types take the 32-bit one: TYPE_UINT24 becomes Unsigned32. A double shares
// FloatingPoint with a float, and an unlisted type becomes "other".
const OLECHAR* GetFFDataTypeName(std::int32_t type) {
    switch (type) {
        case TYPE_UINT8:
        case TYPE_ENUM8:
        case TYPE_BIT_ENUM8:
            return u"Unsigned8";
        case TYPE_UINT16:
        case TYPE_ENUM16:
        case TYPE_BIT_ENUM16:
            return u"Unsigned16";
        case TYPE_UINT24:
        case TYPE_UINT32:
        case TYPE_ENUM24:
        case TYPE_ENUM32:
        case TYPE_BIT_ENUM24:
        case TYPE_BIT_ENUM32:
            return u"Unsigned32";
        case TYPE_INT8:
            return u"Integer8";
        case TYPE_INT16:
            return u"Integer16";
        case TYPE_INT24:
        case TYPE_INT32:
            return u"Integer32";
        case TYPE_FLOAT:
        case TYPE_DOUBLE:
            return u"FloatingPoint";
        case TYPE_OCTET_STRING:
            return u"Octet";
        case TYPE_DATE:
            return u"Date";
        case TYPE_TIME:
            return u"Time";
        case TYPE_FF_VISIBLE_STRING:
            return u"Visible";
        case TYPE_FF_TIME_VALUE:
            return u"TimeValue";
        case TYPE_BOOLEAN:
            return u"Boolean";
        default:
            return u"other";
    }
}

// A parameter named Position gives Position_Id. The same text serves as the channel's id, its tag
// and its key in the administration.
_bstr_t GetChannelId(const CPrimitiveParameter& parameter) {
    return parameter.GetName() + u"_Id";
}

}  // namespace

bool CFFExportService::ExportChannels() {
    // The number is used up even when the export fails. With three ids of which the second fails,
    // the first gets 1, the second uses 2 and the third is not tried; the next call starts again
    // at the first id with 3.
    for (const std::uint32_t id : m_channelParameterIds) {
        if (!ExportChannel(id, ++m_exportedChannels))
            return false;
    }
    return !m_channelParameterIds.empty();
}

bool CFFExportService::ExportChannel(std::uint32_t parameterId, std::uint32_t number) {
    const CBaseException failure = CatchFailure("CFFExportService::ExportChannel", [&] {
        CPrimitiveParameter& parameter =
            m_parameters.GetCurrentVirtualMemory().GetPrimitiveParameter(parameterId);
        const _bstr_t channelId = GetChannelId(parameter);
        // The channel keeps its settings in the data set of the DTM that owns it.
        const ComPtr<IFdtChannel> channel =
            m_channels.CreateChannel({CHANNEL_PROCESS_VALUE, dynamic_cast<CDTMBase*>(&m_channels)});
        // The settings are made through a separate interface of the channel; a failure code from
        // any of these calls becomes an exception and ends the export of this channel.
        const auto configuration = channel.Query<IChannelConfiguration>();
        ThrowIfFailed(Tell(*configuration, &IChannelConfiguration::SetChannelId, channelId));
        ThrowIfFailed(Tell(*configuration, &IChannelConfiguration::AddSupportedProtocol,
                           _bstr_t(u"036D1691-387B-11D4-86E1-00E0987270B9"), _bstr_t(u"FF H1")));
        ThrowIfFailed(Tell(*configuration, &IChannelConfiguration::SetParameterXML,
                           BuildChannelParameterDocument(parameter, number)));
        // Comes last, so that a channel whose configuration failed is not added.
        m_channels.AddChannel(channelId, channel);
    });
    return !failure.IsSet();
}

_bstr_t CFFExportService::BuildChannelParameterDocument(CPrimitiveParameter& parameter,
                                                        std::uint32_t number) {
    const XMLDocumentPtr document =
        GetXMLLoader().LoadFromString(CHANNEL_PARAMETERS, false, g_nullNamespaceManager);
    const auto set = [&](const OLECHAR* path, const _bstr_t& value) {
        CXMLUtilities::SetNodeValue(document, path, value);
    };
    set(u"/FDT/FDTChannelType/fdt:VersionInformation/@vendor", m_deviceType.GetVerInfo_Vendor());
    set(u"/FDT/FDTChannelType/fdt:VersionInformation/@version", m_deviceType.GetVerInfo_Version());
    set(u"/FDT/FDTChannelType/fdt:VersionInformation/@date", m_deviceType.GetVerInfo_Date(false));
    set(u"/FDT/FDTChannelType/fdt:VersionInformation/@name", parameter.GetName());
    set(u"/FDT/FDTChannel/@fdt:id", GetChannelId(parameter));
    set(u"/FDT/FDTChannel/@fdt:tag", GetChannelId(parameter));
    set(u"/FDT/FDTChannel/@number", CConversions::to_string(number));
    set(u"/FDT/FDTChannel/@dataType", GetFFDataTypeName(parameter.GetTypeCode()));
    return document->xml();
}
