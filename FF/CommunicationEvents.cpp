/*
 * Runs a thread of its own that hands the frame's answers to an ICommunicationEvents receiver.
 * Start launches Serve, which registers a callback object in the global interface table and then
 * pumps messages; calls on the callback go through CReceiver::Forward to the receiver. CReceiver
 * is shared by the CCommunicationEvents object, the thread and the callback, so it lives until the
 * last of them lets go. The destructor first detaches the receiver, waiting for running calls, and
 * then signals isOver to end the thread.
 */
#include "FF/CommunicationEvents.h"

#include "foundation/CatchLadder.h"
#include "foundation/GIT.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"
#include "platform/ThreadSupport.h"

namespace {

constexpr DWORD START_TIME = 10000;
constexpr DWORD LINGERING_TIME = 10000;

class Event {
public:
    explicit Event(bool isSet) { m_event.Create(true, isSet); }
    Threading::CEvent* operator->() { return &m_event; }
    bool Wait(DWORD milliseconds) { return Threading::WaitForHandle(m_event.GetHandle(), milliseconds); }

private:
    Threading::CEvent m_event;
};

}  // namespace

class CCommunicationEvents::CReceiver {
public:
    explicit CReceiver(ICommunicationEvents& receiver) : m_receiver(&receiver) {}

    // The frame learns of an answer that could not be taken.
    template <class... Texts, class... Received>
    HRESULT Forward(void (ICommunicationEvents::*method)(const Texts&...), const Received&... texts) {
        ICommunicationEvents* const receiver = Enter();
        if (receiver == nullptr)
            return S_OK;
        const HRESULT result = LogFailure("CCommunicationEvents::Forward", {}, E_FAIL, [&] {
            (receiver->*method)(_bstr_t::FromBSTR(texts)...);
            return S_OK;
        });
        Leave();
        return result;
    }
    void Detach() {
        {
            // From here on Enter returns null. The wait below must come after the lock is
            // released, as Leave needs the lock to signal m_idle.
            const std::scoped_lock guard(m_lock);
            m_receiver = nullptr;
        }
        m_idle.Wait(INFINITE);
    }

    Event started{false};
    Event isOver{false};
    // Resets itself when a wait takes it, so several FinishLater calls before the thread is free
    // lead to a single FinishAnswers.
    const HandleOwner hasWork{CreateEventW(false, false)};
    Event callbackGone{false};
    DWORD callbackCookie = 0;  // set before the start is signalled

private:
    ICommunicationEvents* Enter() {
        const std::scoped_lock guard(m_lock);
        // Only the first of nested calls marks the receiver busy: with m_calls going 0, 1, 2, 1, 0
        // the event is reset once and set once.
        if (m_receiver != nullptr && m_calls++ == 0)
            m_idle->Reset();
        return m_receiver;
    }
    void Leave() {
        const std::scoped_lock guard(m_lock);
        if (--m_calls == 0)
            m_idle->Set();
    }

    std::mutex m_lock;
    ICommunicationEvents* m_receiver;
    int m_calls = 0;  // one may come while another waits for the frame
    Event m_idle{true};
};

// What the frame gets. It may outlive everything else.
class CCommunicationEvents::CCallback : public ComObjectRoot,
                                        public DispatchImpl<IFdtCommunicationEvents, LIBID_Fdt100>,
                                        public DispatchImpl<IFdtCommunicationEvents2, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<IFdtCommunicationEvents, IFdtCommunicationEvents2,
                                    AnsweredBy<IDispatch, IFdtCommunicationEvents>>;

    explicit CCallback(std::shared_ptr<CReceiver> receiver) : m_receiver(std::move(receiver)) {}
    ~CCallback() { m_receiver->callbackGone->Set(); }

    HRESULT OnAbort(BSTR communicationReference) override {
        return m_receiver->Forward(&ICommunicationEvents::OnAbort, communicationReference);
    }
    HRESULT OnConnectResponse(BSTR invokeId, BSTR response) override {
        return OnConnectResponseWithVersion(invokeId, nullptr, response);
    }
    HRESULT OnConnectResponseWithVersion(BSTR invokeId, BSTR parentVersion, BSTR response) override {
        return m_receiver->Forward(&ICommunicationEvents::OnConnectResponse, invokeId, parentVersion,
                                   response);
    }
    HRESULT OnDisconnectResponse(BSTR invokeId, BSTR response) override {
        return m_receiver->Forward(&ICommunicationEvents::OnDisconnectResponse, invokeId, response);
    }
    HRESULT OnTransactionResponse(BSTR invokeId, BSTR response) override {
        return m_receiver->Forward(&ICommunicationEvents::OnTransactionResponse, invokeId, response);
    }

private:
    const std::shared_ptr<CReceiver> m_receiver;
};

CCommunicationEvents::CCommunicationEvents(ICommunicationEvents& receiver)
    : m_receiver(std::make_shared<CReceiver>(receiver)) {}

CCommunicationEvents::~CCommunicationEvents() {
    m_receiver->Detach();
    m_receiver->isOver->Set();
}

void CCommunicationEvents::Start() {
    if (!m_isRunning) {
        m_receiver->started->Reset();
        const auto run = [receiver = m_receiver]() -> DWORD {
            const ModuleLock module;
            LogFailure(CLocation("CCommunicationEvents::Run"), {}, [&] { Serve(receiver); });
            // Also set when Serve fails, so that Start need not wait its full time; a cookie that
            // is still 0 then tells the failure.
            receiver->started->Set();
            return 0;
        };
        m_isRunning = CloseHandle(CreateThread(run, nullptr));
    }
    // After a time-out m_isRunning stays true, and the next Start waits again for the same thread
    // instead of creating a second one.
    const bool isStarted = m_isRunning && m_receiver->started.Wait(START_TIME);
    if (isStarted && m_receiver->callbackCookie != 0)
        return;
    if (isStarted)
        m_isRunning = false;  // it has ended
    throw CBaseException(CLocation("CCommunicationEvents::Start"), ERROR_FAILED_TO_CREATE_THREAD);
}

void CCommunicationEvents::FinishLater() {
    SetEvent(m_receiver->hasWork.Get());
}

ComPtr<IFdtCommunicationEvents> CCommunicationEvents::GetCallback() const {
    return GetGIT().GetInterfaceFromGlobal<IFdtCommunicationEvents>(m_receiver->callbackCookie);
}

void CCommunicationEvents::Serve(const std::shared_ptr<CReceiver>& receiver) {
    const ComScope com;
    auto callback = MakeComObject<CCallback>(receiver);
    receiver->callbackGone->Reset();
    receiver->callbackCookie = GetGIT().RegisterInterface(
        static_cast<IFdtCommunicationEvents*>(callback.Get()), IFdtCommunicationEvents::iid);
    // Gives up this thread's own reference, so the object dies, and sets callbackGone, as soon as
    // the table and the frame have let go.
    callback.Reset();
    receiver->started->Set();
    // isOver must come first: the loop ends on WAIT_OBJECT_0, while index 1 means FinishLater.
    const HANDLE events[] = {receiver->isOver->GetHandle(), receiver->hasWork.Get()};
    while (Threading::WaitWithMessageLoop(events, false, INFINITE) != WAIT_OBJECT_0)
        receiver->Forward(&ICommunicationEvents::FinishAnswers);
    // Releases the reference held by the table; otherwise the callback could not be destroyed and
    // the wait below would last its full time.
    GetGIT().RevokeInterface(receiver->callbackCookie);
    // The frame may still hold the callback, and can only give it back to a thread that listens.
    receiver->callbackGone.Wait(LINGERING_TIME);
}
