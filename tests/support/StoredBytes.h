// The bytes of a stored data set, written by hand.
#pragma once

#include <cstdint>
#include <string>

// Builds stored data from raw bytes: numbers as four bytes in the machine's order, texts with
// their length in front, and the header from both.
inline std::string Number(std::uint32_t value) {
    return {reinterpret_cast<const char*>(&value), sizeof value};
}

inline std::string Text(std::string_view text) {
    // The length counts bytes, not characters: "Ab" gives 4, then 41 00 62 00.
    std::string bytes = Number(static_cast<std::uint32_t>(2 * text.size()));
    for (const char character : text)
        bytes += {character, '\0'};
    return bytes;
}

inline std::string DataSetHeader(std::uint32_t version, std::uint32_t objects) {
    return Text("786733B6-1A38-4008-8279-35199C31106C") + Number(version) + Number(objects);
}
