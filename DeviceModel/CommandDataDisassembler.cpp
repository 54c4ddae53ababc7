#include "DeviceModel/CommandDataDisassembler.h"

#include <algorithm>
#include <bit>

#include "DeviceModel/PrimitiveParameter.h"

namespace {

// The bits under the mask as a value of its own, least significant byte first.
std::vector<std::uint8_t> ExtractBits(std::span<const std::uint8_t> group, std::uint32_t mask,
                                      std::uint32_t size) {
    std::uint32_t number = 0;
    for (const std::uint8_t byte : group)
        number = number << 8 | byte;
    number = (number & mask) >> std::countr_zero(mask);

    std::vector<std::uint8_t> value(size);
    for (std::uint8_t& byte : value) {
        byte = static_cast<std::uint8_t>(number);
        number >>= 8;
    }
    return value;
}

}  // namespace

void CResponseData::CloseBitGroup() {
    offset += bitGroupWidth;
    bitGroupWidth = 0;
    usedBits = 0;
}

std::span<std::uint8_t> CResponseData::Peek(std::uint32_t size) {
    const std::span rest = std::span(bytes).subspan(std::min<std::size_t>(offset, bytes.size()));
    return rest.first(std::min<std::size_t>(size, rest.size()));
}

bool CCommandDataDisassembler::DisassembleData(std::span<const CTransactionItem> items,
                                               std::vector<std::uint8_t> response) {
    if (IsAnotherValue(items, response.size()))
        return false;
    CResponseData data{std::move(response)};
    return std::ranges::all_of(items, [&](const CTransactionItem& item) {
        return item.kind == ITEM_CONSTANT ? ReadConstant(data) : ReadParameter(item, data);
    });
}

// Newer devices may append to their records and arrays. A single value of another length is another value.
bool CCommandDataDisassembler::IsAnotherValue(std::span<const CTransactionItem> items,
                                              std::size_t size) const {
    if (items.size() != 1 || items.front().bitMask != 0)
        return false;
    const CPrimitiveParameter* const parameter =
        FindItemParameter(m_parameters.GetCurrentVirtualMemory(), items.front());
    return parameter != nullptr && parameter->GetTypeCode() != TYPE_FF_VALUE_ARRAY &&
           size > parameter->GetRawSize();
}

bool CCommandDataDisassembler::ReadConstant(CResponseData& response) const {
    response.CloseBitGroup();
    const std::span<const std::uint8_t> byte = response.Peek(1);
    if (byte.empty())
        return false;
    response.offset += 1;
    LogConstant("CCommandDataDisassembler::DisassembleData", u"A constant was in the response", byte.front());
    return true;
}

bool CCommandDataDisassembler::ReadParameter(const CTransactionItem& item, CResponseData& response) {
    CPrimitiveParameter* const parameter = RequireItemParameter(m_parameters.GetCurrentVirtualMemory(), item);
    if (parameter == nullptr)
        return true;
    if (!DisassembleItem(item, *parameter, response))
        return false;
    LogParameter("CCommandDataDisassembler::DisassembleData", *parameter);
    return true;
}

bool CCommandDataDisassembler::DisassembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                                               CResponseData& response) {
    const std::uint32_t size = parameter.GetRawSize();
    IVirtualMemory& memory = parameter.GetMemory();
    if (item.bitMask == 0) {
        response.CloseBitGroup();
        const std::span<std::uint8_t> value = response.Peek(size);
        if (value.size() < size)
            return false;
        if (!parameter.KeepsByteOrder())
            std::ranges::reverse(value);
        memory.StoreRawValue(parameter.GetId(), value);
        response.offset += size;
        return true;
    }

    const std::uint32_t width = item.GetBitGroupWidth();
    if ((item.bitMask & response.usedBits) != 0 || response.bitGroupWidth < width) {
        response.CloseBitGroup();
        response.bitGroupWidth = width;
    }
    response.usedBits |= item.bitMask;
    const std::span<const std::uint8_t> group = response.Peek(response.bitGroupWidth);
    if (group.size() < response.bitGroupWidth)
        return false;
    memory.StoreRawValue(parameter.GetId(), ExtractBits(group, item.bitMask, size));
    return true;
}
