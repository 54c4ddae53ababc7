// Work that is done later: on the frame's thread, or on a thread of its own.
#pragma once

#include "platform/Messages.h"

// What the hidden window calls back, on the thread that created it.
class IDecoupledMessages {
public:
    virtual ~IDecoupledMessages() = default;
    virtual void OnDecoupledMessage(UINT message, WPARAM wParam, LPARAM lParam) = 0;
    virtual void AsynchronousReleaseDTM() = 0;
};

inline constexpr UINT WM_DECOUPLED_CLOSE = WM_APP + 0x63;
inline constexpr UINT WM_DECOUPLED_REQUEST = WM_APP + 100;

// Lives on the heap and deletes itself after the last message of its window.
class CMessageDecoupler : public WindowProcedure {
public:
    virtual ~CMessageDecoupler() = default;

    // Raises the COM error when no window can be had; the object is then still the caller's.
    void Create(IDecoupledMessages* target);
    bool PostClose();
    // From now on nobody is called back; for a target that goes before its window does.
    void ClearTarget() { m_target = nullptr; }
    HWND GetWindow() const { return m_window; }

    bool ProcessWindowMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
    void OnFinalMessage() override;

private:
    HWND m_window = nullptr;
    IDecoupledMessages* m_target = nullptr;  // not owned
};

class IDecoupledFunctionObject {
public:
    virtual ~IDecoupledFunctionObject() = default;
    virtual void Execute() = 0;
};

// Runs one call on a detached thread with COM. The call must own everything that it needs.
class CInvokeDecoupler {
public:
    virtual ~CInvokeDecoupler() = default;
    // Takes the call over only when the answer is true.
    bool Invoke(IDecoupledFunctionObject* call);
};
