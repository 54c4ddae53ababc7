#include "FF/FFCommunicationService.h"

#include "DeviceModel/PrimitiveParameter.h"
#include "FF/FFCommandData.h"
#include "fdt/IDTMStatus.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"
#include "foundation/XMLUtilities.h"

namespace {

_bstr_t FormatObject(const _bstr_t& access, const CFmsObject& object) {
    const _bstr_t index =
        u"Error during " + access + u" object index " + CConversions::to_string(object.index);
    if (object.subindex == 0)
        return index + u".\n";
    return index + u", subindex " + CConversions::to_string(object.subindex) + u".\n";
}

_bstr_t FormatReason(const CErrorInfo& error, CommandKind kind, const CFmsObject& object) {
    const _bstr_t key = kind == COMMAND_READ ? u"FMS_READ_SERVICE_ERROR_" : u"FMS_WRITE_SERVICE_ERROR_";
    return FormatText(Translate(key + (object.subindex == 0 ? u"WITHOUT_SUBINDEX" : u"WITH_SUBINDEX")),
                      {std::int32_t{error.errorClass}, std::int32_t{error.errorCode}, object.index,
                       std::uint32_t{object.subindex}});
}

// The device's own words, or ours when it sends none.
CErrorInfo::Descriptions GetDescriptions(const CErrorInfo& error) {
    if (error.descriptions)
        return *error.descriptions;
    const _bstr_t classKey = u"FF_FMS_SERVICE_ERROR_" + CConversions::to_string(error.errorClass);
    const _bstr_t codeKey = classKey + u"_" + CConversions::to_string(error.errorCode);
    const auto describe = [](std::uint8_t number, const _bstr_t& key) {
        return CEnumeratorEntry{number, Translate(key + u"_NAME"), Translate(key + u"_DESC")};
    };
    return {describe(error.errorClass, classKey), describe(error.errorCode, codeKey)};
}

_bstr_t BuildErrorDocument(const CErrorInfo& error, CommandKind kind, const CFmsObject& object) {
    CXMLDocumentWriter writer;
    writer.AddElement(u"FFError");
    const auto add = [&](const OLECHAR* name, const _bstr_t& value) { writer.SetAttribute(name, value); };
    add(u"serviceName", kind == COMMAND_READ ? u"FMS Read" : u"FMS Write");
    add(u"objectIndex", CConversions::to_string(object.index));
    if (object.subindex != 0)
        add(u"subIndex", CConversions::to_string(object.subindex));
    add(u"VFDTag", object.vfdTag);
    add(u"errorClass", CConversions::to_string(error.errorClass));
    add(u"errorCode", CConversions::to_string(error.errorCode));
    if (error.additionalCode)
        add(u"additionalCode", CConversions::to_string(*error.additionalCode));
    if (!error.additionalDescription.empty())
        add(u"additionalDescription", error.additionalDescription);
    const CErrorInfo::Descriptions descriptions = GetDescriptions(error);
    add(u"errorClassName", descriptions.errorClass.name);
    add(u"errorClassDesc", descriptions.errorClass.descriptor);
    add(u"errorCodeName", descriptions.errorCode.name);
    add(u"errorCodeDesc", descriptions.errorCode.descriptor);
    return writer.GetXML();
}

}  // namespace

// Lets user interfaces show that the device is being asked, until the end of the scope.
class CFFCommunicationService::CCommunicating {
public:
    explicit CCommunicating(CFFCommunicationService& service) : m_service(service) {
        m_service.SetIsCommunicating(true);
    }
    ~CCommunicating() { m_service.SetIsCommunicating(false); }
    CCommunicating(const CCommunicating&) = delete;
    CCommunicating& operator=(const CCommunicating&) = delete;

private:
    CFFCommunicationService& m_service;
};

