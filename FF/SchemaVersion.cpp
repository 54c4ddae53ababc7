/*
 * Turns the text of a version into four numbers that can be compared. Split cuts it at the points,
 * Parse brings the short form with one point into the long one, and LogFailure turns a refusal
 * into the empty version.
 */
#include "FF/SchemaVersion.h"

#include <algorithm>

#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"

namespace {

constexpr std::size_t NUMBERS = 4;

[[noreturn]] void Refuse(const _bstr_t& text) {
    throw CBaseException(CLocation("SchemaVersion::Parse"), ERROR_SCHEMA_VERSION, text);
}

std::vector<_bstr_t> Split(const _bstr_t& text) {
    std::vector<_bstr_t> parts;
    std::u16string_view rest = text;
    for (std::size_t point = rest.find(u'.'); point != rest.npos; point = rest.find(u'.')) {
        parts.emplace_back(rest.substr(0, point));
        rest.remove_prefix(point + 1);
    }
    parts.emplace_back(rest);
    return parts;
}

}  // namespace

SchemaVersion SchemaVersion::Parse(const _bstr_t& text) {
    return LogFailure(CLocation("SchemaVersion::Parse"), {}, SchemaVersion{}, [&] {
        std::vector<_bstr_t> parts = Split(text);
        if (parts.size() < 2 || parts.size() > NUMBERS)
            Refuse(text);
        // "1.21" is split into "1" and "21" and becomes 1, 2, 1. At most three digits are used, so
        // "1.2345" gives 1.2.3.4.
        if (parts.size() == 2) {
            // Behind a single point every digit is a number.
            const std::u16string digits = parts.back().str().substr(0, NUMBERS - 1);
            parts.pop_back();
            for (const OLECHAR digit : digits)
                parts.emplace_back(std::u16string_view(&digit, 1));
        }
        // Starts with zeros, which remain for the numbers that the text lacks.
        std::int32_t numbers[NUMBERS]{};
        std::ranges::transform(
            parts, numbers, [](const _bstr_t& part) { return std::int32_t{CConversions::to_ushort(part)}; });
        return SchemaVersion{numbers[0], numbers[1], numbers[2], numbers[3]};
    });
}
