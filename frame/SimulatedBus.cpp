/*
 * Requests come in as XML on the caller's thread, where Take notes them and decides whether they
 * are accepted; Serve then runs on the thread of the answers, picks the wanted behaviour, builds
 * the response and sends it to the client's event interface. Settings and records are shared
 * between threads under one lock. Channels, connections, the callback and the late answers have no
 * lock, so work on them has to be posted to the thread of the answers. Late answers wait in a
 * queue until DeliverLateAnswers asks for them.
 */
#include "frame/SimulatedBus.h"

#include "platform/Apartment.h"
#include "platform/ComCall.h"
#include "platform/Numbers.h"

namespace {

// A macro rather than a constant, because Send joins it to the neighbouring literals at compile
// time. Load declares the same prefixes for its queries.
#define FDT_NAMESPACES                                                                                \
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' xmlns:fftypes='x-schema:FdtFFDataTypesSchema.xml' " \
    u"xmlns:fms='x-schema:FdtFFFmsSchema.xml'"

}  // namespace

// ---- Requests come in -------------------------------------------------------------------------------------

CSimulatedBus::Request CSimulatedBus::Load(BSTR text) {
    // Text that does not parse and an unknown service both leave the service null, which Take
    // turns into E_INVALIDARG.
    Request request;
    request.document = CreateDOMDocument();
    if (!request.document->loadXML(_bstr_t::FromBSTR(text)))
        return request;
    // Without these declarations the queries in Get could not resolve prefixed names such as
    // fdt:index.
    request.document->setProperty(u"SelectionNamespaces", _bstr_t(FDT_NAMESPACES));
    // The first child of the root names the service. Its base name is looked up, so
    // fms:FmsReadRequest is found as FmsReadRequest.
    const XMLNodePtr element = request.document->documentElement()->firstChild();
    request.service = element ? FindService(element->baseName()) : nullptr;
    return request;
}

_bstr_t CSimulatedBus::Request::Get(const _bstr_t& attribute) const {
    // The search covers the whole document and takes the first match, so it does not matter which
    // nested element carries the attribute.
    const XMLNodePtr node = document->selectSingleNode(u"//@" + attribute);
    return node ? node->text() : _bstr_t();
}

std::uint16_t CSimulatedBus::Request::GetNumber(const _bstr_t& attribute) const {
    std::uint16_t number = 0;
    ReadNumber(Get(attribute), number);
    return number;
}

std::string CSimulatedBus::Request::GetName() const {
    // The first attribute that is not empty completes the name, so the order of the list below
    // matters: a read of index 302 is "read 302", and a find with both a VFD tag and a device tag
    // is named after the VFD.
    if (Get(u"connectOption") == u"NMAAccess")
        return std::string(service->name) + " " + ActuatorObjects::MANAGEMENT_VFD;
    for (const OLECHAR* attribute : {u"fdt:index", u"vfdTag", u"fftypes:vfdTag", u"fdt:tag"}) {
        if (const _bstr_t value = Get(attribute); !value.empty())
            return service->name + (" " + value.ToUtf8());
    }
    return service->name;
}

std::string CSimulatedBus::Request::GetAccess() const {
    // Element 2 of object 302 gives "read 302.2"; without a subindex the name stays as it is.
    const _bstr_t subindex = Get(u"subIndex");
    return GetName() + (subindex.empty() ? "" : "." + subindex.ToUtf8());
}

std::string CSimulatedBus::Request::GetRecord() const {
    // A write of 0A to that element is recorded as "write 302.2 0A".
    const _bstr_t bytes = Get(u"byteArray");
    return GetAccess() + (bytes.empty() ? "" : " " + bytes.ToUtf8());
}

HRESULT CSimulatedBus::Take(BSTR invokeId, BSTR text, VARIANT_BOOL* accepted, DWORD callbackCookie) {
    // An invalid request returns before anything is recorded and leaves the caller's flag
    // untouched.
    Request request = Load(text);
    if (request.service == nullptr)
        return E_INVALIDARG;
    request.invokeId = _bstr_t::FromBSTR(invokeId);
    request.callbackCookie = callbackCookie;
    // The request is recorded even when the settings make the component turn it down; the call
    // still succeeds, with the flag false.
    const bool isAccepting = Accept(request.GetRecord());
    *accepted = isAccepting ? VARIANT_TRUE : VARIANT_FALSE;
    // The request is captured by value because the work outlives this call.
    if (isAccepting)
        m_answers->Post([this, request] { Serve(request); });
    return S_OK;
}

