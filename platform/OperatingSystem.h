// What the system reports about itself, and its debugger output.
#pragma once

#include <functional>

#include "platform/BStr.h"

inline constexpr DWORD VER_PLATFORM_WIN32_NT = 2;
inline constexpr WORD VER_NT_WORKSTATION = 1;
inline constexpr WORD VER_SUITE_PERSONAL = 0x0200;
inline constexpr WORD PROCESSOR_ARCHITECTURE_INTEL = 0;
inline constexpr WORD PROCESSOR_ARCHITECTURE_AMD64 = 9;

struct OperatingSystemVersion {
    bool isKnown = true;  // false when the system does not tell
    DWORD platformId = VER_PLATFORM_WIN32_NT;
    DWORD majorVersion = 6;
    DWORD minorVersion = 1;
    DWORD buildNumber = 7601;
    _bstr_t servicePack = u"Service Pack 1";
    WORD suiteMask = 0;
    WORD productType = VER_NT_WORKSTATION;
    DWORD edition = 4;  // as GetProductInfo answers it
    bool isServerR2 = false;
    WORD processorArchitecture = PROCESSOR_ARCHITECTURE_AMD64;
};

OperatingSystemVersion GetOperatingSystemVersion();
// Lets the process run as on another system.
void SetOperatingSystemVersion(const OperatingSystemVersion& version);

void OutputDebugStringW(const _bstr_t& text);
// Takes the debugger output in place of the error stream; an empty receiver gives it back.
void SetDebugOutputReceiver(std::function<void(const _bstr_t&)> receiver);
