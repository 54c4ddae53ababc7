#include "platform/IgnoreCase.h"

#include <wctype.h>

#include <algorithm>
#include <clocale>

char16_t ToLowerCase(char16_t character) {
    if (character < 0x80)
        return character >= u'A' && character <= u'Z' ? static_cast<char16_t>(character + 32) : character;
    // The answer must not depend on the locale that the host program has chosen. Never freed: others still
    // compare names while the process ends.
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    if (unicode == nullptr)
        return character;
    const wint_t lower = towlower_l(character, unicode);
    return lower < 0x10000 ? static_cast<char16_t>(lower) : character;
}

std::u16string ToLowerCase(std::u16string_view text) {
    std::u16string result(text);
    std::ranges::transform(result, result.begin(), [](char16_t c) { return ToLowerCase(c); });
    return result;
}

bool EqualIgnoreCase(std::u16string_view a, std::u16string_view b) {
    return std::ranges::equal(a, b, [](char16_t x, char16_t y) { return ToLowerCase(x) == ToLowerCase(y); });
}
