/*
 * Makes a shortened copy of an XML document for the log: element and attribute names stay, values
 * are masked unless the attribute is on a fixed list. The walk goes down recursively and appends
 * to one text. An attribute that is not listed is masked, so a new one stays hidden until somebody
 * adds it.
 */
#include "foundation/DocumentOutline.h"

#include <algorithm>

#include "platform/XmlDom.h"

namespace {

// Names, places and errors. A value that stands nowhere here may be the device's.
constexpr std::u16string_view openAttributes[] = {
    u"abortReason",
    u"additionalCode",
    u"additionalDescription",
    u"busCategory",
    u"communicationError",
    u"communicationReference",
    u"dataSetState",
    u"descriptor",
    u"devID",
    u"dtmStateMachine",
    u"errorClass",
    u"errorCode",
    u"id",
    u"index",
    u"linkId",
    u"logicalStatus",
    u"name",
    u"nodeId",
    u"physicalStatus",
    u"reasonCode",
    u"responseType",
    u"smServiceID",
    u"subIndex",
    u"tag",
    u"thisLink",
    u"thisNode",
    u"vendor",
    u"version",
    u"vfdTag",
};

bool IsOpen(const XMLNodePtr& attribute) {
    // The binary search needs the list sorted by character code, capitals before small letters; an
    // entry out of order may be missed and then masked. The name is compared without its prefix.
    return attribute->nodeName().str().starts_with(u"xmlns") ||
           std::ranges::binary_search(openAttributes, std::u16string_view(attribute->baseName()));
}

void Outline(const XMLNodePtr& element, std::u16string& text) {
    text += u"<" + element->nodeName().str();
    for (const XMLNodePtr& attribute : element->attributes())
        text += u" " + attribute->nodeName().str() + u"='" +
                (IsOpen(attribute) ? attribute->text().str() : u"***") + u"'";
    if (!element->firstChild()) {
        text += u"/>";
        return;
    }
    text += u">";
    for (XMLNodePtr child = element->firstChild(); child; child = child->nextSibling()) {
        // Text of any length becomes the same three stars, and comments and processing
        // instructions are dropped.
        if (child->nodeType() == NODE_ELEMENT)
            Outline(child, text);
        else if (child->nodeType() == NODE_TEXT || child->nodeType() == NODE_CDATA_SECTION)
            text += u"***";
    }
    text += u"</" + element->nodeName().str() + u">";
}

}  // namespace

_bstr_t OutlineDocument(const _bstr_t& document) {
    const XMLDocumentPtr content = CreateDOMDocument();
    content->setResolveExternals(false);
    // The answer for a text that cannot be parsed is fixed and quotes nothing from it.
    if (!content->loadXML(document))
        return u"This is no XML document.";
    std::u16string text;
    Outline(content->documentElement(), text);
    return text;
}

void LogDocument(std::int32_t level, const _bstr_t& context, const _bstr_t& location, const _bstr_t& message,
                 const _bstr_t& document) {
    if (GetLogger().IsWritten(level))
        GetLogger().Log(level, context, location, message, OutlineDocument(document));
}
