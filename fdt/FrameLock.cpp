/*
 * Shares one data set lock of the frame among nested users in the DTM. Take asks the frame only
 * when the lock is not yet held and otherwise just counts a level; GiveUp takes a level off, and
 * Return hands the lock back once no level is left. The frame is asked without the mutex, so
 * m_asker marks the open question and other threads wait for its answer in AwaitAnswer. Beside
 * this runs a flag for locks that the frame reports from outside, which has to be told apart from
 * the frame's report of the DTM's own lock.
 */
#include "fdt/FrameLock.h"

#include "foundation/CatchLadder.h"
#include "foundation/Logger.h"
#include "platform/Apartment.h"

CFrameLock::CFrameLock(IContainerServices& frame, IDTMNotification& notification, CAwaitedThreads& threads)
    : m_frame(frame), m_notification(notification), m_threads(threads) {
    m_answered.Create(true, true);
}

CFrameLock::~CFrameLock() {
    const CLocation here("CFrameLock::~CFrameLock");
    // Return clears m_isHeld before it asks the frame, so a lock already handed back, even without
    // success, is not handled again here.
    if (m_isHeld)
        GiveBack(here, [&] { GetLogger().Log(LOG_LEVEL_ERROR, {}, here, u"Missing UnlockDataSet!", {}); });
}

// Two calls in a row ask the frame once and leave two levels; the first GiveUp then gives false,
// the second true, and only after that does Return unlock.
LockAnswer CFrameLock::Take(HANDLE abandoned) {
    std::unique_lock guard(m_lock);
    if (!AwaitAnswer(guard, abandoned))
        return LockAnswer::NotYet;
    if (!m_isHeld) {
        // Ask lets go of the mutex, and the frame may report the new lock through
        // SetLockedExternally before it answers. The state from before the question shows whether
        // a flag found afterwards stems from that report or from an older lock.
        const bool wasLocked = m_isLockedExternally;
        m_isHeld = Ask(guard, &IContainerServices::LockDataSet);
        if (m_isHeld && !wasLocked)
            m_isLockedExternally = false;  // the frame has told of this very lock
    }
    // Adds one when the lock is held and nothing when it was refused.
    m_levels += m_isHeld;
    return m_isHeld ? LockAnswer::Granted : LockAnswer::Refused;
}

// True only for the last level; a call without any level gives false and does not count below
// zero. The frame keeps the lock until Return, so a Take in between gets it without asking again.
bool CFrameLock::GiveUp() {
    const std::scoped_lock guard(m_lock);
    return m_levels != 0 && --m_levels == 0;
}

void CFrameLock::Return() {
    std::unique_lock guard(m_lock);
    // The levels are tested first, so that m_isHeld is cleared only when nobody uses the lock any
    // more. While a question is open m_isHeld is false, so this also keeps a second question from
    // starting here.
    if (m_levels != 0 || !std::exchange(m_isHeld, false))
        return;
    if (Ask(guard, &IContainerServices::UnlockDataSet))
        return;
    // The notification is called without the mutex, which is not recursive, so that it may come
    // back to this object.
    guard.unlock();
    m_notification.SignalError(
        CBaseException(CLocation("CFrameLock::Return"), ERROR_DATASET_CANNOT_BE_UNLOCKED).GetMessage());
}

void CFrameLock::ReturnAllLevels() {
    {
        // The inner block releases the mutex before Return locks it again; otherwise the thread
        // would block itself.
        const std::scoped_lock guard(m_lock);
        m_levels = 0;
    }
    Return();
}

bool CFrameLock::IsHeld() {
    const std::scoped_lock guard(m_lock);
    // A lock that was granted while an older foreign lock was still reported does not count until
    // that report is withdrawn.
    return m_isHeld && !m_isLockedExternally;
}

bool CFrameLock::IsLockedExternally() {
    const std::scoped_lock guard(m_lock);
    return m_isLockedExternally;
}

bool CFrameLock::SetLockedExternally(bool locked) {
    const std::scoped_lock guard(m_lock);
    // While the DTM holds the lock, a report cannot mean somebody else: the flag is cleared and
    // the result is false. Otherwise the flag follows the report and the result is true.
    m_isLockedExternally = locked && !m_isHeld;
    return !m_isHeld;
}

// False when the answer cannot come before the caller has left, or when the wait was abandoned.
bool CFrameLock::AwaitAnswer(std::unique_lock<std::mutex>& guard, HANDLE abandoned) {
    // A loop, because another thread may have put the next question before this one has the mutex
    // again.
    while (m_asker) {
        // The asking thread can come back here when the frame calls it during the question.
        // Waiting would then block the very call that the answer depends on.
        if (*m_asker == GetCurrentThreadId() || IsWaitingForThisCall(*m_asker))
            return false;
        guard.unlock();
        const HANDLE events[] = {m_answered.GetHandle(), abandoned};
        const std::size_t count = abandoned != nullptr ? 2 : 1;
        DWORD index = 0;
        // In a single-threaded apartment this wait still lets incoming COM calls through, which
        // the frame may need before it can answer. Such calls can enter this object, so the mutex
        // is released first.
        const HRESULT result = CoWaitForMultipleHandles(0, INFINITE, {events, count}, &index);
        guard.lock();
        // Index 0 is the answer and index 1 the abandoned handle; a failed wait counts as
        // abandoned too.
        if (result != S_OK || index != 0)
            return false;
    }
    return true;
}

bool CFrameLock::Ask(std::unique_lock<std::mutex>& guard, Question question) {
    const CAwaitedThreads::Claim claim(m_threads);
    // Set while the mutex is still held, so that whoever enters after the unlock below finds the
    // question open and waits.
    m_asker = GetCurrentThreadId();
    m_answered.Reset();
    // The frame may call SetLockedExternally before it answers, and that would block for good if
    // the mutex were still held.
    guard.unlock();
    const bool answer = LogFailure("CFrameLock::Ask", {}, false, [&] { return (m_frame.*question)(); });
    guard.lock();
    // Cleared before the event is set and under the same mutex, so a woken thread does not find
    // this finished question still marked as open.
    m_asker.reset();
    m_answered.Set();
    return answer;
}
