// What every parameter has: identity, texts and flags.
#pragma once

#include <vector>

#include "DeviceModel/IVirtualMemory.h"
#include "DeviceModel/ParameterInterfaces.h"

// Fields that still change after the start-up are atomic or are read and written under the memory's lock:
// values arrive on one thread while another one describes them.
class CParameterBase : public ITransmittable, public IRuntimeEvaluation, public IDisplayable {
public:
    CParameterBase(ParameterKind kind, IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name)
        : m_memory(memory), m_id(id), m_name(name), m_kind(kind) {}
    CParameterBase(const CParameterBase&) = delete;
    CParameterBase& operator=(const CParameterBase&) = delete;

    ParameterKind GetKind() const { return m_kind; }
    std::uint32_t GetId() const { return m_id; }
    const _bstr_t& GetName() const { return m_name; }
    IVirtualMemory& GetMemory() const { return m_memory; }

    // Text keys, not translated.
    _bstr_t GetLabel() const override { return m_label; }
    _bstr_t GetHelp() const override { return m_help; }
    void SetLabel(const _bstr_t& key) { ChangeAttribute(m_label, key); }
    void SetHelp(const _bstr_t& key) { ChangeAttribute(m_help, key); }

    bool IsDeviceParameter() const { return m_isDeviceParameter; }
    void SetIsDeviceParameter(bool value) { m_isDeviceParameter = value; }
    // The value of such a parameter never reaches a log or a printed document.
    bool IsUserPasswordParameter() const { return m_isUserPasswordParameter; }
    void SetIsUserPasswordParameter(bool value) { m_isUserPasswordParameter = value; }

    // The values of the device from which the DTM derives this one. Whoever is told of one of them is told of
    // this one, too.
    const std::vector<CPrimitiveParameter*>& GetSources() const { return m_sources; }
    void AddSource(CPrimitiveParameter& source);

protected:
    template <class Field, class Value>
    void ChangeAttribute(Field& field, const Value& value) {
        {
            CAutoLock lock(&m_memory.GetLock());
            if (field == value)
                return;
            field = value;
        }
        m_memory.AttributeChanged(m_id);
    }

    IVirtualMemory& m_memory;

private:
    const std::uint32_t m_id;
    const _bstr_t m_name;
    const ParameterKind m_kind;
    bool m_isDeviceParameter = true;
    bool m_isUserPasswordParameter = false;
    _bstr_t m_label;
    _bstr_t m_help;
    std::vector<CPrimitiveParameter*> m_sources;
};
