// What message queues and apartments need from the thread and wait layer.
#pragma once

#include "platform/Synchronization.h"

// Runs the action when the calling thread ends, before its handle is signalled; the latest action first.
// Nothing is run for the thread that ends the process.
void AtThreadEnd(std::function<void()> action);

// As WaitForMultipleObjects, but the wait also ends when one of the interrupts is signalled, however many of
// the handles are wanted; the result then is WAIT_OBJECT_0 + the number of handles + its index.
DWORD WaitWithInterrupts(std::span<const HANDLE> handles, bool waitAll, std::span<const HANDLE> interrupts,
                         DWORD milliseconds);

// Closes the handle with the scope.
class HandleOwner {
public:
    explicit HandleOwner(HANDLE handle) : m_handle(handle) {}
    ~HandleOwner() { CloseHandle(m_handle); }
    HandleOwner(const HandleOwner&) = delete;
    HandleOwner& operator=(const HandleOwner&) = delete;
    HANDLE Get() const { return m_handle; }

private:
    HANDLE m_handle;
};
