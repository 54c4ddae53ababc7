#pragma once

#include "platform/BStr.h"

class CIdGenerator {
public:
    // A number that nobody else in the process got before the counter wraps around; never 0.
    static std::uint32_t GetId();
    // 36 lower-case characters without braces, never the same twice.
    static _bstr_t NewGuidString();
};
