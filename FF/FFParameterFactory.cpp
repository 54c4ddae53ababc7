#include "FF/FFParameterFactory.h"

CStringParameter* CFFParameterFactory::CreateStringParameter(std::uint32_t id, const _bstr_t& name,
                                                             std::int32_t typeCode, std::uint32_t size) {
    if (typeCode != TYPE_FF_VISIBLE_STRING)
        return CParameterFactory::CreateStringParameter(id, name, typeCode, size);
    auto* parameter = AddParameter(std::make_unique<CStringFFVisibleParameter>(m_memory, id, name, size));
    parameter->ApplyDefaultValue();
    return parameter;
}

CFFValueArray* CFFParameterFactory::CreateValueArrayParameter(std::uint32_t id, const _bstr_t& name,
                                                              std::uint32_t elementParameterId,
                                                              std::uint16_t elementCount) {
    return AddParameter(
        std::make_unique<CFFValueArray>(m_memory, id, name, elementParameterId, elementCount));
}

CFFTimeValueParameter* CFFParameterFactory::CreateTimeValueParameter(std::uint32_t id, const _bstr_t& name) {
    return AddParameter(std::make_unique<CFFTimeValueParameter>(m_memory, id, name));
}

CFmsBooleanParameter* CFFParameterFactory::CreateFmsBooleanParameter(std::uint32_t id, const _bstr_t& name) {
    return AddParameter(std::make_unique<CFmsBooleanParameter>(m_memory, id, name));
}
