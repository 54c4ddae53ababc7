#include "foundation/IdGenerator.h"

#include <atomic>
#include <limits>

#include "foundation/Exception.h"
#include "foundation/Logger.h"

namespace {

std::atomic<std::uint32_t> counter = 1;

}  // namespace

std::uint32_t CIdGenerator::GetId() {
    constexpr std::uint32_t last = std::numeric_limits<std::uint32_t>::max();
    std::uint32_t current = counter;
    std::uint32_t next;
    do
        next = current == last ? 1 : current + 1;
    while (!counter.compare_exchange_weak(current, next));
    if (current == last)
        GetLogger().Log(LOG_LEVEL_WARNING, {}, CLocation("CIdGenerator::GetId"), u"Id overflow -> 0", {});
    return next;
}
