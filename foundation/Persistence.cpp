/*
 * Guards a text and its modified flag with one mutex, so that both change together.
 */
#include "foundation/Persistence.h"

void CStringObject::ReadFromXML(const _bstr_t& text) {
    const std::scoped_lock lock(m_lock);
    m_value = text;
    // What was just read is what is stored, so nothing needs saving.
    m_isModified = false;
}

_bstr_t CStringObject::WriteToXML() {
    const std::scoped_lock lock(m_lock);
    return m_value;
}

bool CStringObject::IsModified() {
    const std::scoped_lock lock(m_lock);
    return m_isModified;
}

void CStringObject::ResetModified() {
    const std::scoped_lock lock(m_lock);
    m_isModified = false;
}

void CStringObject::SetValue(const _bstr_t& value) {
    const std::scoped_lock lock(m_lock);
    // Setting an equal text must not mark the object as modified.
    if (value == m_value)
        return;
    m_value = value;
    m_isModified = true;
}
