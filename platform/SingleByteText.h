// Text with one byte for each character, as older files have it.
#pragma once

#include <string>
#include <string_view>

// Windows-1252, else ISO-8859-1.
std::u16string ReadSingleBytes(std::string_view bytes, bool isWindows = true);
