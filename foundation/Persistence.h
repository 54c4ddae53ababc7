// Objects that are stored as texts.
#pragma once

#include <mutex>

#include "platform/BStr.h"

class IPersistence {
public:
    virtual ~IPersistence() = default;
    virtual void ReadFromXML(const _bstr_t& text) = 0;
    virtual _bstr_t WriteToXML() = 0;
    virtual bool IsModified() = 0;
    virtual void ResetModified() = 0;
};

// Its text may be read on one thread while another one replaces it.
class CStringObject : public IPersistence {
public:
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override;
    bool IsModified() override;
    void ResetModified() override;
    void SetValue(const _bstr_t& value);

private:
    std::mutex m_lock;
    _bstr_t m_value;
    bool m_isModified = true;
};