CFFCommunicationService::CFFCommunicationService(ICommonServices& services, IParameters& parameters,
                                                 IDTMNotification& notification,
                                                 IUINotification& userInterfaces, IDTMStatus& status,
                                                 CFFH1AccessSynchron& access)
    : CCommunicationService(services, parameters, notification, userInterfaces),
      m_status(status),
      m_access(access) {
    SetCommandAssembler(
        std::make_unique<CCommandAssembler>(parameters, std::make_unique<CFFCommandDataAssembler>(parameters),
                                            std::make_unique<CFFCommandDataDisassembler>(parameters)));
}

void CFFCommunicationService::ExecuteReadCommand(const CCommandIdentifier& identifier) {
    const CLocation here("CFFCommunicationService::ExecuteReadCommand");
    const CFFCommand& command = RequireCommand(identifier, COMMAND_READ);
    ExecutePossiblePreReadActions(command);
    const CCommunicating communicating(*this);
    const CFmsObject object{command.GetTarget(), command.GetIndex(), command.GetSubindex()};
    std::optional<CErrorInfo> refusal;
    bool hasAnswered = false;
    const CBaseException error = CatchFailure(here, [&] {
        // What a write of another thread changes must not be overwritten by an older answer.
        const CAutoFFH1AccessRelease owner(here, m_access);
        const auto answer = m_access.FMSRead(object);
        hasAnswered = true;
        if (answer)
            StoreResponse(identifier, answer->bytes);
        else
            refusal = answer.GetRefusal().errorInfo;
    });
    if (refusal || error.IsSet()) {
        if (refusal)
            ReportRefusal(*refusal, identifier, command, object);
        else
            LogException(error);
        m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Error reading from device.",
                                              FormatObject(u"reading from", object));
        // An answer that makes no sense is one, too: some devices close the connection for one object only.
        if (!hasAnswered && error.GetCode() != ERROR_UNEXPECTED_RESPONSE) {
            CountFailedRead();
            throw CBaseException(here, ERROR_NO_RESPONSE_AVAILABLE);
        }
        m_failedReads = 0;
        throw CBaseException(here, ERROR_DEVICE_MODEL);
    }
    m_failedReads = 0;
    ExecutePostReadActions(command);
}

void CFFCommunicationService::ExecuteWriteCommand(const CCommandIdentifier& identifier) {
    const CFFCommand& command = RequireCommand(identifier, COMMAND_WRITE);
    ExecutePreWriteActions(command);
    Write(identifier, command, command.GetSubindex(), [&](const CFmsObject& object) {
        const _bstr_t bytes = GetCommandAssembler().AssembleRequest(identifier);
        auto answer = m_access.FMSWrite(object, bytes);
        if (answer)
            StoreRequest(identifier, bytes);
        return answer;
    });
    ExecutePostWriteActions(command);
}

void CFFCommunicationService::WriteArrayElement(const CCommandIdentifier& identifier, std::uint16_t element,
                                                const _bstr_t& bytes, const std::function<void()>& store) {
    const CFFCommand& command = RequireCommand(identifier, COMMAND_WRITE);
    constexpr std::uint16_t LAST_ELEMENT = 254;
    if (element > LAST_ELEMENT || command.GetSubindex() != 0)
        ReportBadCommand("CFFCommunicationService::WriteArrayElement",
                         u"Element " + CConversions::to_string(element) + u" of " + command.GetName());
    KeepTrue(identifier, COMMAND_WRITE, [&] {
        Write(identifier, command, static_cast<std::uint8_t>(element + 1), [&](const CFmsObject& object) {
            auto answer = m_access.FMSWrite(object, bytes);
            if (answer)
                store();
            return answer;
        });
    });
}

