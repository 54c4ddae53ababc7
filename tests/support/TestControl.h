// A user control with a thread of its own. It remembers what it is told.
#pragma once

#include <mutex>

#include "fdt/CompanionInterfaces.h"
#include "foundation/Threading.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"
#include "tests/support/ComThread.h"

class TestControl {
public:
    using Reaction = std::function<void(std::int32_t eventId)>;

    explicit TestControl(Reaction reaction = {}) : m_reaction(std::move(reaction)) {
        Run([this] {
            m_object = MakeComObject<Object>();
            m_object->owner = this;
        });
    }
    ~TestControl() {
        Run([this] { m_object.Reset(); });
    }
    TestControl(const TestControl&) = delete;
    TestControl& operator=(const TestControl&) = delete;

    // On the control's thread, with the caller waiting.
    void Run(const std::function<void()>& body) { m_thread.Run(body); }
    ComPtr<IUserControl> GetObject() const { return m_object; }
    // Whether nobody else holds the control any more.
    bool IsForgotten() const {
        m_object->AddRef();
        return m_object->Release() == 1;
    }
    // "number and text ", for each event since the last time.
    std::string TakeEvents() {
        const std::scoped_lock guard(m_lock);
        return std::exchange(m_events, {});
    }

private:
    struct Object : ComObjectRoot,
                    DispatchImpl<IUserControl, LIBID_Harrowgate>,
                    DispatchImpl<IUserControlNotification, LIBID_Harrowgate> {
        using Interfaces = InterfaceMap<IUserControl, IUserControlNotification>;
        HRESULT Notify(std::int32_t eventId, VARIANT text) override {
            owner->OnEvent(eventId, _bstr_t::FromBSTR(text.bstrVal));
            return S_OK;
        }
        TestControl* owner = nullptr;
    };

    void OnEvent(std::int32_t eventId, const _bstr_t& text) {
        {
            const std::scoped_lock guard(m_lock);
            m_events += std::to_string(eventId) + text.ToUtf8() + " ";
        }
        if (m_reaction)
            m_reaction(eventId);
    }

    const Reaction m_reaction;
    std::mutex m_lock;
    std::string m_events;
    ComThread m_thread;
    ComPtr<ComObject<Object>> m_object;
};

// Serves the calls of the other threads until the condition holds; false when it takes too long.
template <class Condition>
bool Await(Condition isFulfilled) {
    const DWORD start = GetTickCount();
    while (!isFulfilled() && GetTickCount() - start < 20000) {
        Threading::PumpMessages();
        Sleep(1);
    }
    return isFulfilled();
}
