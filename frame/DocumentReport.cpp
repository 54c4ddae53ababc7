/*
 * Prints a documentation text as an indented outline by loading it as XML and walking the elements
 * depth first, with at most one line for each.
 */
#include "frame/DocumentReport.h"

#include <ostream>

#include "platform/XmlDom.h"

namespace {

_bstr_t GetText(const XMLNodePtr& element, const OLECHAR* selection) {
    const XMLNodePtr node = element->selectSingleNode(selection);
    return node ? node->text() : _bstr_t();
}

// A variable with its value and unit; a group has only a name, and the outermost not even that.
_bstr_t GetLine(const XMLNodePtr& element) {
    const _bstr_t name = GetText(element, u"@fdt:name");
    if (element->nodeName() != u"DocumentVariable")
        return name;
    const _bstr_t value = GetText(element, u"@fdt:display");
    const _bstr_t unit = GetText(element, u".//fdt:EnumeratorEntry/@name");
    // Name Range, display 20 and unit mA give "Range: 20 mA"; with neither display nor unit it is
    // "Range: -".
    return name + u": " + (value.empty() ? _bstr_t(u"-") : value) + (unit.empty() ? unit : u" " + unit);
}

void PrintVariables(std::ostream& out, const XMLNodePtr& group, int depth) {
    for (const XMLNodePtr child : group->childNodes()) {
        // The prefix also admits longer element names; others are skipped with all below them.
        if (!child->nodeName().str().starts_with(u"DocumentVariable"))
            continue;
        const _bstr_t line = GetLine(child);
        if (!line.empty())
            out << std::string(2 * depth, ' ') << line << "\n";
        // Without a line of its own, a group adds no indentation to its children.
        PrintVariables(out, child, line.empty() ? depth : depth + 1);
    }
}

}  // namespace

void PrintDocumentation(std::ostream& out, const _bstr_t& text) {
    const XMLDocumentPtr document = CreateDOMDocument();
    if (!document->loadXML(text)) {
        out << "  (cannot be read)\n";
        return;
    }
    PrintVariables(out, document->documentElement(), 1);
}
