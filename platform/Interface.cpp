#include "platform/InterfaceTable.h"

#include <algorithm>
#include <mutex>

namespace {

struct InterfaceTable {
    std::mutex lock;
    // Every module brings its own copy of a description. The oldest answers: the program that loads the
    // others stays longest, and proxies run the code of the module that described them.
    std::vector<const InterfaceDescription*> descriptions;
};

// Never destroyed: modules take their interfaces back while the process ends.
InterfaceTable& Table() {
    static auto* table = new InterfaceTable;
    return *table;
}

}  // namespace

InterfaceRegistration::InterfaceRegistration(const InterfaceDescription& description)
    : m_description(description) {
    const std::scoped_lock guard(Table().lock);
    Table().descriptions.push_back(&description);
}

InterfaceRegistration::~InterfaceRegistration() {
    const std::scoped_lock guard(Table().lock);
    std::erase(Table().descriptions, &m_description);
}

const InterfaceDescription* FindInterface(const IID& iid) {
    const std::scoped_lock guard(Table().lock);
    const auto& all = Table().descriptions;
    const auto found = std::find_if(all.begin(), all.end(), [&](auto* entry) { return entry->iid == iid; });
    return found != all.end() ? *found : nullptr;
}
