// Finds out whether the connected device is one that this DTM was made for.
#pragma once

#include <mutex>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IIdentificationService.h"
#include "FF/FFH1AccessSynchron.h"
#include "fdt/IDTMNotification.h"

struct CDeviceIdentity {
    std::uint32_t manufacturerId = 0;
    std::uint16_t deviceType = 0;
    std::uint8_t deviceRevision = 0;
    std::uint8_t ddRevision = 0;

    friend bool operator==(const CDeviceIdentity&, const CDeviceIdentity&) = default;
};

class CFFIdentificationService : public IIdentificationService {
public:
    // The identity stands in the device's resource block.
    CFFIdentificationService(CFFH1AccessSynchron& access, IDTMNotification& notification,
                             ICommonServices& services, const _bstr_t& vfdTag, std::uint16_t resourceBlock);

    // While the device model starts.
    void SetExpectedIdentity(const CDeviceIdentity& identity) { m_expected = identity; }

    bool IsExpectedDeviceTypeConnected() override;
    bool HasFoundAnotherDevice() override { return m_hasFoundAnotherDevice; }
    _bstr_t GetLastErrorText() override;

private:
    bool CheckIdentity();
    CFmsAnswer<CFmsReadResponse> ReadResourceBlock(std::uint32_t offset);
    void ReportMismatch(const CDeviceIdentity& connected);
    void SetLastErrorText(const _bstr_t& text);

    CFFH1AccessSynchron& m_access;
    IDTMNotification& m_notification;
    ICommonServices& m_services;
    const _bstr_t m_vfdTag;
    const std::uint16_t m_resourceBlock;
    CDeviceIdentity m_expected;
    std::atomic<bool> m_hasFoundAnotherDevice = false;
    std::mutex m_lock;  // for the text, which the frame's thread reads while the worker checks
    _bstr_t m_lastErrorText;
};
