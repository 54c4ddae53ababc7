#include "frame/SimulatedActuator.h"

#include <deque>
#include <initializer_list>
#include <set>

#include "frame/ActuatorObjects.h"
#include "platform/Apartment.h"
#include "platform/ComCall.h"
#include "platform/Numbers.h"
#include "platform/ThreadSupport.h"
#include "platform/XmlDom.h"

namespace {

constexpr const OLECHAR* FIELDBUS_H1 = u"036D1691-387B-11D4-86E1-00E0987270B9";
constexpr const char* MANAGEMENT_VFD = "MIB";
constexpr const OLECHAR* BLOCK_VFD = u"VALVE_ACTUATOR";
constexpr std::uint16_t DEVICE_ID = 270;
constexpr std::uint16_t DEVICE_TAG = 271;
// Why the device refuses an access to an object.
constexpr const OLECHAR* ACCESS_DENIED = u"3";
constexpr const OLECHAR* WRONG_TYPE = u"5";
constexpr const OLECHAR* NO_OBJECT = u"7";

#define FDT_NAMESPACES                                                                                \
    u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' xmlns:fftypes='x-schema:FdtFFDataTypesSchema.xml' " \
    u"xmlns:fms='x-schema:FdtFFFmsSchema.xml'"

constexpr const OLECHAR* FOUND_VFD =
    u"<SmFindTagReply fftypes:communicationReference='%' fftypes:vfdRef='2' fftypes:versionOd='1' "
    u"fftypes:listCount='2' moreVCRL='0'><fftypes:IndexList><fftypes:Index fdt:index='302'/>"
    u"<fftypes:Index fdt:index='303'/></fftypes:IndexList></SmFindTagReply>";
constexpr const OLECHAR* FOUND_BLOCK =
    u"<SmFindTagReply fftypes:communicationReference='%' fftypes:vfdRef='2' fftypes:versionOd='1' "
    u"fdt:index='%' fftypes:listCount='1'><fftypes:IndexList><fftypes:Index fdt:index='302'/>"
    u"</fftypes:IndexList></SmFindTagReply>";

std::u16string Escape(std::u16string_view value) {
    std::u16string text;
    for (const OLECHAR character : value) {
        if (character == u'&' || character == u'<' || character == u'\'')
            text += u"&#" + NumberText(std::uint32_t{character}).str() + u";";
        else
            text += character;
    }
    return text;
}

// Puts the values, one after the other, in the places of the "%".
_bstr_t Fill(std::u16string_view pattern, std::initializer_list<_bstr_t> values) {
    std::u16string text;
    auto value = values.begin();
    for (const OLECHAR character : pattern)
        text += character == u'%' ? Escape(*value++) : std::u16string(1, character);
    return text;
}

_bstr_t Text(const std::string& text) {
    return _bstr_t::FromUtf8(text);
}

struct WantedAnswer {
    ActuatorAnswer answer;
    int times;
};

// What a test may change at any moment.
struct Settings {
    bool isAccepting = true;
    std::uint16_t nodeAddress = 20;
    std::map<std::string, WantedAnswer> answers;  // by the index, or by the name of the request
    std::function<void(std::uint16_t index)> hook;
    _bstr_t parentVersion =
        u"<FDT xmlns='x-schema:FDTConnectResponseSchema.xml' "
        u"xmlns:dtmInfo='x-schema:DTMInformationSchema.xml'>"
        u"<ParentVersion><dtmInfo:FDTVersion major='1' minor='2' release='1' build='0'/></ParentVersion>"
        u"</FDT>";
};

}  // namespace

class CSimulatedActuator::CBus {
public:
    explicit CBus(ActuatorType type)
        : objects(type), m_thread(CreateThread([this] { return Run(); }, nullptr)) {}
    ~CBus();

    template <class Action>
    void Change(Action&& action) {
        const std::scoped_lock guard(m_lock);
        action(m_settings);
    }
    Settings GetSettings() {
        const std::scoped_lock guard(m_lock);
        return m_settings;
    }

