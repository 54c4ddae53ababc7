// The fieldbus sends bit 0 of a set of bits first: as the highest bit of the first byte. Everything else
// travels as on other buses.
#pragma once

#include "DeviceModel/CommandDataAssembler.h"
#include "DeviceModel/CommandDataDisassembler.h"

class CFFCommandDataAssembler : public CCommandDataAssembler {
public:
    using CCommandDataAssembler::CCommandDataAssembler;

protected:
    void AssembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                      CRequestData& request) override;
};

class CFFCommandDataDisassembler : public CCommandDataDisassembler {
public:
    using CCommandDataDisassembler::CCommandDataDisassembler;

protected:
    [[nodiscard]] bool DisassembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                                       CResponseData& response) override;
};
