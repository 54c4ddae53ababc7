/*
 * Serializes access to one fieldbus channel and carries System Management and FMS requests over
 * it. A public request takes the ownership mutex, gets the channel, opens it if that is allowed,
 * and for FMS finds or opens the connection for the tag. Typed requests return the device's
 * refusal as a value and throw on failure; the raw ones return the response document. m_channel
 * counts the channels, so that writes and bound threads notice a replaced one. After a failed FMS
 * request the connections are probed, and a dead channel is aborted.
 */
#include "FF/FFH1AccessSynchron.h"

#include "DeviceModel/AutoFlag.h"
#include "FF/FFH1XMLBuilder.h"
#include "FF/FFH1XMLExtractor.h"
#include "foundation/CatchLadder.h"
#include "foundation/CommunicationError.h"
#include "foundation/Conversions.h"
#include "foundation/DocumentOutline.h"
#include "foundation/Logger.h"
#include "foundation/TextFormat.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Apartment.h"

using Builder = CFFH1XMLBuilder;

namespace {

// Names the protocol in the connect request; the exported channels announce the same id.
constexpr const OLECHAR* FIELDBUS_H1 = u"036D1691-387B-11D4-86E1-00E0987270B9";

// Looks for a refusal first, because a refused request carries no value to read.
template <class Value>
CSmAnswer<Value> ReadSmAnswer(const _bstr_t& response) {
    const CFFH1XMLExtractor extractor(response);
    if (const auto refusal = extractor.FindSmStandardResponse())
        return *refusal;
    return extractor.Read<Value>();
}

// The message is passed as a function and made only when tracing is on, so costly texts such as
// document outlines cost nothing otherwise.
template <class MakeMessage>
void Trace(const CLocation& here, MakeMessage&& makeMessage) {
    if (GetLogger().IsWritten(LOG_LEVEL_TRACE))
        GetLogger().Log(LOG_LEVEL_TRACE, {}, here, makeMessage(), {});
}

// Missing optional parts are printed as empty texts, and a missing additional code as 0, which
// looks the same as a real 0.
_bstr_t Describe(const CErrorInfo& error) {
    const CErrorInfo::Descriptions descriptions = error.descriptions.value_or(CErrorInfo::Descriptions());
    return FormatText(
        u"Error class: %u\r\nError code: %u\r\nAdditional code: %d\r\n"
        u"Additional description: %s\r\nErrorDescription1: %s\r\nErrorDescription2: %s",
        {std::uint32_t{error.errorClass}, std::uint32_t{error.errorCode},
         std::int32_t{error.additionalCode.value_or(std::int16_t{0})}, error.additionalDescription,
         descriptions.errorClass.descriptor, descriptions.errorCode.descriptor});
}

}  // namespace

// ---- Ownership --------------------------------------------------------------------------------------------

CAutoFFH1AccessRelease::CAutoFFH1AccessRelease(const CLocation& here, CFFH1AccessSynchron& access,
                                               DWORD milliseconds)
    : m_access(access) {
    // The owner may need this thread before it is done.
    const HANDLE events[] = {m_access.m_ownership.Get(), m_access.m_isClosing.Get()};
    // COM calls into this apartment are still dispatched during the wait. Index 0 is the mutex and
    // index 1 the closing event, so only S_OK with index 0 means ownership; a timeout or closing
    // throws. The destructor does not run then, so a mutex that was never obtained is not
    // released.
    DWORD index = 0;
    if (CoWaitForMultipleHandles(0, milliseconds, events, &index) != S_OK || index != 0)
        throw CBaseException(here, ERROR_DTM_BUSY, u"Cannot get access to synchronizer!");
}

CAutoFFH1AccessRelease::~CAutoFFH1AccessRelease() {
    // A mutex belongs to a thread and counts its acquisitions, so this must run on the thread that
    // took it. Nested services, such as FMSWrite calling ReadFms, keep ownership until the
    // outermost one ends.
    ReleaseMutex(m_access.m_ownership.Get());
}

template <class Service>
auto CFFH1AccessSynchron::Serve(const CLocation& here, Service&& service) {
    // Held until the service has returned or thrown, so that a whole exchange, including any
    // connecting it needs, runs undivided.
    const CAutoFFH1AccessRelease ownership(here, *this);
    return WithLocation(here, std::forward<Service>(service));
}

