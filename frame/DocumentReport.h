// Shows a person what an XML document holds.
#pragma once

#include <iosfwd>

#include "platform/BStr.h"

void PrintDocument(std::ostream& out, const _bstr_t& text);