    // Answers whether the component takes the request. The cookie is that of the callback.
    HRESULT Take(BSTR invokeId, BSTR text, VARIANT_BOOL* accepted, DWORD callbackCookie = 0);
    void Abort(BSTR text);
    bool Accept(const std::string& record);
    void BreakConnection();
    void Restart(bool withComponent);
    void DeliverLateAnswers();
    std::vector<std::string> TakeRequests();

    ActuatorObjects objects;

private:
    struct Service;

    struct Request {
        // Empty when the request has no such attribute.
        _bstr_t Get(const _bstr_t& attribute) const;
        std::uint16_t GetNumber(const _bstr_t& attribute) const;
        std::uint16_t GetIndex() const { return GetNumber(u"fdt:index"); }
        std::uint8_t GetSubindex() const { return static_cast<std::uint8_t>(GetNumber(u"subIndex")); }
        _bstr_t GetReference() const { return Get(u"fftypes:communicationReference"); }
        std::string GetName() const;    // with what it is about
        std::string GetAccess() const;  // with the element of the object
        std::string GetRecord() const;

        XMLDocumentPtr document;
        const Service* service = nullptr;
        _bstr_t invokeId;
        DWORD callbackCookie = 0;
    };
    // Whose reference a request carries.
    enum class Reference { None, Channel, Connection };
    // What the request is called, and how the device or the component answers it.
    struct Service {
        const OLECHAR* element;
        const char* name;
        Reference reference;
        _bstr_t (CBus::*answer)(const Request& request);
        _bstr_t (CBus::*refuse)(const Request& request);
        HRESULT(IFdtCommunicationEvents::*respond)
        (BSTR invokeId, BSTR response) = &IFdtCommunicationEvents::OnTransactionResponse;
    };
    static const Service services[];
    struct Connection {
        _bstr_t channel;
        std::string vfdTag;
    };

    static Request Load(BSTR text);
    DWORD Run();
    void Post(std::function<void()> action);
    std::function<void()> TakeAction();

    void Serve(const Request& request);
    ActuatorAnswer TakeAnswer(const Request& request);
    _bstr_t Respond(const Request& request, const Settings& settings, ActuatorAnswer answer);
    bool CanReach(const Request& request, const Settings& settings) const;
    // An empty version goes through the older of the event interfaces.
    static void Send(IFdtCommunicationEvents& callback, const Request& request, const _bstr_t& response,
                     const _bstr_t& parentVersion);
    void CloseChannel(const _bstr_t& reference);
    _bstr_t NewReference();
    const std::string& GetVfd(const Request& request) {
        return m_connections.at(request.GetReference()).vfdTag;
    }
    _bstr_t GetText(std::uint16_t index) const {
        return Text(TextOfBytes(objects.Read(MANAGEMENT_VFD, index, 0).value_or("")));
    }

    _bstr_t Connect(const Request&);
    _bstr_t Disconnect(const Request& request);
    _bstr_t Identify(const Request& request);
    _bstr_t FindTag(const Request& request);
    _bstr_t Initiate(const Request& request);
    _bstr_t Close(const Request& request);
    _bstr_t GetStatus(const Request& request);
    _bstr_t GetNameplate(const Request& request);
    _bstr_t Describe(const Request& request);
    _bstr_t Read(const Request& request) { return ReadObject(request, 0); }
    _bstr_t ReadObject(const Request& request, int surplusBytes);
    _bstr_t Write(const Request& request);

    _bstr_t Fail(const Request&);
    _bstr_t RefuseManagement(const Request& request);
    _bstr_t RefuseInitiate(const Request& request);
    _bstr_t RefuseAccess(const Request& request) { return RefuseAccess(request, ACCESS_DENIED); }
    static _bstr_t RefuseAccess(const Request& request, const _bstr_t& code);

