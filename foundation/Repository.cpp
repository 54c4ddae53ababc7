#include "foundation/Repository.h"

#include "foundation/Exception.h"

void CRepository::SetItem(const _bstr_t& key, const _variant_t& value) {
    m_items.insert_or_assign(key, value);
    m_isDirty = true;
}

_variant_t CRepository::GetItem(const _bstr_t& key) {
    const auto item = m_items.find(key);
    if (item == m_items.end())
        throw CTextException(u"CRepository: Item not found");
    return item->second;
}

void CRepository::Save(CStreamWrapper& stream) {
    stream.WriteDWORD(static_cast<DWORD>(m_items.size()));
    for (const auto& [key, value] : m_items) {
        stream.WriteString(key);
        stream.WriteVariant(value);
    }
}

void CRepository::Load(CStreamWrapper& stream) {
    for (DWORD count = stream.ReadDWORD(); count != 0; --count) {
        const _bstr_t key = stream.ReadString();
        SetItem(key, stream.ReadVariant());
    }
    ClearDirty();
}
