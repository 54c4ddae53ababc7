#include "DeviceModel/CommandDataAssembler.h"

#include <ranges>

#include "DeviceModel/PrimitiveParameter.h"
#include "foundation/Exception.h"

namespace {

// The low bits of the value, moved to where the mask has its own.
std::uint32_t PlaceBits(std::span<const std::uint8_t> value, std::uint32_t mask) {
    std::uint32_t number = 0;
    for (const std::uint8_t byte : std::views::reverse(value))
        number = number << 8 | byte;
    return number << std::countr_zero(mask) & mask;
}

}  // namespace

void CRequestData::CloseBitGroup() {
    if (!bitGroup.empty())
        bytes.Append(bitGroup);
    bitGroup.clear();
    usedBits = 0;
}

void CCommandDataAssembler::AssembleData(std::span<const CTransactionItem> items, CRequestData& request) {
    IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
    const CLocation here("CCommandDataAssembler::AssembleData");
    // Edits may be applied meanwhile: the device gets all of them or none.
    const CAutoLock lock(&m_parameters.GetLock());
    for (const CTransactionItem& item : items) {
        if (item.kind == ITEM_CONSTANT) {
            request.CloseBitGroup();
            request.bytes.Append({&item.constant, 1});
            LogConstant(here, u"A constant is added", item.constant);
        } else if (CPrimitiveParameter* parameter = FindItemParameter(memory, item)) {
            LogParameter(here, *parameter);
            AssembleItem(item, *parameter, request);
        }
    }
    request.CloseBitGroup();
}

void CCommandDataAssembler::AssembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                                         CRequestData& request) {
    std::vector<std::uint8_t> value = GetParameterRawValue(parameter.GetId());
    if (item.bitMask == 0) {
        if (!parameter.KeepsByteOrder())
            std::ranges::reverse(value);
        request.CloseBitGroup();
        request.bytes.Append(value);
        return;
    }

    if ((item.bitMask & request.usedBits) != 0 || request.bitGroup.size() < item.GetBitGroupWidth()) {
        request.CloseBitGroup();
        request.bitGroup.resize(item.GetBitGroupWidth());
    }
    request.usedBits |= item.bitMask;
    std::uint32_t bits = PlaceBits(value, item.bitMask);
    for (std::uint8_t& byte : std::views::reverse(request.bitGroup)) {
        byte |= static_cast<std::uint8_t>(bits);
        bits >>= 8;
    }
}
