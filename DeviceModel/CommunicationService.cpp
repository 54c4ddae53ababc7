#include "DeviceModel/CommunicationService.h"

#include <algorithm>
#include <set>

#include "DeviceModel/AutoFlag.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

namespace {

// Where the actions of a whole command and a single one report their failures.
struct CActionPlaces {
    const char* command;
    const char* parameter;
};

constexpr CActionPlaces GetPlaces(TransferAction action) {
    switch (action) {
        case ACTION_PRE_READ:
            return {"CCommunicationService::ExecutePossiblePreReadActions",
                    "CCommunicationService::ExecutePreReadAction"};
        case ACTION_PRE_WRITE:
            return {"CCommunicationService::ExecutePreWriteActions",
                    "CCommunicationService::ExecutePreWriteAction"};
        case ACTION_POST_READ:
            return {"CCommunicationService::ExecutePostReadActions",
                    "CCommunicationService::ExecutePostReadAction"};
        case ACTION_POST_WRITE:
            return {"CCommunicationService::ExecutePostWriteActions",
                    "CCommunicationService::ExecutePostWriteAction"};
    }
    return {};
}

// The parameters that a read brings or a write takes along.
std::vector<std::uint32_t> GetParameterIds(const CCommand& command, bool ofResponse) {
    std::vector<std::uint32_t> ids;
    const CTransaction* const transaction = command.GetTransaction(0);
    if (transaction == nullptr)
        return ids;
    for (const CTransactionItem& item : ofResponse ? transaction->responseItems : transaction->requestItems) {
        if (item.kind == ITEM_PARAMETER)
            ids.push_back(item.parameterId);
    }
    return ids;
}

// The read commands for which the calling thread is reading unit parameters. Two commands may name each
// other's units.
class CUnitReading {
public:
    explicit CUnitReading(const CCommand& command)
        : m_command(command), m_ids(GetParameterIds(command, true)), m_outer(s_innermost) {
        s_innermost = this;
    }
    ~CUnitReading() { s_innermost = m_outer; }
    CUnitReading(const CUnitReading&) = delete;
    CUnitReading& operator=(const CUnitReading&) = delete;

    const std::vector<std::uint32_t>& GetIds() const { return m_ids; }
    static bool IsUnderWay(const CCommand& command) {
        return Any([&](const CUnitReading& reading) { return &reading.m_command == &command; });
    }
    static bool WillRead(std::uint32_t id) {
        return Any([&](const CUnitReading& reading) { return std::ranges::count(reading.m_ids, id) != 0; });
    }

private:
    template <class Test>
    static bool Any(Test test) {
        for (const CUnitReading* reading = s_innermost; reading != nullptr; reading = reading->m_outer) {
            if (test(*reading))
                return true;
        }
        return false;
    }

    static thread_local const CUnitReading* s_innermost;

    const CCommand& m_command;
    const std::vector<std::uint32_t> m_ids;
    const CUnitReading* const m_outer;
};

thread_local const CUnitReading* CUnitReading::s_innermost = nullptr;

// Meanwhile another thread may read for a transfer.
thread_local bool s_isReadingAgain = false;

}  // namespace

bool ReadUnlessRefused(ICommunication& communication, std::uint32_t id) {
    const CAutoFlag reading(s_isReadingAgain);
    const CBaseException error = CatchFailure("ReadUnlessRefused", [&] { communication.ReadParameter(id); });
    if (error.IsSet() && error.GetCode() != ERROR_DEVICE_MODEL)
        throw error;
    return !error.IsSet();
}

void CCommunicationService::KeepTrue(const CCommandIdentifier& identifier, CommandKind kind,
                                     const std::function<void()>& access) {
    const IVirtualMemory& online = m_parameters.GetVirtualMemory(DATA_SET_ONLINE);
    const std::uint32_t connection = online.GetConnection();
    const auto forget = [&](const CBaseException& error) {
        const bool isRefusedWrite = kind == COMMAND_WRITE && error.GetCode() == ERROR_DEVICE_MODEL;
        if (!isRefusedWrite)
            m_commandAssembler->ForgetOnlineValues(identifier);
    };
    WithReport("CCommunicationService::KeepTrue", forget, access);
    // The answer was another device's.
    if (online.GetConnection() != connection)
        m_commandAssembler->ForgetOnlineValues(identifier);
}

void CCommunicationService::Execute(const CCommandIdentifier& identifier, CommandKind kind) {
    KeepTrue(identifier, kind, [&] {
        kind == COMMAND_READ ? ExecuteReadCommand(identifier) : ExecuteWriteCommand(identifier);
    });
}

