#include "DeviceModel/HARTIndexArray.h"

#include <algorithm>

#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"

namespace {

// The parameter itself when the step says that the way ends here.
CParameterBase* FollowStep(IVirtualMemory& memory, CParameterBase* parameter, std::int32_t kind,
                           const CIndexStep& next) {
    const std::int32_t index = ResolveIndexValue(memory, next);
    if (index == -1)
        return parameter;
    if (kind == KIND_INDEX_ARRAY)
        return &dynamic_cast<const CHARTIndexArray&>(*parameter).GetParameterAtIndex(index);
    return dynamic_cast<const CStandardCollectionParameter&>(*parameter).GetMemberParameter(index);
}

}  // namespace

CParameterBase& CHARTIndexArray::GetParameterAtIndex(std::int32_t index) const {
    const auto element = std::ranges::find(m_elements, index, &ArrayElement::index);
    CParameterBase* parameter =
        element != m_elements.end() ? m_memory.FindParameter(element->parameterId) : nullptr;
    if (parameter != nullptr && element->kind != KIND_PRIMITIVE)
        parameter = FollowStep(m_memory, parameter, element->kind, element->next);
    if (parameter != nullptr)
        return *parameter;
    throw CBaseException(CLocation("CHARTIndexArray::GetParameterAtIndex", __FILE__, 159),
                         Translate(u"COLLECTION_PARAMETER_NOT_FOUND"), {});
}

CParameterBase* CStandardCollectionParameter::GetMemberParameter(std::int32_t number) const {
    const auto entry = m_members.find(number);
    if (entry == m_members.end())
        throw CTextException(Translate(u"COLLECTION_PARAMETER_NOT_FOUND"));

    const Member& member = entry->second;
    CParameterBase* const parameter = m_memory.FindParameter(member.parameterId);
    if (member.kind == KIND_PRIMITIVE)
        return parameter;
    if (parameter == nullptr)
        throw CTextException(Translate(u"COLLECTION_PARAMETER_NOT_FOUND"));
    if (member.kind != KIND_INDEX_ARRAY)
        return FollowStep(m_memory, parameter, member.kind, member.next);
    if (!member.path.empty())
        return ResolveIndexedParameter(m_memory, member.parameterId, member.path);
    // Unlike elsewhere, index -1 does not end the way here: an array has no such element.
    return &dynamic_cast<const CHARTIndexArray&>(*parameter)
                .GetParameterAtIndex(ResolveIndexValue(m_memory, member.next));
}
