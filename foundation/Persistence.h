// Objects that are stored as texts.
#pragma once

#include "platform/BStr.h"

class IPersistence {
public:
    virtual ~IPersistence() = default;
    virtual void ReadFromXML(const _bstr_t& text) = 0;
    virtual _bstr_t WriteToXML() = 0;
    virtual bool IsModified() = 0;
    virtual void ResetModified() = 0;
};

class CStringObject : public IPersistence {
public:
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override { return m_value; }
    bool IsModified() override { return m_isModified; }
    void ResetModified() override { m_isModified = false; }
    void SetValue(const _bstr_t& value);

private:
    _bstr_t m_value;
    bool m_isModified = true;
};
