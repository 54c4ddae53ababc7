/*
 * Keeps a thread in a message loop inside a COM scope, and brings work to it as messages to a
 * hidden window.
 */
#include "tests/support/ComThread.h"

#include "platform/Apartment.h"
#include "platform/ThreadSupport.h"

ComThread::ComThread() {
    // The thread signals this event by reference, so the wait below also keeps it alive. After
    // that the window exists and Run can send at once.
    const HandleOwner ready(CreateEventW(true, false));
    m_handle = CreateThread([this, &ready] { return Loop(ready.Get()); }, &m_id);
    WaitForSingleObject(ready.Get(), INFINITE);
}

ComThread::~ComThread() {
    Quit();
    // Its objects may still have something to say to this thread.
    DWORD index = 0;
    CoWaitForMultipleHandles(0, INFINITE, {&m_handle, 1}, &index);
    CloseHandle(m_handle);
}

void ComThread::Run(const std::function<void()>& body) {
    // Sending returns only once the message is handled, so a pointer to the caller's body stays
    // valid.
    SendMessageW(m_window, WM_APP, 0, reinterpret_cast<LPARAM>(&body));
}

void ComThread::Quit() {
    PostThreadMessageW(m_id, WM_QUIT, 0, 0);
}

bool ComThread::ProcessWindowMessage(UINT message, WPARAM, LPARAM lParam, LRESULT&) {
    if (message != WM_APP)
        return false;
    (*reinterpret_cast<const std::function<void()>*>(lParam))();
    return true;
}

DWORD ComThread::Loop(HANDLE ready) {
    const ComScope com;
    m_window = CreateHiddenWindow(*this);
    SetEvent(ready);
    MSG message;
    while (GetMessageW(message))
        DispatchMessageW(message);
    DestroyWindow(m_window);
    return 0;
}