void CCommunicationService::ReadParameter(std::uint32_t id) {
    const CBaseException error = CatchFailure("CCommunicationService::ReadParameter", [&] {
        if (MayRead(id))
            Execute(GetCommandIdentifierForReading(id), COMMAND_READ);
    });
    if (error.IsSet())
        ReportTransferError(id, true, error);
}

std::vector<std::uint32_t> CCommunicationService::SelectReads(std::span<const std::uint32_t> ids) {
    std::vector<std::uint32_t> selected;
    std::set<std::int32_t> commands;
    IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
    const auto select = [&](std::uint32_t id) {
        if (m_commandSelector.HasReadCommand(id) && MayRead(id) &&
            commands.insert(GetCommandIdentifierForReading(id).command).second)
            selected.push_back(id);
    };
    for (const std::uint32_t id : ids) {
        const CParameterBase* const parameter = memory.FindParameter(id);
        if (parameter == nullptr || parameter->GetSources().empty()) {
            select(id);
            continue;
        }
        for (const CPrimitiveParameter* source : parameter->GetSources())
            select(source->GetId());
    }
    return selected;
}

bool CCommunicationService::MayRead(std::uint32_t id) {
    IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
    const bool hasCommand = m_commandSelector.HasReadCommand(id);
    // Some commands are known by an identifier that is no parameter.
    if (hasCommand && !memory.ContainsParameter(id))
        return true;
    const CPrimitiveParameter& parameter = memory.GetPrimitiveParameter(id);
    return hasCommand && parameter.IsVisible() && parameter.IsReadable();
}

void CCommunicationService::WriteParameter(std::uint32_t id, bool readRelated) {
    const CBaseException error = CatchFailure("CCommunicationService::WriteParameter", [&] {
        IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
        if (m_commandSelector.HasWriteCommand(id) && !memory.ContainsParameter(id)) {
            Execute(GetCommandIdentifierForWriting(id), COMMAND_WRITE);
            return;
        }
        const CPrimitiveParameter& parameter = memory.GetPrimitiveParameter(id);
        if (!parameter.IsVisible() || !parameter.IsWritable())
            return;
        Execute(GetCommandIdentifierForWriting(id), COMMAND_WRITE);
        // The device has taken the value, whatever becomes of these; each failed read is reported as one.
        if (readRelated)
            LogFailure("CCommunicationService::WriteParameter", {},
                       [&] { ReadRelatedParameters(parameter); });
    });
    if (error.IsSet())
        ReportTransferError(id, false, error);
}

void CCommunicationService::ReadRelatedParameters(const CPrimitiveParameter& unitParameter) {
    const CAutoFlag flag(m_isReadingRelated);
    std::vector<std::uint32_t> ids;
    for (const CPrimitiveParameter* related : unitParameter.GetRelatedParameters())
        ids.push_back(related->GetId());
    for (const std::uint32_t id : SelectReads(ids))
        ReadParameter(id);
}

void CCommunicationService::ReportTransferError(std::uint32_t id, bool isRead, const CBaseException& error) {
    // Only parameters with a value have a label.
    const auto* const parameter =
        dynamic_cast<CPrimitiveParameter*>(m_parameters.GetCurrentVirtualMemory().FindParameter(id));
    const OLECHAR* const key = isRead ? u"COMMUNICATION_SERVICE_ERROR_READING_PARAM" : u"ERROR_WRITING_PARAM";
    const _bstr_t message = parameter != nullptr
                                ? FormatText(Translate(key), {Translate(parameter->GetLabel())})
                                : FormatText(Translate(u"COMMUNICATION_SERVICE_PARAM_NOT_EXIST"), {id});

    m_services.GetDeviceModelLogger().Log(
        MODEL_LOG_ERROR, isRead ? u"Error reading parameter" : u"Error writing parameter", message);
    const bool isRefusedRead = isRead && error.GetCode() == ERROR_DEVICE_MODEL;
    if (!isRefusedRead || RecordRefusal(message))
        m_notification.SignalError(message);
    throw error;
}

bool CCommunicationService::RecordRefusal(const _bstr_t& message) {
    const std::uint32_t connection = m_parameters.GetVirtualMemory(DATA_SET_ONLINE).GetConnection();
    const std::scoped_lock guard(m_refusalsLock);
    if (std::exchange(m_refusalsConnection, connection) != connection)
        m_refusals.clear();
    return m_refusals.insert(message).second || !s_isReadingAgain;
}

