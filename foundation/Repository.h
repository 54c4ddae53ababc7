// A key/value store inside the data set. Safe on every thread.
#pragma once

#include <map>
#include <mutex>

#include "foundation/StreamWrapper.h"

class IRepository {
public:
    virtual ~IRepository() = default;
    virtual void SetItem(const _bstr_t& key, const _variant_t& value) = 0;
    virtual _variant_t GetItem(const _bstr_t& key) = 0;
    virtual void Save(CStreamWrapper& stream) = 0;
    virtual void Load(CStreamWrapper& stream) = 0;
    virtual bool IsDirty() = 0;
    virtual void ClearDirty() = 0;
};

class CRepository : public IRepository {
public:
    using Items = std::map<_bstr_t, _variant_t>;

    void SetItem(const _bstr_t& key, const _variant_t& value) override;
    _variant_t GetItem(const _bstr_t& key) override;
    void Save(CStreamWrapper& stream) override;
    void Load(CStreamWrapper& stream) override;
    bool IsDirty() override;
    void ClearDirty() override;

    Items GetItems();
    // The two halves of Load, for those who read more before they take anything over.
    static Items ReadItems(CStreamWrapper& stream);
    void AddStoredItems(const Items& items);

private:
    std::mutex m_lock;
    Items m_items;
    bool m_isDirty = true;
};
