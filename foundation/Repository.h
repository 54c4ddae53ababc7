// A key/value store inside the data set.
#pragma once

#include <map>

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
    void SetItem(const _bstr_t& key, const _variant_t& value) override;
    _variant_t GetItem(const _bstr_t& key) override;
    void Save(CStreamWrapper& stream) override;
    void Load(CStreamWrapper& stream) override;
    bool IsDirty() override { return m_isDirty; }
    void ClearDirty() override { m_isDirty = false; }

private:
    std::map<_bstr_t, _variant_t> m_items;
    bool m_isDirty = true;
};
