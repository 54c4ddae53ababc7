#include "DeviceModel/ParameterFactory.h"

#include "DeviceModel/DataTypeTable.h"

namespace {

template <class Family>
constexpr ParameterType FAMILY_TYPE = PARAMETER_UNSPECIFIED;
template <>
constexpr ParameterType FAMILY_TYPE<CNumericParameter> = PARAMETER_NUMBER;
template <>
constexpr ParameterType FAMILY_TYPE<CEnumParameter> = PARAMETER_LIST;
template <>
constexpr ParameterType FAMILY_TYPE<CBitEnumParameter> = PARAMETER_BIT_LIST;
template <>
constexpr ParameterType FAMILY_TYPE<CStringParameter> = PARAMETER_TEXT;

}  // namespace

template <class Family>
Family* CParameterFactory::Create(std::uint32_t id, const _bstr_t& name, std::int32_t typeCode,
                                  std::uint32_t size) {
    // Another family's parameter must not even be constructed: it would reserve bytes for its value.
    const CDataTypeInfo& type = GetDataTypeInfo(typeCode);
    if (type.maker == nullptr || type.parameterType != FAMILY_TYPE<Family>)
        return nullptr;
    std::unique_ptr<CPrimitiveParameter> parameter = type.maker(m_memory, id, name, size);
    return static_cast<Family*>(AddParameter(std::move(parameter)));
}

void CParameterFactory::RegisterName(std::uint32_t id, const _bstr_t& name) {
    if (m_services != nullptr)
        m_services->GetNameLookup().AddName(id, name);
}

CNumericParameter* CParameterFactory::CreateNumericParameter(std::uint32_t id, const _bstr_t& name,
                                                             std::int32_t typeCode) {
    auto* parameter =
        Create<CNumericParameter>(id, name, typeCode == TYPE_UINT8_ALIAS ? TYPE_UINT8 : typeCode);
    if (parameter == nullptr)
        return nullptr;
    const CNumericType& type = GetNumericType(parameter->GetTypeCode());
    if (!type.IsFloatingPoint())
        parameter->SetDisplayFormat(type.IsSigned() ? u"%d" : u"%u");
    if (!name.empty())
        RegisterName(id, name);
    return parameter;
}

CNumericParameter* CParameterFactory::CreateNumericParameterWithRange(std::uint32_t id, const _bstr_t& name,
                                                                      std::int32_t typeCode, double minimum,
                                                                      double maximum) {
    CNumericParameter* const parameter = CreateNumericParameter(id, name, typeCode);
    if (parameter != nullptr)
        parameter->AddRange(minimum, maximum);
    return parameter;
}

CNumericParameter* CParameterFactory::CreateNumericParameterWithFactor(std::uint32_t id, const _bstr_t& name,
                                                                       std::int32_t typeCode, double minimum,
                                                                       double maximum, double factor) {
    CNumericParameter* const parameter =
        CreateNumericParameterWithRange(id, name, typeCode, minimum, maximum);
    if (parameter != nullptr)
        parameter->SetFactor(factor);
    return parameter;
}

CNumericParameter* CParameterFactory::CreateNumericParameterWithDefault(std::uint32_t id, const _bstr_t& name,
                                                                        std::int32_t typeCode, double minimum,
                                                                        double maximum, double factor,
                                                                        double defaultValue) {
    CNumericParameter* const parameter =
        CreateNumericParameterWithFactor(id, name, typeCode, minimum, maximum, factor);
    if (parameter == nullptr)
        return nullptr;
    parameter->SetDefaultValue(defaultValue);
    parameter->ApplyDefaultValue();
    return parameter;
}

CEnumParameter* CParameterFactory::CreateEnumParameter(std::uint32_t id, const _bstr_t& name,
                                                       std::int32_t typeCode) {
    auto* parameter = Create<CEnumParameter>(id, name, typeCode);
    if (parameter != nullptr)
        RegisterName(id, name);
    return parameter;
}

CBitEnumParameter* CParameterFactory::CreateBitEnumParameter(std::uint32_t id, const _bstr_t& name,
                                                             std::int32_t typeCode) {
    auto* parameter = Create<CBitEnumParameter>(id, name, typeCode);
    if (parameter != nullptr)
        RegisterName(id, name);
    return parameter;
}

CStringParameter* CParameterFactory::CreateStringParameter(std::uint32_t id, const _bstr_t& name,
                                                           std::int32_t typeCode, std::uint32_t size) {
    auto* parameter = Create<CStringParameter>(id, name, typeCode, size);
    if (parameter == nullptr)
        return nullptr;
    parameter->ApplyDefaultValue();
    if (typeCode != TYPE_OCTET_STRING)
        RegisterName(id, name);
    return parameter;
}

CTimeParameter* CParameterFactory::CreateTimeParameter(std::uint32_t id, const _bstr_t& name,
                                                       std::int32_t timeForm) {
    CTimeParameter* const parameter =
        AddParameter(std::make_unique<CTimeParameter>(m_memory, id, name, timeForm));
    parameter->ApplyDefaultValue();
    RegisterName(id, name);
    return parameter;
}

CImageParameter* CParameterFactory::CreateImageParameter(std::uint32_t id, const _bstr_t& name,
                                                         const _bstr_t& imagePath) {
    auto parameter = std::make_unique<CImageParameter>(m_memory, id, name);
    parameter->SetImagePath(imagePath);
    CImageParameter* const added = AddParameter(std::move(parameter));
    RegisterName(id, name);
    return added;
}
