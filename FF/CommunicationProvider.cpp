/*
 * Sends connect, disconnect and transaction requests to the frame and lets the calling thread wait
 * for the answer, which arrives on the thread of m_events. Exchange registers a request under a
 * new GUID, calls the frame and waits; the answer handlers take the request out of m_requests and
 * end it through CEnding. An abort or a shutdown takes out all that are waiting. m_lock guards the
 * current reference, the connect under way and the lists of old and stray channels, and it is
 * released before the frame is called. Initialize has to come before any request.
 */
#include "FF/CommunicationProvider.h"

#include <algorithm>

#include "FF/FFH1XMLBuilder.h"
#include "foundation/CatchLadder.h"
#include "foundation/CommunicationError.h"
#include "foundation/Conversions.h"
#include "foundation/DocumentOutline.h"
#include "foundation/IdGenerator.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr std::int32_t ABORT = 1;
constexpr std::int32_t NO_CONNECTION = 2;
// An answer that comes after so many further requests comes never.
constexpr std::size_t MAX_UNANSWERED_CONNECTS = 100;
constexpr std::size_t MAX_CHANNELS = 16;
// Some components give this in place of a reference when they have not connected.
constexpr const OLECHAR* NO_REFERENCE = u"00000000-0000-0000-0000-000000000000";

// The state while a request of the kind is under way, and the one before it.
struct Course {
    DTMState underWay;
    DTMState before;
};

// Only Connect and Disconnect have a course; Withdraw turns transactions away before it uses the
// result.
constexpr Course GetCourse(RequestKind kind) {
    return kind == RequestKind::Connect ? Course{DTMState::GoingOnline, DTMState::CommunicationSet}
                                        : Course{DTMState::GoingOffline, DTMState::Online};
}

void Check(const CLocation& here, HRESULT result) {
    if (FAILED(result))
        throw CBaseException(here, ERROR_COM_EXCEPTION, CConversions::to_string(std::int32_t{result}));
}

void Check(const CLocation& here, const ComAnswer<bool>& answer) {
    Check(here, answer.result);
    if (!answer.value)
        throw CBaseException(here, ERROR_REQUEST_DENIED);
}

// Empty when the response brings no connection.
_bstr_t ReadReference(const _bstr_t& response) {
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"fftypes", u"x-schema:FdtFFDataTypesSchema.xml");
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(response, false, namespaces);
    _bstr_t reference = CXMLUtilities::GetNodeValue(document, u"//@communicationReference");
    if (reference.empty())
        reference = CXMLUtilities::GetNodeValue(document, u"//@fftypes:communicationReference");
    return reference == NO_REFERENCE ? _bstr_t() : reference;
}

bool HasCommunicationError(const _bstr_t& response) {
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(response, false, g_nullNamespaceManager);
    return !CXMLUtilities::GetNodeValue(document, u"//@communicationError").empty();
}

SchemaVersion ReadParentVersion(const _bstr_t& text) {
    if (text.empty())
        return {};
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"dtmInfo", u"x-schema:DTMInformationSchema.xml");
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, namespaces);
    const auto read = [&](const OLECHAR* name, bool mustExist) {
        const _bstr_t number =
            CXMLUtilities::GetAttributeValue(document, u"//dtmInfo:FDTVersion", name, mustExist);
        // An absent release or build counts as 0, so a document with major 1 and minor 2 gives {1,
        // 2, 0, 0}.
        return number.empty() && !mustExist ? 0 : std::int32_t{CConversions::to_ushort(number)};
    };
    // The first FDT versions have two numbers only.
    return {read(u"major", true), read(u"minor", true), read(u"release", false), read(u"build", false)};
}

}  // namespace

// Ends requests with the scope, whatever happens in it: somebody waits for each of them.
class CCommunicationProvider::CEnding {
public:
    // Takes over requests that are no longer in m_requests, together with the end they get if
    // nothing else is decided, for instance because of an exception before Answer.
    CEnding(Requests requests, RequestEnd end) noexcept : m_requests(std::move(requests)), m_end(end) {}
    ~CEnding() {
        // The response is moved out, so it reaches one request only. That fits Answer, which is
        // used where Take has looked for a single invoke id; requests from ForgetConnection end
        // without a response.
        for (const auto& [invokeId, request] : m_requests)
            request->End(m_end, std::move(m_response));
    }
    CEnding(const CEnding&) = delete;
    CEnding& operator=(const CEnding&) = delete;

