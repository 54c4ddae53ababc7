/*
 * Prints a library's description as indented text: a heading with name, version and GUID, then the
 * types in the order they are declared. Each type is followed by the interfaces it answers and by
 * its methods, and interface GUIDs are turned back into names where the library knows them.
 */
#include "frame/TypeLibraryReport.h"

#include <algorithm>
#include <ostream>

#include "platform/Classes.h"

namespace {

const char* TypeName(VARTYPE type) {
    // The by-reference flag is removed first, so a returned text is named like a passed one.
    switch (type & ~VT_BYREF) {
        case VT_BSTR:
            return "text";
        case VT_BOOL:
            return "yes/no";
        case VT_I4:
        case VT_UI4:
            return "number";
        case VT_DISPATCH:
        case VT_UNKNOWN:
            return "object";
        default:
            return "value";
    }
}

// As a late-bound client sees it: what the method hands back is its result.
void PrintMethod(std::ostream& out, const TypeMethod& method) {
    out << "    " << method.id << "  " << method.name << "(";
    const char* separator = "";
    std::string result;
    for (const TypeParameter& parameter : method.parameters) {
        // A by-reference parameter leaves the list and becomes the result, so a text in and a
        // number out print as "(name: text) -> number". If there are several, the last one is
        // shown.
        if ((parameter.type & VT_BYREF) != 0) {
            result = std::string(" -> ") + TypeName(parameter.type);
            continue;
        }
        out << separator << parameter.name << ": " << TypeName(parameter.type);
        separator = ", ";
    }
    out << ")" << result << "\n       " << method.help << "\n";
}

_bstr_t NameOf(const TypeLibraryDescription& library, const GUID& guid) {
    // An interface declared elsewhere has no name here and is shown by its GUID.
    const auto type = std::ranges::find(library.types, guid, &TypeDescription::guid);
    return type != library.types.end() ? type->name : StringFromCLSID(guid);
}

void PrintType(std::ostream& out, const TypeLibraryDescription& library, const TypeDescription& type) {
    // Every kind other than a coclass is printed as an interface.
    const bool isClass = type.kind == TKIND_COCLASS;
    out << "\n  " << (isClass ? "class " : "interface ") << type.name
        << ((type.flags & TYPEFLAG_FHIDDEN) != 0 ? " (hidden)" : "") << "\n    " << type.help << "\n";
    for (const GUID& guid : type.interfaces)
        out << "    answers " << NameOf(library, guid) << "\n";
    for (const TypeMethod& method : type.methods)
        PrintMethod(out, method);
}

}  // namespace

void PrintTypeLibrary(std::ostream& out, const TypeLibraryDescription& library) {
    out << library.help << "\n  " << library.name << " " << library.id.majorVersion << "."
        << library.id.minorVersion << " " << StringFromCLSID(library.id.guid) << "\n";
    for (const TypeDescription& type : library.types)
        PrintType(out, library, type);
}