bool CSimulatedBus::Accept(const std::string& record) {
    const std::scoped_lock guard(m_lock);
    m_records.push_back(record);
    return m_settings.isAccepting;
}

void CSimulatedBus::Abort(BSTR text) {
    Accept("abort");
    // The reference is read now, while the caller's text is still there.
    m_answers->Post([this, reference = Load(text).GetReference()] {
        // The confirmation waits among the late answers and keeps its own callback, since
        // CloseChannel may drop the member before it is delivered.
        if (m_callback && GetSettings().confirmsAborts)
            m_lateAnswers.push_back([reference, callback = m_callback] {
                Tell(*callback, &IFdtCommunicationEvents::OnAbort, reference);
            });
        CloseChannel(reference);
    });
}

void CSimulatedBus::BreakConnection(bool namesChannel) {
    m_answers->Post([this, namesChannel] {
        // CloseChannel resets the member with the last channel, yet that channel still has to be
        // reported.
        const ComPtr<IFdtCommunicationEvents> callback = m_callback;
        // Only the first connection in key order is reported, and it stays in the map. With no
        // connection open, the channels are closed and reported instead.
        if (!namesChannel && !m_connections.empty()) {
            Tell(*callback, &IFdtCommunicationEvents::OnAbort, m_connections.begin()->first);
            return;
        }
        // The loop runs over a copy because CloseChannel erases from the original set.
        for (const _bstr_t& reference : std::set(m_channels)) {
            CloseChannel(reference);
            Tell(*callback, &IFdtCommunicationEvents::OnAbort, reference);
        }
    });
}

void CSimulatedBus::Restart(bool withComponent) {
    m_answers->Post([this, withComponent] {
        m_connections.clear();
        // If the device alone restarts, its connections are gone but the channels remain valid.
        if (!withComponent)
            return;
        // A restarted component also forgets its channels and numbers its references from 1 again.
        m_channels.clear();
        m_lastReference = 0;
    });
}

// No request of the former valve's connections reaches the other one.
void CSimulatedBus::Exchange(const std::shared_ptr<ActuatorObjects>& other) {
    m_answers->Post([this, other] {
        // Both steps are one piece of work on the thread of the answers, so no request is served
        // between them.
        m_connections.clear();
        objects.Exchange(*other);
    });
}

void CSimulatedBus::DeliverLateAnswers() {
    m_answers->Post([this] {
        // The queue is emptied before the first delivery, so an answer queued meanwhile waits for
        // the next call and does not disturb the loop.
        for (const std::function<void()>& deliver : std::exchange(m_lateAnswers, {}))
            deliver();
    });
}

std::vector<std::string> CSimulatedBus::TakeRequests() {
    const std::scoped_lock guard(m_lock);
    // Each record is handed out once; the next call returns what came in since.
    return std::exchange(m_records, {});
}

// ---- The thread of the answers ----------------------------------------------------------------------------

CSimulatedBus::~CSimulatedBus() {
    // They belong to that thread.
    m_answers->Run([this] {
        // Queued answers hold references to the callback too, so clearing the member alone would
        // not release it.
        m_lateAnswers.clear();
        m_callback.Reset();
    });
}

void CSimulatedBus::Serve(const Request& request) {
    // The cookie carries the callback from the caller's apartment to this thread. It is revoked
    // after its one use; a request with cookie 0 keeps the present callback.
    if (request.callbackCookie != 0) {
        IGlobalInterfaceTable& table = *GetGlobalInterfaceTable();
        table.GetInterfaceFromGlobal(request.callbackCookie, IFdtCommunicationEvents::iid,
                                     m_callback.OutVoid());
        table.RevokeInterfaceFromGlobal(request.callbackCookie);
    }
    // The hook runs on a copy, outside the lock, so it may call Change itself. The settings are
    // read again afterwards so that its changes already count for this request.
    if (const auto hook = GetSettings().hook)
        hook(request.GetIndex());
    const BusSettings settings = GetSettings();
    const ActuatorAnswer answer = TakeAnswer(request);
    const _bstr_t response = Respond(request, settings, answer);
    if (!response.empty() && m_callback) {
        Request addressed = request;
        if (answer == ActuatorAnswer::Astray)
            addressed.invokeId = u"somebody else's";
        // The callback is captured because the member may be reset before a late answer goes out.
        const auto send = [this, addressed, response, callback = m_callback](const _bstr_t& parentVersion) {
            Send(*callback, addressed, response, parentVersion);
        };
        if (answer == ActuatorAnswer::Late)
            m_lateAnswers.push_back([send, version = settings.parentVersion] { send(version); });
        else
            send(settings.parentVersion);
        // The repetition has an empty version, so a second connect response goes through the older
        // event interface.
        if (answer == ActuatorAnswer::Twice)
            send({});
    }
    // Who has lost a channel without knowing still gets answers.
    const bool isAboutChannel = request.service->respond != &IFdtCommunicationEvents::OnTransactionResponse;
    // Connect and disconnect have response methods of their own. After a failed connect or the
    // last disconnect no channel is left, and the client is released.
    if (isAboutChannel && m_channels.empty())
        m_callback.Reset();
}

