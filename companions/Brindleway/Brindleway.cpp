// How user controls reach the parameters and methods of their device.
#include "companions/TypeLibraryServer.h"
#include "fdt/CompanionInterfaces.h"

namespace {

// The template arguments decide what the library contains: an interface added here also needs a
// description that DescriptionOf can find.
TypeLibraryDescription DescribeTypeLibrary() {
    return DescribeInterfaces<IUserInteraction, IParameterAccess, IMethodInteraction>(
        LIBID_Brindleway, u"BrindlewayLib", u"Brindleway 1.0 Type Library");
}

}  // namespace

// External in spite of const, because the header declares it extern; the exported functions in
// TypeLibraryServer.cpp link to it by this name.
const ModuleResources resources({{u"FileDescription", u"Interfaces of device user controls"},
                                 {u"FileVersion", u"1.0.0.0"},
                                 {u"OriginalFilename", u"Brindleway.dll"},
                                 {u"ProductVersion", u"1.0.0.0"}},
                                &DescribeTypeLibrary);
