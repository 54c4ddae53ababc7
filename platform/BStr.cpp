/*
 * Allocates BSTRs as one block with the byte count in front, and converts texts between UTF-16 and
 * UTF-8. Both conversions alternate between copying a run of ASCII and handling a single other
 * character, until the text is used up. Malformed input does not stop them but turns into U+FFFD.
 * SysStringLen and SysFreeString step back over the prefix, so they take only null or pointers
 * that the allocating functions returned.
 */
#include "platform/BStr.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <ostream>

namespace {

// The length in bytes stands in front of the characters.
using LengthPrefix = std::uint32_t;

void AppendUtf8(std::string& result, char32_t character) {
    if (character < 0x80) {
        result += static_cast<char>(character);
        return;
    }
    const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
    constexpr unsigned char leading[] = {0, 0xC0, 0xE0, 0xF0};
    // U+20AC has two following bytes: 0xE0 | 2 gives E2, then the lower bits in groups of six give
    // 82 and AC.
    result += static_cast<char>(leading[following] | character >> (6 * following));
    for (int i = following - 1; i >= 0; --i)
        result += static_cast<char>(0x80 | (character >> (6 * i) & 0x3F));
}

// Takes one character off the front; anything that is not UTF-8 reads as U+FFFD.
char32_t TakeUtf8(std::string_view& text) {
    constexpr char32_t replacement = 0xFFFD;
    const auto first = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    if (first < 0x80)
        return first;
    const std::size_t following = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    // Bytes below C2 are either following bytes or could only start an overlong form; those above
    // F4 would lead past U+10FFFF.
    if (first < 0xC2 || first > 0xF4 || text.size() < following)
        return replacement;
    // Keeps the data bits of the first byte: the mask is 0x1F, 0x0F or 0x07 for one, two or three
    // following bytes.
    char32_t character = first & (0x3F >> following);
    for (std::size_t i = 0; i < following; ++i) {
        const auto next = static_cast<unsigned char>(text[i]);
        if ((next & 0xC0) != 0x80)
            return replacement;
        character = character << 6 | (next & 0x3F);
    }
    // Refuses characters written with more bytes than they need, such as E0 80 80 for zero.
    constexpr char32_t smallest[] = {0, 0x80, 0x800, 0x10000};
    const bool isSurrogate = character >= 0xD800 && character < 0xE000;
    if (character < smallest[following] || character > 0x10FFFF || isSurrogate)
        return replacement;
    // The following bytes go only after every check has passed. In E2 82 41 the first two bytes
    // each read as U+FFFD, and the A survives.
    text.remove_prefix(following);
    return character;
}

// Takes the ASCII characters off the front; most texts have no others.
template <class Result, class Text>
void MoveAscii(Result& result, Text& text) {
    // The mask also catches a char that is negative, since it is widened with its sign before the
    // test.
    const auto end =
        std::find_if(text.begin(), text.end(), [](auto character) { return (character & ~0x7F) != 0; });
    result.append(text.begin(), end);
    text.remove_prefix(static_cast<std::size_t>(end - text.begin()));
}

}  // namespace

BSTR SysAllocStringLen(const OLECHAR* text, UINT length) {
    // Multiplied as std::size_t, but the prefix holds 32 bits, so the byte count has to fit in
    // those.
    const std::size_t bytes = std::size_t{length} * sizeof(OLECHAR);
    // Alignment of the characters is that of the prefix, so one allocation serves both.
    auto* memory = static_cast<std::byte*>(::operator new(sizeof(LengthPrefix) + bytes + sizeof(OLECHAR)));
    const auto prefix = static_cast<LengthPrefix>(bytes);
    std::memcpy(memory, &prefix, sizeof prefix);
    std::byte* characters = memory + sizeof prefix;
    // Without a text the characters stay uninitialized, for the caller to fill in.
    if (text != nullptr)
        std::memcpy(characters, text, bytes);
    std::memset(characters + bytes, 0, sizeof(OLECHAR));
    return reinterpret_cast<BSTR>(characters);
}

// Ends at the first NUL; texts with NULs inside need SysAllocStringLen.
BSTR SysAllocString(const OLECHAR* text) {
    if (text == nullptr)
        return nullptr;
    return SysAllocStringLen(text, static_cast<UINT>(std::u16string_view(text).size()));
}

UINT SysStringLen(BSTR text) {
    if (text == nullptr)
        return 0;
    LengthPrefix bytes = 0;
    std::memcpy(&bytes, reinterpret_cast<const std::byte*>(text) - sizeof bytes, sizeof bytes);
    return bytes / static_cast<UINT>(sizeof(OLECHAR));
}

void SysFreeString(BSTR text) {
    if (text != nullptr)
        ::operator delete(reinterpret_cast<std::byte*>(text) - sizeof(LengthPrefix));
}

_bstr_t _bstr_t::Adopt(BSTR text) {
    // Copies before it frees, so the BSTR must not be used after the call.
    _bstr_t result = FromBSTR(text);
    SysFreeString(text);
    return result;
}

_bstr_t _bstr_t::FromUtf8(std::string_view text) {
    std::u16string result;
    // Enough for any input, as UTF-8 never has fewer bytes than the result has UTF-16 units.
    result.reserve(text.size());
    for (MoveAscii(result, text); !text.empty(); MoveAscii(result, text)) {
        const char32_t character = TakeUtf8(text);
        if (character < 0x10000) {
            result += static_cast<OLECHAR>(character);
        } else {
            // Splits into a surrogate pair: U+1F600 leaves 0xF600, whose upper bits give D83D and
            // whose lower ten give DE00.
            result += static_cast<OLECHAR>(0xD800 + ((character - 0x10000) >> 10));
            result += static_cast<OLECHAR>(0xDC00 + ((character - 0x10000) & 0x3FF));
        }
    }
    return result;
}

std::string _bstr_t::ToUtf8() const {
    std::string result;
    result.reserve(m_text.size());
    std::u16string_view text = m_text;
    for (MoveAscii(result, text); !text.empty(); MoveAscii(result, text)) {
        char32_t character = text.front();
        text.remove_prefix(1);
        if ((character & 0xFC00) == 0xD800 && !text.empty() && (text.front() & 0xFC00) == 0xDC00) {
            character = 0x10000 + ((character & 0x3FF) << 10) + (text.front() & 0x3FF);
            text.remove_prefix(1);
        } else if (character >= 0xD800 && character < 0xE000) {
            character = 0xFFFD;
        }
        AppendUtf8(result, character);
    }
    return result;
}

std::ostream& operator<<(std::ostream& stream, const _bstr_t& text) {
    return stream << text.ToUtf8();
}
