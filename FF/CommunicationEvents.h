// The thread on which the frame's answers arrive. It serves them while all others may be waiting.
#pragma once

#include <memory>

#include "fdt/FdtInterfaces.h"
#include "foundation/Threading.h"

// Runs on the thread of the answers. The frame's component waits for it, and with the component perhaps all
// other devices of the segment: nothing here calls the frame.
class ICommunicationEvents {
public:
    virtual ~ICommunicationEvents() = default;
    virtual void OnAbort(const _bstr_t& communicationReference) = 0;
    // The version document is empty when the frame gives none.
    virtual void OnConnectResponse(const _bstr_t& invokeId, const _bstr_t& parentVersion,
                                   const _bstr_t& response) = 0;
    virtual void OnDisconnectResponse(const _bstr_t& invokeId, const _bstr_t& response) = 0;
    virtual void OnTransactionResponse(const _bstr_t& invokeId, const _bstr_t& response) = 0;
    // After FinishLater, with nobody waiting: this may call the frame.
    virtual void FinishAnswers() = 0;
};

class CCommunicationEvents {
public:
    explicit CCommunicationEvents(ICommunicationEvents& receiver);
    // Waits for a call that is under way; after that the receiver is never called again. The thread itself
    // stays a while, for a frame that gives its callback back late.
    ~CCommunicationEvents();
    CCommunicationEvents(const CCommunicationEvents&) = delete;
    CCommunicationEvents& operator=(const CCommunicationEvents&) = delete;

    // Throws unless the thread takes calls within ten seconds; it may be tried again. Does nothing while it
    // runs.
    void Start();
    // Has FinishAnswers run as soon as the thread is free.
    void FinishLater();
    // For the calling thread.
    ComPtr<IFdtCommunicationEvents> GetCallback() const;

private:
    class CReceiver;  // shared with the callback object, which the frame may hold longer than we live
    class CCallback;

    static void Serve(const std::shared_ptr<CReceiver>& receiver);

    const std::shared_ptr<CReceiver> m_receiver;
    bool m_isRunning = false;
};
