// The interfaces of the FDT standard, for clients that call a DTM by the names of its methods.
#include "companions/TypeLibraryServer.h"
#include "fdt/FdtInterfaces.h"

namespace {

// DescribeInterfaces expands the list in the order written, so the types stand in the library in
// this order and a new interface at the end leaves the positions of the others alone. Each entry
// gets an empty help text.
TypeLibraryDescription DescribeTypeLibrary() {
    return DescribeInterfaces<
        IDtm, IDtmActiveXInformation, IDtmChannel, IDtmDocumentation, IDtmInformation, IDtmInformation2,
        IDtmOnlineParameter, IDtmParameter, IFdtEvents, IFdtCommunication, IFdtCommunicationEvents,
        IFdtCommunicationEvents2, IFdtChannel, IFdtChannelSubTopology, IFdtChannelSubTopology2,
        IFdtChannelScan, IFdtFunctionBlockData, IFdtContainer, IDtmEvents, IDtmEvents2, IDtmAuditTrailEvents,
        IFdtActiveX, IFdtDialog, IFdtTopology, IScanResponseEvents>(LIBID_Fdt100, u"Fdt100Lib",
                                                                    u"FDT 1.20100 Type Library");
}

}  // namespace

// The description is passed as a function, not as a finished value. FileVersion and ProductVersion
// are separate texts, so a new version has to be entered in both, and in the name of the library
// above.
const ModuleResources resources({{u"FileDescription", u"Interfaces of the FDT standard"},
                                 {u"FileVersion", u"1.20100.0.0"},
                                 {u"OriginalFilename", u"Fdt100.dll"},
                                 {u"ProductVersion", u"1.20100.0.0"}},
                                &DescribeTypeLibrary);
