// Fills placeholders in texts that come from translations and settings, so that no such text can do harm.
#pragma once

#include <initializer_list>
#include <variant>

#include "platform/BStr.h"

using TextArgument = std::variant<std::int32_t, std::uint32_t, double, _bstr_t>;

// Knows %s %d %i %u %x %f %g %e with flags, width and precision, an l before the letter, and %%. %d shows a
// number as signed, %u and %x as unsigned, both with 32 bits. A placeholder that is unknown, surplus or of
// another kind than its argument stays in the text as it is written. Numbers have a decimal point in every
// locale.
_bstr_t FormatText(const _bstr_t& pattern, std::initializer_list<TextArgument> arguments);
