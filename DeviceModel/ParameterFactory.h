// Creates parameters by type code for the generated tables.
#pragma once

#include "DeviceModel/BitEnumParameter.h"
#include "DeviceModel/CommonServices.h"
#include "DeviceModel/EnumParameter.h"
#include "DeviceModel/ImageParameter.h"
#include "DeviceModel/NumericParameter.h"
#include "DeviceModel/StringParameter.h"
#include "DeviceModel/TimeParameter.h"

// Every new parameter belongs to the data set. A type code that a creator does not know creates nothing and
// answers none.
class CParameterFactory {
public:
    // With common services, names are entered in the name lookup.
    CParameterFactory(IVirtualMemory& memory, ICommonServices* services)
        : m_memory(memory), m_services(services) {}

    CNumericParameter* CreateNumericParameter(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode);
    CNumericParameter* CreateNumericParameterWithRange(std::uint32_t id, const _bstr_t& name,
                                                       std::int32_t typeCode, double minimum, double maximum);
    CNumericParameter* CreateNumericParameterWithFactor(std::uint32_t id, const _bstr_t& name,
                                                        std::int32_t typeCode, double minimum, double maximum,
                                                        double factor);
    // Starts with the default as its value, unless that is out of range.
    CNumericParameter* CreateNumericParameterWithDefault(std::uint32_t id, const _bstr_t& name,
                                                         std::int32_t typeCode, double minimum,
                                                         double maximum, double factor, double defaultValue);
    CEnumParameter* CreateEnumParameter(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode);
    CBitEnumParameter* CreateBitEnumParameter(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode);
    CStringParameter* CreateStringParameter(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode,
                                            std::uint32_t size);
    CTimeParameter* CreateTimeParameter(std::uint32_t id, const _bstr_t& name, std::int32_t timeForm);
    CImageParameter* CreateImageParameter(std::uint32_t id, const _bstr_t& name, const _bstr_t& imagePath);

protected:
    template <class Parameter>
    Parameter* AddParameter(std::unique_ptr<Parameter> parameter) {
        Parameter* const added = parameter.get();
        m_memory.AddParameter(std::move(parameter));
        return added;
    }

    IVirtualMemory& m_memory;

private:
    template <class Family>
    Family* Create(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode, std::uint32_t size = 0);
    void RegisterName(std::uint32_t id, const _bstr_t& name);

    ICommonServices* m_services;
};
