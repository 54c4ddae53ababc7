// Finds nodes by paths of the forms that platform/XmlDom.h describes.
#pragma once

#include <map>
#include <string>

#include "platform/XmlTree.h"

using XmlPrefixes = std::map<std::u16string, _bstr_t, std::less<>>;

// Reads declarations of the form xmlns:p='uri', separated by blanks.
XmlPrefixes ParsePrefixes(std::u16string_view declarations);

// In document order, each node once. Anything but a path of those forms raises E_INVALIDARG.
std::vector<XmlNode*> SelectXml(XmlNode& context, const _bstr_t& path, const XmlPrefixes& prefixes,
                                bool firstOnly);
