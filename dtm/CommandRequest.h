// What waits for the DTM's worker.
#pragma once

#include <memory>

#include "fdt/PageRequests.h"
#include "platform/BStr.h"

class CTransfer;

enum class QueuePlace { Front, End };

enum class CommandCode {
    Transfer,
    EditSession,
    Print,
    InvokeMethod,
    ApplyOnlineEdits,
};

// What a request does not need stays as it is.
struct CommandRequest {
    CommandCode code;
    QueuePlace place = QueuePlace::End;
    std::int32_t dataSource = 0;  // as the user control counts
    std::int32_t kind = 0;        // one of EditSessionKind
    _bstr_t text{};               // a parameter, a document, a function call or a method
    _bstr_t secondText{};         // the method's argument
    _bstr_t requestKey{};         // by which a user control can take it back
    std::uint32_t discards = 0;   // of edits, when a write was asked for: see COnlineWriter
    std::shared_ptr<CTransfer> transfer{};
    // Somebody waits for what the worker writes here, see CDeviceWorker::Ask: a document, or "1" when all
    // edits have reached the device.
    std::shared_ptr<_bstr_t> answer{};
    std::shared_ptr<void> announcement{};  // others see the request until this goes
};
