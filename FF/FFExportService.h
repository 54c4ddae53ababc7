// Parameters that the frame may use as channels of the device, beside those that it may use as variables.
#pragma once

#include "DeviceModel/ExportServiceBase.h"
#include "fdt/IChannelAdministration.h"

class CDeviceType;

class CFFExportService : public CExportServiceBase {
public:
    // The actuator has no channels of its own, so the list is empty.
    CFFExportService(ICommonServices& services, IParameters& parameters, IChannelAdministration& channels,
                     CDeviceType& deviceType, std::vector<std::uint32_t> channelParameterIds = {})
        : CExportServiceBase(services, parameters),
          m_channels(channels),
          m_deviceType(deviceType),
          m_channelParameterIds(std::move(channelParameterIds)) {}

    // Stops at the first parameter that cannot become a channel; false then, and when there is none.
    bool ExportChannels();

private:
    bool ExportChannel(std::uint32_t parameterId, std::uint32_t number);
    _bstr_t BuildChannelParameterDocument(CPrimitiveParameter& parameter, std::uint32_t number);

    IChannelAdministration& m_channels;
    CDeviceType& m_deviceType;
    const std::vector<std::uint32_t> m_channelParameterIds;
    std::uint32_t m_exportedChannels = 0;  // numbers the channels, also over several exports
};
