// Locks, handles, threads and waits.
#pragma once

#include "foundation/Exception.h"
#include "platform/Messages.h"
#include "platform/Synchronization.h"

// Holds a critical section for one scope, or until it is left early.
class CAutoLock {
public:
    explicit CAutoLock(CRITICAL_SECTION* section) : m_section(section) { m_section->lock(); }
    virtual ~CAutoLock() { Unlock(); }
    CAutoLock(const CAutoLock&) = delete;
    CAutoLock& operator=(const CAutoLock&) = delete;
    void Unlock();

private:
    CRITICAL_SECTION* m_section;
};

namespace Threading {

class CEvent {
public:
    CEvent() = default;
    ~CEvent() { Close(); }
    CEvent(const CEvent&) = delete;
    CEvent& operator=(const CEvent&) = delete;

    bool Create(bool manualReset, bool initialState, const OLECHAR* name = nullptr);
    bool Close();
    bool Set() { return SetEvent(m_handle); }
    bool Reset() { return ResetEvent(m_handle); }
    HANDLE GetHandle() const { return m_handle; }

private:
    HANDLE m_handle = nullptr;
};

class CMutex {
public:
    bool Create(bool initialOwner, const OLECHAR* name = nullptr);
    bool Wait(DWORD milliseconds);  // a mutex whose owner has died counts as acquired
    bool Release() { return ReleaseMutex(m_handle); }
    HANDLE GetHandle() const { return m_handle; }

private:
    HANDLE m_handle = nullptr;
};

class CThreadHandle {
public:
    CThreadHandle() = default;
    CThreadHandle(HANDLE handle, DWORD id) : m_handle(handle), m_id(id) {}
    bool IsValid() const { return m_handle != nullptr && m_handle != INVALID_HANDLE_VALUE; }
    bool Close();
    HANDLE GetHandle() const { return m_handle; }
    DWORD GetId() const { return m_id; }

private:
    HANDLE m_handle = INVALID_HANDLE_VALUE;
    DWORD m_id = 0;
};

// Runs the body on a new thread with COM; a failure ends there, in the log. Not valid when there can be no
// such thread; the body has not begun then. What it holds is gone before COM is.
CThreadHandle BeginThread(const CLocation& here, std::function<void()> body);

// Delivers the thread's window messages; keyboard and mouse input is thrown away.
void PumpMessages();
// The waits keep window messages flowing; they never return because of a message.
DWORD WaitWithMessageLoop(std::span<const HANDLE> handles, bool waitAll, DWORD milliseconds);
bool WaitForHandle(HANDLE handle, DWORD milliseconds);

}  // namespace Threading
