#include "FF/FFValueArray.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"
#include "platform/Numbers.h"

namespace {

struct Entry {
    std::uint32_t index;
    std::vector<std::uint8_t> bytes;
};

_bstr_t ToHexText(const std::vector<std::uint8_t>& bytes) {
    if (bytes.empty())
        return {};
    return CConversions::to_hex_string(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

// Takes the text up to the separator, and the separator.
std::optional<std::u16string_view> TakePart(std::u16string_view& text, OLECHAR separator) {
    const std::size_t end = text.find(separator);
    if (end == std::u16string_view::npos)
        return std::nullopt;
    const std::u16string_view part = text.substr(0, end);
    text.remove_prefix(end + 1);
    return part;
}

bool IsHexText(std::u16string_view text) {
    return text.size() % 2 == 0 &&
           text.find_first_not_of(u"0123456789ABCDEFabcdef") == std::u16string_view::npos;
}

std::optional<Entry> TakeEntry(std::u16string_view& text) {
    std::optional<std::u16string_view> value = TakePart(text, u';');
    const auto index = value.has_value() ? TakePart(*value, u':') : std::nullopt;
    std::int32_t number = 0;
    if (!index.has_value() || ReadNumber(*index, number) != NumberReading::Done || !IsHexText(*value))
        return std::nullopt;
    return Entry{static_cast<std::uint32_t>(number), CConversions::to_byte_array(*value)};
}

}  // namespace

std::uint32_t CFFValueArrayValueWrapper::GetSize(std::uint16_t element) const {
    return element == WHOLE_VALUE ? CValueWrapper::GetSize() : m_elementSize;
}

std::vector<std::uint8_t> CFFValueArrayValueWrapper::GetRawData(std::uint16_t element) const {
    return element == WHOLE_VALUE ? ReadBytes(VALUE_BUFFER) : GetElementBytes(VALUE_BUFFER, element);
}

_bstr_t CFFValueArrayValueWrapper::GetValueAsText() const {
    return ToHexText(ReadBytes(WORKING_COPY));
}

_bstr_t CFFValueArrayValueWrapper::GetElementHex(std::uint16_t element) const {
    return ToHexText(GetElementBytes(WORKING_COPY, element));
}

void CFFValueArrayValueWrapper::SetElement(std::uint16_t element, std::span<const std::uint8_t> bytes) {
    if (bytes.size() < m_elementSize)
        throw std::range_error("Too few bytes for the element");
    WriteBytes(bytes.first(m_elementSize), element * m_elementSize);
}

void CFFValueArrayValueWrapper::SetRawData(std::span<const std::uint8_t> bytes, std::uint16_t element) {
    CAutoLock lock(&m_memory.GetLock());
    const std::vector<std::uint8_t> former = ReadBytes(VALUE_BUFFER);
    const std::vector<std::uint8_t> edit = ReadBytes(WORKING_COPY);
    CValueWrapper::SetRawData(bytes, element);
    for (std::uint32_t begin = 0; begin < edit.size(); begin += m_elementSize) {
        if (std::equal(&edit[begin], &edit[begin] + m_elementSize, &former[begin]))
            WriteBytes(bytes.subspan(begin, m_elementSize), begin);
    }
}

std::vector<std::uint8_t> CFFValueArrayValueWrapper::GetElementBytes(BufferKind which,
                                                                     std::uint16_t element) const {
    const std::vector<std::uint8_t> value = ReadBytes(which);
    const std::size_t begin = std::size_t{element} * m_elementSize;
    if (begin + m_elementSize > value.size())
        throw std::range_error("Element outside the value");
    const auto first = value.begin() + static_cast<std::ptrdiff_t>(begin);
    return {first, first + m_elementSize};
}

CFFValueArray::CFFValueArray(IVirtualMemory& memory, std::uint32_t id, const _bstr_t& name,
                             std::uint32_t elementParameterId, std::uint16_t elementCount)
    : CPrimitiveParameter(
          memory, id, name, TYPE_FF_VALUE_ARRAY,
          std::make_unique<CFFValueArrayValueWrapper>(
              memory, id, memory.GetPrimitiveParameter(elementParameterId).GetRawSize(), elementCount)),
      m_elementParameterId(elementParameterId),
      m_descriptions(elementCount) {}

std::uint16_t CFFValueArray::CheckIndex(std::uint32_t index) const {
    if (index >= m_descriptions.size())
        throw CTextException(Translate(u"INVALID_INDEX"));
    return static_cast<std::uint16_t>(index);
}

_bstr_t CFFValueArray::GetElement(std::uint32_t index) const {
    return GetArray().GetElementHex(CheckIndex(index));
}

bool CFFValueArray::IsElementEntered(std::uint32_t index) const {
    return CConversions::to_byte_array(GetElement(index)) !=
           GetArray().GetRawData(static_cast<std::uint16_t>(index));
}

const _bstr_t& CFFValueArray::GetElementDescription(std::uint32_t index) const {
    return m_descriptions[CheckIndex(index)];
}

void CFFValueArray::SetElement(std::uint32_t index, std::span<const std::uint8_t> bytes,
                               const _bstr_t& description) {
    GetArray().SetElement(CheckIndex(index), bytes);
    m_descriptions[index] = description;
}

void CFFValueArray::StoreElement(std::uint32_t index, std::span<const std::uint8_t> element) {
    const std::uint32_t size = GetArray().GetSize(CheckIndex(index));
    if (element.size() != size)
        throw std::range_error("Bytes of another element");
    {
        CAutoLock lock(&m_memory.GetLock());
        std::vector<std::uint8_t> value = GetRawValue();
        std::ranges::copy(element, value.begin() + std::ptrdiff_t{index} * size);
        GetArray().ReplaceValues(value);
    }
    UpdateElementParameter(index, element);
}

void CFFValueArray::SetRawValue(std::span<const std::uint8_t> bytes) {
    CPrimitiveParameter::SetRawValue(bytes);
    const std::uint32_t size = GetArray().GetSize(0);
    for (std::uint32_t i = 0; i < GetElementCount(); ++i)
        UpdateElementParameter(i, bytes.subspan(std::size_t{i} * size, size));
}

void CFFValueArray::UpdateElementParameter(std::uint32_t index, std::span<const std::uint8_t> element) {
    // The parameters of the elements follow the array. An element parameter in front of it is only a pattern
    // for the size, and the identifiers behind that belong to others.
    if (m_elementParameterId <= GetId())
        return;
    const std::uint32_t id = m_elementParameterId + index;
    const auto parameter = dynamic_cast<CPrimitiveParameter*>(m_memory.FindParameter(id));
    if (parameter == nullptr || parameter->GetRawSize() != element.size())
        return;
    std::vector<std::uint8_t> value(element.begin(), element.end());
    if (!parameter->KeepsByteOrder())
        std::ranges::reverse(value);
    m_memory.StoreRawValue(id, value);
}

bool CFFValueArray::SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) {
    error = u"Invalid value string!";
    std::u16string_view rest = text;
    const auto countText = TakePart(rest, u';');
    if (!countText.has_value())
        return false;

    std::vector<Entry> entries;
    for (std::int32_t count = CConversions::to_int(*countText); count > 0; --count) {
        std::optional<Entry> entry = TakeEntry(rest);
        if (!entry.has_value() || entry->bytes.size() != GetArray().GetSize(0))
            return false;
        entries.push_back(std::move(*entry));
    }
    for (const Entry& entry : entries) {
        if (entry.index >= m_descriptions.size())
            return false;
        GetArray().SetElement(static_cast<std::uint16_t>(entry.index), entry.bytes);
    }
    error = {};
    return true;
}
