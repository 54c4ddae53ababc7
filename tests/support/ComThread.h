// A thread with COM and a message loop, like the frame's.
#pragma once

#include <functional>

#include "platform/Messages.h"

class ComThread : WindowProcedure {
public:
    ComThread();
    ~ComThread();  // ends the loop and waits for the thread
    ComThread(const ComThread&) = delete;
    ComThread& operator=(const ComThread&) = delete;

    // Runs the body there, with the caller waiting; what the body throws comes back.
    void Run(const std::function<void()>& body);
    // Ends the loop with the next message.
    void Quit();
    DWORD GetId() const { return m_id; }
    HANDLE GetHandle() const { return m_handle; }

private:
    bool ProcessWindowMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
    void OnFinalMessage() override {}
    DWORD Loop(HANDLE ready);

    HWND m_window = nullptr;
    DWORD m_id = 0;
    HANDLE m_handle = nullptr;
};
