#include "FF/FFCommandData.h"

#include "DeviceModel/PrimitiveParameter.h"

namespace {

constexpr bool IsSetOfBits(DataType type) {
    return (type >= TYPE_BIT_ENUM8 && type <= TYPE_BIT_ENUM32) || type == TYPE_BIT_STRING;
}

constexpr std::uint8_t ReverseBits(std::uint8_t byte) {
    std::uint8_t reversed = 0;
    for (int bit = 0; bit < 8; ++bit)
        reversed = static_cast<std::uint8_t>(reversed << 1 | (byte >> bit & 1));
    return reversed;
}

// The bytes stay where they are: the lowest one is stored first, and also travels first.
void ReverseBitOrder(std::span<std::uint8_t> bytes) {
    for (std::uint8_t& byte : bytes)
        byte = ReverseBits(byte);
}

}  // namespace

void CFFCommandDataAssembler::AssembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                                           CRequestData& request) {
    if (!IsSetOfBits(parameter.GetTypeCode()))
        return CCommandDataAssembler::AssembleItem(item, parameter, request);
    std::vector<std::uint8_t> value = GetParameterRawValue(parameter.GetId());
    ReverseBitOrder(value);
    request.CloseBitGroup();
    request.bytes.Append(value);
}

bool CFFCommandDataDisassembler::DisassembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                                                 CResponseData& response) {
    if (!IsSetOfBits(parameter.GetTypeCode()))
        return CCommandDataDisassembler::DisassembleItem(item, parameter, response);
    const std::uint32_t size = parameter.GetRawSize();
    response.CloseBitGroup();
    const std::span<std::uint8_t> value = response.Peek(size);
    if (value.size() < size)
        return false;
    ReverseBitOrder(value);
    parameter.GetMemory().StoreRawValue(parameter.GetId(), value);
    response.offset += size;
    return true;
}
