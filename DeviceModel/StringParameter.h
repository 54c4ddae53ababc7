// Runs of bytes of a fixed size that are shown as text.
#pragma once

#include "DeviceModel/PrimitiveParameter.h"

// How bytes and text belong together, and which texts may be entered.
struct CStringType {
    DataType code;
    std::uint32_t (*getSize)(std::uint32_t declaredLength);  // in bytes; throws for an impossible length
    _bstr_t (*decode)(std::span<const std::uint8_t> bytes);
    // As many bytes as the size says; throws for a text that cannot be stored.
    std::vector<std::uint8_t> (*encode)(const _bstr_t& text, std::uint32_t size);
    bool notifiesChanges;

    bool isHexText;  // two digits for each byte, no fewer
    bool (*isAllowed)(OLECHAR character);
    const OLECHAR* refusalKey;
    _bstr_t (*normalise)(const _bstr_t& entered);  // null when texts are taken as entered
    const char* defaultRefusal;                    // null when every default text is taken
};

class CStringValueWrapper : public CValueWrapper {
public:
    CStringValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, const CStringType& type,
                        std::uint32_t declaredLength)
        : CValueWrapper(memory, parameterId, type.code, type.getSize(declaredLength)), m_stringType(type) {}

    _bstr_t GetValueAsText() const override;
    // Nothing happens when the text is that of the value already.
    void SetValueFromText(const _bstr_t& text) override;

private:
    const CStringType& m_stringType;
};

class CStringParameter : public CPrimitiveParameter {
public:
    // Characters, bits or bytes, as the type counts.
    std::uint32_t GetDeclaredLength() const { return m_declaredLength; }
    // Throws std::invalid_argument for a text that the type refuses.
    void SetDefaultValue(const _bstr_t& text);
    const _bstr_t& GetDefaultValue() const { return m_defaultText; }
    void ApplyDefaultValue() override;
    _bstr_t GetEngineeringValue() override { return GetValueWrapper().GetValueAsText(); }
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

protected:
    // Throws, and reserves nothing, for an impossible length.
    CStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name, const CStringType& type,
                     std::uint32_t declaredLength);

private:
    bool CheckText(const _bstr_t& text, _bstr_t& error) const;

    const CStringType& m_stringType;
    const std::uint32_t m_declaredLength;
    _bstr_t m_defaultText;
};

// Four characters in three bytes. The length must be a multiple of 4.
class CStringPackedAsciiParameter : public CStringParameter {
public:
    CStringPackedAsciiParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                std::uint32_t length);
};

class CStringAsciiParameter : public CStringParameter {
public:
    CStringAsciiParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                          std::uint32_t length);
};

// Hexadecimal digits behind "0x".
class CStringBitStringParameter : public CStringParameter {
public:
    CStringBitStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                              std::uint32_t bits);
};

// Hexadecimal digits.
class COctetStringParameter : public CStringParameter {
public:
    COctetStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                          std::uint32_t length);
};
