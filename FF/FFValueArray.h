// An array of elements of one size. Each may also be shown, entered and written alone, and has a parameter of
// its own that follows it.
#pragma once

#include "DeviceModel/PrimitiveParameter.h"

class CFFValueArrayValueWrapper : public CValueWrapper {
public:
    CFFValueArrayValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, std::uint32_t elementSize,
                              std::uint16_t elementCount)
        : CValueWrapper(memory, parameterId, TYPE_FF_VALUE_ARRAY, elementSize * elementCount),
          m_elementSize(elementSize) {}

    // Of one element, or of the whole value.
    std::uint32_t GetSize(std::uint16_t element = WHOLE_VALUE) const override;
    std::vector<std::uint8_t> GetRawData(std::uint16_t element = WHOLE_VALUE) const override;

    // Upper-case hexadecimal digits, in the order of the device.
    _bstr_t GetValueAsText() const override;
    _bstr_t GetElementHex(std::uint16_t element) const;
    void SetElement(std::uint16_t element, std::span<const std::uint8_t> bytes);
    // Edits of single elements stay.
    void SetRawData(std::span<const std::uint8_t> bytes, std::uint16_t element = WHOLE_VALUE) override;

private:
    std::vector<std::uint8_t> GetElementBytes(BufferKind which, std::uint16_t element) const;

    const std::uint32_t m_elementSize;
};

class CFFValueArray : public CPrimitiveParameter {
public:
    // The element parameter must exist: it gives the size of the elements.
    CFFValueArray(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                  std::uint32_t elementParameterId, std::uint16_t elementCount);

    std::uint32_t GetElementParameterId() const { return m_elementParameterId; }
    std::uint16_t GetElementCount() const { return static_cast<std::uint16_t>(m_descriptions.size()); }
    // These throw the text of "INVALID_INDEX" behind the last element.
    _bstr_t GetElement(std::uint32_t index) const;
    const _bstr_t& GetElementDescription(std::uint32_t index) const;
    void SetElement(std::uint32_t index, std::span<const std::uint8_t> bytes, const _bstr_t& description);

    // What the device has taken for one element. Edits of the others stay edits.
    void StoreElement(std::uint32_t index, std::span<const std::uint8_t> element);

    void SetRawValue(std::span<const std::uint8_t> bytes) override;
    void ApplyDefaultValue() override {}
    bool IsEntered() const override { return false; }  // only elements
    bool IsElementEntered(std::uint32_t index) const;
    _bstr_t GetEngineeringValue() override { return GetValueWrapper().GetValueAsText(); }
    // "2;0:0A1B;3:FFFF;" sets two elements. Those in front of one that does not exist stay set.
    bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) override;

private:
    CFFValueArrayValueWrapper& GetArray() const {
        return static_cast<CFFValueArrayValueWrapper&>(GetValueWrapper());
    }
    std::uint16_t CheckIndex(std::uint32_t index) const;
    void UpdateElementParameter(std::uint32_t index, std::span<const std::uint8_t> element);

    const std::uint32_t m_elementParameterId;
    std::vector<_bstr_t> m_descriptions;
};
