// What the device and the communication component answer, and how they refuse.
#include <algorithm>
#include <initializer_list>

#include "frame/SimulatedBus.h"
#include "platform/Numbers.h"

namespace {

using Bus = CSimulatedBus;

// The only VFD tag that FindTag and Initiate accept.
constexpr const OLECHAR* BLOCK_VFD = u"VALVE_ACTUATOR";
// DEVICE_ID and DEVICE_TAG are indexes of management objects, which GetText reads.
constexpr std::uint16_t DEVICE_ID = 270;
constexpr std::uint16_t DEVICE_TAG = 271;
// Why the device refuses an access to an object.
constexpr const OLECHAR* ACCESS_DENIED = u"3";
// Write reports this for every failure other than a missing object.
constexpr const OLECHAR* WRONG_TYPE = u"5";
constexpr const OLECHAR* NO_OBJECT = u"7";

// The listCount has to agree with the number of Index entries written out here.
constexpr const OLECHAR* FOUND_VFD =
    u"<SmFindTagReply fftypes:communicationReference='%' fftypes:vfdRef='2' fftypes:versionOd='1' "
    u"fftypes:listCount='2' moreVCRL='0'><fftypes:IndexList><fftypes:Index fdt:index='302'/>"
    u"<fftypes:Index fdt:index='303'/></fftypes:IndexList></SmFindTagReply>";
// Takes two values, the reference and then the index of the block.
constexpr const OLECHAR* FOUND_BLOCK =
    u"<SmFindTagReply fftypes:communicationReference='%' fftypes:vfdRef='2' fftypes:versionOd='1' "
    u"fdt:index='%' fftypes:listCount='1'><fftypes:IndexList><fftypes:Index fdt:index='302'/>"
    u"</fftypes:IndexList></SmFindTagReply>";

// The patterns quote their attributes with apostrophes, so an apostrophe in a value would end the
// attribute early. It becomes a character reference with its number, 39; the ampersand and the
// less-than sign are treated likewise.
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
    // There must be a value for each "%", as the iterator is not checked against the end. Values
    // go straight to the output, so a "%" inside one is not taken for another place.
    std::u16string text;
    auto value = values.begin();
    for (const OLECHAR character : pattern)
        text += character == u'%' ? Escape(*value++) : std::u16string(1, character);
    return text;
}

_bstr_t Text(const std::string& text) {
    return _bstr_t::FromUtf8(text);
}

}  // namespace

const CSimulatedBus::Service* CSimulatedBus::FindService(const _bstr_t& element) {
    // The table is static because each Request keeps a pointer to its row. The reference column
    // tells CanReach what must be open, and rows without a response method take
    // OnTransactionResponse, by which Serve tells them from connect and disconnect.
    static constexpr Service services[] = {
        {u"ConnectRequest", "connect", Reference::None, &Bus::Connect, &Bus::Fail,
         &IFdtCommunicationEvents::OnConnectResponse},
        {u"DisconnectRequest", "disconnect", Reference::Channel, &Bus::Disconnect, &Bus::Fail,
         &IFdtCommunicationEvents::OnDisconnectResponse},
        {u"SmIdentifyRequest", "identify", Reference::Channel, &Bus::Identify, &Bus::RefuseManagement},
        {u"SmFindTagQuery", "find", Reference::Channel, &Bus::FindTag, &Bus::RefuseManagement},
        {u"FmsInitiateRequest", "initiate", Reference::Channel, &Bus::Initiate, &Bus::RefuseInitiate},
        {u"FmsAbortRequest", "close", Reference::Connection, &Bus::Close, &Bus::RefuseAccess},
        {u"FmsStatusRequest", "status", Reference::Connection, &Bus::GetStatus, &Bus::RefuseAccess},
        {u"FmsIdentifyRequest", "nameplate", Reference::Connection, &Bus::GetNameplate, &Bus::RefuseAccess},
        {u"FmsGetOdRequest", "describe", Reference::Connection, &Bus::Describe, &Bus::RefuseAccess},
        {u"FmsReadRequest", "read", Reference::Connection, &Bus::Read, &Bus::RefuseAccess},
        {u"FmsWriteRequest", "write", Reference::Connection, &Bus::Write, &Bus::RefuseAccess},
    };
    const auto found = std::ranges::find(services, element, &Service::element);
    // Null makes Take reject the request.
    return found != std::end(services) ? found : nullptr;
}

_bstr_t CSimulatedBus::GetText(std::uint16_t index) const {
    // Reads the whole object from the management VFD, whichever connection is asking; a missing
    // object gives an empty text.
    return Text(TextOfBytes(objects.Read(ActuatorObjects::MANAGEMENT_VFD, index, 0).value_or("")));
}

