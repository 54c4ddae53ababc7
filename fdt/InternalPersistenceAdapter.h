// What the data set holds of the DTM itself, beside the registered objects.
#pragma once

#include <atomic>

#include "fdt/IDTMStatus.h"

// Gives the persistence code a single view of what is stored about the DTM itself, although the
// values have different owners. The data-set state and the modified-in-device flag are passed
// through to IDTMStatus, and the device type lives in CDeviceType. Both are held by reference and
// must outlive the adapter, which itself owns just one modified flag.
class CDeviceType;

class IInternalPersistenceAdapter {
public:
    virtual ~IInternalPersistenceAdapter() = default;
    virtual bool IsModified() = 0;
    virtual void SetModified() = 0;
    virtual void ResetModified() = 0;
    virtual _bstr_t GetDeviceTypeXML() = 0;
    virtual DataSetState GetDataSetState() = 0;
    virtual bool IsModifiedInDevice() = 0;
    virtual void SetIsModifiedInDevice(bool modified) = 0;
    virtual void SetDataSetState(DataSetState state) = 0;
    virtual void SetDeviceType(const CDeviceType& deviceType) = 0;
    virtual bool IsDeviceTypeEmpty() = 0;
};

class CInternalPersistenceAdapter : public IInternalPersistenceAdapter {
public:
    CInternalPersistenceAdapter(IDTMStatus& status, CDeviceType& deviceType)
        : m_status(status), m_deviceType(deviceType) {}

    bool IsModified() override;
    void SetModified() override { m_isModified = true; }
    void ResetModified() override;
    _bstr_t GetDeviceTypeXML() override;
    DataSetState GetDataSetState() override { return m_status.GetDataSetState(); }
    bool IsModifiedInDevice() override { return m_status.IsModifiedInDevice(); }
    void SetIsModifiedInDevice(bool modified) override { m_status.SetIsModifiedInDevice(modified); }
    void SetDataSetState(DataSetState state) override { m_status.SetDataSetState(state); }
    void SetDeviceType(const CDeviceType& deviceType) override;
    bool IsDeviceTypeEmpty() override;

private:
    IDTMStatus& m_status;
    CDeviceType& m_deviceType;
    // Starts as true, so a DTM counts as modified until its first data set has been written or
    // loaded.
    std::atomic<bool> m_isModified = true;
};
