// Checks documents against the schemas of a collection.
#pragma once

#include "platform/XmlDom.h"

// Adds the default attributes of the schemas to the tree. The error names the first thing that is wrong and
// the path to it.
bool ValidateDocument(IXMLDOMDocument2& document, IXMLDOMSchemaCollection& schemas, XMLParseError& error);
