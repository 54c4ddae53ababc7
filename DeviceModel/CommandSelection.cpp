#include "DeviceModel/CommandSelection.h"

#include "DeviceModel/CommonServices.h"
#include "foundation/Exception.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Logger.h"
#include "foundation/TextFormat.h"

const CCommandIdentifier* CCommandSelector::Find(std::uint32_t parameterId, CommandKind kind) const {
    const auto found = m_commands.find({parameterId, kind});
    if (found != m_commands.end())
        return &found->second;
    return m_common != nullptr ? m_common->Find(parameterId, kind) : nullptr;
}

CCommandIdentifier CCommandSelector::GetCommandIdentifierForParameter(std::uint32_t parameterId,
                                                                      CommandKind kind) const {
    if (const CCommandIdentifier* const found = Find(parameterId, kind))
        return *found;
    const bool isRead = kind == COMMAND_READ;
    const _bstr_t message =
        isRead ? u"No command to read parameter with ID %d" : u"No command to write parameter with ID %d";
    GetLogger().Log(LOG_LEVEL_ERROR, DEVICE_MODEL_LOG_CONTEXT, {}, FormatText(message, {parameterId}), {});
    throw CBaseException(
        CLocation("CCommandSelector::GetCommandIdentifierForParameter"),
        Translate(isRead ? u"COMMAND_SELECTOR_NO_COMMAND_READ" : u"COMMAND_SELECTOR_NO_COMMAND_WRITE"),
        _bstr_t());
}