void CFFCommunicationService::Write(const CCommandIdentifier& identifier, const CFFCommand& command,
                                    std::uint8_t subindex, const WriteRequest& request) {
    const CLocation here("CFFCommunicationService::ExecuteWriteCommand");
    const CCommunicating communicating(*this);
    const CFmsObject object{command.GetTarget(), command.GetIndex(), subindex};
    std::optional<CErrorInfo> refusal;
    const CBaseException error = CatchFailure(here, [&] {
        const CAutoFFH1AccessRelease owner(here, m_access);
        const auto answer = request(object);
        if (!answer)
            refusal = answer.GetRefusal().errorInfo;
    });
    if (error.IsSet()) {
        m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Error writing to device.",
                                              FormatObject(u"writing to", object));
        SignalSyncronizerCommunicationError(error);
    }
    if (refusal) {
        ReportRefusal(*refusal, identifier, command, object);
        throw CBaseException(here, ERROR_DEVICE_MODEL);
    }
    m_status.SetIsModifiedInDevice(true);
    m_status.SetDataSetState(DataSetState::ValidModified);  // until a whole transfer has succeeded
}

void CFFCommunicationService::ExecuteCommand(const CCommandIdentifier& identifier) {
    const auto* const command =
        dynamic_cast<const CFFCommand*>(GetCommandAssembler().GetCommand(identifier.command));
    Execute(identifier, command != nullptr ? command->GetKind() : COMMAND_READ);
}

const CFFCommand& CFFCommunicationService::RequireCommand(const CCommandIdentifier& identifier,
                                                          CommandKind kind) {
    const auto* const command =
        dynamic_cast<const CFFCommand*>(GetCommandAssembler().GetCommand(identifier.command));
    if (command == nullptr || command->GetKind() != kind ||
        command->GetTransaction(identifier.transaction) == nullptr)
        ReportBadCommand("CFFCommunicationService::RequireCommand",
                         (kind == COMMAND_READ ? u"No read command " : u"No write command ") +
                             CConversions::to_string(identifier.command));
    return *command;
}

void CFFCommunicationService::ReportBadCommand(const CLocation& here, const _bstr_t& details) {
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Unknown command", details);
    throw CBaseException(here, ERROR_DEVICE_MODEL, details);
}

void CFFCommunicationService::ReportRefusal(const CErrorInfo& error, const CCommandIdentifier& identifier,
                                            const CFFCommand& command, const CFmsObject& object) {
    const _bstr_t message = FormatReason(error, command.GetKind(), object) + u" (" +
                            GetLabels(*command.GetTransaction(identifier.transaction)) + u")";
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, message);
    if (!RecordRefusal(message))
        return;
    m_notification.SignalError(message);
    m_userInterfaces.NotifyAll(UI_EVENT_FF_REQUEST_FAILED,
                               BuildErrorDocument(error, command.GetKind(), object));
}

_bstr_t CFFCommunicationService::GetLabels(const CTransaction& transaction) {
    IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
    _bstr_t labels;
    // One of the two is empty.
    for (const auto* items : {&transaction.requestItems, &transaction.responseItems}) {
        for (const CTransactionItem& item : *items) {
            const CParameterBase* const parameter =
                item.kind == ITEM_PARAMETER ? memory.FindParameter(item.parameterId) : nullptr;
            if (parameter != nullptr)
                labels += (labels.empty() ? u"" : u", ") + Translate(parameter->GetLabel());
        }
    }
    return labels;
}

void CFFCommunicationService::CountFailedRead() {
    constexpr int MAX_FAILED_READS = 2;
    if (++m_failedReads < MAX_FAILED_READS)
        return;
    m_failedReads = 0;
    m_access.Abort(true);
}

std::vector<std::uint8_t> CFFCommunicationService::FMSReadFromMIB(std::uint16_t index,
                                                                  std::uint8_t subindex) {
    const CLocation here("CFFCommunicationService::FMSReadFromMIB");
    const CCommunicating communicating(*this);
    const CFmsObject object{MANAGEMENT_VFD, index, subindex};
    const CFmsAnswer<CFmsReadResponse> answer = AskManagement(here, [&] {
        const auto failed = [this](const CBaseException&) { CountFailedRead(); };
        return WithReport(here, failed, [&] { return m_access.FMSRead(object); });
    });
    m_failedReads = 0;
    if (answer)
        return CConversions::to_byte_array(answer->bytes);
    m_notification.SignalError(FormatReason(answer.GetRefusal().errorInfo, COMMAND_READ, object));
    return {};
}

