#pragma once

#include "DeviceModel/DataTypeTable.h"
#include "DeviceModel/IParameterDescriptionBuilder.h"
#include "foundation/XMLUtilities.h"

const OLECHAR* GetParameterKindName(std::int32_t kind);

struct CParameterState {
    bool isAvailable = true;
    bool differs = false;  // edited, but not applied
    bool hasSemanticError = false;
    _bstr_t semanticError;
};

CParameterState GetParameterState(IVirtualMemory& dataSet, CParameterBase& parameter,
                                  std::uint32_t valueAgeLimit = DEFAULT_VALUE_AGE_LIMIT);

// Holds the lock of the parameter model while it describes one parameter.
class CParameterDescriptionBuilder : public IParameterDescriptionBuilder {
public:
    void GetParameterDescription(IVirtualMemory& dataSet, std::uint32_t id, bool enabled,
                                 CXMLDocumentWriter& writer) override;
    _bstr_t GetParameterDescription(IVirtualMemory& dataSet, std::uint32_t id,
                                    std::int32_t& parameterType) override;

protected:
    // For the types that this builder knows only by name.
    virtual void AddTypeSpecificDescription(CPrimitiveParameter&, const XMLElementPtr&) {}
    virtual std::int32_t GetTypeSpecificParameterType(CPrimitiveParameter&) { return PARAMETER_OTHER; }

private:
    std::int32_t GetParameterType(CParameterBase* parameter);
    void DescribeParameter(IVirtualMemory& dataSet, CParameterBase& parameter, bool enabled,
                           CXMLDocumentWriter& writer);
    void DescribePrimitive(CPrimitiveParameter& parameter, bool isOnline, CXMLDocumentWriter& writer);
    void DescribeType(CPrimitiveParameter& parameter, CXMLDocumentWriter& writer);
};
