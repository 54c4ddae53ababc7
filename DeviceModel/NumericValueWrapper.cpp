#include "DeviceModel/NumericValueWrapper.h"

#include <bit>
#include <cstring>
#include <stdexcept>

#include "foundation/LanguageSupport.h"
#include "platform/Numbers.h"

namespace {

// Values lie in the buffers in the order of the host, which is the least significant byte first.
static_assert(std::endian::native == std::endian::little);

double Decode(const CNumericType& type, std::span<const std::uint8_t> bytes) {
    std::uint64_t bits = 0;
    std::memcpy(&bits, bytes.data(), type.size);
    if (type.code == TYPE_FLOAT)
        return std::bit_cast<float>(static_cast<std::uint32_t>(bits));
    if (type.code == TYPE_DOUBLE)
        return std::bit_cast<double>(bits);
    if (!type.IsSigned())
        return static_cast<double>(bits);
    const int unused = 64 - 8 * type.size;
    return static_cast<double>(static_cast<std::int64_t>(bits << unused) >> unused);
}

std::uint64_t Encode(const CNumericType& type, double value) {
    if (type.code == TYPE_FLOAT)
        return std::bit_cast<std::uint32_t>(static_cast<float>(value));
    if (type.code == TYPE_DOUBLE)
        return std::bit_cast<std::uint64_t>(value);
    return static_cast<std::uint64_t>(static_cast<std::int64_t>(value));
}

[[noreturn]] void Refuse(const CNumericType& type, NumberForm form) {
    if (type.code != TYPE_INT24)
        throw std::range_error(Translate(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE").ToUtf8());
    throw std::range_error(form == FORM_UINT32 ? "UInt32 used for Int24Parameters is bigger than INT24_MAX"
                                               : "Int32 used for Int24Parameters is bigger than INT24_MAX");
}

}  // namespace

_bstr_t CNumericValueWrapper::GetValueAsText() const {
    const double value = GetNumber(FORM_DOUBLE);
    if (m_numericType.IsFloatingPoint())
        return NumberText(value, RealFormat::General, 18);
    return NumberText(static_cast<std::int64_t>(value));
}

double CNumericValueWrapper::GetNumber(NumberForm form) const {
    if ((m_numericType.getters & NumericTypes::Forms(form)) == 0)
        return CValueWrapper::GetNumber(form);
    return Decode(m_numericType, ReadBytes(WORKING_COPY));
}

void CNumericValueWrapper::SetNumber(NumberForm form, double value) {
    const SetterRule rule = m_numericType.setters[form];
    if (rule == SETTER_UNSUPPORTED)
        return CValueWrapper::SetNumber(form, value);
    if (rule == SETTER_REFUSES_AS_SIGNED)
        value = static_cast<std::int32_t>(static_cast<std::uint32_t>(value));

    // Infinite and undefined numbers are values of the floating-point types.
    const bool fits =
        m_numericType.IsFloatingPoint() || (value >= m_numericType.minimum && value <= m_numericType.maximum);
    if (!fits && rule == SETTER_IGNORES)
        return;
    if (!fits)
        Refuse(m_numericType, form);

    if (Decode(m_numericType, ReadBytes(WORKING_COPY)) == value)
        return;
    const auto bytes =
        std::bit_cast<std::array<std::uint8_t, sizeof(std::uint64_t)>>(Encode(m_numericType, value));
    WriteBytes(std::span(bytes).first(m_numericType.size));
    NotifyChanged();
}
