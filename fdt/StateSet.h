// Sets of DTM states, for the tables that say when a call is allowed.
#pragma once

#include <cstddef>

#include "fdt/DTMState.h"

namespace StateSets {

using StateSet = std::uint32_t;

template <class... States>
constexpr StateSet Set(States... states) {
    return (0 | ... | (1u << static_cast<int>(states)));
}

constexpr bool Contains(StateSet set, DTMState state) {
    const auto number = static_cast<std::uint32_t>(state);
    return number < 32 && (set >> number & 1) != 0;
}

// The row that belongs to the number, or null for a number that stands for nothing.
template <class Row, std::size_t size, class Number>
constexpr const Row* Find(const Row (&rows)[size], Number number) {
    const auto index = static_cast<std::size_t>(number);
    return index < size ? &rows[index] : nullptr;
}

using enum DTMState;

inline constexpr StateSet notGoingOffline = Set(Online, GoingOnline, CommunicationSet);
inline constexpr StateSet withCommunication = notGoingOffline | Set(GoingOffline);
inline constexpr StateSet sinceConfigured = withCommunication | Set(Configured);
inline constexpr StateSet sinceRunning = sinceConfigured | Set(Running);
inline constexpr StateSet sinceEnabled = sinceRunning | Set(NewEnabled);

}  // namespace StateSets
