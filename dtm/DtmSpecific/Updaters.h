// Values that follow from others in the same data set. Updaters run on whatever thread changes their source,
// so each works under the lock of the parameter model.
#pragma once

#include <atomic>

#include "DeviceModel/UpdaterBase.h"

// Splits the byte of a discrete input into the states that pages show. Which bits belong to which state
// follows from the source.
class CDiscreteInputUpdater : public CUpdaterBase {
public:
    CDiscreteInputUpdater(std::uint32_t sourceId, IVirtualMemory& memory, IOperations* operations)
        : CUpdaterBase(memory, operations), m_sourceId(sourceId) {}
    // The states count as stored at once: nothing writes them to a device.
    void Update() override;

private:
    const std::uint32_t m_sourceId;
};

// Names the sources of all that is derived from the device's values, once all parameters exist.
void LinkDerivedValues(IVirtualMemory& memory);

// Tells pages when another picture shows the device status.
class CUpdater_NE_107 : public CUpdaterBase {
public:
    CUpdater_NE_107(std::uint32_t, IVirtualMemory& memory, IOperations* operations)
        : CUpdaterBase(memory, operations) {}
    void Update() override;
};

// The next two keep the breakout torque and the checkbox that lifts its limit in step. Each ends the chain of
// changes that comes back to it.
class CUpdater_No_Limit_Checkbox : public CUpdaterBase {
public:
    CUpdater_No_Limit_Checkbox(std::uint32_t, IVirtualMemory& memory, IOperations* operations)
        : CUpdaterBase(memory, operations) {}
    void UpdateOnChange() override { ApplyCheckbox(true); }
    void UpdateOnReceive() override { ApplyCheckbox(false); }

private:
    void ApplyCheckbox(bool restoresTorque);

    std::atomic<bool> m_isBusy = false;
};

class CUpdater_Open_Breakout_Setting : public CUpdaterBase {
public:
    CUpdater_Open_Breakout_Setting(std::uint32_t, IVirtualMemory& memory, IOperations* operations)
        : CUpdaterBase(memory, operations) {}
    // These two also keep the torque for the time after the checkbox.
    void UpdateOnReceive() override;
    void OnValuesReplaced() override;
    void Update() override;

private:
    std::atomic<bool> m_isBusy = false;
};
