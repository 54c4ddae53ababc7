// The typed view of one parameter's value at its fixed place in the buffers of its data set.
#pragma once

#include "DeviceModel/IVirtualMemory.h"

// The forms in which numbers are read and set.
enum NumberForm {
    FORM_INT8,
    FORM_INT16,
    FORM_INT32,
    FORM_UINT8,
    FORM_UINT16,
    FORM_UINT32,
    FORM_FLOAT,
    FORM_DOUBLE,
    NUMBER_FORM_COUNT,
};

bool IsNegativeInfinity(float value);

// Getters read the working copy. Setters write it and tell the data set, unless the value is there already.
// Whatever a type does not offer throws an exception without a text.
class CValueWrapper {
public:
    static constexpr std::uint16_t WHOLE_VALUE = 0xFFFF;

    // Reserves the value, as zeros, at the end of the data set's value buffer. Values therefore lie in the
    // order in which their parameters are created, and stored data rely on that order.
    CValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, DataType type, std::uint32_t size);
    virtual ~CValueWrapper() = default;
    CValueWrapper(const CValueWrapper&) = delete;
    CValueWrapper& operator=(const CValueWrapper&) = delete;

    DataType GetTypeCode() const { return m_type; }
    bool IsNumeric() const { return m_type < TYPE_ENUM8; }
    virtual std::uint32_t GetSize(std::uint16_t element = WHOLE_VALUE) const;

    // The bytes in the value buffer.
    virtual std::vector<std::uint8_t> GetRawData(std::uint16_t element = WHOLE_VALUE) const;
    // What the device sent, without notice. An edit stays in the working copy: somebody may be about to write
    // it. The span holds at least the size of the value.
    virtual void SetRawData(std::span<const std::uint8_t> bytes, std::uint16_t element = WHOLE_VALUE);

    virtual _bstr_t GetValueAsText() const;
    virtual void SetValueFromText(const _bstr_t& text);

    std::int8_t GetInt8() const { return static_cast<std::int8_t>(GetNumber(FORM_INT8)); }
    std::int16_t GetInt16() const { return static_cast<std::int16_t>(GetNumber(FORM_INT16)); }
    std::int32_t GetInt32() const { return static_cast<std::int32_t>(GetNumber(FORM_INT32)); }
    std::uint8_t GetUInt8() const { return static_cast<std::uint8_t>(GetNumber(FORM_UINT8)); }
    std::uint16_t GetUInt16() const { return static_cast<std::uint16_t>(GetNumber(FORM_UINT16)); }
    std::uint32_t GetUInt32() const { return static_cast<std::uint32_t>(GetNumber(FORM_UINT32)); }
    float GetFloat() const { return static_cast<float>(GetNumber(FORM_FLOAT)); }
    double GetDouble() const { return GetNumber(FORM_DOUBLE); }

    void SetInt8(std::int8_t value) { SetNumber(FORM_INT8, value); }
    void SetInt16(std::int16_t value) { SetNumber(FORM_INT16, value); }
    void SetInt32(std::int32_t value) { SetNumber(FORM_INT32, value); }
    void SetUInt8(std::uint8_t value) { SetNumber(FORM_UINT8, value); }
    void SetUInt16(std::uint16_t value) { SetNumber(FORM_UINT16, value); }
    void SetUInt32(std::uint32_t value) { SetNumber(FORM_UINT32, value); }
    void SetFloat(float value) { SetNumber(FORM_FLOAT, value); }
    void SetDouble(double value) { SetNumber(FORM_DOUBLE, value); }

    virtual std::int64_t GetInt64() const;
    virtual void SetInt64(std::int64_t value);

    // These compare with the value in the value buffer.
    bool Equals(const CValueWrapper& other) const;
    bool EqualsBuffer(const CBinaryBuffer& buffer) const;
    bool EqualsWorkingCopy() const;
    void CopyWorkingCopyToValues();
    // The working copy stays as it is.
    void ReplaceValues(std::span<const std::uint8_t> bytes);
    void CopyValuesToWorkingCopy();
    // What is entered, to be entered again without notice over a value that may be another one by then.
    struct Edit {
        std::vector<std::uint8_t> bytes;
        std::vector<std::uint8_t> formerValue;
    };
    Edit GetEdit() const { return {ReadBytes(WORKING_COPY), ReadBytes(VALUE_BUFFER)}; }
    void RestoreEdit(const Edit& edit);

protected:
    // A double holds every number of up to 32 bits exactly.
    virtual double GetNumber(NumberForm form) const;
    virtual void SetNumber(NumberForm form, double value);

    std::vector<std::uint8_t> ReadBytes(BufferKind which) const;
    // Into the working copy, without notice. The bytes must lie inside the value.
    void WriteBytes(std::span<const std::uint8_t> bytes, std::uint32_t position = 0);
    void NotifyChanged() { m_memory.ValueChanged(m_parameterId); }

    IVirtualMemory& m_memory;

private:
    static void RequireWholeValue(std::uint16_t element);
    std::vector<std::uint8_t> ReadBytes(const CBinaryBuffer& buffer) const;

    const DataType m_type;
    const std::uint32_t m_parameterId;
    const std::uint32_t m_size;
    const std::uint32_t m_offset;
};