    void Answer(const _bstr_t& response) {
        m_response = response;
        m_end = RequestEnd::Answered;
    }
    void Become(RequestEnd end) { m_end = end; }
    bool ConcernsNobody() const { return m_requests.empty(); }
    // Requires at least one request, as begin() is dereferenced; OnConnectResponse asks
    // ConcernsNobody first.
    bool Concerns(const Request& request) const { return m_requests.begin()->second == request; }

private:
    const Requests m_requests;
    RequestEnd m_end;
    _bstr_t m_response;
};

// While the calling thread opens or closes the connection. The frame knows the outcome when it ends.
class CCommunicationProvider::CChange {
public:
    explicit CChange(CCommunicationProvider& provider) : m_provider(provider) {}
    ~CChange() {
        {
            // Clearing m_connecting comes first, because CloseStrayConnections, called by
            // FinishAnswers, gives up while it is set.
            const std::scoped_lock guard(m_provider.m_lock);
            m_provider.m_connecting = nullptr;
        }
        GiveBack("CCommunicationProvider::FinishAnswers", [this] { m_provider.FinishAnswers(); });
    }
    CChange(const CChange&) = delete;
    CChange& operator=(const CChange&) = delete;

private:
    CCommunicationProvider& m_provider;
};

CCommunicationProvider::CCommunicationProvider(IDTMStatus& status, IFdtInterfaceAccess& frame,
                                               ForgetDevice forgetDevice)
    : m_status(status), m_frame(frame), m_forgetDevice(std::move(forgetDevice)) {}

void CCommunicationProvider::Initialize() {
    WithLocation(CLocation("CCommunicationProvider::Initialize"), [&] {
        m_events.Start();
        // Reached only if Start has not thrown, so after a failed Initialize requests are still
        // refused.
        m_isInitialized = true;
    });
}

void CCommunicationProvider::Shutdown() {
    // The exchange lets one caller through, and clearing the flag first makes Exchange refuse
    // requests that are added from now on.
    if (!m_isInitialized.exchange(false))
        return;
    const _bstr_t reference = GetCommunicationReference();
    // Lives to the end of the method, so waiting threads wake up with Cancelled only after the
    // channel has been aborted and the state recorded.
    const CEnding ending(ForgetConnection(false), RequestEnd::Cancelled);
    AbortConnection(reference);
    const DTMState state = m_status.GetState();
    LogFailure(CLocation("CCommunicationProvider::Shutdown"), m_status.GetTag(), [&] {
        if (state == DTMState::GoingOnline || state == DTMState::Online || state == DTMState::GoingOffline)
            m_status.RecordState(DTMState::CommunicationSet);
        FinishAnswers();  // the frame takes the channel away afterwards
    });
}

bool CCommunicationProvider::IsOnline() {
    return m_isInitialized && m_status.GetState() == DTMState::Online;
}

_bstr_t CCommunicationProvider::GetCommunicationReference() {
    const std::scoped_lock guard(m_lock);
    return m_communicationReference;
}

SchemaVersion CCommunicationProvider::GetParentFdtVersion() {
    const std::scoped_lock guard(m_lock);
    return m_parentFdtVersion;
}

// ---- Requests ---------------------------------------------------------------------------------------------

void CCommunicationProvider::Verify(const CLocation& here, DTMCondition condition) {
    if (!m_isInitialized)
        throw CBaseException(here, ERROR_NOT_INITIALIZED);
    WithLocation(here, [&] { m_status.VerifyCondition(condition); });
}

void CCommunicationProvider::RequireConnection(const CLocation& here) {
    if (GetCommunicationReference().empty())
        throw CBaseException(here, ERROR_INVALID_COMMUNICATION_REFERENCE);
}

ComPtr<IFdtCommunication> CCommunicationProvider::GetFrame(const CLocation& here) {
    const ComPtr<IFdtCommunication> frame = m_frame.GetFdtCommunication();
    if (!frame)
        throw CBaseException(here, ERROR_INVALID_COMMUNICATION_POINTER);
    return frame;
}

