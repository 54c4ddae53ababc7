#pragma once

#include "DeviceModel/IMenuItem.h"

class CMenuItemBase : public IMenuItem {
public:
    CMenuItemBase(std::int32_t id, IMenuItem* parent, const _bstr_t& label, bool visible)
        : m_id(id), m_parent(parent), m_tag(label), m_isVisible(visible) {}

    void AddChild(std::unique_ptr<IMenuItem> item) override { m_children.push_back(std::move(item)); }
    void AddEntry(const _MenuEntry& entry) override { m_entries.push_back(&entry); }
    void AddRoles(std::uint32_t roles) override { m_roles |= roles; }
    std::uint32_t GetRoles() const override { return m_roles; }
    std::int32_t GetId() const override { return m_id; }
    IMenuItem* GetParent() const override { return m_parent; }
    const _bstr_t& GetTag() const override { return m_tag; }
    void SetTag(const _bstr_t& label) override { m_tag = label; }
    bool IsVisible() const override { return m_isVisible; }
    void SetVisible(bool visible) override { m_isVisible = visible; }
    const std::vector<std::unique_ptr<IMenuItem>>& GetChildren() const override { return m_children; }
    const std::vector<const _MenuEntry*>& GetEntries() const override { return m_entries; }
    const _MenuEntry* FindEntry(std::uint32_t id) const override;
    void SetDoubleColumn(bool doubleColumn) override { m_isDoubleColumn = doubleColumn; }
    bool IsDoubleColumn() const override { return m_isDoubleColumn; }
    void SetVerticalDivider(bool divider) override { m_hasVerticalDivider = divider; }
    bool HasVerticalDivider() const override { return m_hasVerticalDivider; }
    void SetHelpContextId(std::int32_t id) override { m_helpContextId = id; }
    std::int32_t GetHelpContextId() const override { return m_helpContextId; }

private:
    const std::int32_t m_id;
    IMenuItem* const m_parent;
    _bstr_t m_tag;
    bool m_isVisible;
    std::uint32_t m_roles = 0;
    std::vector<std::unique_ptr<IMenuItem>> m_children;
    std::vector<const _MenuEntry*> m_entries;
    bool m_isDoubleColumn = false;
    bool m_hasVerticalDivider = true;
    std::int32_t m_helpContextId = -1;
};

// Shows tabs, which are not among its children, and has no entries of its own.
class CTabContainerMenuItem : public CMenuItemBase {
public:
    using CMenuItemBase::CMenuItemBase;

    void AddEntry(const _MenuEntry&) override {}
    void AddTab(std::unique_ptr<IMenuItem> tab) { m_tabs.push_back(std::move(tab)); }
    const std::vector<std::unique_ptr<IMenuItem>>& GetTabs() const { return m_tabs; }

private:
    std::vector<std::unique_ptr<IMenuItem>> m_tabs;
};
