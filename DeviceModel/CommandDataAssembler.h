// Parameters to request bytes. Numbers travel most significant byte first.
#pragma once

#include "DeviceModel/BinaryBuffer.h"
#include "DeviceModel/CommandDataBase.h"

// A request while it grows. Items with a bit mask share bytes until one does not fit beside the others.
struct CRequestData {
    CBinaryBuffer bytes{100};
    std::vector<std::uint8_t> bitGroup;  // empty while no group is open
    std::uint32_t usedBits = 0;

    void CloseBitGroup();
};

class CCommandDataAssembler : public CCommandDataBase {
public:
    explicit CCommandDataAssembler(IParameters& parameters) : CCommandDataBase(parameters) {}

    // Items whose parameter does not exist are skipped.
    void AssembleData(std::span<const CTransactionItem> items, CRequestData& request);

protected:
    // A protocol may encode some types in its own way and leave the rest to this one.
    virtual void AssembleItem(const CTransactionItem& item, CPrimitiveParameter& parameter,
                              CRequestData& request);
};