template <class Call>
_bstr_t CCommunicationProvider::Exchange(const CLocation& here, RequestKind kind, DWORD milliseconds,
                                         Call&& call) {
    _bstr_t invokeId;
    Request request;
    const CBaseException refusal = CatchFailure(here, [&] {
        invokeId = CIdGenerator::NewGuidString();
        // Before the call: the frame may answer inside it.
        request = m_requests.Add(invokeId, kind);
        // Noted apart from m_requests, so that an answer arriving after the time-out is still
        // known as ours and its connection can be closed.
        if (kind == RequestKind::Connect)
            RememberConnect(invokeId, request);
        // What ends connections may just have missed this request.
        if (!m_isInitialized)
            throw CBaseException(here, ERROR_NOT_INITIALIZED);
        // Repeats the caller's check now that the request is registered. ForgetConnection clears
        // the reference before it takes all requests, so a connection lost in the meantime either
        // takes this request along or shows here as an empty reference.
        if (kind != RequestKind::Connect)
            RequireConnection(here);
        Check(here, call(invokeId));
    });
    if (refusal.IsSet()) {
        // Whoever takes the request out settles the state. If Take finds nothing, an answer or an
        // abort got there first and the state is left to it.
        if (request == nullptr || !m_requests.Take(invokeId, kind).empty())
            Withdraw(kind, DescribeFailure(NO_CONNECTION));
        throw refusal;
    }

    bool hasEnded = request->WaitForEnd(milliseconds, m_dispatchMessages);
    // Take decides the race between the time-out and the answer: if it returns the request, no
    // handler can end it any more and a late answer finds nobody.
    const bool isAbandoned = !hasEnded && !m_requests.Take(invokeId, kind).empty();
    if (!hasEnded && !isAbandoned)  // its answer is being handled right now
        hasEnded = request->WaitForEnd(milliseconds, m_dispatchMessages);
    // Changes nothing after a successful connect, since the state is then Online and no longer
    // GoingOnline. If the handler is still busy after the second wait, the state is left to it.
    if (hasEnded || isAbandoned)
        Withdraw(kind, {});
    const RequestEnd end = hasEnded ? request->GetEnd() : RequestEnd::TimeOut;
    if (end != RequestEnd::Answered)
        throw CBaseException(here, ERROR_NO_RESPONSE_AVAILABLE,
                             CConversions::to_string(static_cast<std::int32_t>(end)));
    return request->GetResponse();
}

void CCommunicationProvider::Withdraw(RequestKind kind, const _bstr_t& reason) {
    const Course course = GetCourse(kind);
    // Steps back only from the state that belongs to the request: if an abort has already recorded
    // CommunicationSet during a disconnect, it must not become Online again.
    if (kind == RequestKind::Transaction || m_status.GetState() != course.underWay)
        return;
    LogFailure(CLocation("CCommunicationProvider::Withdraw"), m_status.GetTag(), [&] {
        m_status.RecordState(course.before, kind == RequestKind::Connect ? reason : _bstr_t());
    });
}

_bstr_t CCommunicationProvider::ConnectRequest(const _bstr_t& protocolId, const _bstr_t& request,
                                               DWORD milliseconds) {
    const CLocation here("CCommunicationProvider::ConnectRequest");
    Verify(here, DTMCondition::IFdtCommunicationConnectRequest);
    if (!GetCommunicationReference().empty())
        throw CBaseException(here, ERROR_ALREADY_CONNECTED);
    const ComPtr<IFdtCommunication> frame = GetFrame(here);
    CloseStrayConnections();  // the component may give their references again
    const CChange change(*this);
    // Set before Exchange, whose Withdraw goes back to CommunicationSet only when it finds
    // GoingOnline.
    m_status.SetState(DTMState::GoingOnline);
    return Exchange(here, RequestKind::Connect, milliseconds, [&](const _bstr_t& invokeId) {
        // GetCallback is called inside the exchange, so its failure too is treated as a refused
        // request and the state is taken back.
        return Ask(*frame, &IFdtCommunication::ConnectRequest, m_events.GetCallback(), invokeId, protocolId,
                   request);
    });
}

_bstr_t CCommunicationProvider::DisconnectRequest(const _bstr_t& request, DWORD milliseconds) {
    const CLocation here("CCommunicationProvider::DisconnectRequest");
    Verify(here, DTMCondition::IFdtCommunicationDisconnectRequest);
    RequireConnection(here);
    const ComPtr<IFdtCommunication> frame = GetFrame(here);
    const CChange change(*this);
    m_status.SetState(DTMState::GoingOffline);
    return Exchange(here, RequestKind::Disconnect, milliseconds, [&](const _bstr_t& invokeId) {
        return Ask(*frame, &IFdtCommunication::DisconnectRequest, invokeId, request);
    });
}