void CCommunicationService::HandleCommunicationRequest(const CCommunicationRequest& request) {
    switch (request.kind) {
        case REQUEST_READ: {
            const CAutoFlag reading(s_isReadingAgain);
            return ReadParameter(request.parameterId);
        }
        case REQUEST_WRITE:
            return WriteParameter(request.parameterId, true);
        default:
            m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Unknown request",
                                                  u"CCommunicationService::HandleCommunicationRequest");
    }
}

void CCommunicationService::ExecutePossiblePreReadActions(const CCommand& command) {
    ExecuteActions(command, ACTION_PRE_READ);
    if (!m_isReadingRelated)
        ReadUnitParameters(command);
}

void CCommunicationService::ReadUnitParameters(const CCommand& command) {
    if (CUnitReading::IsUnderWay(command))
        return;
    const CUnitReading reading(command);
    IVirtualMemory& memory = m_parameters.GetCurrentVirtualMemory();
    std::set<std::uint32_t> unitIds;
    for (const std::uint32_t id : reading.GetIds()) {
        if (const CPrimitiveParameter* unit = memory.GetPrimitiveParameter(id).GetUnitParameter())
            unitIds.insert(unit->GetId());
    }
    for (const std::uint32_t id : unitIds) {
        if (!CUnitReading::WillRead(id))
            ReadParameter(id);
    }
}

void CCommunicationService::ExecuteActions(const CCommand& command, TransferAction action) {
    const bool isRead = action == ACTION_PRE_READ || action == ACTION_POST_READ;
    for (const std::uint32_t id : GetParameterIds(command, isRead)) {
        if (!ExecuteAction(id, action))
            throw CBaseException(CLocation(GetPlaces(action).command), u"Error executing action", _bstr_t());
    }
}

bool CCommunicationService::ExecuteAction(std::uint32_t parameterId, TransferAction action) {
    if (m_operations == nullptr)
        return true;
    CParameterBase* const parameter = m_parameters.GetCurrentVirtualMemory().GetParameter(parameterId);
    const auto* const actions = dynamic_cast<const IParameterAction*>(parameter);
    const std::int32_t methodId = actions != nullptr ? actions->GetTransferActionId(action) : 0;
    if (methodId == 0)
        return true;

    bool isDone = false;
    const CBaseException error = CatchFailure(
        GetPlaces(action).parameter, [&] { isDone = m_operations->StartMethod(methodId, _bstr_t()); });
    if (error.IsSet())
        m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Error executing action", error.GetMessage());
    return isDone;
}

void CCommunicationService::StoreResponse(const CCommandIdentifier& identifier, const _bstr_t& response) {
    const auto store = [&] {
        if (!m_commandAssembler->DisassembleResponse(identifier, response))
            throw CBaseException(CLocation("CCommunicationService::StoreResponse"), ERROR_INVALID_INDEX,
                                 u"Invalid index at CBinaryBuffer::Read");
    };
    store();
    if (m_parameters.GetCurrentVirtualMemory().IsOnline())
        return;
    const CDataSetSelection online(m_parameters, DATA_SET_ONLINE);
    store();
}

void CCommunicationService::StoreRequest(const CCommandIdentifier& identifier, const _bstr_t& request) {
    const CDataSetSelection online(m_parameters, DATA_SET_ONLINE);
    if (!m_commandAssembler->DisassembleRequest(identifier, request))
        throw CBaseException(CLocation("CCommunicationService::StoreRequest"), ERROR_INVALID_INDEX);
}

void CCommunicationService::SetIsCommunicating(bool communicating) noexcept {
    GiveBack("CCommunicationService::SetIsCommunicating", [&] {
        if (m_isCommunicating.exchange(communicating) == communicating)
            return;
        m_userInterfaces.NotifyAll(UI_EVENT_STATUS, communicating ? u"<DTMInfo isCommunicating='1' />"
                                                                  : u"<DTMInfo isCommunicating='0' />");
    });
}

void CCommunicationService::ReportCommunicationError(const CBaseException& error) {
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Error during communication with synchronizer!",
                                          error.Format(u"%s %m %d"));
    m_notification.SignalError(Translate(u"DEVICE_COMMUNICATION_ERROR"));
}

void CCommunicationService::SignalSyncronizerCommunicationError(const CBaseException& error) {
    ReportCommunicationError(error);
    SetIsCommunicating(false);
    throw CBaseException(CLocation("CCommunicationService::SignalSyncronizerCommunicationError"), error);
}
