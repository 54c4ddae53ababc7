#include "DeviceModel/CommandSelection.h"

#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"
#include "foundation/TextFormat.h"

void CCommandSelector::RegisterCommand(std::uint32_t parameterId, const CCommandIdentifier& identifier,
                                       CommandKind kind) {
    Candidates& candidates = kind == COMMAND_READ ? m_readCommands : m_writeCommands;
    candidates[parameterId].push_back(identifier);
}

CCommandIdentifier CCommandSelector::GetCommandIdentifierForParameter(std::uint32_t parameterId,
                                                                      CommandKind kind) const {
    const bool isRead = kind == COMMAND_READ;
    const Candidates& candidates = isRead ? m_readCommands : m_writeCommands;
    const auto found = candidates.find(parameterId);
    if (found != candidates.end())
        return found->second.front();

    const _bstr_t message =
        isRead ? u"No command to read parameter with ID %d" : u"No command to write parameter with ID %d";
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, FormatText(message, {parameterId}));
    throw CBaseException(
        CLocation("CCommandSelector::GetCommandIdentifierForParameter"),
        Translate(isRead ? u"COMMAND_SELECTOR_NO_COMMAND_READ" : u"COMMAND_SELECTOR_NO_COMMAND_WRITE"),
        _bstr_t());
}
