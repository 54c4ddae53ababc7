/*
 * Keeps key/value pairs in a map under one mutex and stores them as a count followed by the pairs.
 * Load reads the whole stream into a separate map, without the lock, and only then merges it, so a
 * stream that fails halfway leaves the store unchanged.
 */
#include "foundation/Repository.h"

#include "foundation/Exception.h"

void CRepository::SetItem(const _bstr_t& key, const _variant_t& value) {
    const std::scoped_lock guard(m_lock);
    m_items.insert_or_assign(key, value);
    m_isDirty = true;
}

_variant_t CRepository::GetItem(const _bstr_t& key) {
    const std::scoped_lock guard(m_lock);
    const auto item = m_items.find(key);
    if (item == m_items.end())
        throw CTextException(u"CRepository: Item not found");
    return item->second;
}

// Leaves the dirty flag set; ClearDirty is a separate call.
void CRepository::Save(CStreamWrapper& stream) {
    const std::scoped_lock guard(m_lock);
    stream.WriteDWORD(static_cast<DWORD>(m_items.size()));
    for (const auto& [key, value] : m_items) {
        stream.WriteString(key);
        stream.WriteVariant(value);
    }
}

void CRepository::Load(CStreamWrapper& stream) {
    AddStoredItems(ReadItems(stream));
}

CRepository::Items CRepository::GetItems() {
    const std::scoped_lock guard(m_lock);
    return m_items;
}

CRepository::Items CRepository::ReadItems(CStreamWrapper& stream) {
    Items items;
    for (DWORD count = stream.ReadDWORD(); count != 0; --count) {
        // Read in a statement of its own because the order in which arguments are evaluated is
        // unspecified, and the key comes first in the stream.
        const _bstr_t key = stream.ReadString();
        items.insert_or_assign(key, stream.ReadVariant());
    }
    return items;
}

// Merges: stored values replace those with the same key, and other items stay.
void CRepository::AddStoredItems(const Items& items) {
    const std::scoped_lock guard(m_lock);
    for (const auto& [key, value] : items)
        m_items.insert_or_assign(key, value);
    m_isDirty = false;
}

bool CRepository::IsDirty() {
    const std::scoped_lock guard(m_lock);
    return m_isDirty;
}

void CRepository::ClearDirty() {
    const std::scoped_lock guard(m_lock);
    m_isDirty = false;
}
