#include "DeviceModel/SynchroniseService.h"

#include <algorithm>

#include "DeviceModel/IParameters.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "DeviceModel/TransferService.h"
#include "fdt/UserDialog.h"
#include "foundation/LanguageSupport.h"

struct CSynchroniseService::Question {
    DataSetKind source;
    DataSetKind target;
    const CTransferService& transfer;
    const OLECHAR* titleKey;
    const OLECHAR* textKey;
    SynchronizeDirection direction;
};

void CSynchroniseService::AskOfflineSynchronization() {
    Ask({DATA_SET_OFFLINE, DATA_SET_ONLINE, m_download, u"OFFLINEUI_MSGBOX_TITLE",
         u"OFFLINEUI_ASK_SYNCHRONIZATION", SYNCHRONIZE_TO_DEVICE});
}

void CSynchroniseService::AskOnlineSynchronization() {
    Ask({DATA_SET_ONLINE, DATA_SET_OFFLINE, m_upload, u"ONLINEUI_MSGBOX_TITLE",
         u"ONLINEUI_ASK_SYNCHRONIZATION", SYNCHRONIZE_FROM_DEVICE});
}

void CSynchroniseService::Ask(const Question& question) {
    IVirtualMemory& source = m_parameters.GetVirtualMemory(question.source);
    const auto matters = [&](std::uint32_t id) {
        if (!question.transfer.ContainsParameter(id))
            return false;
        const CPrimitiveParameter& parameter = source.GetPrimitiveParameter(id);
        return parameter.IsDeviceParameter() && !parameter.IsRefreshing();
    };
    IVirtualMemory& target = m_parameters.GetVirtualMemory(question.target);
    if (std::ranges::none_of(source.GetDifferingParameters(target), matters))
        return;
    CUserDialog dialog(m_containerServices);
    const std::int32_t answer = dialog.ShowDialog(MESSAGE_QUESTION, Translate(question.titleKey),
                                                  Translate(question.textKey), BUTTONS_YES_NO, DEFAULT_NO);
    if (answer == PRESSED_YES && m_callback != nullptr)
        m_callback->Synchronize(question.direction);
}