    const HandleOwner m_wake{CreateEventW(false, false)};
    std::mutex m_lock;  // for the three below
    Settings m_settings;
    std::deque<std::function<void()>> m_actions;
    std::vector<std::string> m_records;

    // Only for the bus's own thread.
    bool m_isEnding = false;
    ComPtr<IFdtCommunicationEvents> m_callback;  // while there is a channel
    std::set<_bstr_t> m_channels;
    std::map<_bstr_t, Connection> m_connections;
    std::uint32_t m_lastReference = 0;
    std::vector<std::function<void()>> m_lateAnswers;

    const HandleOwner m_thread;  // last: it uses all of the above
};

const CSimulatedActuator::CBus::Service CSimulatedActuator::CBus::services[] = {
    {u"ConnectRequest", "connect", Reference::None, &CBus::Connect, &CBus::Fail,
     &IFdtCommunicationEvents::OnConnectResponse},
    {u"DisconnectRequest", "disconnect", Reference::Channel, &CBus::Disconnect, &CBus::Fail,
     &IFdtCommunicationEvents::OnDisconnectResponse},
    {u"SmIdentifyRequest", "identify", Reference::Channel, &CBus::Identify, &CBus::RefuseManagement},
    {u"SmFindTagQuery", "find", Reference::Channel, &CBus::FindTag, &CBus::RefuseManagement},
    {u"FmsInitiateRequest", "initiate", Reference::Channel, &CBus::Initiate, &CBus::RefuseInitiate},
    {u"FmsAbortRequest", "close", Reference::Connection, &CBus::Close, &CBus::RefuseAccess},
    {u"FmsStatusRequest", "status", Reference::Connection, &CBus::GetStatus, &CBus::RefuseAccess},
    {u"FmsIdentifyRequest", "nameplate", Reference::Connection, &CBus::GetNameplate, &CBus::RefuseAccess},
    {u"FmsGetOdRequest", "describe", Reference::Connection, &CBus::Describe, &CBus::RefuseAccess},
    {u"FmsReadRequest", "read", Reference::Connection, &CBus::Read, &CBus::RefuseAccess},
    {u"FmsWriteRequest", "write", Reference::Connection, &CBus::Write, &CBus::RefuseAccess},
};

// ---- Requests come in -------------------------------------------------------------------------------------

CSimulatedActuator::CBus::Request CSimulatedActuator::CBus::Load(BSTR text) {
    Request request;
    request.document = CreateDOMDocument();
    if (!request.document->loadXML(_bstr_t::FromBSTR(text)))
        return request;
    request.document->setProperty(u"SelectionNamespaces", _bstr_t(FDT_NAMESPACES));
    const XMLNodePtr element = request.document->documentElement()->firstChild();
    for (const Service& service : services) {
        if (element && element->baseName() == service.element)
            request.service = &service;
    }
    return request;
}

_bstr_t CSimulatedActuator::CBus::Request::Get(const _bstr_t& attribute) const {
    const XMLNodePtr node = document->selectSingleNode(u"//@" + attribute);
    return node ? node->text() : _bstr_t();
}

std::uint16_t CSimulatedActuator::CBus::Request::GetNumber(const _bstr_t& attribute) const {
    std::uint16_t number = 0;
    ReadNumber(Get(attribute), number);
    return number;
}

std::string CSimulatedActuator::CBus::Request::GetName() const {
    if (Get(u"connectOption") == u"NMAAccess")
        return std::string(service->name) + " " + MANAGEMENT_VFD;
    for (const OLECHAR* attribute : {u"fdt:index", u"vfdTag", u"fftypes:vfdTag", u"fdt:tag"}) {
        if (const _bstr_t value = Get(attribute); !value.empty())
            return service->name + (" " + value.ToUtf8());
    }
    return service->name;
}

std::string CSimulatedActuator::CBus::Request::GetAccess() const {
    const _bstr_t subindex = Get(u"subIndex");
    return GetName() + (subindex.empty() ? "" : "." + subindex.ToUtf8());
}

