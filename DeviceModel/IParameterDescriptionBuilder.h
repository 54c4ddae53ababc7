#pragma once

#include "platform/BStr.h"

class CXMLDocumentWriter;
class IVirtualMemory;

// Writes what a user control needs to show one parameter.
class IParameterDescriptionBuilder {
public:
    virtual ~IParameterDescriptionBuilder() = default;
    // Appends one "ControlData" to the writer's current element, an empty one when there is no such
    // parameter. Never throws.
    virtual void GetParameterDescription(IVirtualMemory& dataSet, std::uint32_t id, bool enabled,
                                         CXMLDocumentWriter& writer) = 0;
    // The same as a document of its own, with the parameter's type.
    virtual _bstr_t GetParameterDescription(IVirtualMemory& dataSet, std::uint32_t id,
                                            std::int32_t& parameterType) = 0;
};
