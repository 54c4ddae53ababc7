/*
 * Reads management objects from the device, cuts them into fields by a table and keeps the fields
 * as parameters in a virtual memory of its own. Load fetches the bytes and passes them to Store,
 * which writes each field, reads it back and formats it as text. Objects without a parameter are
 * only formatted and leave the cache unchanged. Bytes travel through this code with the highest
 * first, and only StoreValue and GetValue turn them into the order that a parameter keeps.
 * Parameters are created once, before the first use by either a load or a query.
 */
#include "FF/FFMIBCache.h"

#include <algorithm>

#include "FF/FFParameterFactory.h"
#include "foundation/Conversions.h"
#include "foundation/Exception.h"

namespace {

using Span = std::span<const std::uint8_t>;

// 0: all that is left.
constexpr std::size_t GetSize(const CManagementField& field) {
    switch (field.type) {
        case TYPE_UINT8:
        case TYPE_BOOLEAN:
            return 1;
        case TYPE_UINT16:
        case TYPE_INT16:
            return 2;
        case TYPE_UINT32:
        case TYPE_INT32:
            return 4;
        case TYPE_FF_TIME_VALUE:
            return 8;
        case TYPE_BIT_STRING:
            return field.length / 8;
        case TYPE_FF_VALUE_ARRAY:
            return std::size_t{field.length} * ARRAY_ELEMENTS;
        default:
            return field.length;
    }
}

// The highest byte comes first: 01 2C gives 1 * 256 + 44 = 300. Beyond four bytes the upper ones
// are shifted out, and no bytes give 0.
std::uint32_t ToNumber(Span bytes) {
    std::uint32_t number = 0;
    for (const std::uint8_t byte : bytes)
        number = number << 8 | byte;
    return number;
}

_bstr_t ToDigits(Span bytes) {
    return bytes.empty()
               ? _bstr_t()
               : CConversions::to_hex_string(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
}

_bstr_t ToLowerCaseDigits(Span bytes) {
    std::u16string digits = ToDigits(bytes).str();
    // Expects upper-case hex digits: 0 to 9 lie below A and stay, while A to F move up to a to f.
    for (OLECHAR& digit : digits)
        digit = digit >= u'A' ? static_cast<OLECHAR>(digit + (u'a' - u'A')) : digit;
    return digits;
}

_bstr_t Format(const CManagementField& field, Span bytes) {
    if (field.isVersion)
        return ToLowerCaseDigits(bytes);
    switch (field.type) {
        case TYPE_UINT8:
        case TYPE_UINT16:
        case TYPE_UINT32:
            return CConversions::to_string(ToNumber(bytes));
        case TYPE_INT32:
            // The cast restores the sign: FF FF FF FE becomes -2.
            return CConversions::to_string(static_cast<std::int32_t>(ToNumber(bytes)));
        case TYPE_BOOLEAN:
            return CConversions::to_string(ToNumber(bytes) != 0);
        case TYPE_FF_TIME_VALUE:
            return ToLowerCaseDigits(bytes);
        case TYPE_FF_VISIBLE_STRING:
            // Stops at the first zero byte or at the end of the field, and widens each byte to one
            // character.
            return std::u16string(bytes.begin(), std::ranges::find(bytes, 0));
        default:
            return ToDigits(bytes);
    }
}

// A value without a parameter has the length that the device gives it. Empty when it does not fit.
std::vector<_bstr_t> FormatAlone(const CManagementField& field, Span bytes) {
    const std::size_t size = GetSize(field);
    if (bytes.empty())
        return {};
    if (size == 0 || bytes.size() == size)
        return {Format(field, bytes)};
    // Leading zeros carry no value, so a longer answer may still fit: 00 00 01 2C for a 16-bit
    // number leaves 01 2C, which is 300. If all bytes are zero, nothing is left and a number
    // formats as 0.
    const auto first = std::ranges::find_if(bytes, [](std::uint8_t byte) { return byte != 0; });
    const Span number(first, bytes.end());
    // Here the device sent more than four bytes, so a set top bit is part of a large positive
    // number: 00 FF FF FF FF is 4294967295 and would turn into -1. The size is compared before
    // front() is called, which keeps that call away from an empty span.
    const bool isNegative = field.type == TYPE_INT32 && number.size() == size && number.front() > 0x7F;
    if (number.size() > size || isNegative)
        return {};
    return {Format(field, number)};
}

}  // namespace

CFFMIBCache::CFFMIBCache(ICommonServices& services, IParameters& parameters, IFFCommunication& communication)
    : m_parameters(parameters),
      m_communication(communication),
      m_memory(services, u"ManagementInformationBaseParameters", true) {
    m_parameters.AddVirtualMemory(m_memory, DATA_SET_MANAGEMENT);
}

CFFMIBCache::~CFFMIBCache() {
    // Runs before the members are destroyed, so m_parameters no longer holds the data set when
    // m_memory goes.
    m_parameters.RemoveVirtualMemory(DATA_SET_MANAGEMENT);
}

void CFFMIBCache::CreateParameters() {
    for (const CManagementRecord record : ManagementTables::RECORDS) {
        for (const CManagementField& field : record)
            CreateParameter(field);
    }
}

void CFFMIBCache::CreateParameter(const CManagementField& field) {
    CFFParameterFactory factory(m_memory, nullptr);
    // Only a field without an attribute passes its element on as the parameter's name.
    const _bstr_t name = field.attribute == nullptr ? field.element : nullptr;
    switch (field.type) {
        case TYPE_BOOLEAN:
            factory.CreateFmsBooleanParameter(field.id, name);
            break;
        case TYPE_FF_TIME_VALUE:
            factory.CreateTimeValueParameter(field.id, name);
            break;
        case TYPE_OCTET_STRING:
        case TYPE_BIT_STRING:
        case TYPE_FF_VISIBLE_STRING:
            factory.CreateStringParameter(field.id, name, field.type, field.length);
            break;
        case TYPE_FF_VALUE_ARRAY:
            // The array refers to a parameter that describes one element, so that one is created
            // first. It takes the id just below the array's, which the tables have to leave free.
            factory.CreateStringParameter(field.id - 1u, {}, TYPE_OCTET_STRING, field.length);
            factory.CreateValueArrayParameter(field.id, name, field.id - 1u, ARRAY_ELEMENTS);
            break;
        default:
            factory.CreateNumericParameter(field.id, name, field.type);
    }
}

std::vector<_bstr_t> CFFMIBCache::Load(CManagementRecord record, std::uint32_t index) {
    // Behind the last index the count would begin at other objects.
    const bool isIndex = index != 0 && index <= 0xFFFF;
    // The range check makes the cast lossless; 65537 would otherwise read object 1. An index out
    // of range asks the device nothing and goes on as an empty object.
    const Bytes object = isIndex ? ReadObject(record, static_cast<std::uint16_t>(index)) : Bytes();
    // Id 0 marks a value that no parameter keeps. ReadObject has finished by now, so an exception
    // from it leaves the record untouched.
    return record.front().id == 0 ? FormatAlone(record.front(), object) : Store(record, object);
}

CFFMIBCache::Bytes CFFMIBCache::ReadObject(CManagementRecord record, std::uint16_t index) {
    const CManagementField& field = record.front();
    // The elements of a long array do not fit into one answer.
    if (field.type != TYPE_FF_VALUE_ARRAY || field.length == 1)
        return m_communication.FMSReadFromMIB(index);
    Bytes object;
    bool isAnyThere = false;
    // Subindexes count from 1. Each element fills exactly field.length bytes, so with length 4 the
    // third begins at byte 8 even if the second was refused. Longer elements are cut by the
    // resize.
    for (std::uint8_t subindex = 1; subindex <= ARRAY_ELEMENTS; ++subindex) {
        Bytes element = m_communication.FMSReadFromMIB(index, subindex);
        // The others keep their places.
        if (element.size() < field.length)
            element.clear();
        isAnyThere = isAnyThere || !element.empty();
        element.resize(field.length);
        object.insert(object.end(), element.begin(), element.end());
    }
    // If no element came, the zeros are dropped, so that Store treats the array as missing and not
    // as a row of real zeros.
    return isAnyThere ? object : Bytes();
}

std::vector<_bstr_t> CFFMIBCache::Store(CManagementRecord record, const Bytes& object) {
    std::vector<_bstr_t> texts;
    bool isMissing = false;
    Span rest = object;
    std::call_once(m_areParametersCreated, [this] { CreateParameters(); });
    CAutoLock lock(&m_memory.GetLock());
    for (const CManagementField& field : record) {
        const std::size_t size = GetSize(field);
        // Once a field is short, all later ones count as missing too, even if they would fit,
        // because their position is no longer certain. With 4 bytes for a 16-bit, a 32-bit and an
        // 8-bit field, only the first is kept.
        isMissing = isMissing || rest.size() < size;
        const Bytes none(size);
        // Size 0 takes all remaining bytes, so such a field leaves nothing for those behind it.
        const Span bytes = isMissing ? Span(none) : rest.first(size == 0 ? rest.size() : size);
        StoreValue(field, bytes);
        if (isMissing) {
            // Follows the store, so the zeros are already in place. The field adds no text, which
            // makes the result shorter than the record.
            m_memory.GetPrimitiveParameter(field.id).Forget();
            continue;
        }
        // The text comes from the stored value and not from the received bytes, so it shows what
        // the parameter holds.
        texts.push_back(Format(field, GetValue(field)));
        rest = rest.subspan(bytes.size());
    }
    return texts;
}

// Turns 01 2C into 2C 01 unless the parameter keeps the byte order. GetValue does the exact
// reverse, so the two have to change together.
void CFFMIBCache::StoreValue(const CManagementField& field, Span bytes) {
    Bytes value(bytes.begin(), bytes.end());
    if (!m_memory.GetPrimitiveParameter(field.id).KeepsByteOrder())
        std::ranges::reverse(value);
    m_memory.StoreRawValue(field.id, value);
}

CFFMIBCache::Bytes CFFMIBCache::GetValue(const CManagementField& field) {
    const CPrimitiveParameter& parameter = m_memory.GetPrimitiveParameter(field.id);
    Bytes value = parameter.GetRawValue();
    if (!parameter.KeepsByteOrder())
        std::ranges::reverse(value);
    return value;
}

CPrimitiveParameter& CFFMIBCache::GetParameter(std::uint8_t id) {
    // Lets a query come before any load, when the parameters do not exist yet.
    std::call_once(m_areParametersCreated, [this] { CreateParameters(); });
    return m_memory.GetPrimitiveParameter(id);
}

std::uint32_t CFFMIBCache::GetNumber(std::uint8_t id) {
    return GetParameter(id).GetValueWrapper().GetUInt32();
}

bool CFFMIBCache::IsKnown(std::uint8_t id) {
    return GetParameter(id).IsKnown();
}

std::vector<std::uint16_t> CFFMIBCache::LoadWireStatisticsIndexes(std::uint8_t channels) {
    const CFmsGetOdResponse description = m_communication.FMSGetOd({.vfdTag = MANAGEMENT_VFD});
    Store(ManagementTables::DICTIONARY_DESCRIPTION, CConversions::to_byte_array(description.bytes));
    const std::uint32_t first = GetNumber(ManagementTables::FIRST_DIRECTORY);
    // Both values mean that there is no directory to read; 0xFFFF plus 1 would also wrap to 0 in
    // the cast below.
    if (first == 0 || first == 0xFFFF)
        return {};
    const Bytes directory = m_communication.FMSReadFromMIB(static_cast<std::uint16_t>(first + 1));

    std::vector<std::uint16_t> indexes;
    // The counter is wider than channels: with 255 channels an 8-bit counter would wrap to 0 and
    // the loop would not end.
    for (std::size_t channel = 1; channel <= channels; ++channel) {
        // Channel 1 lies at byte 24 and channel 2 at byte 26, so the directory needs 26 and 28
        // bytes for them. A shorter one ends the loop, and the result then has fewer entries than
        // channels.
        const std::size_t position = 22 + 2 * channel;
        if (directory.size() < position + 2)
            break;
        indexes.push_back(static_cast<std::uint16_t>(ToNumber(Span(directory).subspan(position, 2))));
    }
    return indexes;
}
