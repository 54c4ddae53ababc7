// The frame's lock on the DTM's data set.
#pragma once

#include <atomic>
#include <optional>

#include "fdt/IContainerServices.h"
#include "fdt/IDTMNotification.h"
#include "foundation/Threading.h"

// Levels are counted: the frame is asked for the first one only. No mutex is held meanwhile, so the frame may
// handle messages and call back. Whoever else needs the lock waits for the end of that call; those for whom
// the call itself waits are refused.
class CFrameLock {
public:
    CFrameLock(IContainerServices& frame, IDTMNotification& notification);
    ~CFrameLock();
    CFrameLock(const CFrameLock&) = delete;
    CFrameLock& operator=(const CFrameLock&) = delete;

    // One level more; false when the frame refuses.
    bool Take();
    // One level less; true for the last one. The frame keeps the data set locked until Return.
    bool GiveUp();
    // Back to the frame, unless somebody has a level.
    void Return();
    // For a DTM that goes.
    void ReturnAllLevels();

    void SetLockedExternally(bool locked) { m_isLockedExternally = locked; }
    // False also while somebody else has the data set locked.
    bool IsHeld();

private:
    using Question = bool (IContainerServices::*)();

    bool AwaitAnswer(std::unique_lock<std::mutex>& guard);
    bool Ask(std::unique_lock<std::mutex>& guard, Question question);

    IContainerServices& m_frame;
    IDTMNotification& m_notification;
    std::atomic<bool> m_isLockedExternally = false;
    std::mutex m_lock;             // for the following members; never held while the frame is called
    std::optional<DWORD> m_asker;  // the thread that is talking with the frame about the lock
    Threading::CEvent m_answered;
    bool m_isHeld = false;
    std::uint32_t m_levels = 0;
};
