// Compares what the attributes of two trees say.
#pragma once

#include <vector>

#include "platform/XmlDom.h"

class CXMLComparer {
public:
    virtual ~CXMLComparer() = default;
    // True when both trees hold the same attributes at the same places. The order of elements and attributes,
    // namespace declarations and texts do not count.
    bool Compare(const XMLNodePtr& first, const XMLNodePtr& second);

private:
    static void CollectNode(const XMLNodePtr& node, std::vector<_bstr_t>& entries, const _bstr_t& path);
    static void CollectAttributes(const XMLNodePtr& node, std::vector<_bstr_t>& entries, const _bstr_t& path);
};
