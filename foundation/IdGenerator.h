#pragma once

#include "platform/Types.h"

class CIdGenerator {
public:
    // A number that nobody else in the process got before the counter wraps around; never 0.
    static std::uint32_t GetId();
};
