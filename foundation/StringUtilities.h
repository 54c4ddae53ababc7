// Testing, searching and rewriting texts.
#pragma once

#include "platform/BStr.h"

struct IStream;

class CStringUtilities {
public:
    static bool IsEqual(const _bstr_t& a, const _bstr_t& b, bool ignoreCase = false);
    static _bstr_t ToLower(const _bstr_t& text);
    static _bstr_t TrimLeft(const _bstr_t& text);
    static _bstr_t TrimRight(const _bstr_t& text);
    static _bstr_t Trim(const _bstr_t& text);
    static _bstr_t ReplaceFirst(const _bstr_t& text, const _bstr_t& search, const _bstr_t& replacement);
    static bool Contains(const _bstr_t& text, const _bstr_t& part);
    static bool StartsWith(const _bstr_t& text, const _bstr_t& prefix);
    static bool EndsWith(const _bstr_t& text, const _bstr_t& suffix);
    // The whole text when none of the separators occurs.
    static _bstr_t GetTextAfterLast(const _bstr_t& text, const _bstr_t& separators);
    static _bstr_t GetTextBeforeFirst(const _bstr_t& text, const _bstr_t& separators);

    // A 32-bit length in bytes, then the UTF-16 units without terminator.
    static void WriteToStream(const _bstr_t& text, IStream* stream);
    static _bstr_t ReadFromStream(IStream* stream);
};
