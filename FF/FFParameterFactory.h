// The parameter factory with the value types of the fieldbus.
#pragma once

#include "DeviceModel/ParameterFactory.h"
#include "FF/FFParameters.h"
#include "FF/FFValueArray.h"

class CFFParameterFactory : public CParameterFactory {
public:
    using CParameterFactory::CParameterFactory;

    CStringParameter* CreateStringParameter(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode,
                                            std::uint32_t size);
    // None of these enters a name in the name lookup.
    CFFValueArray* CreateValueArrayParameter(std::uint32_t id, const _bstr_t& name,
                                             std::uint32_t elementParameterId, std::uint16_t elementCount);
    CFFTimeValueParameter* CreateTimeValueParameter(std::uint32_t id, const _bstr_t& name);
    CFmsBooleanParameter* CreateFmsBooleanParameter(std::uint32_t id, const _bstr_t& name);
};
