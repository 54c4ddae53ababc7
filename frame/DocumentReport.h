// Shows a person the documentation that a DTM gives of its device.
#pragma once

#include <iosfwd>

#include "platform/BStr.h"

void PrintDocumentation(std::ostream& out, const _bstr_t& text);
