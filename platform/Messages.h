// Message queues and hidden windows. Every thread has a queue; a window belongs to the thread that made it.
// Calls from other apartments are served wherever a thread looks at its messages or waits for a call.
#pragma once

#include "platform/Synchronization.h"

using WPARAM = std::uintptr_t;
using LPARAM = std::intptr_t;
using LRESULT = std::intptr_t;

class Window;
using HWND = Window*;

enum : UINT {
    WM_NULL = 0x0000,
    WM_DESTROY = 0x0002,
    WM_CLOSE = 0x0010,
    WM_QUIT = 0x0012,
    WM_NCDESTROY = 0x0082,
    WM_APP = 0x8000,
};

struct MSG {
    HWND hwnd = nullptr;
    UINT message = WM_NULL;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
};

// The object behind a window. Everything here runs on the window's thread.
class WindowProcedure {
public:
    // Answers true when the message was handled; everything else gets the default treatment, which destroys
    // the window on WM_CLOSE.
    virtual bool ProcessWindowMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) = 0;
    // After the last message; the window is gone and the object may delete itself.
    virtual void OnFinalMessage() = 0;

protected:
    ~WindowProcedure() = default;
};

HWND CreateHiddenWindow(WindowProcedure& procedure);
bool DestroyWindow(HWND window);  // on its own thread only
bool IsWindow(HWND window);

// Posting fails when the window is gone, or the thread is or never had to do with messages. Window null posts
// to the calling thread.
bool PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
bool PostThreadMessageW(DWORD threadId, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT SendMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);
// Takes the next message of the thread; false when there is none.
bool PeekMessageW(MSG& message);
std::size_t CountWaitingMessages();  // without a request to quit
// Waits for the next message; false for WM_QUIT.
bool GetMessageW(MSG& message);
LRESULT DispatchMessageW(const MSG& message);

// As WaitForMultipleObjects; WAIT_OBJECT_0 + count when a message is waiting.
DWORD MsgWaitForMultipleObjects(std::span<const HANDLE> handles, bool waitAll, DWORD milliseconds);
