// Shows a person what a type library declares.
#pragma once

#include <iosfwd>

#include "platform/TypeLibrary.h"

void PrintTypeLibrary(std::ostream& out, const TypeLibraryDescription& library);
