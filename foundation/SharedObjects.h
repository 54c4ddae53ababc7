// What is the same for all DTMs of a process. It is built for the first one that asks, and goes with the last
// one that uses it.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <typeindex>

#include "platform/BStr.h"

class CSharedObjects {
public:
    // The name tells objects of one type apart, and says all that their content depends on. The builder
    // returns a std::shared_ptr and runs without a lock; what it throws is passed on, and the next one who
    // asks tries again.
    template <class Object, class Build>
    std::shared_ptr<const Object> Get(const _bstr_t& name, Build build) {
        const Key key{typeid(Object), name};
        std::shared_ptr<const void> object = Find(key);
        if (object == nullptr)
            object = Keep(key, std::shared_ptr<const Object>(build()));
        return std::static_pointer_cast<const Object>(object);
    }

private:
    using Key = std::pair<std::type_index, _bstr_t>;

    std::shared_ptr<const void> Find(const Key& key) {
        const std::lock_guard lock(m_lock);
        const auto found = m_objects.find(key);
        return found != m_objects.end() ? found->second.lock() : nullptr;
    }
    // Two threads may have built the same: all get what the first one has brought.
    std::shared_ptr<const void> Keep(const Key& key, const std::shared_ptr<const void>& object) {
        const std::lock_guard lock(m_lock);
        std::erase_if(m_objects, [](const auto& entry) { return entry.second.expired(); });
        std::weak_ptr<const void>& place = m_objects[key];
        if (std::shared_ptr<const void> first = place.lock())
            return first;
        place = object;
        return object;
    }

    std::mutex m_lock;
    std::map<Key, std::weak_ptr<const void>> m_objects;
};

CSharedObjects& GetSharedObjects();