_bstr_t CCommunicationProvider::TransactionRequest(const _bstr_t& request, DWORD milliseconds) {
    const CLocation here("CCommunicationProvider::TransactionRequest");
    LogDocument(LOG_LEVEL_LIBRARY_TRACE, {}, here, u"TransactionRequest", request);
    Verify(here, DTMCondition::IFdtCommunicationTransactionRequest);
    RequireConnection(here);
    const ComPtr<IFdtCommunication> frame = GetFrame(here);
    return Exchange(here, RequestKind::Transaction, milliseconds, [&](const _bstr_t& invokeId) {
        return Ask(*frame, &IFdtCommunication::TransactionRequest, invokeId, request);
    });
}

void CCommunicationProvider::Abort(const _bstr_t& document, bool report) {
    const CLocation here("CCommunicationProvider::Abort");
    Verify(here, DTMCondition::IFdtCommunicationAbort);
    // Fetched before anything is forgotten: when there is no frame, the connection stays as it
    // was.
    const ComPtr<IFdtCommunication> frame = GetFrame(here);
    // The reference is dropped before the frame is told. Should the frame confirm with OnAbort,
    // even during the call, IsFormerChannel recognises the reference and the confirmation is
    // ignored.
    const CEnding ending(ForgetConnection(report), RequestEnd::Aborted);
    Tell(*frame, &IFdtCommunication::Abort, document);
    m_status.SetState(DTMState::CommunicationSet, false, report ? DescribeFailure(ABORT) : _bstr_t());
}

_bstr_t CCommunicationProvider::GetSupportedProtocols() {
    const CLocation here("CCommunicationProvider::GetSupportedProtocols");
    Verify(here, DTMCondition::IFdtCommunicationGetSupportedProtocols);
    const auto protocols = Ask(*GetFrame(here), &IFdtCommunication::GetSupportedProtocols);
    Check(here, protocols.result);
    return protocols.value;
}

template <class Method>
void CCommunicationProvider::TellSequence(const CLocation& here, DTMCondition condition, Method method,
                                          const _bstr_t& request) {
    Verify(here, condition);
    RequireConnection(here);
    Check(here, Ask(*GetFrame(here), method, request));
}

void CCommunicationProvider::SequenceBegin(const _bstr_t& request) {
    TellSequence(CLocation("CCommunicationProvider::SequenceBegin"),
                 DTMCondition::IFdtCommunicationSequenceBegin, &IFdtCommunication::SequenceBegin, request);
}

void CCommunicationProvider::SequenceStart(const _bstr_t& request) {
    TellSequence(CLocation("CCommunicationProvider::SequenceStart"),
                 DTMCondition::IFdtCommunicationSequenceStart, &IFdtCommunication::SequenceStart, request);
}

void CCommunicationProvider::SequenceEnd(const _bstr_t& request) {
    TellSequence(CLocation("CCommunicationProvider::SequenceEnd"), DTMCondition::IFdtCommunicationSequenceEnd,
                 &IFdtCommunication::SequenceEnd, request);
}

// ---- Answers ----------------------------------------------------------------------------------------------

void CCommunicationProvider::OnConnectResponse(const _bstr_t& invokeId, const _bstr_t& parentVersion,
                                               const _bstr_t& response) {
    const CLocation here("CCommunicationProvider::OnConnectResponse");
    const _bstr_t tag = m_status.GetTag();
    LogFailure(here, tag, [&] {
        // Constructed first and so destroyed last: the waiting thread goes on only when the
        // reference and the state are in place. An exception on the way ends the request as well.
        CEnding ending(m_requests.Take(invokeId, RequestKind::Connect), RequestEnd::Aborted);
        if (!ForgetConnect(invokeId))  // another DTM's, or answered before
            return;
        // A response that cannot be read counts as one without a reference, so the connect ends as
        // not established and the caller still gets the text.
        const _bstr_t reference = LogFailure(here, tag, _bstr_t(), [&] { return ReadReference(response); });
        // The request has timed out or been aborted, yet the component may have opened a
        // connection, which then has to be closed.
        if (ending.ConcernsNobody())
            return CloseLater(reference);
        ending.Answer(response);
        if (reference.empty())
            m_status.RecordState(DTMState::CommunicationSet, response);
        else
            EnterConnection(ending, reference, parentVersion);
    });
}

