#pragma once

#include <map>

#include "DeviceModel/IParameters.h"

class CParameters : public IParameters {
public:
    bool AddVirtualMemory(IVirtualMemory& memory, std::int32_t kind) override;
    bool RemoveVirtualMemory(std::int32_t kind) override { return m_memories.erase(kind) != 0; }
    IVirtualMemory& GetVirtualMemory(std::int32_t kind) override;
    void SelectVirtualMemory(std::int32_t kind) override { m_selected = &GetVirtualMemory(kind); }
    IVirtualMemory& GetCurrentVirtualMemory() override;
    bool IsVirtualMemoryModified(std::int32_t kind) override;
    CRITICAL_SECTION& GetLock() override { return m_lock; }

private:
    std::map<std::int32_t, IVirtualMemory*> m_memories;
    IVirtualMemory* m_selected = nullptr;
    CRITICAL_SECTION m_lock;
};
