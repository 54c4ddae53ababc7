// Runs of bytes of a fixed size that are shown as text.
#pragma once

#include "DeviceModel/PrimitiveParameter.h"

// A derived wrapper only says how bytes and text belong together.
class CStringValueWrapper : public CValueWrapper {
public:
    using CValueWrapper::CValueWrapper;

    _bstr_t GetValueAsText() const override;
    // Nothing happens when the text is that of the value already.
    void SetValueFromText(const _bstr_t& text) override;

protected:
    virtual _bstr_t Decode(std::span<const std::uint8_t> bytes) const = 0;
    // Exactly GetSize bytes; throws for a text that cannot be stored.
    virtual std::vector<std::uint8_t> Encode(const _bstr_t& text) const = 0;
    virtual bool NotifiesChanges() const { return true; }
};

class CStringParameter : public CPrimitiveParameter {
public:
    // Characters, bits or bytes, as the type counts.
    std::uint32_t GetDeclaredLength() const { return m_declaredLength; }
    // Throws std::invalid_argument for a text that the type refuses.
    virtual void SetDefaultValue(const _bstr_t& text) = 0;
    const _bstr_t& GetDefaultValue() const { return m_defaultText; }
    void ApplyDefaultValue() override;
    _bstr_t GetEngineeringValue() override { return GetValueWrapper().GetValueAsText(); }

protected:
    CStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name, DataType type,
                     std::uint32_t declaredLength, std::unique_ptr<CValueWrapper> wrapper,
                     const _bstr_t& defaultText = {})
        : CPrimitiveParameter(memory, id, name, type, std::move(wrapper)),
          m_declaredLength(declaredLength),
          m_defaultText(defaultText) {}

    _bstr_t GetLengthExceededText() const;

    const std::uint32_t m_declaredLength;
    _bstr_t m_defaultText;
};

// Four characters in three bytes.
class CStringPackedAsciiParameter : public CStringParameter {
public:
    class CStringPackedAsciiValueWrapper : public CStringValueWrapper {
    public:
        CStringPackedAsciiValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId,
                                       std::uint32_t length);

    protected:
        _bstr_t Decode(std::span<const std::uint8_t> bytes) const override;
        std::vector<std::uint8_t> Encode(const _bstr_t& text) const override;
    };

    // Throws a range error, and reserves nothing, when the length is not a multiple of 4.
    CStringPackedAsciiParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                                std::uint32_t length);
    void SetDefaultValue(const _bstr_t& text) override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

private:
    bool CheckText(const _bstr_t& text, _bstr_t& error) const;
};

class CStringAsciiParameter : public CStringParameter {
public:
    class CStringAsciiValueWrapper : public CStringValueWrapper {
    public:
        CStringAsciiValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, std::uint32_t length)
            : CStringValueWrapper(memory, parameterId, TYPE_ASCII, length) {}

    protected:
        _bstr_t Decode(std::span<const std::uint8_t> bytes) const override;
        std::vector<std::uint8_t> Encode(const _bstr_t& text) const override;
        bool NotifiesChanges() const override { return false; }
    };

    CStringAsciiParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                          std::uint32_t length);
    void SetDefaultValue(const _bstr_t& text) override { m_defaultText = text; }
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;
};

// Hexadecimal digits behind "0x".
class CStringBitStringParameter : public CStringParameter {
public:
    class CStringBitStringValueWrapper : public CStringValueWrapper {
    public:
        CStringBitStringValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, std::uint32_t bits)
            : CStringValueWrapper(memory, parameterId, TYPE_BIT_STRING, bits / 8) {}

    protected:
        _bstr_t Decode(std::span<const std::uint8_t> bytes) const override;
        std::vector<std::uint8_t> Encode(const _bstr_t& text) const override;
    };

    CStringBitStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                              std::uint32_t bits);
    void SetDefaultValue(const _bstr_t& text) override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

private:
    bool CheckText(const _bstr_t& text, _bstr_t& error) const;
};

// Hexadecimal digits.
class COctetStringParameter : public CStringParameter {
public:
    class CStringFFOctetValueWrapper : public CStringValueWrapper {
    public:
        CStringFFOctetValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, std::uint32_t length)
            : CStringValueWrapper(memory, parameterId, TYPE_OCTET_STRING, length) {}

    protected:
        _bstr_t Decode(std::span<const std::uint8_t> bytes) const override;
        std::vector<std::uint8_t> Encode(const _bstr_t& text) const override;
    };

    COctetStringParameter(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                          std::uint32_t length);
    void SetDefaultValue(const _bstr_t& text) override;
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

private:
    bool CheckText(const _bstr_t& text, _bstr_t& error) const;
};