void CCommunicationProvider::EnterConnection(CEnding& ending, const _bstr_t& reference,
                                             const _bstr_t& parentVersion) {
    const CLocation here("CCommunicationProvider::EnterConnection");
    // Read before the lock is taken. A bad version document costs only the version, which stays at
    // its default; the connection goes on.
    const SchemaVersion version = LogFailure(here, m_status.GetTag(), SchemaVersion(),
                                             [&] { return ReadParentVersion(parentVersion); });
    const CBaseException failure = CatchFailure(here, [&] {
        {
            const std::scoped_lock guard(m_lock);
            // An abort may have come in between.
            if (m_connecting == nullptr || !ending.Concerns(m_connecting))
                throw CBaseException(here, ERROR_INVALID_COMMUNICATION_REFERENCE, reference);
            // Entered while it is current, so that after an abort of ours the reference is still
            // known to IsFormerChannel.
            RememberChannel(reference);
            m_communicationReference = reference;
            m_parentFdtVersion = version;
        }
        m_status.RecordState(DTMState::Online);
    });
    if (!failure.IsSet())
        return;
    // Overrides the Answered set in OnConnectResponse, so the waiting thread gets an exception
    // rather than a response for a connection that is being given up.
    ending.Become(RequestEnd::Aborted);
    {
        const std::scoped_lock guard(m_lock);
        // The reference of another connection must survive, so only this one is cleared. It has to
        // happen before CloseLater, which ignores the current reference.
        if (m_communicationReference == reference)
            m_communicationReference = {};
    }
    CloseLater(reference);
    throw failure;
}

void CCommunicationProvider::OnDisconnectResponse(const _bstr_t& invokeId, const _bstr_t& response) {
    const CLocation here("CCommunicationProvider::OnDisconnectResponse");
    const _bstr_t tag = m_status.GetTag();
    LogFailure(here, tag, [&] {
        CEnding ending(m_requests.Take(invokeId, RequestKind::Disconnect), RequestEnd::Aborted);
        if (ending.ConcernsNobody())
            return;
        ending.Answer(response);
        // A response that cannot be read counts as an error, hence the default true. The state
        // then returns to Online and the reference is kept.
        if (LogFailure(here, tag, true, [&] { return HasCommunicationError(response); }))
            return Withdraw(RequestKind::Disconnect, {});
        // Ends whatever else still waits, such as transactions; the disconnect itself is no longer
        // among them, since Take has removed it.
        const CEnding others(ForgetConnection(false), RequestEnd::Aborted);
        m_status.RecordState(DTMState::CommunicationSet);
    });
}

void CCommunicationProvider::OnTransactionResponse(const _bstr_t& invokeId, const _bstr_t& response) {
    // An unknown or timed-out invoke id yields no requests, and the response is then dropped.
    CEnding ending(m_requests.Take(invokeId, RequestKind::Transaction), RequestEnd::Aborted);
    ending.Answer(response);
    LogDocument(LOG_LEVEL_LIBRARY_TRACE, {}, CLocation("CCommunicationProvider::OnTransactionResponse"),
                u"OnTransactionResponse", response);
}

void CCommunicationProvider::OnAbort(const _bstr_t& communicationReference) {
    if (!m_isInitialized)
        return;
    LogFailure(CLocation("CCommunicationProvider::OnAbort"), m_status.GetTag(), [&] {
        if (IsFormerChannel(communicationReference))
            return;  // the late confirmation of our own abort
        const _bstr_t channel = GetCommunicationReference();
        const CEnding ending(ForgetConnection(true), RequestEnd::Aborted);
        m_status.RecordState(DTMState::CommunicationSet, DescribeFailure(ABORT));
        // The state is only recorded here, as this handler must not call the frame; FinishAnswers
        // tells it later.
        m_events.FinishLater();
        // Some name a connection to a virtual field device, and the channel stays open.
        if (!communicationReference.empty() && communicationReference != channel)
            CloseLater(channel);
    });
}

void CCommunicationProvider::FinishAnswers() {
    CloseStrayConnections();
    m_status.TellStates();
}