ActuatorAnswer CSimulatedBus::TakeAnswer(const Request& request) {
    const std::scoped_lock guard(m_lock);
    // The most specific name goes first: "read 302.2", then "302", then "read 302".
    for (const std::string& name :
         {request.GetAccess(), std::to_string(request.GetIndex()), request.GetName()}) {
        const auto wanted = m_settings.answers.find(name);
        // A count of 0 is used up and lets the next name decide; a negative count never runs out.
        if (wanted == m_settings.answers.end() || wanted->second.times == 0)
            continue;
        if (wanted->second.times > 0)
            --wanted->second.times;
        return wanted->second.answer;
    }
    return ActuatorAnswer::Normal;
}

_bstr_t CSimulatedBus::Respond(const Request& request, const BusSettings& settings, ActuatorAnswer answer) {
    using enum ActuatorAnswer;
    if (answer == Silent)
        return {};
    // This check comes before the chosen answers, so a lost connection fails even where a refusal
    // is wanted. It also protects GetVfd, whose lookup throws for an unknown connection.
    if (answer == CommunicationError || !CanReach(request, settings))
        return Fail(request);
    const bool isRead = request.service->answer == &CSimulatedBus::Read;
    switch (answer) {
        case Refused:
            return (this->*request.service->refuse)(request);
        // Only a read has bytes to shorten or lengthen; other services answer as usual.
        case Short:
        case Long:
            return isRead ? ReadObject(request, answer == Long ? 1 : -1)
                          : (this->*request.service->answer)(request);
        case ManagementRefusal:
            return RefuseManagement(request);
        case InitiateRefusal:
            return RefuseInitiate(request);
        case AccessRefusal:
            return RefuseAccess(request);
        case Closed:
            return Close(request);
        // Late, Twice and Astray also end here, because they change the delivery in Serve and not
        // the content.
        default:
            return (this->*request.service->answer)(request);
    }
}

bool CSimulatedBus::CanReach(const Request& request, const BusSettings& settings) const {
    // The address is compared as text, and a request without one passes.
    const _bstr_t address = request.Get(u"nodeId");
    if (!address.empty() && address != NumberText(settings.nodeAddress))
        return false;
    if (request.service->reference == Reference::Channel)
        return m_channels.contains(request.GetReference());
    return request.service->reference == Reference::None || m_connections.contains(request.GetReference());
}

void CSimulatedBus::Send(IFdtCommunicationEvents& callback, const Request& request, const _bstr_t& response,
                         const _bstr_t& parentVersion) {
    const _bstr_t document =
        u"<?xml version=\"1.0\"?><FDT xmlns='x-schema:FdtFFH1CommunicationSchema.xml' " FDT_NAMESPACES u">" +
        response + u"</FDT>";
    const bool isConnect = request.service->answer == &CSimulatedBus::Connect;
    // Only a connect response can carry the version, and only if the client offers the newer
    // interface; otherwise the older one is used.
    const auto versioned = isConnect && !parentVersion.empty()
                               ? ComPtr<IFdtCommunicationEvents>(&callback).Query<IFdtCommunicationEvents2>()
                               : ComPtr<IFdtCommunicationEvents2>();
    if (versioned)
        Tell(*versioned, &IFdtCommunicationEvents2::OnConnectResponseWithVersion, request.invokeId,
             parentVersion, document);
    else
        Tell(callback, request.service->respond, request.invokeId, document);
}

void CSimulatedBus::CloseChannel(const _bstr_t& reference) {
    m_channels.erase(reference);
    // Connections opened over the channel end with it.
    std::erase_if(m_connections, [&](const auto& entry) { return entry.second.channel == reference; });
    if (m_channels.empty())
        m_callback.Reset();
}

// Whoever gets a reference may only give it back, so it holds what is awkward in a document.
_bstr_t CSimulatedBus::NewReference() {
    // The first reference is H1 & '1'. Channels and connections share the counter, so neither can
    // be mistaken for the other.
    return u"H1 & '" + NumberText(++m_lastReference) + u"'";
}
