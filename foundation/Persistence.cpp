#include "foundation/Persistence.h"

void CStringObject::ReadFromXML(const _bstr_t& text) {
    m_value = text;
    m_isModified = false;
}

void CStringObject::SetValue(const _bstr_t& value) {
    if (value == m_value)
        return;
    m_value = value;
    m_isModified = true;
}
