// The data sets of the device model and the one that the calling thread works with.
#pragma once

#include "DeviceModel/IVirtualMemory.h"

// Every operation throws the text of "UNKNOWN_VIRTUAL_MEMORY" for a data set that it does not hold.
class IParameters {
public:
    virtual ~IParameters() = default;
    // False when the kind is taken. The data set stays the caller's.
    virtual bool AddVirtualMemory(IVirtualMemory& memory, std::int32_t kind) = 0;
    virtual bool RemoveVirtualMemory(std::int32_t kind) = 0;
    virtual IVirtualMemory& GetVirtualMemory(std::int32_t kind) = 0;
    // For all threads that have selected none; made once, when the device model starts.
    virtual void SelectVirtualMemory(std::int32_t kind) = 0;
    virtual IVirtualMemory& GetCurrentVirtualMemory() = 0;
    virtual bool IsVirtualMemoryModified(std::int32_t kind) = 0;
    // Hold it around several accesses that must see one state. It is taken after the lock of the UI service
    // and never held while the frame, the device or a device method is called.
    virtual CRITICAL_SECTION& GetLock() = 0;
};

// Selects a data set for the calling thread until the end of the scope. Other threads do not notice: one may
// upload into the offline data set while another one writes an online value.
class CDataSetSelection {
public:
    CDataSetSelection(IParameters& parameters, std::int32_t kind);
    ~CDataSetSelection();
    CDataSetSelection(const CDataSetSelection&) = delete;
    CDataSetSelection& operator=(const CDataSetSelection&) = delete;

    // What the calling thread has selected among these data sets; none when it has not.
    static IVirtualMemory* Find(const IParameters& parameters);

private:
    const IParameters& m_parameters;
    IVirtualMemory& m_memory;
    CDataSetSelection* const m_outer;
};