std::string CSimulatedActuator::CBus::Request::GetRecord() const {
    const _bstr_t bytes = Get(u"byteArray");
    return GetAccess() + (bytes.empty() ? "" : " " + bytes.ToUtf8());
}

HRESULT CSimulatedActuator::CBus::Take(BSTR invokeId, BSTR text, VARIANT_BOOL* accepted,
                                       DWORD callbackCookie) {
    Request request = Load(text);
    if (request.service == nullptr)
        return E_INVALIDARG;
    request.invokeId = _bstr_t::FromBSTR(invokeId);
    request.callbackCookie = callbackCookie;
    const bool isAccepting = Accept(request.GetRecord());
    *accepted = isAccepting ? VARIANT_TRUE : VARIANT_FALSE;
    if (isAccepting)
        Post([this, request] { Serve(request); });
    return S_OK;
}

bool CSimulatedActuator::CBus::Accept(const std::string& record) {
    const std::scoped_lock guard(m_lock);
    m_records.push_back(record);
    return m_settings.isAccepting;
}

void CSimulatedActuator::CBus::Abort(BSTR text) {
    Accept("abort");
    Post([this, reference = Load(text).GetReference()] { CloseChannel(reference); });
}

void CSimulatedActuator::CBus::BreakConnection() {
    Post([this] {
        const ComPtr<IFdtCommunicationEvents> callback = m_callback;
        for (const _bstr_t& reference : std::set(m_channels)) {
            CloseChannel(reference);
            Tell(*callback, &IFdtCommunicationEvents::OnAbort, reference);
        }
    });
}

void CSimulatedActuator::CBus::Restart(bool withComponent) {
    Post([this, withComponent] {
        m_connections.clear();
        if (!withComponent)
            return;
        m_channels.clear();
        m_lastReference = 0;
    });
}

void CSimulatedActuator::CBus::DeliverLateAnswers() {
    Post([this] {
        for (const std::function<void()>& deliver : std::exchange(m_lateAnswers, {}))
            deliver();
    });
}

std::vector<std::string> CSimulatedActuator::CBus::TakeRequests() {
    const std::scoped_lock guard(m_lock);
    return std::exchange(m_records, {});
}

// ---- The thread of the answers ----------------------------------------------------------------------------

CSimulatedActuator::CBus::~CBus() {
    Post([this] { m_isEnding = true; });
    const HANDLE thread = m_thread.Get();
    DWORD index = 0;
    // An answer that is on its way may come back to the calling thread before it is through.
    CoWaitForMultipleHandles(0, INFINITE, {&thread, 1}, &index);
}

void CSimulatedActuator::CBus::Post(std::function<void()> action) {
    {
        const std::scoped_lock guard(m_lock);
        m_actions.push_back(std::move(action));
    }
    SetEvent(m_wake.Get());
}

std::function<void()> CSimulatedActuator::CBus::TakeAction() {
    const std::scoped_lock guard(m_lock);
    if (m_actions.empty())
        return {};
    std::function<void()> action = std::move(m_actions.front());
    m_actions.pop_front();
    return action;
}

DWORD CSimulatedActuator::CBus::Run() {
    const ComScope com;
    const HANDLE wake = m_wake.Get();
    while (!m_isEnding) {
        DWORD index = 0;
        if (const std::function<void()> action = TakeAction())
            action();
        else
            CoWaitForMultipleHandles(0, INFINITE, {&wake, 1}, &index);
    }
    m_lateAnswers.clear();
    m_callback.Reset();
    return 0;
}

