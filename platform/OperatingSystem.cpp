#include "platform/OperatingSystem.h"

#include <iostream>
#include <mutex>

namespace {

std::mutex guard;
OperatingSystemVersion currentVersion;
std::function<void(const _bstr_t&)> debugOutputReceiver;

}  // namespace

OperatingSystemVersion GetOperatingSystemVersion() {
    const std::lock_guard lock(guard);
    return currentVersion;
}

void SetOperatingSystemVersion(const OperatingSystemVersion& version) {
    const std::lock_guard lock(guard);
    currentVersion = version;
}

void OutputDebugStringW(const _bstr_t& text) {
    const std::lock_guard lock(guard);
    if (debugOutputReceiver) {
        debugOutputReceiver(text);
    } else {
        std::cerr << text;
    }
}

void SetDebugOutputReceiver(std::function<void(const _bstr_t&)> receiver) {
    const std::lock_guard lock(guard);
    debugOutputReceiver = std::move(receiver);
}
