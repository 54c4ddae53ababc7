// A registered documentation: named lists of parameters.
#pragma once

#include <vector>

#include "platform/BStr.h"

struct CDocumentSection {
    std::int32_t id;
    _bstr_t name;
    std::vector<std::uint32_t> parameterIds{};  // repetitions are kept

    void RemoveParameter(std::uint32_t parameterId) { std::erase(parameterIds, parameterId); }
};

class CDMDocumentation {
public:
    static constexpr std::int32_t ROOT_SECTION = 0;

    CDMDocumentation(const _bstr_t& title, const _bstr_t& rootSectionName)
        : m_title(title), m_sections{{ROOT_SECTION, rootSectionName}} {}

    const _bstr_t& GetTitle() const { return m_title; }
    const std::vector<CDocumentSection>& GetSections() const { return m_sections; }  // in the order of adding
    CDocumentSection* FindSection(std::int32_t id);
    bool AddSection(std::int32_t id, const _bstr_t& name);  // false when the id is taken
    bool RemoveSection(std::int32_t id);

private:
    const _bstr_t m_title;
    std::vector<CDocumentSection> m_sections;
};