void CSimulatedActuator::CBus::Serve(const Request& request) {
    if (request.callbackCookie != 0) {
        IGlobalInterfaceTable& table = *GetGlobalInterfaceTable();
        table.GetInterfaceFromGlobal(request.callbackCookie, IFdtCommunicationEvents::iid,
                                     m_callback.OutVoid());
        table.RevokeInterfaceFromGlobal(request.callbackCookie);
    }
    if (const auto hook = GetSettings().hook)
        hook(request.GetIndex());
    const Settings settings = GetSettings();
    const ActuatorAnswer answer = TakeAnswer(request);
    const _bstr_t response = Respond(request, settings, answer);
    if (!response.empty() && m_callback) {
        const auto send = [this, request, response, callback = m_callback](const _bstr_t& parentVersion) {
            Send(*callback, request, response, parentVersion);
        };
        if (answer == ActuatorAnswer::Late)
            m_lateAnswers.push_back([send, version = settings.parentVersion] { send(version); });
        else
            send(settings.parentVersion);
        if (answer == ActuatorAnswer::Twice)
            send({});
    }
    // Who has lost a channel without knowing still gets answers.
    const bool isAboutChannel = request.service->respond != &IFdtCommunicationEvents::OnTransactionResponse;
    if (isAboutChannel && m_channels.empty())
        m_callback.Reset();
}

ActuatorAnswer CSimulatedActuator::CBus::TakeAnswer(const Request& request) {
    const std::scoped_lock guard(m_lock);
    for (const std::string& name :
         {request.GetAccess(), std::to_string(request.GetIndex()), request.GetName()}) {
        const auto wanted = m_settings.answers.find(name);
        if (wanted == m_settings.answers.end() || wanted->second.times == 0)
            continue;
        if (wanted->second.times > 0)
            --wanted->second.times;
        return wanted->second.answer;
    }
    return ActuatorAnswer::Normal;
}

_bstr_t CSimulatedActuator::CBus::Respond(const Request& request, const Settings& settings,
                                          ActuatorAnswer answer) {
    using enum ActuatorAnswer;
    if (answer == Silent)
        return {};
    if (answer == CommunicationError || !CanReach(request, settings))
        return Fail(request);
    const bool isRead = request.service->answer == &CBus::Read;
    switch (answer) {
        case Refused:
            return (this->*request.service->refuse)(request);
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
        default:
            return (this->*request.service->answer)(request);
    }
}

bool CSimulatedActuator::CBus::CanReach(const Request& request, const Settings& settings) const {
    const _bstr_t address = request.Get(u"nodeId");
    if (!address.empty() && address != NumberText(settings.nodeAddress))
        return false;
    if (request.service->reference == Reference::Channel)
        return m_channels.contains(request.GetReference());
    return request.service->reference == Reference::None || m_connections.contains(request.GetReference());
}

void CSimulatedActuator::CBus::Send(IFdtCommunicationEvents& callback, const Request& request,
                                    const _bstr_t& response, const _bstr_t& parentVersion) {
    const _bstr_t document =
        u"<?xml version=\"1.0\"?><FDT xmlns='x-schema:FdtFFH1CommunicationSchema.xml' " FDT_NAMESPACES u">" +
        response + u"</FDT>";
    const bool isConnect = request.service->answer == &CBus::Connect;
    const auto versioned = isConnect && !parentVersion.empty()
                               ? ComPtr<IFdtCommunicationEvents>(&callback).Query<IFdtCommunicationEvents2>()
                               : ComPtr<IFdtCommunicationEvents2>();
    if (versioned)
        Tell(*versioned, &IFdtCommunicationEvents2::OnConnectResponseWithVersion, request.invokeId,
             parentVersion, document);
    else
        Tell(callback, request.service->respond, request.invokeId, document);
}

void CSimulatedActuator::CBus::CloseChannel(const _bstr_t& reference) {
    m_channels.erase(reference);
    std::erase_if(m_connections, [&](const auto& entry) { return entry.second.channel == reference; });
    if (m_channels.empty())
        m_callback.Reset();
}

// Whoever gets a reference may only give it back, so it holds what is awkward in a document.
_bstr_t CSimulatedActuator::CBus::NewReference() {
    return u"H1 & '" + NumberText(++m_lastReference) + u"'";
}

