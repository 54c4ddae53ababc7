// Makes one memory allocation of the driver fail, wherever it happens; those of the frame and the test never
// do.
#pragma once

#include <cstdint>

namespace FailingAllocation {

// The first allocation of the driver at or after this number, counted over the process from now on.
void Set(std::uint64_t number);
std::uint64_t GetCount();
bool HasFailed();

}  // namespace FailingAllocation
