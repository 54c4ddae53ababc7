// The observe library: it serves no class, and only brings the type library of the observe access.
#include "companions/TypeLibraryServer.h"
#include "observe/IObserveUIAccess.h"

namespace {

TypeLibraryDescription DescribeTypeLibrary() {
    // The list holds one help text, for the one method that IObserveUIAccess_METHODS names.
    const TypeDescription access =
        DescribeInterfaceType(DescriptionOf<IObserveUIAccess>(), u"IObserveUIAccess Interface",
                              {u"Gets the parameter list Xml for an Observe UI"});
    // A hidden class entry that lists the interface by its IID. It stands in the type library
    // alone; no code here creates such an object.
    const TypeDescription dummy{TKIND_COCLASS,          u"Wexmoor_dummy",
                                u"dummy Class",         "DE4E80AC-FE83-4B5E-BF4E-E06B284AD1D0"_guid,
                                TYPEFLAG_FHIDDEN,       {},
                                {IObserveUIAccess::iid}};
    // The version stands twice, as numbers in LIBID_WexmoorLib and as words in this text, so a new
    // version has to change both.
    return {LIBID_WexmoorLib, 0, u"WexmoorLib", u"Wexmoor 1.0 Type Library", {dummy, access}};
}

}  // namespace

// Hands over the function rather than its result, so the description is built when it is asked
// for.
const ModuleResources resources({{u"CompanyName", u""},
                                 {u"FileDescription", u"Wexmoor Module"},
                                 {u"FileVersion", u"1, 0, 0, 1"},
                                 {u"InternalName", u"Wexmoor"},
                                 {u"LegalCopyright", u"All rights reserved."},
                                 {u"OriginalFilename", u"Wexmoor.DLL"},
                                 {u"ProductName", u"Wexmoor Module"},
                                 {u"ProductVersion", u"1, 0, 0, 1"},
                                 {u"OLESelfRegister", u""}},
                                &DescribeTypeLibrary);