// ---- Answers ----------------------------------------------------------------------------------------------

_bstr_t CSimulatedActuator::CBus::Connect(const Request&) {
    const _bstr_t reference = NewReference();
    m_channels.insert(reference);
    return Fill(u"<ConnectResponse fftypes:communicationReference='%'/>", {reference});
}

_bstr_t CSimulatedActuator::CBus::Disconnect(const Request& request) {
    const ComPtr<IFdtCommunicationEvents> callback = m_callback;
    CloseChannel(request.GetReference());
    m_callback = callback;  // for this last answer
    return Fill(u"<DisconnectResponse fftypes:communicationReference='%'/>", {request.GetReference()});
}

_bstr_t CSimulatedActuator::CBus::Identify(const Request& request) {
    return Fill(
        u"<SmIdentifyResponse fftypes:communicationReference='%'>"
        u"<SmIdentifyResponseEntry fdt:tag='%' fftypes:devID='%'/></SmIdentifyResponse>",
        {request.GetReference(), GetText(DEVICE_TAG), GetText(DEVICE_ID)});
}

_bstr_t CSimulatedActuator::CBus::FindTag(const Request& request) {
    const _bstr_t tag = request.Get(u"fdt:tag");
    const _bstr_t vfdTag = request.Get(u"fftypes:vfdTag");
    if (request.document->selectSingleNode(u"//SmQueryFB")) {
        const std::optional<std::uint16_t> block = objects.FindBlock(tag.ToUtf8());
        return block ? Fill(FOUND_BLOCK, {request.GetReference(), NumberText(*block)})
                     : RefuseManagement(request);
    }
    if (tag != GetText(DEVICE_TAG))
        return RefuseManagement(request);
    if (vfdTag.empty())
        return Fill(u"<SmFindTagReply fftypes:communicationReference='%' fftypes:devID='%'/>",
                    {request.GetReference(), GetText(DEVICE_ID)});
    if (vfdTag != BLOCK_VFD)
        return RefuseManagement(request);
    return Fill(FOUND_VFD, {request.GetReference()});
}

_bstr_t CSimulatedActuator::CBus::Initiate(const Request& request) {
    const bool isManagement = request.Get(u"connectOption") == u"NMAAccess";
    const _bstr_t vfdTag = request.Get(u"vfdTag");
    if (!vfdTag.empty() && (isManagement || vfdTag != BLOCK_VFD))
        return RefuseInitiate(request);
    const _bstr_t reference = NewReference();
    m_connections[reference] = {request.GetReference(), isManagement ? MANAGEMENT_VFD : ""};
    return Fill(u"<fms:FmsInitiateResponse fftypes:communicationReference='%' fftypes:versionOd='1'/>",
                {reference});
}

_bstr_t CSimulatedActuator::CBus::Close(const Request& request) {
    m_connections.erase(request.GetReference());
    return Fill(u"<fms:FmsStandardResponse fftypes:communicationReference='%' responseType='FmsAbort'/>",
                {request.GetReference()});
}

_bstr_t CSimulatedActuator::CBus::GetStatus(const Request& request) {
    return Fill(
        u"<fms:FmsStatusResponse fftypes:communicationReference='%' logicalStatus='stateChangesAllowed' "
        u"physicalStatus='operational'/>",
        {request.GetReference()});
}

_bstr_t CSimulatedActuator::CBus::GetNameplate(const Request& request) {
    return Fill(
        u"<fms:FmsIdentifyResponse fftypes:communicationReference='%' fdt:vendor='Pellmark' "
        u"modelName='Valve Actuator FF H1' revision='1.20'/>",
        {request.GetReference()});
}

