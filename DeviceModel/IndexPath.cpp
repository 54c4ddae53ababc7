/*
 * Follows index steps from an array or a collection down to the parameter at the end. Each step is
 * first turned into a number, which then picks the member to go on from.
 */
#include "DeviceModel/IndexPath.h"

#include <limits>

#include "DeviceModel/HARTIndexArray.h"
#include "DeviceModel/PrimitiveParameter.h"

std::int32_t ResolveIndexValue(IVirtualMemory& memory, const CIndexStep& step) {
    using Index = std::numeric_limits<std::int32_t>;
    if (!step.isReference || step.value == -1)
        return step.value;
    const auto id = static_cast<std::uint32_t>(step.value);
    const double value = memory.GetPrimitiveParameter(id).GetValueWrapper().GetDouble();
    // The limits are one wider than the integer range because the cast cuts off the fraction:
    // 2147483647.5 still gives 2147483647, while 2147483648 gives -1. NaN fails both comparisons
    // and gives -1 too.
    const bool isIndex = value > Index::min() - 1.0 && value < Index::max() + 1.0;
    return isIndex ? static_cast<std::int32_t>(value) : -1;
}

CParameterBase* ResolveIndexedParameter(IVirtualMemory& memory, std::uint32_t id,
                                        std::span<const CIndexStep> path) {
    CParameterBase* parameter = memory.FindParameter(id);
    // For an unknown identifier the parameter is null, both casts fail and null is returned.
    for (const CIndexStep& step : path) {
        if (const auto* array = dynamic_cast<const CHARTIndexArray*>(parameter))
            parameter = &array->GetParameterAtIndex(ResolveIndexValue(memory, step));
        else if (const auto* collection = dynamic_cast<const CStandardCollectionParameter*>(parameter))
            parameter = collection->GetMemberParameter(ResolveIndexValue(memory, step));
        else
            break;
    }
    return parameter;
}
