#include "foundation/StringUtilities.h"

#include "platform/IgnoreCase.h"

namespace {

constexpr std::u16string_view spaces = u"\t\n\r ";

}  // namespace

bool CStringUtilities::IsSpace(OLECHAR character) {
    return spaces.find(character) != spaces.npos;
}

bool CStringUtilities::IsEqual(const _bstr_t& a, const _bstr_t& b, bool ignoreCase) {
    return ignoreCase ? EqualIgnoreCase(a, b) : a == b;
}

_bstr_t CStringUtilities::ToLower(const _bstr_t& text) {
    return ToLowerCase(text);
}

_bstr_t CStringUtilities::TrimLeft(const _bstr_t& text) {
    const std::size_t start = text.str().find_first_not_of(spaces);
    return start != _bstr_t::npos ? _bstr_t(text.str().substr(start)) : _bstr_t();
}

_bstr_t CStringUtilities::TrimRight(const _bstr_t& text) {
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

_bstr_t CStringUtilities::GetTextAfterLast(const _bstr_t& text, const _bstr_t& separators) {
    // Without a separator the position is npos, which wraps to the start.
    return text.str().substr(text.str().find_last_of(separators.str()) + 1);
}

_bstr_t CStringUtilities::GetTextBeforeFirst(const _bstr_t& text, const _bstr_t& separators) {
    return text.str().substr(0, text.str().find_first_of(separators.str()));
}