template <class Service>
_bstr_t CFFH1AccessSynchron::ServeRaw(const CLocation& here, Service&& service) {
    // The outer LogFailure covers a busy synchronizer, the inner one the request itself. A failed
    // request thus becomes an empty response while ownership is still held, and the connections
    // can be checked before anyone else gets in.
    return LogFailure(here, {}, _bstr_t(), [&] {
        const CAutoFFH1AccessRelease ownership(here, *this);
        const _bstr_t response = LogFailure(here, {}, _bstr_t(), service);
        if (response.empty() || ContainsCommunicationError(response))
            CheckConnections();
        return response;
    });
}

// ---- The channel ------------------------------------------------------------------------------------------

void CFFH1AccessSynchron::SetDeviceNodeId(std::uint16_t nodeId) {
    const CLocation here("CFFH1AccessSynchron::SetDeviceNodeId");
    const _bstr_t text = CConversions::to_string(nodeId);
    // 0 is accepted and means that no address is set; otherwise 16 to 255 are valid, so 15 and 256
    // throw. With 0 set, GetDeviceAddress throws for each request that needs the address.
    if (nodeId != 0 && (nodeId < 16 || nodeId > 255))
        throw CBaseException(here, ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: " + text);
    // A checked channel of 0 means that writes are not tied to a check, and that stays so.
    // Otherwise the check made for the old device is withdrawn before the new address becomes
    // visible.
    if (nodeId != m_deviceNodeId && m_checkedChannel != 0)
        m_checkedChannel = NO_CHANNEL;  // before anything can be written to the new device
    m_deviceNodeId = nodeId;
    Trace(here, [&] { return u"nDeviceNodeId is " + text; });
}

CDataLinkAddress CFFH1AccessSynchron::GetDeviceAddress() const {
    // Read once, because SetDeviceNodeId takes no ownership and may change it between the test and
    // the return.
    const std::uint16_t nodeId = m_deviceNodeId;
    if (nodeId == 0)
        throw CBaseException(CLocation("CFFH1AccessSynchron::GetDeviceAddress"),
                             ERROR_INVALID_FUNCTION_ARGUMENT, u"Invalid nDeviceNodeId: 0");
    return {.nodeId = nodeId};
}

void CFFH1AccessSynchron::Connect() {
    const CLocation here("CFFH1AccessSynchron::Connect");
    Serve(here, [&] {
        // Called only for its exception: without a device address no channel is opened.
        GetDeviceAddress();
        // They belonged to an earlier channel, however that one ended. The new one may open even when its
        // answer comes too late for us.
        if (!IsConnected()) {
            m_connections.clear();
            m_device = {};
            // Counted before the request, so that bindings and checks made for the earlier channel
            // are outdated even if this request fails. On a channel that is still open, the number
            // and the connections stay.
            ++m_channel;
        }
        const CFFH1XMLExtractor response(
            m_provider.ConnectRequest(FIELDBUS_H1, Builder::ConnectRequest(), TIMEOUT));
        // Success is judged by the state of the provider: it must have a reference and also be
        // connected.
        if (m_provider.GetCommunicationReference().empty() || !IsConnected())
            throw CBaseException(here, ERROR_NO_CONNECTION, u"CommunicationProvider is not connected.");
    });
}

// Ties the calling thread to the present channel for the life of this object. Ownership is held
// only during construction, so other threads can work in between; the binding makes GetChannel
// refuse this thread once the channel has been lost or replaced.
CFFH1AccessSynchron::CSameChannel::CSameChannel(CFFH1AccessSynchron& access,
                                                const std::function<void()>& begun)
    : m_access(access) {
    const CLocation here("CFFH1AccessSynchron::CSameChannel");
    const CAutoFFH1AccessRelease ownership(here, access);
    begun();
    // Without one, the first request tells of it.
    LogFailure(here, {}, [&] { access.GetChannel(); });
    // Set after GetChannel, because a bound thread may not open a channel. If opening failed, the
    // thread is bound all the same and its first request throws.
    access.m_boundThread = CBoundThread{GetCurrentThreadId(), access.m_channel};
}

CFFH1AccessSynchron::CSameChannel::~CSameChannel() {
    // There is one binding for the whole synchronizer, and this clears it whichever thread it
    // names. Afterwards a lost channel is opened again for this thread too.
    m_access.m_boundThread = CBoundThread();
}

_bstr_t CFFH1AccessSynchron::GetChannel() {
    const CBoundThread bound = m_boundThread;
    const bool isBound = bound.id == GetCurrentThreadId();
    // A replaced channel counts as lost. If a thread is bound to channel 3 and another thread has
    // reconnected, m_channel is 4 and the bound thread is refused although the provider is
    // connected. A write checked on channel 3 is refused likewise.
    const bool isOther = (isBound && bound.channel != m_channel) ||
                         (m_isWriting && m_checkedChannel != 0 && m_checkedChannel != m_channel);
    // Writes and bound threads never open a channel themselves, since a different device might
    // answer on it. Other requests go on to Connect.
    if (isOther || (!IsConnected() && (m_isWriting || isBound)))
        throw CBaseException(CLocation("CFFH1AccessSynchron::GetChannel"), ERROR_NO_CONNECTION);
    if (!IsConnected())
        Connect();
    return m_provider.GetCommunicationReference();
}

void CFFH1AccessSynchron::Disconnect(DWORD milliseconds) {
    const CLocation here("CFFH1AccessSynchron::Disconnect");
    const CAutoFFH1AccessRelease ownership(here, *this, milliseconds);
    WithLocation(here, [&] {
        // Each confirmed close removes its entry, and an unconfirmed one throws, so the loop ends
        // either way. The tag is copied because the entry that holds it is erased during the call.
        while (!m_connections.empty()) {
            const _bstr_t vfdTag = m_connections.begin()->first;
            CloseFmsConnection(vfdTag, {});
        }
        const _bstr_t request = Builder::DisconnectRequest(m_provider.GetCommunicationReference());
        const CFFH1XMLExtractor response(m_provider.DisconnectRequest(request, TIMEOUT));
    });
}

// Works without ownership and does not throw, so it can end a request that another thread is
// waiting for. Callers that must stop have to throw themselves, as RequireSameDevice does.
void CFFH1AccessSynchron::Abort(bool report) {
    // The owner may be waiting for the very answer that this ends; the next Connect forgets its connections.
    LogFailure("CFFH1AccessSynchron::Abort", {},
               [&] { m_provider.Abort(Builder::Abort(m_provider.GetCommunicationReference()), report); });
}

// Probes each FMS connection of the current device with a status request and aborts the channel at
// the first that fails. Failures of the probes are caught, so the error that led here is not
// replaced by theirs.
void CFFH1AccessSynchron::CheckConnections() {
    const CLocation here("CFFH1AccessSynchron::CheckConnections");
    const auto check = [&](const _bstr_t& reference) {
        const CFFH1XMLExtractor answer(m_provider.TransactionRequest(Builder::FmsStatus(reference), 5000));
        // A service error is still an answer and proves the connection alive; anything else must
        // be readable as a status.
        if (!answer.FindFmsServiceError())
            answer.Read<CFmsStatusResponse>();
    };
    // Calls that are served meanwhile may change them.
    const auto connections = m_connections;
    for (const auto& [vfdTag, connection] : connections) {
        // Asked before each probe, because the channel may have ended during the previous one.
        if (!IsConnected())
            return;
        // Silence at another address says nothing about the present device.
        if (connection.device.nodeId != m_deviceNodeId)
            continue;
        if (CatchFailure(here, [&] { check(connection.communicationReference); }).IsSet())
            return Abort(true);
    }
}

// Returns the lower of the installed schema version and the one of the parent, so that both sides
// know it. If the document cannot be loaded, the failure is swallowed and the default version
// enters the comparison.
SchemaVersion CFFH1AccessSynchron::GetSchemaVersion() {
    SchemaVersion installed;
    // The request names no version, so that the schema adds its own. Without schemas there is none.
    CatchFailure("CFFH1AccessSynchron::GetSchemaVersion", [&] {
        const XMLDocumentPtr document =
            GetXMLLoader().LoadFromString(Builder::ConnectRequest(), true, g_nullNamespaceManager);
        installed =
            SchemaVersion::Parse(CXMLUtilities::GetAttributeValue(document, u"//FDT", u"schemaVersion"));
    });
    return std::min(installed, m_provider.GetParentFdtVersion());
}

// ---- System Management ------------------------------------------------------------------------------------

_bstr_t CFFH1AccessSynchron::Identify(const CDataLinkAddress& address) {
    // The address is a parameter so that GetPdTag asks the very address it is opening a connection
    // to, even if the device address changes meanwhile. Ownership is the caller's task.
    return Request(Builder::SmIdentifyRequest(GetChannel(), address));
}

_bstr_t CFFH1AccessSynchron::FindTag(const CSmQuery& query) {
    // Taken before GetChannel, so that a missing address throws before a channel is opened.
    const CDataLinkAddress address = GetDeviceAddress();
    return Request(Builder::SmFindTagQuery(GetChannel(), address, query));
}

// The query type names its reply type, which lets the three SMFindTag overloads share this.
template <class Query>
CSmAnswer<typename Query::Reply> CFFH1AccessSynchron::ReadTag(const CLocation& here, const Query& query) {
    return Serve(here, [&] { return ReadSmAnswer<typename Query::Reply>(FindTag(query)); });
}

CSmAnswer<CSmIdentifyResponse> CFFH1AccessSynchron::SMIdentify() {
    return Serve("CFFH1AccessSynchron::SMIdentify",
                 [&] { return ReadSmAnswer<CSmIdentifyResponse>(Identify(GetDeviceAddress())); });
}

CSmAnswer<CSmReplyPhysicalDevice> CFFH1AccessSynchron::SMFindTag(const CSmQueryPhysicalDevice& query) {
    return ReadTag("CFFH1AccessSynchron::SMFindTag", query);
}

CSmAnswer<CSmReplyVFD> CFFH1AccessSynchron::SMFindTag(const CSmQueryVFD& query) {
    return ReadTag("CFFH1AccessSynchron::SMFindTag", query);
}

CSmAnswer<CSmReplyFB> CFFH1AccessSynchron::SMFindTag(const CSmQueryFB& query) {
    return ReadTag("CFFH1AccessSynchron::SMFindTag", query);
}

_bstr_t CFFH1AccessSynchron::SMIdentifyRaw() {
    // The response goes back unread, so a refusal by the device arrives as a document and not as
    // an error.
    return ServeRaw("CFFH1AccessSynchron::SMIdentifyRaw", [&] { return Identify(GetDeviceAddress()); });
}

_bstr_t CFFH1AccessSynchron::SMFindTagRaw(const CSmQuery& query) {
    return ServeRaw("CFFH1AccessSynchron::SMFindTagRaw", [&] { return FindTag(query); });
}

// ---- Connections to virtual field devices -----------------------------------------------------------------

_bstr_t CFFH1AccessSynchron::EnsureFmsConnection(const _bstr_t& vfdTag) {
    const CLocation here("CFFH1AccessSynchron::EnsureFmsConnection");
    const CDataLinkAddress address = GetDeviceAddress();
    // Comes before the lookup, because opening a new channel clears m_connections; a reference
    // found earlier would belong to the old channel.
    GetChannel();
    if (const auto found = m_connections.find(vfdTag); found != m_connections.end()) {
        if (found->second.device.nodeId == address.nodeId) {
            m_device = found->second.device;  // another address may have been visited since
            return found->second.communicationReference;
        }
        // That device may be gone, which is no reason not to talk to the new one.
        LogFailure(here, {}, [&] { CloseFmsConnection(vfdTag, {}); });
        // A successful close has already erased the entry; this removes it when the close failed,
        // and erasing twice does no harm.
        m_connections.erase(vfdTag);
    }
    const _bstr_t reference = FMSInitiate(vfdTag, address);
    m_provider.RecordConnection(reference);
    // Stored before the address is compared, so that the open connection is not forgotten. If the
    // address changes from 20 to 21 during the initiate, the entry keeps 20 and this call throws;
    // the next request sees 20 against 21, closes it and opens another.
    m_connections.insert_or_assign(vfdTag, CFmsConnection{reference, m_device});
    if (m_deviceNodeId != address.nodeId)
        throw CBaseException(here, ERROR_NO_CONNECTION, u"The device's address has changed.");
    return reference;
}

_bstr_t CFFH1AccessSynchron::FMSInitiate(const _bstr_t& vfdTag, const CDataLinkAddress& address) {
    const CLocation here("CFFH1AccessSynchron::FMSInitiate");
    return WithLocation(here, [&] {
        CFmsInitiateRequest request;
        // A tag without an entry keeps the default kind of the request.
        if (const auto kind = m_connectKinds.find(vfdTag); kind != m_connectKinds.end())
            request.kind = kind->second;
        // Identifies the device before anything is opened, which also sets the m_device that
        // EnsureFmsConnection stores with the reference.
        request.pdTag = GetPdTag(address);
        request.communicationReference = GetChannel();
        request.address = address;
        request.vfdTag = vfdTag;

        const _bstr_t response = Request(Builder::FmsInitiate(request));
        // Stays empty when the response is a communication error, and the trace then shows the
        // outline of the document instead of the device's error. The caller gets
        // ERROR_NO_CONNECTION in both cases.
        std::optional<CFmsInitiateError> error;
        if (!ContainsCommunicationError(response)) {
            const CFFH1XMLExtractor extractor(response);
            error = extractor.FindFmsInitiateError();
            if (!error)
                return extractor.Read<CFmsInitiateResponse>().communicationReference;
        }
        Trace(here, [&] { return error ? Describe(error->errorInfo) : OutlineDocument(response); });
        throw CBaseException(here, ERROR_NO_CONNECTION, u"Error creating FMS Connection for " + vfdTag);
    });
}

_bstr_t CFFH1AccessSynchron::GetPdTag(const CDataLinkAddress& address) {
    const CLocation here("CFFH1AccessSynchron::GetPdTag");
    const auto answer = ReadSmAnswer<CSmIdentifyResponse>(Identify(address));
    // An answer without entries is as useless as a refusal; the message then gives "success" as
    // the reason. Of several entries the first is used.
    if (!answer || answer->entries.empty())
        throw CBaseException(here, ERROR_REQUEST_DENIED,
                             u"Failed to identify the device: " +
                                 (answer ? _bstr_t(u"success") : answer.GetRefusal().reasonCode));
    const auto& [pdTag, devId] = answer->entries.front();
    RequireSameDevice({address.nodeId, devId});
    Trace(here, [&] { return u"Received PDTag: " + pdTag; });
    return pdTag;
}

// Some devices close a connection for one object only. Others do it because they go.
void CFFH1AccessSynchron::RequireSameDevice(const CIdentifiedDevice& device) {
    // m_devices remembers the last device seen at each address and outlives the channel, while
    // m_device holds for the present channel only. Say address 20 was device A and now B answers:
    // the exchange is told once, B is recorded, the channel is aborted and the request throws.
    // Connect then clears m_device, and B is accepted.
    const auto [known, isNew] = m_devices.try_emplace(device.nodeId, device.devId);
    if (!isNew && known->second != device.devId) {
        // Told before the record is updated, so if the callback throws, the exchange is noticed
        // again next time.
        if (m_exchanged)
            m_exchanged();
        known->second = device.devId;
    }
    if (m_device.nodeId == device.nodeId && m_device.devId != device.devId) {
        Abort(true);
        throw CBaseException(CLocation("CFFH1AccessSynchron::RequireSameDevice"), ERROR_NO_CONNECTION,
                             u"Another device has answered.");
    }
    m_device = device;
}

void CFFH1AccessSynchron::FMSAbort(const _bstr_t& vfdTag, const CFmsAbortReason& reason) {
    Serve("CFFH1AccessSynchron::FMSAbort", [&] { CloseFmsConnection(vfdTag, reason); });
}

void CFFH1AccessSynchron::CloseFmsConnection(const _bstr_t& vfdTag, const CFmsAbortReason& reason) {
    const CLocation here("CFFH1AccessSynchron::CloseFmsConnection");
    const auto found = m_connections.find(vfdTag);
    if (found == m_connections.end())
        throw CBaseException(here, ERROR_NO_CONNECTION, u"The connection does not exist." + vfdTag);
    // Throws unless the device confirms, and the entry then stays. The caller must hold ownership.
    const _bstr_t response = Request(Builder::FmsAbort(found->second.communicationReference, reason));
    if (!CFFH1XMLExtractor(response).IsFmsAbortConfirmed())
        throw CBaseException(here, ERROR_UNEXPECTED_RESPONSE,
                             u"Received wrong FMS abort response: \r\n" + OutlineDocument(response));
    // Erased by tag and not through the iterator, since calls served during the request may have
    // changed the map.
    m_connections.erase(vfdTag);
}

// ---- Data of virtual field devices ------------------------------------------------------------------------

template <class MakeDocument>
_bstr_t CFFH1AccessSynchron::RequestFms(const _bstr_t& vfdTag, MakeDocument&& makeDocument) {
    // Makes the document only after the connection exists, because it needs the reference.
    return Request(makeDocument(EnsureFmsConnection(vfdTag)));
}

template <class Response, class MakeDocument>
CFmsAnswer<Response> CFFH1AccessSynchron::ReadFms(const CLocation& here, const _bstr_t& vfdTag,
                                                  MakeDocument&& makeDocument) {
    const auto ask = [&]() -> CFmsAnswer<Response> {
        const CFFH1XMLExtractor extractor(RequestFms(vfdTag, makeDocument));
        // A refusal is returned as a value, so it neither throws nor starts a check of the
        // connections.
        if (const auto refusal = extractor.FindFmsServiceError())
            return *refusal;
        if (extractor.IsFmsAbortConfirmed())  // the device has closed it; the next request opens another
            m_connections.erase(vfdTag);
        return extractor.Read<Response>();
    };
    // The check runs inside Serve, so ownership is still held while the other connections are
    // probed.
    return Serve(here, [&] {
        return WithReport(
            here, [&](const CBaseException&) { CheckConnections(); }, ask);
    });
}

CFmsAnswer<CFmsReadResponse> CFFH1AccessSynchron::FMSRead(const CFmsObject& object) {
    return ReadFms<CFmsReadResponse>(
        "CFFH1AccessSynchron::FMSRead", object.vfdTag,
        [&](const _bstr_t& reference) { return Builder::FmsRead(reference, object); });
}

CFmsAnswer<CFmsWriteResponse> CFFH1AccessSynchron::FMSWrite(const CFmsObject& object, const _bstr_t& bytes) {
    const CLocation here("CFFH1AccessSynchron::FMSWrite");
    return Serve(here, [&] {
        // Set after ownership is taken and cleared before it is released; otherwise a read by
        // another thread would be treated as a write. While it is set, GetChannel throws instead
        // of opening a channel, so a write needs one that is already open, though it may open an
        // FMS connection on it.
        const CAutoFlag writing(m_isWriting);
        return ReadFms<CFmsWriteResponse>(here, object.vfdTag, [&](const _bstr_t& reference) {
            return Builder::FmsWrite(reference, object, bytes);
        });
    });
}

CFmsAnswer<CFmsStatusResponse> CFFH1AccessSynchron::FMSStatus(const _bstr_t& vfdTag) {
    // The builder function fits as it is, since the reference is all that the request needs.
    return ReadFms<CFmsStatusResponse>("CFFH1AccessSynchron::FMSStatus", vfdTag, Builder::FmsStatus);
}

CFmsAnswer<CFmsIdentifyResponse> CFFH1AccessSynchron::FMSIdentify(const _bstr_t& vfdTag) {
    return ReadFms<CFmsIdentifyResponse>("CFFH1AccessSynchron::FMSIdentify", vfdTag, Builder::FmsIdentify);
}

CFmsAnswer<CFmsGetOdResponse> CFFH1AccessSynchron::FMSGetOd(const CFmsGetOdRequest& request) {
    // The tag in the request selects the connection, and the builder adds its reference.
    return ReadFms<CFmsGetOdResponse>(
        "CFFH1AccessSynchron::FMSGetOd", request.vfdTag,
        [&](const _bstr_t& reference) { return Builder::FmsGetOd(reference, request); });
}

_bstr_t CFFH1AccessSynchron::FMSStatusRaw(const _bstr_t& vfdTag) {
    // Opens the connection if needed, as FMSStatus does, but a failure ends in an empty string and
    // not in an exception.
    return ServeRaw("CFFH1AccessSynchron::FMSStatusRaw",
                    [&] { return RequestFms(vfdTag, Builder::FmsStatus); });
}

_bstr_t CFFH1AccessSynchron::FMSIdentifyRaw(const _bstr_t& vfdTag) {
    return ServeRaw("CFFH1AccessSynchron::FMSIdentifyRaw",
                    [&] { return RequestFms(vfdTag, Builder::FmsIdentify); });
}

_bstr_t CFFH1AccessSynchron::FMSGetOdRaw(const CFmsGetOdRequest& request) {
    return ServeRaw("CFFH1AccessSynchron::FMSGetOdRaw", [&] {
        // Builds the same request as FMSGetOd; only the reading of the answer is left to the
        // caller.
        return RequestFms(request.vfdTag,
                          [&](const _bstr_t& reference) { return Builder::FmsGetOd(reference, request); });
    });
}