CFmsGetOdResponse CFFCommunicationService::FMSGetOd(const CFmsGetOdRequest& request) {
    const CLocation here("CFFCommunicationService::FMSGetOd");
    const CFmsAnswer<CFmsGetOdResponse> answer =
        AskManagement(here, [&] { return m_access.FMSGetOd(request); });
    if (answer)
        return *answer;
    const CFmsObject object{request.vfdTag, request.index};
    m_notification.SignalError(FormatReason(answer.GetRefusal().errorInfo, COMMAND_READ, object));
    return {};
}

template <class Request>
std::invoke_result_t<Request> CFFCommunicationService::AskManagement(const CLocation& here, Request request) {
    std::optional<std::invoke_result_t<Request>> answer;
    const CBaseException error = CatchFailure(here, [&] { answer = request(); });
    if (answer)
        return *answer;
    ReportCommunicationError(error);
    throw CBaseException(here, ERROR_DEVICE_MODEL, u"Error during communication with synchronizer!");
}

CSmAnswer<CSmIdentifyResponse> CFFCommunicationService::SMIdentify() {
    return AskManagement("CFFCommunicationService::SMIdentify", [&] { return m_access.SMIdentify(); });
}

CSmAnswer<CSmReplyPhysicalDevice> CFFCommunicationService::SMFindTag(const CSmQueryPhysicalDevice& query) {
    return AskManagement("CFFCommunicationService::SMFindTag", [&] { return m_access.SMFindTag(query); });
}

CSmAnswer<CSmReplyVFD> CFFCommunicationService::SMFindTag(const CSmQueryVFD& query) {
    return AskManagement("CFFCommunicationService::SMFindTag", [&] { return m_access.SMFindTag(query); });
}

CSmAnswer<CSmReplyFB> CFFCommunicationService::SMFindTag(const CSmQueryFB& query) {
    return AskManagement("CFFCommunicationService::SMFindTag", [&] { return m_access.SMFindTag(query); });
}

CFmsAnswer<CFmsStatusResponse> CFFCommunicationService::FMSStatus(const _bstr_t& vfdTag) {
    return AskManagement("CFFCommunicationService::FMSStatus", [&] { return m_access.FMSStatus(vfdTag); });
}

CFmsAnswer<CFmsIdentifyResponse> CFFCommunicationService::FMSIdentify(const _bstr_t& vfdTag) {
    return AskManagement("CFFCommunicationService::FMSIdentify",
                         [&] { return m_access.FMSIdentify(vfdTag); });
}

void CFFCommunicationService::SMIdentifyRaw() {
    ShowResponse(UI_EVENT_OBJECT_DICTIONARY_OR_SM_IDENTIFY, m_access.SMIdentifyRaw());
}

void CFFCommunicationService::SMFindTagRaw(const CSmQuery& query) {
    ShowResponse(UI_EVENT_SM_FIND_TAG, m_access.SMFindTagRaw(query));
}

void CFFCommunicationService::FMSStatusRaw(const _bstr_t& vfdTag) {
    ShowResponse(UI_EVENT_FMS_STATUS, m_access.FMSStatusRaw(vfdTag));
}

void CFFCommunicationService::FMSIdentifyRaw(const _bstr_t& vfdTag) {
    ShowResponse(UI_EVENT_FMS_IDENTIFY, m_access.FMSIdentifyRaw(vfdTag));
}

void CFFCommunicationService::FMSGetOdRaw(const CFmsGetOdRequest& request) {
    ShowResponse(UI_EVENT_OBJECT_DICTIONARY_OR_SM_IDENTIFY, m_access.FMSGetOdRaw(request));
}

void CFFCommunicationService::ShowResponse(UIEvent event, const _bstr_t& response) {
    if (response.empty()) {
        m_notification.SignalError(Translate(u"DEVICE_COMMUNICATION_ERROR"));
        throw CBaseException(CLocation("CFFCommunicationService::ShowResponse"), ERROR_NO_RESPONSE_AVAILABLE);
    }
    m_userInterfaces.NotifyAll(event, response);
}
