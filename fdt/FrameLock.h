// The frame's lock on the DTM's data set.
#pragma once

#include <optional>

#include "fdt/IContainerServices.h"
#include "fdt/IDTMNotification.h"
#include "foundation/AwaitedThreads.h"
#include "foundation/Threading.h"

enum class LockAnswer {
    Granted,
    Refused,
    NotYet,  // the frame is still being asked
};

// Levels are counted: the frame is asked for the first one only. No mutex is held meanwhile, so the frame may
// handle messages and call back. Whoever else needs the lock waits for the end of that call, however long the
// frame's user takes; those for whom the call itself waits get no answer yet.
class CFrameLock {
public:
    CFrameLock(IContainerServices& frame, IDTMNotification& notification, CAwaitedThreads& threads);
    ~CFrameLock();
    CFrameLock(const CFrameLock&) = delete;
    CFrameLock& operator=(const CFrameLock&) = delete;

    // One level more, when it is granted. The event ends the wait for somebody else's question.
    LockAnswer Take(HANDLE abandoned = nullptr);
    // One level less; true for the last one. The frame keeps the data set locked until Return.
    bool GiveUp();
    // Back to the frame, unless somebody has a level.
    void Return();
    // For a DTM that goes.
    void ReturnAllLevels();

    // What the frame tells. False when it means the lock that the DTM has itself.
    bool SetLockedExternally(bool locked);
    // False also while somebody else has the data set locked.
    bool IsHeld();
    bool IsLockedExternally();

private:
    using Question = bool (IContainerServices::*)();

    bool AwaitAnswer(std::unique_lock<std::mutex>& guard, HANDLE abandoned);
    bool Ask(std::unique_lock<std::mutex>& guard, Question question);

    IContainerServices& m_frame;
    IDTMNotification& m_notification;
    CAwaitedThreads& m_threads;
    std::mutex m_lock;             // for the following members; never held while the frame is called
    std::optional<DWORD> m_asker;  // the thread that is talking with the frame about the lock
    Threading::CEvent m_answered;
    bool m_isHeld = false;
    bool m_isLockedExternally = false;
    std::uint32_t m_levels = 0;
};
