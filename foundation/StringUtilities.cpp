/*
 * Tests and rewrites UTF-16 texts, handing back new ones and leaving the arguments as they are,
 * and moves texts to and from COM streams. WriteToStream and ReadFromStream mirror each other: a
 * 32-bit byte count, then the units. Both pass each result through the same check, which throws a
 * CTextException carrying the HRESULT.
 */
#include "foundation/StringUtilities.h"

#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "platform/IgnoreCase.h"
#include "platform/Stream.h"

namespace {

constexpr std::u16string_view spaces = u"\t\n\r ";

// Anything but S_OK is thrown, so success codes such as S_FALSE count as failures too.
void CheckStream(HRESULT result, const OLECHAR* failure) {
    if (result != S_OK)
        throw CTextException(failure + CConversions::to_string(result));
}

void CheckWritten(HRESULT result) {
    CheckStream(result, u"CStringUtilities::WriteToStream: Failed writing to stream. HRESULT=");
}

void CheckRead(HRESULT result) {
    CheckStream(result, u"CStringUtilities::ReadFromStream: Failed reading from stream. HRESULT=");
}

}  // namespace

bool CStringUtilities::IsEqual(const _bstr_t& a, const _bstr_t& b, bool ignoreCase) {
    return ignoreCase ? EqualIgnoreCase(a, b) : a == b;
}

_bstr_t CStringUtilities::ToLower(const _bstr_t& text) {
    return ToLowerCase(text);
}

_bstr_t CStringUtilities::TrimLeft(const _bstr_t& text) {
    const std::size_t start = text.str().find_first_not_of(spaces);
    // A text of nothing but spaces gives npos, with which substr would throw, so it is answered
    // with an empty text.
    return start != _bstr_t::npos ? _bstr_t(text.str().substr(start)) : _bstr_t();
}

_bstr_t CStringUtilities::TrimRight(const _bstr_t& text) {
    // If all are spaces, npos + 1 wraps to 0 and nothing is left. For "ab \n" the last kept index
    // is 1, so 2 units stay.
    return text.str().substr(0, text.str().find_last_not_of(spaces) + 1);
}

_bstr_t CStringUtilities::Trim(const _bstr_t& text) {
    return TrimLeft(TrimRight(text));
}

_bstr_t CStringUtilities::ReplaceFirst(const _bstr_t& text, const _bstr_t& search,
                                       const _bstr_t& replacement) {
    const std::size_t position = text.str().find(search.str());
    if (position == _bstr_t::npos)
        return text;
    std::u16string result = text.str();
    // An empty search text is found at position 0, so the replacement then lands in front of the
    // text.
    return result.replace(position, search.length(), replacement.str());
}

bool CStringUtilities::Contains(const _bstr_t& text, const _bstr_t& part) {
    return text.str().find(part.str()) != _bstr_t::npos;
}

bool CStringUtilities::StartsWith(const _bstr_t& text, const _bstr_t& prefix) {
    return text.str().starts_with(prefix.str());
}

bool CStringUtilities::EndsWith(const _bstr_t& text, const _bstr_t& suffix) {
    return text.str().ends_with(suffix.str());
}

// The separators are a set of single characters, not one sequence: with "/:" the text "a/b:c"
// gives "c".
_bstr_t CStringUtilities::GetTextAfterLast(const _bstr_t& text, const _bstr_t& separators) {
    // Without a separator the position is npos, which wraps to the start.
    return text.str().substr(text.str().find_last_of(separators.str()) + 1);
}

_bstr_t CStringUtilities::GetTextBeforeFirst(const _bstr_t& text, const _bstr_t& separators) {
    return text.str().substr(0, text.str().find_first_of(separators.str()));
}

void CStringUtilities::WriteToStream(const _bstr_t& text, IStream* stream) {
    if (stream == nullptr)
        throw CTextException(u"CStringUtilities::WriteToStream: Stream is null");
    // Counts bytes, not units: "abc" is stored as 6 followed by 6 bytes, and an empty text as a
    // lone 0.
    const auto size = static_cast<ULONG>(text.length() * sizeof(OLECHAR));
    CheckWritten(WriteExactly(*stream, &size, sizeof size));
    if (size != 0)
        CheckWritten(WriteExactly(*stream, text.c_str(), size));
}

_bstr_t CStringUtilities::ReadFromStream(IStream* stream) {
    if (stream == nullptr)
        throw CTextException(u"CStringUtilities::ReadFromStream: Stream is null");
    ULONG size = 0;
    CheckRead(ReadExactly(*stream, &size, sizeof size));
    std::u16string text;
    // The size is handed on in bytes, just as WriteToStream stored it.
    CheckRead(ReadTextExactly(*stream, size, text));
    return text;
}
