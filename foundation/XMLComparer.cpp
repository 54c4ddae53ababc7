/*
 * Flattens each tree into one entry per attribute, made of the element path, the name and the
 * value, then compares the sorted lists. An attribute y of value 2 on b inside a becomes
 * "a/b/y:2".
 */
#include "foundation/XMLComparer.h"

#include <algorithm>

bool CXMLComparer::Compare(const XMLNodePtr& first, const XMLNodePtr& second) {
    const auto collect = [](const XMLNodePtr& node) {
        std::vector<_bstr_t> entries;
        CollectNode(node, entries, node->nodeName());
        // Sorting removes the order but keeps duplicates, so two equal entries differ from one.
        std::ranges::sort(entries);
        return entries;
    };
    return collect(first) == collect(second);
}

void CXMLComparer::CollectNode(const XMLNodePtr& node, std::vector<_bstr_t>& entries, const _bstr_t& path) {
    CollectAttributes(node, entries, path);
    for (XMLNodePtr child = node->firstChild(); child; child = child->nextSibling()) {
        if (child->nodeType() == NODE_ELEMENT)
            CollectNode(child, entries, path + u"/" + child->nodeName());
    }
}

void CXMLComparer::CollectAttributes(const XMLNodePtr& node, std::vector<_bstr_t>& entries,
                                     const _bstr_t& path) {
    for (const XMLNodePtr& attribute : node->attributes()) {
        const _bstr_t name = attribute->nodeName();
        // Skips any name with "xmlns" anywhere in it, prefixed declarations included.
        if (name.str().find(u"xmlns") == _bstr_t::npos)
            entries.push_back(path + u"/" + name + u":" + attribute->nodeValue().ToText());
    }
}
