#include "DeviceModel/Parameters.h"

#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"

namespace {

// The innermost selection of this thread; those around it follow through m_outer.
thread_local CDataSetSelection* t_selection = nullptr;

[[noreturn]] void RefuseDataSet() {
    throw CTextException(Translate(u"UNKNOWN_VIRTUAL_MEMORY"));
}

}  // namespace

CDataSetSelection::CDataSetSelection(IParameters& parameters, std::int32_t kind)
    : m_parameters(parameters), m_memory(parameters.GetVirtualMemory(kind)), m_outer(t_selection) {
    t_selection = this;
}

CDataSetSelection::~CDataSetSelection() {
    t_selection = m_outer;
}

IVirtualMemory* CDataSetSelection::Find(const IParameters& parameters) {
    for (const CDataSetSelection* selection = t_selection; selection != nullptr;
         selection = selection->m_outer) {
        if (&selection->m_parameters == &parameters)
            return &selection->m_memory;
    }
    return nullptr;
}

bool CParameters::AddVirtualMemory(IVirtualMemory& memory, std::int32_t kind) {
    if (!m_memories.emplace(kind, &memory).second)
        return false;
    memory.SetOwner(this);
    memory.SetDataSetKind(kind);
    return true;
}

IVirtualMemory& CParameters::GetVirtualMemory(std::int32_t kind) {
    const auto entry = m_memories.find(kind);
    if (entry == m_memories.end())
        RefuseDataSet();
    return *entry->second;
}

IVirtualMemory& CParameters::GetCurrentVirtualMemory() {
    if (IVirtualMemory* const selected = CDataSetSelection::Find(*this))
        return *selected;
    if (m_selected == nullptr)
        RefuseDataSet();
    return *m_selected;
}

bool CParameters::IsVirtualMemoryModified(std::int32_t kind) {
    CAutoLock lock(&m_lock);
    return GetVirtualMemory(kind).GetBufferAdministration().IsModified();
}
