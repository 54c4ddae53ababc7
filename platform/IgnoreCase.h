// Names that are the same whatever the case of their letters: files, registry keys, methods.
#pragma once

#include <string>
#include <string_view>

char16_t ToLowerCase(char16_t character);
std::u16string ToLowerCase(std::u16string_view text);
bool EqualIgnoreCase(std::u16string_view a, std::u16string_view b);
