#include "platform/XmlSchema.h"

bool ValidateDocument(IXMLDOMDocument2&, IXMLDOMSchemaCollection&, XMLParseError&) {
    return true;
}
