// Parameters that lead to others: by index, or by member number.
#pragma once

#include <map>

#include "DeviceModel/IndexPath.h"
#include "DeviceModel/ValuelessParameter.h"

struct ArrayElement {
    std::int32_t index = 0;
    std::uint32_t parameterId = 0;
    std::int32_t kind = KIND_PRIMITIVE;
    CIndexStep next{};  // into the nested array or collection
};

struct Member {
    std::uint32_t parameterId = 0;
    std::int32_t kind = KIND_PRIMITIVE;
    CIndexStep next{};
    std::vector<CIndexStep> path{};
};

class CHARTIndexArray : public CValuelessParameter {
public:
    CHARTIndexArray(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CValuelessParameter(KIND_INDEX_ARRAY, memory, id, name) {}

    void AddElement(const ArrayElement& element) { m_elements.push_back(element); }
    // The first element with the index decides; one that is missing throws.
    CParameterBase& GetParameterAtIndex(std::int32_t index) const;

private:
    std::vector<ArrayElement> m_elements;
};

class CStandardCollectionParameter : public CValuelessParameter {
public:
    CStandardCollectionParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : CValuelessParameter(KIND_COLLECTION, memory, id, name) {}

    void AddMember(std::int32_t number, const Member& member) { m_members.emplace(number, member); }
    // An unknown number throws; the parameter of a known one may be missing.
    CParameterBase* GetMemberParameter(std::int32_t number) const;

private:
    std::map<std::int32_t, Member> m_members;
};
