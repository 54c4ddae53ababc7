// Fills texts of the language files, which translators write: no pattern can make it fail or read what was
// not given.
#pragma once

#include <initializer_list>
#include <variant>

#include "platform/BStr.h"

using FormatArgument = std::variant<std::int32_t, std::uint32_t, double, _bstr_t>;

// Knows %s %d %i %u %x %X %f %g %G with the flags "-", "+" and "0", width, precision and an "l", and %%.
// A placeholder without an argument, of another kind than its argument or unknown stays as written.
_bstr_t FormatText(const _bstr_t& pattern, std::initializer_list<FormatArgument> arguments);