// ---- Connections ------------------------------------------------------------------------------------------

// Returns those who wait for an answer that cannot come any more.
CCommunicationProvider::Requests CCommunicationProvider::ForgetConnection(bool isLost) noexcept {
    _bstr_t reference;
    {
        const std::scoped_lock guard(m_lock);
        // Makes EnterConnection turn down a connect answer that is being handled at this moment.
        m_connecting = nullptr;
        // The exchange hands the reference to one caller only, so m_forgetDevice runs once for a
        // connection even when an abort and a shutdown meet.
        reference = std::exchange(m_communicationReference, {});
    }
    if (!reference.empty() && m_forgetDevice)
        GiveBack("CCommunicationProvider::ForgetConnection", [&] { m_forgetDevice(isLost); });
    // Has to come after the reference is cleared; Exchange relies on this order.
    return m_requests.TakeAll();
}

void CCommunicationProvider::RememberConnect(const _bstr_t& invokeId, const Request& request) {
    const std::scoped_lock guard(m_lock);
    // Stored and looked up in lower case, so a GUID that comes back in capitals still matches.
    m_unansweredConnects.push_back(CStringUtilities::ToLower(invokeId));
    // Bounds the list: the 101st entry pushes out the oldest, and a later answer to that one is
    // ignored.
    if (m_unansweredConnects.size() > MAX_UNANSWERED_CONNECTS)
        m_unansweredConnects.pop_front();
    m_connecting = request;
}

bool CCommunicationProvider::ForgetConnect(const _bstr_t& invokeId) {
    const std::scoped_lock guard(m_lock);
    return std::erase(m_unansweredConnects, CStringUtilities::ToLower(invokeId)) != 0;
}

// Nobody else would close what the component has opened. It may have given the reference of our own
// connection, though, or be about to give it.
void CCommunicationProvider::CloseLater(const _bstr_t& reference) {
    {
        const std::scoped_lock guard(m_lock);
        if (reference.empty() || reference == m_communicationReference)
            return;
        // An abort that names this reference later concerns a channel we gave up and must not end
        // the current connection.
        RememberChannel(reference);
        m_strayReferences.push_back(reference);
    }
    m_events.FinishLater();
}

void CCommunicationProvider::CloseStrayConnections() noexcept {
    std::vector<_bstr_t> references;
    {
        const std::scoped_lock guard(m_lock);
        // A running connect may be about to receive one of these references. The list is kept, and
        // CChange comes back to it when the connect is over.
        if (m_connecting != nullptr)
            return;
        // Moved out under the lock and aborted without it, so two threads that get here together
        // do not close the same entry twice.
        references.swap(m_strayReferences);
        std::erase(references, m_communicationReference);
    }
    for (const _bstr_t& reference : references)
        AbortConnection(reference);
}

void CCommunicationProvider::AbortConnection(const _bstr_t& reference) noexcept {
    if (reference.empty())
        return;
    const CLocation here("CCommunicationProvider::AbortConnection");
    GiveBack(here,
             [&] { Tell(*GetFrame(here), &IFdtCommunication::Abort, CFFH1XMLBuilder::Abort(reference)); });
}

// Call with m_lock held. Beyond 16 entries the oldest is forgotten, and an abort naming it is then
// taken for a real one.
void CCommunicationProvider::RememberChannel(const _bstr_t& reference) {
    m_channels.push_back(reference);
    if (m_channels.size() > MAX_CHANNELS)
        m_channels.pop_front();
}

// Takes a reference off the list of known channels, so that an abort naming it counts again. The
// current channel stays on the list, because it must be recognised once we have closed it.
void CCommunicationProvider::RecordConnection(const _bstr_t& reference) {
    const std::scoped_lock guard(m_lock);
    if (reference != m_communicationReference)
        std::erase(m_channels, reference);
}

bool CCommunicationProvider::IsFormerChannel(const _bstr_t& reference) {
    const std::scoped_lock guard(m_lock);
    // The current reference is on the list too and has to be excluded, or an abort of the live
    // connection would be ignored.
    return reference != m_communicationReference &&
           std::ranges::find(m_channels, reference) != m_channels.end();
}

_bstr_t CCommunicationProvider::DescribeFailure(std::int32_t error) {
    return CreateCommunicationErrorXML(error, m_status.GetTag(), {}, {}, {});
}
