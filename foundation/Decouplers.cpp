/*
 * Defers work in two ways. A hidden window passes posted requests to its target and, after its
 * last message, asks the target for release and deletes the decoupler; a function object runs once
 * on a new thread instead.
 */
#include "foundation/Decouplers.h"

#include <memory>

#include "foundation/CatchLadder.h"
#include "foundation/Threading.h"
#include "platform/ComObject.h"

void CMessageDecoupler::Create(IDecoupledMessages* target) {
    m_window = CreateHiddenWindow(*this);
    if (m_window == nullptr)
        throw _com_error(E_FAIL);
    // Set last, so that a message during creation finds no target.
    m_target = target;
}

bool CMessageDecoupler::PostClose() {
    return m_window != nullptr && PostMessageW(m_window, WM_DECOUPLED_CLOSE, 0, 0);
}

bool CMessageDecoupler::ProcessWindowMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (message != WM_DECOUPLED_CLOSE && message != WM_DECOUPLED_REQUEST)
        return false;
    // Set before the work, so the sender gets 1 even when the target throws.
    result = 1;
    // The message comes from the frame's own loop.
    LogFailure("CMessageDecoupler::ProcessWindowMessage", {}, [&] {
        if (message == WM_DECOUPLED_CLOSE)
            SendMessageW(m_window, WM_CLOSE, 0, 0);
        else if (m_target != nullptr)
            m_target->OnDecoupledMessage(message, wParam, lParam);
    });
    return true;
}

void CMessageDecoupler::OnFinalMessage() {
    // Frees the object on leaving, after the target was called; no member may be used later.
    const std::unique_ptr<CMessageDecoupler> self(this);
    if (IDecoupledMessages* target = std::exchange(m_target, nullptr))
        LogFailure("CMessageDecoupler::OnFinalMessage", {}, [&] { target->AsynchronousReleaseDTM(); });
}

bool CInvokeDecoupler::Invoke(IDecoupledFunctionObject* call) {
    if (call == nullptr)
        return false;
    // The module counts as used until the thread has ended.
    const auto run = [call, lock = std::make_shared<ModuleLock>()] {
        // Ownership begins on the new thread, so a failed start leaves the call with the caller.
        const std::unique_ptr<IDecoupledFunctionObject> owned(call);
        owned->Execute();
    };
    // A failed start leaves no handle to close.
    return Threading::BeginThread(CLocation("", "InvokeDecoupler", __LINE__), run).Close();
}