// The description of an object tells its index and its length; that of object 0 is the object itself.
_bstr_t CSimulatedActuator::CBus::Describe(const Request& request) {
    const std::uint16_t index = request.GetIndex();
    const auto bytes = objects.Read(GetVfd(request), index, 0);
    if (!bytes)
        return RefuseAccess(request, NO_OBJECT);
    return Fill(
        u"<fms:FmsGetOdResponse fftypes:communicationReference='%' moreFollows='0' "
        u"numberOfObjectDescriptions='1'><fdt:CommunicationData byteArray='%'/></fms:FmsGetOdResponse>",
        {request.GetReference(),
         Text(index == 0 ? *bytes : ToDigits(index, 2) + "07" + ToDigits(bytes->size() / 2, 2))});
}

_bstr_t CSimulatedActuator::CBus::ReadObject(const Request& request, int surplusBytes) {
    const auto bytes = objects.Read(GetVfd(request), request.GetIndex(), request.GetSubindex());
    if (!bytes)
        return RefuseAccess(request, NO_OBJECT);
    return Fill(
        u"<fms:FmsReadResponse fftypes:communicationReference='%'><fdt:CommunicationData byteArray='%'/>"
        u"</fms:FmsReadResponse>",
        {request.GetReference(), Text(surplusBytes < 0 ? bytes->substr(0, bytes->size() - 2)
                                                       : *bytes + (surplusBytes > 0 ? "00" : ""))});
}

_bstr_t CSimulatedActuator::CBus::Write(const Request& request) {
    using enum ActuatorObjects::Writing;
    const auto writing = objects.Write(GetVfd(request), request.GetIndex(), request.GetSubindex(),
                                       request.Get(u"byteArray").ToUtf8());
    if (writing != Done)
        return RefuseAccess(request, writing == NoObject ? NO_OBJECT : WRONG_TYPE);
    return Fill(u"<fms:FmsStandardResponse fftypes:communicationReference='%' responseType='FmsWrite'/>",
                {request.GetReference()});
}

// ---- Refusals ---------------------------------------------------------------------------------------------

_bstr_t CSimulatedActuator::CBus::Fail(const Request&) {
    return Fill(u"<fdt:CommunicationError communicationError='noConnection' tag='%'/>",
                {GetText(DEVICE_TAG)});
}

_bstr_t CSimulatedActuator::CBus::RefuseManagement(const Request& request) {
    const bool isIdentify = request.service->answer == &CBus::Identify;
    return Fill(
        u"<SmStandardResponse fftypes:communicationReference='%' reasonCode='%' fftypes:smServiceID='%'/>",
        {request.GetReference(),
         isIdentify ? u"deviceFailedRespondIdentify" : u"deviceFailedRespondWhoHasPDTag",
         isIdentify ? u"SmIdentify" : u"SmFindTagQuery"});
}

_bstr_t CSimulatedActuator::CBus::RefuseInitiate(const Request& request) {
    return Fill(
        u"<fms:FmsInitiateError fftypes:communicationReference='%' errorClass='2' errorCode='1' "
        u"additionalCode='3' additionalDescription='No such VFD'/>",
        {request.GetReference()});
}

_bstr_t CSimulatedActuator::CBus::RefuseAccess(const Request& request, const _bstr_t& code) {
    return Fill(
        u"<fms:FmsServiceError fftypes:communicationReference='%' errorClass='6' errorCode='%' fdt:index='%'>"
        u"<fms:ErrorDescription><fdt:EnumeratorEntry index='6' name='access'/>"
        u"<fdt:EnumeratorEntry index='%' name='refused' descriptor='The device refuses the access'/>"
        u"</fms:ErrorDescription></fms:FmsServiceError>",
        {request.GetReference(), code, NumberText(request.GetIndex()), code});
}

// ---- The object that frames know --------------------------------------------------------------------------

CSimulatedActuator::CSimulatedActuator(ActuatorType type) : m_bus(std::make_unique<CBus>(type)) {}
CSimulatedActuator::~CSimulatedActuator() = default;

HRESULT CSimulatedActuator::Abort(BSTR document) {
    m_bus->Abort(document);
    return S_OK;
}

