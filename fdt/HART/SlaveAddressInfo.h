#pragma once

#include "fdt/BusInformation.h"

// The bus information of a HART device.
class CSlaveAddressInfo : public CAddressInformation {
public:
    void Parse(const _bstr_t& text) override;
    _bstr_t GetXML() override;
    bool IsEqual(CBusInformation& other) override;
    std::unique_ptr<CBusInformation> Clone() const override;

private:
    _bstr_t m_slaveAddress;
};