// ---- Answers ----------------------------------------------------------------------------------------------

_bstr_t CSimulatedBus::Connect(const Request&) {
    const _bstr_t reference = NewReference();
    // From here on CanReach lets requests with this reference through, until CloseChannel removes
    // it.
    m_channels.insert(reference);
    return Fill(u"<ConnectResponse fftypes:communicationReference='%'/>", {reference});
}

_bstr_t CSimulatedBus::Disconnect(const Request& request) {
    // CloseChannel drops the callback with the last channel, but Serve sends nothing without one.
    // Serve releases it again once the response is out.
    const ComPtr<IFdtCommunicationEvents> callback = m_callback;
    CloseChannel(request.GetReference());
    m_callback = callback;  // for this last answer
    return Fill(u"<DisconnectResponse fftypes:communicationReference='%'/>", {request.GetReference()});
}

_bstr_t CSimulatedBus::Identify(const Request& request) {
    // Tag and ID are read anew for each request, so a change of these objects or an exchange of
    // the device shows in the next answer.
    return Fill(
        u"<SmIdentifyResponse fftypes:communicationReference='%'>"
        u"<SmIdentifyResponseEntry fdt:tag='%' fftypes:devID='%'/></SmIdentifyResponse>",
        {request.GetReference(), GetText(DEVICE_TAG), GetText(DEVICE_ID)});
}

_bstr_t CSimulatedBus::FindTag(const Request& request) {
    const _bstr_t tag = request.Get(u"fdt:tag");
    const _bstr_t vfdTag = request.Get(u"fftypes:vfdTag");
    // This element turns the query into one for a function block, and the tag is then the block's
    // and not the device's.
    if (request.document->selectSingleNode(u"//SmQueryFB")) {
        const std::optional<std::uint16_t> block = objects.FindBlock(tag.ToUtf8());
        return block ? Fill(FOUND_BLOCK, {request.GetReference(), NumberText(*block)})
                     : RefuseManagement(request);
    }
    // Any other query must name this device. Without a VFD tag it is answered with the device ID,
    // with the known VFD tag by its list of indexes, and with another tag by a refusal.
    if (tag != GetText(DEVICE_TAG))
        return RefuseManagement(request);
    if (vfdTag.empty())
        return Fill(u"<SmFindTagReply fftypes:communicationReference='%' fftypes:devID='%'/>",
                    {request.GetReference(), GetText(DEVICE_ID)});
    if (vfdTag != BLOCK_VFD)
        return RefuseManagement(request);
    return Fill(FOUND_VFD, {request.GetReference()});
}

_bstr_t CSimulatedBus::Initiate(const Request& request) {
    const bool isManagement = request.Get(u"connectOption") == u"NMAAccess";
    const _bstr_t vfdTag = request.Get(u"vfdTag");
    // A management connection may not name a VFD at all. An ordinary one may leave the tag out or
    // give the known one.
    if (!vfdTag.empty() && (isManagement || vfdTag != BLOCK_VFD))
        return RefuseInitiate(request);
    const _bstr_t reference = NewReference();
    // The request carries the channel's reference. It is kept so that CloseChannel can find the
    // connection, while the VFD tag tells Read and Write where to look for objects.
    m_connections[reference] = {request.GetReference(), isManagement ? ActuatorObjects::MANAGEMENT_VFD : ""};
    return Fill(u"<fms:FmsInitiateResponse fftypes:communicationReference='%' fftypes:versionOd='1'/>",
                {reference});
}

_bstr_t CSimulatedBus::Close(const Request& request) {
    // Respond also comes here for the Closed answer, whatever the service: a read is then answered
    // with an abort and loses its connection. For a request that carries a channel's reference
    // nothing is erased, and the channel stays open.
    m_connections.erase(request.GetReference());
    return Fill(u"<fms:FmsStandardResponse fftypes:communicationReference='%' responseType='FmsAbort'/>",
                {request.GetReference()});
}

_bstr_t CSimulatedBus::GetStatus(const Request& request) {
    // The status is fixed and does not depend on the objects; only the reference varies.
    return Fill(
        u"<fms:FmsStatusResponse fftypes:communicationReference='%' logicalStatus='stateChangesAllowed' "
        u"physicalStatus='operational'/>",
        {request.GetReference()});
}

_bstr_t CSimulatedBus::GetNameplate(const Request& request) {
    return Fill(
        u"<fms:FmsIdentifyResponse fftypes:communicationReference='%' fdt:vendor='Pellmark' "
        u"modelName='Valve Actuator FF H1' revision='1.20'/>",
        {request.GetReference()});
}

