/*
 * Keeps the sections of a documentation in the order of adding, with FindSection as the test that
 * keeps their ids unique.
 */
#include "DeviceModel/DocumentSections.h"

#include <algorithm>

CDocumentSection* CDMDocumentation::FindSection(std::int32_t id) {
    const auto found = std::ranges::find(m_sections, id, &CDocumentSection::id);
    // Valid only until a section is added or removed.
    return found != m_sections.end() ? &*found : nullptr;
}

bool CDMDocumentation::AddSection(std::int32_t id, const _bstr_t& name) {
    if (FindSection(id) != nullptr)
        return false;
    m_sections.push_back({id, name});
    return true;
}

bool CDMDocumentation::RemoveSection(std::int32_t id) {
    return std::erase_if(m_sections, [id](const CDocumentSection& section) { return section.id == id; }) != 0;
}
