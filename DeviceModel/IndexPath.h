// The way from an index array or a collection to the parameter that it stands for.
#pragma once

#include <span>

#include "platform/Types.h"

class CParameterBase;
class IVirtualMemory;

struct CIndexStep {
    std::int32_t value = -1;
    bool isReference = false;  // the value is the identifier of the parameter that holds the index
};

std::int32_t ResolveIndexValue(IVirtualMemory& memory, const CIndexStep& step);
// None when the path cannot be followed; the parameter that it ends at need not be a primitive one.
CParameterBase* ResolveIndexedParameter(IVirtualMemory& memory, std::uint32_t id,
                                        std::span<const CIndexStep> path);
