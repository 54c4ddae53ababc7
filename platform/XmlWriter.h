// Writes a node with everything below it.
#pragma once

#include "platform/XmlTree.h"

_bstr_t WriteXml(const XmlNode& node);
