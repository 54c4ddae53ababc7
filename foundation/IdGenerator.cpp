#include "foundation/IdGenerator.h"

#include <algorithm>
#include <atomic>
#include <limits>
#include <random>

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

_bstr_t CIdGenerator::NewGuidString() {
    constexpr std::size_t groupEnds[] = {8, 13, 18, 23};
    std::u16string text;
    std::random_device source;
    while (text.size() < 36) {
        for (std::uint32_t bits = source(), digits = 0; digits < 8 && text.size() < 36;
             ++digits, bits >>= 4) {
            if (std::ranges::find(groupEnds, text.size()) != std::end(groupEnds))
                text += u'-';
            text += u"0123456789abcdef"[bits & 0xF];
        }
    }
    text[14] = u'4';                   // made of random numbers
    text[19] = u"89ab"[text[19] & 3];  // by the common rules
    return text;
}
