/*
 * Gives access to one value that lies as m_size bytes at the same offset in two buffers of its
 * data set, the values and the working copy. An edit shows as a difference between the two.
 * SetRawData lets an unedited working copy follow the new value and leaves an edited one alone,
 * while the copying methods overwrite one side with the other. Access as text or number is left to
 * derived classes.
 */
#include "DeviceModel/ValueWrapper.h"

#include <cmath>
#include <stdexcept>

// isinf is true for both signs, hence the second test; NaN answers false.
bool IsNegativeInfinity(float value) {
    return std::isinf(value) && value < 0;
}

CValueWrapper::CValueWrapper(IVirtualMemory& memory, std::uint32_t parameterId, DataType type,
                             std::uint32_t size)
    : m_memory(memory),
      m_type(type),
      m_parameterId(parameterId),
      m_size(size),
      m_offset(memory.GetBuffer(VALUE_BUFFER)->Reserve(size)) {}

std::uint32_t CValueWrapper::GetSize(std::uint16_t element) const {
    RequireWholeValue(element);
    return m_size;
}

std::vector<std::uint8_t> CValueWrapper::GetRawData(std::uint16_t element) const {
    RequireWholeValue(element);
    return ReadBytes(VALUE_BUFFER);
}

void CValueWrapper::SetRawData(std::span<const std::uint8_t> bytes, std::uint16_t element) {
    RequireWholeValue(element);
    // Surplus bytes are allowed and ignored: of 8 bytes for a value of 6, the first 6 are written.
    if (bytes.size() < m_size)
        throw std::range_error("Too few bytes for the value");
    CAutoLock lock(&m_memory.GetLock());
    // Has to be asked before the value is overwritten. With value 1 and working copy 1, setting 2
    // makes both 2; with working copy 5, the value becomes 2 and the 5 stays as an edit.
    if (EqualsWorkingCopy())
        m_memory.GetBuffer(WORKING_COPY)->WriteBytes(bytes.first(m_size), m_offset);
    m_memory.GetBuffer(VALUE_BUFFER)->WriteBytes(bytes.first(m_size), m_offset);
}

// This and the five methods below throw for types that do not override them.
_bstr_t CValueWrapper::GetValueAsText() const {
    throw std::exception();
}

void CValueWrapper::SetValueFromText(const _bstr_t&) {
    throw std::exception();
}

std::int64_t CValueWrapper::GetInt64() const {
    throw std::exception();
}

void CValueWrapper::SetInt64(std::int64_t) {
    throw std::exception();
}

double CValueWrapper::GetNumber(NumberForm) const {
    throw std::exception();
}

void CValueWrapper::SetNumber(NumberForm, double) {
    throw std::exception();
}

bool CValueWrapper::Equals(const CValueWrapper& other) const {
    return ReadBytes(VALUE_BUFFER) == other.ReadBytes(VALUE_BUFFER);
}

// Reads at this value's own offset, so the buffer must be laid out like those of the data set.
bool CValueWrapper::EqualsBuffer(const CBinaryBuffer& buffer) const {
    return ReadBytes(VALUE_BUFFER) == ReadBytes(buffer);
}

bool CValueWrapper::EqualsWorkingCopy() const {
    return EqualsBuffer(*m_memory.GetBuffer(WORKING_COPY));
}

void CValueWrapper::CopyWorkingCopyToValues() {
    CAutoLock lock(&m_memory.GetLock());
    ReplaceValues(ReadBytes(WORKING_COPY));
}

// Unlike SetRawData, leaves the working copy alone and insists on the exact size. It takes no lock
// itself; the callers here already hold it.
void CValueWrapper::ReplaceValues(std::span<const std::uint8_t> bytes) {
    if (bytes.size() != m_size)
        throw std::range_error("Bytes of another value");
    m_memory.GetBuffer(VALUE_BUFFER)->WriteBytes(bytes, m_offset);
}

void CValueWrapper::CopyValuesToWorkingCopy() {
    CAutoLock lock(&m_memory.GetLock());
    WriteBytes(ReadBytes(VALUE_BUFFER));
}

// As if the present value had come after the edit.
void CValueWrapper::RestoreEdit(const Edit& edit) {
    CAutoLock lock(&m_memory.GetLock());
    // With present value 2, former value 1 and edit 5, the buffers first go back to 1 and 5.
    // SetRawData then finds them different and changes only the value, which leaves 2 and 5.
    const std::vector<std::uint8_t> value = GetRawData();
    ReplaceValues(edit.formerValue);
    WriteBytes(edit.bytes);
    SetRawData(value);
}

std::vector<std::uint8_t> CValueWrapper::ReadBytes(BufferKind which) const {
    return ReadBytes(*m_memory.GetBuffer(which));
}

std::vector<std::uint8_t> CValueWrapper::ReadBytes(const CBinaryBuffer& buffer) const {
    std::vector<std::uint8_t> bytes(m_size);
    // A value of size 0 does not touch the buffer. A short read throws, as the rest of the bytes
    // would pass for zeros.
    if (m_size != 0 && buffer.Read(bytes, m_offset) != m_size)
        throw std::range_error("The data set does not hold the whole value");
    return bytes;
}

void CValueWrapper::WriteBytes(std::span<const std::uint8_t> bytes, std::uint32_t position) {
    // The position is tested first, so the subtraction cannot wrap below zero. In a value of 6
    // bytes, position 4 leaves room for 2.
    if (position > m_size || bytes.size() > m_size - position)
        throw std::range_error("Bytes outside the value");
    m_memory.GetBuffer(WORKING_COPY)->WriteBytes(bytes, m_offset + position);
}

void CValueWrapper::RequireWholeValue(std::uint16_t element) {
    if (element != WHOLE_VALUE)
        throw std::exception();
}
