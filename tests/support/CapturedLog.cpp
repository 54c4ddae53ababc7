/*
 * Switches the logger to level 5 and collects its debug output under a lock until the object is
 * destroyed.
 */
#include "tests/support/CapturedLog.h"

#include "foundation/Logger.h"
#include "platform/OperatingSystem.h"

CapturedLog::CapturedLog() {
    GetLogger().Initialize(u"<Configuration logLevel='5'/>");
    SetDebugOutputReceiver([this](const _bstr_t& text) {
        const std::string record = text.ToUtf8();
        const std::lock_guard lock(m_guard);
        // Cuts behind the bracket that closes the thread: "[TID=7] text" becomes "text".
        m_records.push_back(record.substr(record.find("] ", record.find("[TID=")) + 2));
    });
}

CapturedLog::~CapturedLog() {
    // The receiver holds this object and must go before it does.
    SetDebugOutputReceiver({});
}

std::vector<std::string> CapturedLog::Records() const {
    const std::lock_guard lock(m_guard);
    return m_records;
}