HRESULT CSimulatedActuator::ConnectRequest(IFdtCommunicationEvents* callback, BSTR invokeId, BSTR protocolId,
                                           BSTR request, VARIANT_BOOL* accepted) {
    if (_bstr_t::FromBSTR(protocolId) != FIELDBUS_H1)
        return E_INVALIDARG;
    DWORD cookie = 0;
    const HRESULT result =
        GetGlobalInterfaceTable()->RegisterInterfaceInGlobal(callback, IFdtCommunicationEvents::iid, &cookie);
    if (FAILED(result))
        return result;
    const HRESULT taken = m_bus->Take(invokeId, request, accepted, cookie);
    if (taken != S_OK || *accepted == VARIANT_FALSE)
        GetGlobalInterfaceTable()->RevokeInterfaceFromGlobal(cookie);
    return taken;
}

HRESULT CSimulatedActuator::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) {
    return m_bus->Take(invokeId, request, accepted);
}

HRESULT CSimulatedActuator::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) {
    return m_bus->Take(invokeId, request, accepted);
}

HRESULT CSimulatedActuator::GetSupportedProtocols(BSTR* protocols) {
    *protocols =
        Fill(
            u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            u"<fdt:BusCategories><fdt:BusCategory busCategory='%'/></fdt:BusCategories></FDT>",
            {FIELDBUS_H1})
            .Copy();
    return S_OK;
}

HRESULT CSimulatedActuator::SequenceBegin(BSTR, VARIANT_BOOL* accepted) {
    return AcceptSequence("begin", accepted);
}
HRESULT CSimulatedActuator::SequenceStart(BSTR, VARIANT_BOOL* accepted) {
    return AcceptSequence("start", accepted);
}
HRESULT CSimulatedActuator::SequenceEnd(BSTR, VARIANT_BOOL* accepted) {
    return AcceptSequence("end", accepted);
}

HRESULT CSimulatedActuator::AcceptSequence(const char* record, VARIANT_BOOL* accepted) {
    *accepted = m_bus->Accept(record) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// ---- What tests set ---------------------------------------------------------------------------------------

void CSimulatedActuator::SetObject(const std::string& vfdTag, std::uint16_t index,
                                   const std::string& elements) {
    m_bus->objects.Set(vfdTag, index, elements);
}

std::string CSimulatedActuator::GetObject(const std::string& vfdTag, std::uint16_t index) {
    return m_bus->objects.Get(vfdTag, index);
}

void CSimulatedActuator::SetNodeAddress(std::uint16_t address) {
    m_bus->Change([&](Settings& settings) { settings.nodeAddress = address; });
}

void CSimulatedActuator::SetAnswer(std::uint16_t index, ActuatorAnswer answer, int times) {
    SetAnswer(std::to_string(index), answer, times);
}

void CSimulatedActuator::SetAnswer(const std::string& request, ActuatorAnswer answer, int times) {
    m_bus->Change([&](Settings& settings) { settings.answers[request] = {answer, times}; });
}

void CSimulatedActuator::DeliverLateAnswers() {
    m_bus->DeliverLateAnswers();
}

void CSimulatedActuator::SetParentVersion(const _bstr_t& document) {
    m_bus->Change([&](Settings& settings) { settings.parentVersion = document; });
}

void CSimulatedActuator::SetAccepting(bool accepting) {
    m_bus->Change([&](Settings& settings) { settings.isAccepting = accepting; });
}

void CSimulatedActuator::SetAccessHook(std::function<void(std::uint16_t index)> hook) {
    m_bus->Change([&](Settings& settings) { settings.hook = std::move(hook); });
}

void CSimulatedActuator::BreakConnection() {
    m_bus->BreakConnection();
}

void CSimulatedActuator::Restart() {
    m_bus->Restart(false);
}

void CSimulatedActuator::RestartComponent() {
    m_bus->Restart(true);
}

std::vector<std::string> CSimulatedActuator::TakeRequests() {
    return m_bus->TakeRequests();
}
