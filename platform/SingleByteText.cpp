#include "platform/SingleByteText.h"

#include <algorithm>

namespace {

// What the bytes from 0x80 to 0x9F mean in Windows-1252; the others are those of ISO-8859-1.
constexpr char16_t windowsCharacters[] =
    u"\u20AC\u0081\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039\u0152\u008D\u017D\u008F"
    u"\u0090\u2018\u2019\u201C\u201D\u2022\u2013\u2014\u02DC\u2122\u0161\u203A\u0153\u009D\u017E\u0178";

}  // namespace

std::u16string ReadSingleBytes(std::string_view bytes, bool isWindows) {
    std::u16string text(bytes.size(), u'\0');
    std::transform(bytes.begin(), bytes.end(), text.begin(), [&](char c) {
        const auto byte = static_cast<unsigned char>(c);
        return isWindows && byte >= 0x80 && byte < 0xA0 ? windowsCharacters[byte - 0x80] : char16_t{byte};
    });
    return text;
}
