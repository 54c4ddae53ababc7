// Reads documents into trees.
#pragma once

#include "platform/XmlTree.h"

struct XmlSource {
    std::string text;               // UTF-8; an encoding that it declares has no meaning any more
    _bstr_t path;                   // empty when the text is from no file
    bool resolveExternals = false;  // reads external entities, from files only
};

// Both fill the error when the text cannot be taken as one.
bool ReadXmlText(const _bstr_t& text, XmlSource& source, XMLParseError& error);
bool ReadXmlFile(const _bstr_t& path, XmlSource& source, XMLParseError& error);

// The top node stands for the document and holds its content. Empty when the text does not parse.
XmlTree ParseXml(const XmlSource& source, XmlDocumentLock& lock, XMLParseError& error);

// The text around a place, short enough for a log.
_bstr_t XmlSourceLine(std::string_view source, LONG line, LONG position);
