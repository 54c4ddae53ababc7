// Lets a call of the frame wait for the worker.
#pragma once

#include <memory>
#include <utility>

#include "foundation/Threading.h"
#include "platform/BStr.h"

//     CAwaitedAnswer answer;
//     m_worker.Post({.code = CommandCode::Print, .answer = answer.TakeSlot()});
//     return answer.Wait();
class CAwaitedAnswer {
public:
    CAwaitedAnswer() {
        // The last one who holds the slot ends the wait: after the work, or because the request was dropped.
        m_slot = {&m_state->text, [state = m_state](_bstr_t*) { state->done.Set(); }};
    }

    // Once.
    std::shared_ptr<_bstr_t> TakeSlot() { return std::move(m_slot); }

    // Serves window messages and calls meanwhile. Empty when nobody wrote an answer.
    _bstr_t Wait() {
        m_slot = nullptr;
        Threading::WaitForHandle(m_state->done.GetHandle(), INFINITE);
        return m_state->text;
    }

private:
    struct State {
        State() { done.Create(true, false); }
        ~State() { done.Close(); }

        Threading::CEvent done;
        _bstr_t text;
    };

    const std::shared_ptr<State> m_state = std::make_shared<State>();
    std::shared_ptr<_bstr_t> m_slot;
};
