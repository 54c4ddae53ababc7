// The DTM's end of the communication channel that the frame gave it. Follows the connection with the DTM's
// state.
#pragma once

#include <atomic>
#include <deque>
#include <functional>

#include "FF/CommunicationEvents.h"
#include "FF/PendingRequests.h"
#include "FF/SchemaVersion.h"
#include "fdt/IDTMStatus.h"
#include "fdt/IFdtInterfaceAccess.h"
#include "foundation/Exception.h"

// The frame's answers only move the DTM's state and end the requests that wait for them; this is complete
// when such a request ends. The frame hears of the state afterwards: from the thread that connects or
// disconnects, before that returns, else from the thread of the answers. No lock is held while the frame is
// called.
class CCommunicationProvider : ICommunicationEvents {
public:
    // Runs when a connection has ended, before there can be another one; lost means by a failure. It calls
    // neither the frame nor a page.
    using ForgetDevice = std::function<void(bool isLost)>;

    // The first two are the DTM, and outlive the provider.
    CCommunicationProvider(IDTMStatus& status, IFdtInterfaceAccess& frame, ForgetDevice forgetDevice = {});

    // On the frame's thread. After a shutdown the provider may be initialized again.
    void Initialize();
    // Ends the connection and everybody who waits for an answer.
    void Shutdown();
    // Whether waiting threads keep their windows alive.
    void SetDispatchMessageOnWait(bool dispatch) { m_dispatchMessages = dispatch; }

    bool IsOnline();
    _bstr_t GetCommunicationReference();  // empty without a connection
    SchemaVersion GetParentFdtVersion();
    // A connection over the channel may have the reference that a former channel had. An abort that names it
    // is about the connection then.
    void RecordConnection(const _bstr_t& reference);

    // Each sends the document and returns the frame's answer. A request that the frame refuses throws, and so
    // does one that ends without an answer, with the number of its RequestEnd in the details.
    _bstr_t ConnectRequest(const _bstr_t& protocolId, const _bstr_t& request, DWORD milliseconds);
    _bstr_t DisconnectRequest(const _bstr_t& request, DWORD milliseconds);
    _bstr_t TransactionRequest(const _bstr_t& request, DWORD milliseconds);
    // Ends the connection at once. A reported abort counts as a failure of the connection.
    void Abort(const _bstr_t& document, bool report);

    _bstr_t GetSupportedProtocols();
    void SequenceBegin(const _bstr_t& request);
    void SequenceStart(const _bstr_t& request);
    void SequenceEnd(const _bstr_t& request);

private:
    class CEnding;
    class CChange;
    using Request = CPendingRequests::Request;
    using Requests = CPendingRequests::Requests;

    void OnAbort(const _bstr_t& communicationReference) override;
    void OnConnectResponse(const _bstr_t& invokeId, const _bstr_t& parentVersion,
                           const _bstr_t& response) override;
    void OnDisconnectResponse(const _bstr_t& invokeId, const _bstr_t& response) override;
    void OnTransactionResponse(const _bstr_t& invokeId, const _bstr_t& response) override;
    void FinishAnswers() override;

    // Throw when the DTM may not do this now, or cannot.
    void Verify(const CLocation& here, DTMCondition condition);
    void RequireConnection(const CLocation& here);
    ComPtr<IFdtCommunication> GetFrame(const CLocation& here);

    // Registers the request, lets the frame have it under its id, and waits for the answer.
    template <class Call>
    _bstr_t Exchange(const CLocation& here, RequestKind kind, DWORD milliseconds, Call&& call);
    void Withdraw(RequestKind kind, const _bstr_t& reason);
    template <class Method>
    void TellSequence(const CLocation& here, DTMCondition condition, Method method, const _bstr_t& request);

    void EnterConnection(CEnding& ending, const _bstr_t& reference, const _bstr_t& parentVersion);
    Requests ForgetConnection(bool isLost) noexcept;
    void RememberConnect(const _bstr_t& invokeId, const Request& request);
    bool ForgetConnect(const _bstr_t& invokeId);
    void CloseLater(const _bstr_t& reference);
    void CloseStrayConnections() noexcept;
    void RememberChannel(const _bstr_t& reference);  // with the lock held
    bool IsFormerChannel(const _bstr_t& reference);
    void AbortConnection(const _bstr_t& reference) noexcept;
    _bstr_t DescribeFailure(std::int32_t error);

    IDTMStatus& m_status;
    IFdtInterfaceAccess& m_frame;
    const ForgetDevice m_forgetDevice;
    std::atomic<bool> m_isInitialized = false;
    std::atomic<bool> m_dispatchMessages = false;
    CPendingRequests m_requests;

    std::mutex m_lock;                         // for those below
    Request m_connecting;                      // whose answer may still open a connection
    std::deque<_bstr_t> m_unansweredConnects;  // the latest of them, in lower case
    std::vector<_bstr_t> m_strayReferences;    // the component has these open, and nobody uses them
    std::deque<_bstr_t> m_channels;            // the latest that the component has opened for us
    _bstr_t m_communicationReference;
    SchemaVersion m_parentFdtVersion;

    CCommunicationEvents m_events{*this};  // last: its end must come first
};
