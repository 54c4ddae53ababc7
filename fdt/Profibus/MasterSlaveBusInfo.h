/*
 * Keeps a device's bus address and master configuration part as text, which Parse fills and GetXML
 * writes out again.
 */
#pragma once

#include "fdt/BusInformation.h"

// The bus information of a PROFIBUS device.
class CMasterSlaveBusInfo : public CAddressInformation {
public:
    void Parse(const _bstr_t& text) override;
    _bstr_t GetXML() override;
    bool IsEqual(CBusInformation& other) override;
    std::unique_ptr<CBusInformation> Clone() const override;
    std::uint8_t GetBusAddress() const;

private:
    _bstr_t m_busAddress;
    _bstr_t m_busMasterConfigurationPart;
};
