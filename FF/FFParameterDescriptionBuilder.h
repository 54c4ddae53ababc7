// Describes to user controls what only the value types of the fieldbus have.
#pragma once

#include "DeviceModel/ParameterDescriptionBuilder.h"

class CFFParameterDescriptionBuilder : public CParameterDescriptionBuilder {
protected:
    // The length of a text, and the elements of an array.
    void AddTypeSpecificDescription(CPrimitiveParameter& parameter, const XMLElementPtr& element) override;
    std::int32_t GetTypeSpecificParameterType(CPrimitiveParameter& parameter) override;
};
