// Makes one memory allocation of the driver fail, wherever it happens; those of the frame and the test never
// do, unless a test wants it.
#pragma once

#include <cstdint>

namespace FailingAllocation {

enum class Whose { Drivers, Anybodys };

// The first allocation at or after this number, counted over the process from now on.
void Set(std::uint64_t number, Whose whose = Whose::Drivers);
std::uint64_t GetCount();
bool HasFailed();

}  // namespace FailingAllocation