// The description of an object tells its index and its length; that of object 0 is the object itself.
_bstr_t CSimulatedBus::Describe(const Request& request) {
    const std::uint16_t index = request.GetIndex();
    // CanReach has already found the connection, so GetVfd does not throw here.
    const auto bytes = objects.Read(GetVfd(request), index, 0);
    if (!bytes)
        return RefuseAccess(request, NO_OBJECT);
    // The object's value is held as digits, two for each byte, so a value of 8 digits is described
    // with length 4.
    return Fill(
        u"<fms:FmsGetOdResponse fftypes:communicationReference='%' moreFollows='0' "
        u"numberOfObjectDescriptions='1'><fdt:CommunicationData byteArray='%'/></fms:FmsGetOdResponse>",
        {request.GetReference(),
         Text(index == 0 ? *bytes : ToDigits(index, 2) + "07" + ToDigits(bytes->size() / 2, 2))});
}

_bstr_t CSimulatedBus::ReadObject(const Request& request, int surplusBytes) {
    const auto bytes = objects.Read(GetVfd(request), request.GetIndex(), request.GetSubindex());
    if (!bytes)
        return RefuseAccess(request, NO_OBJECT);
    // Only the sign of surplusBytes counts. With -1 the last byte is cut off, so 0A0B becomes 0A;
    // with 1 a zero byte is added, giving 0A0B00. An empty value stays empty when shortened.
    return Fill(
        u"<fms:FmsReadResponse fftypes:communicationReference='%'><fdt:CommunicationData byteArray='%'/>"
        u"</fms:FmsReadResponse>",
        {request.GetReference(), Text(surplusBytes < 0 ? bytes->substr(0, bytes->size() - 2)
                                                       : *bytes + (surplusBytes > 0 ? "00" : ""))});
}

_bstr_t CSimulatedBus::Write(const Request& request) {
    using enum ActuatorObjects::Writing;
    // The new value is passed on as the digits of the request, and the objects decide whether it
    // fits.
    const auto writing = objects.Write(GetVfd(request), request.GetIndex(), request.GetSubindex(),
                                       request.Get(u"byteArray").ToUtf8());
    // A missing object is told apart from the other failures, which all count as a wrong type.
    if (writing != Done)
        return RefuseAccess(request, writing == NoObject ? NO_OBJECT : WRONG_TYPE);
    return Fill(u"<fms:FmsStandardResponse fftypes:communicationReference='%' responseType='FmsWrite'/>",
                {request.GetReference()});
}

// ---- Refusals ---------------------------------------------------------------------------------------------

_bstr_t CSimulatedBus::Fail(const Request&) {
    // No reference is given back, because the request may have named one that is not open. The
    // error still goes out through the response method of the service that was asked.
    return Fill(u"<fdt:CommunicationError communicationError='noConnection' tag='%'/>",
                {GetText(DEVICE_TAG)});
}

_bstr_t CSimulatedBus::RefuseManagement(const Request& request) {
    // Identify gets its own reason and service ID. Every other service, even one made to refuse
    // this way by the settings, is reported as a tag query.
    const bool isIdentify = request.service->answer == &CSimulatedBus::Identify;
    return Fill(
        u"<SmStandardResponse fftypes:communicationReference='%' reasonCode='%' fftypes:smServiceID='%'/>",
        {request.GetReference(),
         isIdentify ? u"deviceFailedRespondIdentify" : u"deviceFailedRespondWhoHasPDTag",
         isIdentify ? u"SmIdentify" : u"SmFindTagQuery"});
}

_bstr_t CSimulatedBus::RefuseInitiate(const Request& request) {
    // The error is the same whether the VFD was really unknown or the settings asked for a
    // refusal.
    return Fill(
        u"<fms:FmsInitiateError fftypes:communicationReference='%' errorClass='2' errorCode='1' "
        u"additionalCode='3' additionalDescription='No such VFD'/>",
        {request.GetReference()});
}

_bstr_t CSimulatedBus::RefuseAccess(const Request& request) {
    // The service table needs a method that takes the request alone, so refusals ordered by the
    // settings pass here and get this code.
    return RefuseAccess(request, ACCESS_DENIED);
}

_bstr_t CSimulatedBus::RefuseAccess(const Request& request, const _bstr_t& code) {
    // The code is filled in twice, as the error code and as the index of the entry that explains
    // it, so the two always agree.
    return Fill(
        u"<fms:FmsServiceError fftypes:communicationReference='%' errorClass='6' errorCode='%' fdt:index='%'>"
        u"<fms:ErrorDescription><fdt:EnumeratorEntry index='6' name='access'/>"
        u"<fdt:EnumeratorEntry index='%' name='refused' descriptor='The device refuses the access'/>"
        u"</fms:ErrorDescription></fms:FmsServiceError>",
        {request.GetReference(), code, NumberText(request.GetIndex()), code});
}
