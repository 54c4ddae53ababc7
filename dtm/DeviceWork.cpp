// What the worker does with a request. Failures reach the queue, which logs them.
#include <algorithm>

#include "dtm/DTMCoreImpl.h"

struct CDTMCoreImpl::Command {
    CommandCode code;
    void (CDTMCoreImpl::*execute)(CommandRequest& request);
};

void CDTMCoreImpl::ExecuteCommand(CommandRequest& request) {
    static constexpr Command commands[] = {
        {CommandCode::Transfer, &CDTMCoreImpl::ExecuteTransfer},
        {CommandCode::EditSession, &CDTMCoreImpl::ExecuteEditSession},
        {CommandCode::Print, &CDTMCoreImpl::ExecutePrint},
        {CommandCode::InvokeMethod, &CDTMCoreImpl::ExecuteMethod},
        {CommandCode::ApplyOnlineEdits, &CDTMCoreImpl::ExecuteApplyOnlineEdits},
    };
    const auto command = std::ranges::find(commands, request.code, &Command::code);
    if (command != std::end(commands))
        (this->*command->execute)(request);
}
