/*
 * Builds the XML report of a failed communication request and recognises such a report in a
 * document that came in. Both sides use the same data types namespace, so what the first writes
 * the second can find.
 */
#include "foundation/CommunicationError.h"

#include "foundation/CatchLadder.h"
#include "foundation/FdtEnumerations.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr const OLECHAR* dataTypesNamespace = u"x-schema:FDTDataTypesSchema.xml";

}  // namespace

_bstr_t CreateCommunicationErrorXML(std::int32_t error, const _bstr_t& tag, const _bstr_t& errorCode,
                                    const _bstr_t& descriptor, const _bstr_t& fdtNamespace) {
    return WithLocation("CreateCommunicationErrorXML", [&] {
        CXMLDocumentWriter writer;
        writer.AddElementNS(u"FDT", fdtNamespace);
        writer.AddElementNS(u"CommunicationError", dataTypesNamespace);
        writer.SetAttribute(u"communicationError", FdtCommunicationErrorToString(error));
        writer.SetAttribute(u"tag", tag);
        if (!errorCode.empty())
            writer.SetAttribute(u"errorCode", errorCode);
        if (!descriptor.empty())
            writer.SetAttribute(u"descriptor", descriptor);
        return writer.GetXML();
    });
}

bool ContainsCommunicationError(const _bstr_t& xml) {
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"fdt", dataTypesNamespace);
    // The fdt prefix belongs to the query alone. XPath compares the namespace behind it, so a
    // document may use another prefix or a default namespace, while an element of the same name
    // from elsewhere does not count.
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(xml, false, namespaces);
    return CXMLUtilities::HasNode(document, u"//fdt:CommunicationError");
}
