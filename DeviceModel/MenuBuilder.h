// The UI service of a device model that describes its user interfaces as menus.
#pragma once

#include <deque>
#include <map>

#include "DeviceModel/IMenuBuilder.h"
#include "DeviceModel/MenuItems.h"
#include "DeviceModel/UIServiceBase.h"
#include "platform/XmlDom.h"

inline constexpr std::int32_t ROOT_ITEM_ID = 999999;

struct _MenuTree {
    _bstr_t progId;
    bool hideNavigation;
    std::unique_ptr<CMenuItemBase> root;
};

// The trees are built while the device model starts, and only read afterwards.
class CMenuBuilder : public CUIServiceBase, public IMenuBuilder {
public:
    using CUIServiceBase::CUIServiceBase;

    void StartMenuTree(const _bstr_t& progId, bool hideNavigation) override;
    void BeginMenu(const _bstr_t& label, const _bstr_t& name, bool visible) override;
    void BeginMenu(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible,
                   std::int32_t helpContextId) override;
    void BeginTabContainer(const _bstr_t& label, const _bstr_t& name, bool visible) override;
    void BeginTabContainer(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible,
                           std::int32_t helpContextId) override;
    void BeginTab(const _bstr_t& label, const _bstr_t& name, bool visible) override;
    void BeginTab(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible,
                  std::int32_t helpContextId) override;
    void EndTab() override { EndMenu(); }
    void EndMenu() override;
    void AddParameter(std::uint32_t id, const CEntryOptions& options) override;
    void AddBitParameter(std::uint32_t id, std::uint32_t bitMask, const CEntryOptions& options) override;
    void AddIndexedParameter(std::uint32_t id, const std::vector<CIndexStep>& path,
                             const CEntryOptions& options) override;
    void AddParameterReference(std::uint32_t id, const CEntryOptions& options) override;
    void AddFloatBar(std::uint32_t id, bool horizontal, const CEntryOptions& options) override;
    void AddMethodButton(const _bstr_t& methodName, bool visible) override;
    void AddCustomDialog(std::uint32_t id) override;
    void AddCaption(const _bstr_t& text, bool visible) override;
    void AddCaption(std::uint32_t id, const _bstr_t& text, bool visible) override;
    void AddStaticText(const _bstr_t& text, bool visible) override;
    void AddImage(const _bstr_t& path) override;
    void NextColumn() override;
    void NewRow() override;
    void SetVerticalDivider(bool divider) override;
    void SetHelpContextId(std::int32_t id) override;
    IMenuItem* GetMenuItem(std::int32_t id) override;
    IMenuItem* FindMenuItem(std::uint32_t roles, const _bstr_t& progId, const _bstr_t& name) override;
    const _MenuEntry* GetMenuEntry(std::uint32_t parameterId) override;
    CPrimitiveParameter* GetPrimitiveParameter(std::int32_t dataSet, std::uint32_t parameterId) override;

    _bstr_t GetLayoutDescription(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet) override;
    _bstr_t GetLayoutDescriptionEx(const CUserInfo* user, const _bstr_t& progId, std::int32_t dataSet,
                                   std::int32_t viewId) override;
    // The state of every menu, for the roles of the last user who asked for a layout.
    _bstr_t BuildNavigationLayout(std::int32_t dataSet, const _bstr_t& progId);

private:
    enum class ItemKind { Menu, TabContainer, Tab };
    struct DataStatus {
        std::uint32_t status = 0;
        _bstr_t semanticError;
    };

    bool CanOpen(ItemKind kind) const;
    void OpenItem(ItemKind kind, std::int32_t id, const _bstr_t& label, bool visible,
                  std::int32_t helpContextId);
    void OpenNamedItem(ItemKind kind, std::int32_t id, const _bstr_t& name, const _bstr_t& label,
                       bool visible, std::int32_t helpContextId);
    void OpenNumberedItem(ItemKind kind, const _bstr_t& name, const _bstr_t& label, bool visible);
    void AddEntry(_MenuEntry entry);
    void AddLayoutEntry(MenuEntryKind kind);
    const _MenuTree* FindMenuTree(const _bstr_t& progId) const;
    static IMenuItem* FindMenuItemById(IMenuItem& item, std::int32_t id, std::uint32_t roles);

    void BuildNavigationEntryXml(const IMenuItem& item, IVirtualMemory& dataSet, const XMLNodePtr& parent);
    static bool RemoveEmptyNavigationEntries(const XMLNodePtr& node, const XMLNodePtr& applicationArea);
    std::uint32_t AppendApplicationViewXml(const IMenuItem& item, IVirtualMemory& dataSet,
                                           const XMLNodePtr& navigationArea);
    static DataStatus GetDataStatus(const IMenuItem& item, IVirtualMemory& dataSet);
    static DataStatus CollectDataStatus(const IMenuItem& item, IVirtualMemory& dataSet);

    std::deque<_MenuEntry> m_entries;  // keeps their places while it grows
    std::vector<_MenuTree> m_trees;
    IMenuItem* m_currentItem = nullptr;
    std::int32_t m_lastAutomaticId = 1000000;
    std::map<std::int32_t, IMenuItem*> m_itemsById;
    std::map<std::uint32_t, const _MenuEntry*> m_entriesById;
    std::uint32_t m_roles = 0;
};
