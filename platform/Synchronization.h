// Kernel objects, critical sections, threads and waits.
#pragma once

#include <functional>
#include <mutex>
#include <span>

#include "platform/BStr.h"

// Recursive; owned by one thread at a time.
using CRITICAL_SECTION = std::recursive_mutex;

// A reference to an event, a mutex or a thread. CloseHandle gives it back.
class KernelObject;
using HANDLE = KernelObject*;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(static_cast<std::intptr_t>(-1));

inline constexpr DWORD INFINITE = 0xFFFFFFFF;
inline constexpr DWORD WAIT_OBJECT_0 = 0;
inline constexpr DWORD WAIT_ABANDONED_0 = 0x80;
inline constexpr DWORD WAIT_ABANDONED = WAIT_ABANDONED_0;
inline constexpr DWORD WAIT_TIMEOUT = 258;
inline constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;

// A named object that exists already in the process is shared. Null when it cannot be created.
HANDLE CreateEventW(bool manualReset, bool initialState, const OLECHAR* name = nullptr);
HANDLE CreateMutexW(bool initialOwner, const OLECHAR* name = nullptr);
// The handle is signalled once the thread has ended. The id is that of GetCurrentThreadId.
HANDLE CreateThread(std::function<DWORD()> entry, DWORD* threadId);
bool CloseHandle(HANDLE handle);
bool SetEvent(HANDLE event);
bool ResetEvent(HANDLE event);
bool ReleaseMutex(HANDLE mutex);

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds);
// The lowest index wins when several are signalled.
DWORD WaitForMultipleObjects(std::span<const HANDLE> handles, bool waitAll, DWORD milliseconds);

DWORD GetCurrentThreadId();
// Milliseconds of a clock that wraps around; tests may step it.
DWORD GetTickCount();
void Sleep(DWORD milliseconds);
