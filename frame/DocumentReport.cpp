#include "frame/DocumentReport.h"

#include <ostream>

#include "platform/XmlDom.h"

namespace {

void PrintElement(std::ostream& out, const XMLNodePtr& element, int depth) {
    out << std::string(2 * depth, ' ') << element->nodeName();
    for (const XMLNodePtr& attribute : element->attributes()) {
        const _bstr_t name = attribute->nodeName();
        if (!name.str().starts_with(u"xmlns") && !attribute->text().empty())
            out << "  " << name << ": " << attribute->text();
    }
    out << "\n";
    for (const XMLNodePtr child : element->childNodes()) {
        if (child->nodeType() == NODE_ELEMENT)
            PrintElement(out, child, depth + 1);
    }
}

}  // namespace

void PrintDocument(std::ostream& out, const _bstr_t& text) {
    const XMLDocumentPtr document = CreateDOMDocument();
    if (!document->loadXML(text)) {
        out << "  (cannot be read)\n";
        return;
    }
    PrintElement(out, document->documentElement(), 1);
}
