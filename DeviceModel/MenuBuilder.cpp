/*
 * Builds menu trees from a plain sequence of calls and finds items and entries in them afterwards.
 * m_currentItem is the place where the next call takes effect: StartMenuTree sets it to a new
 * root, each Begin call moves it down to a new item and EndMenu moves it back up. Before the first
 * tree there is no current item, and calls that need one do nothing. Parents own their items,
 * while the maps by identifier only point at items and entries.
 */
#include "DeviceModel/MenuBuilder.h"

#include <algorithm>

#include "DeviceModel/PrimitiveParameter.h"
#include "foundation/Conversions.h"

namespace {

void GiveRoles(IMenuItem& item, std::uint32_t roles) {
    // Roles that an item already has stay. Its children still get the roles passed in from the
    // top, not those of this item.
    if (item.GetRoles() == 0)
        item.AddRoles(roles);
    for (const auto& child : item.GetChildren())
        GiveRoles(*child, roles);
}

}  // namespace

void CMenuBuilder::StartMenuTree(const _bstr_t& progId, bool hideNavigation) {
    auto root = std::make_unique<CMenuItemBase>(ROOT_ITEM_ID, nullptr, _bstr_t(), true);
    // Top-level menus without roles of their own take over those of the root when they are closed,
    // and so become visible to all.
    root->AddRoles(ROLE_ALL);
    // Taken before the root is moved into the list; the item itself stays where it is.
    m_currentItem = root.get();
    m_trees.push_back({progId, hideNavigation, std::move(root)});
}

void CMenuBuilder::BeginMenu(const _bstr_t& label, const _bstr_t& name, bool visible) {
    OpenNumberedItem(ItemKind::Menu, name, label, visible);
}

void CMenuBuilder::BeginMenu(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible,
                             std::int32_t helpContextId) {
    OpenNamedItem(ItemKind::Menu, id, name, label, visible, helpContextId);
}

void CMenuBuilder::BeginTabContainer(const _bstr_t& label, const _bstr_t& name, bool visible) {
    OpenNumberedItem(ItemKind::TabContainer, name, label, visible);
}

void CMenuBuilder::BeginTabContainer(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible,
                                     std::int32_t helpContextId) {
    OpenNamedItem(ItemKind::TabContainer, id, name, label, visible, helpContextId);
}

void CMenuBuilder::BeginTab(const _bstr_t& label, const _bstr_t& name, bool visible) {
    OpenNumberedItem(ItemKind::Tab, name, label, visible);
}

void CMenuBuilder::BeginTab(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible,
                            std::int32_t helpContextId) {
    OpenNamedItem(ItemKind::Tab, id, name, label, visible, helpContextId);
}

bool CMenuBuilder::CanOpen(ItemKind kind) const {
    // A tab fits only directly into a tab container. If the answer is no, nothing is opened, and
    // the next EndMenu closes the item that was current before.
    return m_currentItem != nullptr &&
           (kind != ItemKind::Tab || dynamic_cast<CTabContainerMenuItem*>(m_currentItem) != nullptr);
}

// Needs a CanOpen that said yes, since the parent is used without a check and the cast for a tab
// throws if it is no container.
void CMenuBuilder::OpenItem(ItemKind kind, std::int32_t id, const _bstr_t& label, bool visible,
                            std::int32_t helpContextId) {
    std::unique_ptr<IMenuItem> item;
    if (kind == ItemKind::TabContainer)
        item = std::make_unique<CTabContainerMenuItem>(id, m_currentItem, label, visible);
    else
        item = std::make_unique<CMenuItemBase>(id, m_currentItem, label, visible);
    item->SetHelpContextId(helpContextId);

    IMenuItem* const parent = m_currentItem;
    // The plain pointer has to be taken before the item is moved to its parent.
    m_currentItem = item.get();
    if (kind == ItemKind::Tab)
        dynamic_cast<CTabContainerMenuItem&>(*parent).AddTab(std::move(item));
    else
        parent->AddChild(std::move(item));
}

void CMenuBuilder::OpenNamedItem(ItemKind kind, std::int32_t id, const _bstr_t& name, const _bstr_t& label,
                                 bool visible, std::int32_t helpContextId) {
    if (!CanOpen(kind))
        return;
    OpenItem(kind, id, label, visible, helpContextId);
    // With an identifier that is used twice, the later item is found here, while the first name
    // stays.
    m_itemsById[id] = m_currentItem;
    CLookupService& names = m_services.GetNameLookup();
    // AddName would keep the first name of the identifier anyway, but would also enter the second
    // name as another way to it.
    if (!names.HasID(id))
        names.AddName(id, name);
}

void CMenuBuilder::OpenNumberedItem(ItemKind kind, const _bstr_t& name, const _bstr_t& label, bool visible) {
    if (!CanOpen(kind))
        return;
    // Items with automatic numbers are not entered in m_itemsById, so GetMenuItem does not find
    // them; FindMenuItem does by name. Number 12 without a name becomes MenuItem12.
    const std::int32_t id = ++m_lastAutomaticId;
    OpenItem(kind, id, label, visible, -1);
    m_services.GetNameLookup().AddName(id, name.empty() ? u"MenuItem" + CConversions::to_string(id) : name);
}

void CMenuBuilder::EndMenu() {
    IMenuItem* const parent = m_currentItem != nullptr ? m_currentItem->GetParent() : nullptr;
    // The root has no parent, so a surplus EndMenu leaves it current.
    if (parent == nullptr)
        return;
    // The parent is the root here, so a top-level menu with everything below it is complete. Until
    // then items may have no roles, and FindMenuItemById does not find those.
    if (parent->GetParent() == nullptr)
        GiveRoles(*m_currentItem, parent->GetRoles());
    m_currentItem = parent;
}

void CMenuBuilder::AddEntry(_MenuEntry entry) {
    if (m_currentItem == nullptr)
        return;
    // The map keeps the address of the stored entry, so m_entries must not move its elements when
    // it grows.
    const _MenuEntry& added = m_entries.emplace_back(std::move(entry));
    m_currentItem->AddEntry(added);
    // 0 marks an entry without an identifier. If several entries share one, the last is found.
    if (added.id != 0)
        m_entriesById[added.id] = &added;
}

void CMenuBuilder::AddParameter(std::uint32_t id, const CEntryOptions& options) {
    AddEntry({.kind = ENTRY_PARAMETER, .id = id, .options = options});
}

void CMenuBuilder::AddBitParameter(std::uint32_t id, std::uint32_t bitMask, const CEntryOptions& options) {
    // The same kind as a whole parameter; only a mask other than 0 makes the layout show a single
    // bit.
    AddEntry({.kind = ENTRY_PARAMETER, .id = id, .options = options, .bitMask = bitMask});
}

void CMenuBuilder::AddIndexedParameter(std::uint32_t id, const std::vector<CIndexStep>& path,
                                       const CEntryOptions& options) {
    AddEntry({.kind = ENTRY_INDEXED_PARAMETER, .id = id, .options = options, .indexPath = path});
}

void CMenuBuilder::AddParameterReference(std::uint32_t id, const CEntryOptions& options) {
    AddEntry({.kind = ENTRY_PARAMETER_REFERENCE, .id = id, .options = options});
}

void CMenuBuilder::AddFloatBar(std::uint32_t id, bool horizontal, const CEntryOptions& options) {
    AddEntry({.kind = ENTRY_FLOAT_BAR, .id = id, .options = options, .isHorizontal = horizontal});
}

void CMenuBuilder::AddMethodButton(const _bstr_t& methodName, bool visible) {
    // The text holds the name of the method, by which the layout looks up the method and its
    // action identifier.
    AddEntry({.kind = ENTRY_METHOD_BUTTON, .text = methodName, .options = {.isVisible = visible}});
}

void CMenuBuilder::AddCustomDialog(std::uint32_t id) {
    AddEntry({.kind = ENTRY_CUSTOM_DIALOG, .id = id});
}

void CMenuBuilder::AddCaption(const _bstr_t& text, bool visible) {
    // The 0 keeps the caption out of the search by identifier.
    AddCaption(0, text, visible);
}

void CMenuBuilder::AddCaption(std::uint32_t id, const _bstr_t& text, bool visible) {
    AddEntry({.kind = ENTRY_CAPTION, .id = id, .text = text, .options = {.isVisible = visible}});
}

void CMenuBuilder::AddStaticText(const _bstr_t& text, bool visible) {
    AddEntry({.kind = ENTRY_STATIC_TEXT, .text = text, .options = {.isVisible = visible}});
}

void CMenuBuilder::AddImage(const _bstr_t& path) {
    AddEntry({.kind = ENTRY_IMAGE, .text = path});
}

void CMenuBuilder::NextColumn() {
    AddLayoutEntry(ENTRY_NEXT_COLUMN);
}

void CMenuBuilder::NewRow() {
    AddLayoutEntry(ENTRY_NEW_ROW);
}

void CMenuBuilder::AddLayoutEntry(MenuEntryKind kind) {
    AddEntry({.kind = kind});
    // Places are written only into double-column views, so without this the entry would have no
    // effect.
    if (m_currentItem != nullptr)
        m_currentItem->SetDoubleColumn(true);
}

void CMenuBuilder::SetHelpContextId(std::int32_t id) {
    if (m_currentItem != nullptr)
        m_currentItem->SetHelpContextId(id);
}

void CMenuBuilder::SetVerticalDivider(bool divider) {
    if (m_currentItem == nullptr)
        return;
    m_currentItem->SetVerticalDivider(divider);
    // Setting the divider makes the item double-column even if the divider is false.
    m_currentItem->SetDoubleColumn(true);
}

IMenuItem* CMenuBuilder::GetMenuItem(std::int32_t id) {
    const auto item = m_itemsById.find(id);
    return item != m_itemsById.end() ? item->second : nullptr;
}

const _MenuEntry* CMenuBuilder::GetMenuEntry(std::uint32_t parameterId) {
    const auto entry = m_entriesById.find(parameterId);
    return entry != m_entriesById.end() ? entry->second : nullptr;
}

IMenuItem* CMenuBuilder::FindMenuItem(std::uint32_t roles, const _bstr_t& progId, const _bstr_t& name) {
    const _MenuTree* tree = FindMenuTree(progId);
    const CLookupService& names = m_services.GetNameLookup();
    // The name is tested first because GetIDForName throws for an unknown one.
    if (tree == nullptr || !names.HasName(name))
        return nullptr;
    return FindMenuItemById(*tree->root, static_cast<std::int32_t>(names.GetIDForName(name)), roles);
}

const _MenuTree* CMenuBuilder::FindMenuTree(const _bstr_t& progId) const {
    // If two trees have the same progId, the first one is used.
    const auto tree = std::ranges::find(m_trees, progId, &_MenuTree::progId);
    return tree != m_trees.end() ? &*tree : nullptr;
}

IMenuItem* CMenuBuilder::FindMenuItemById(IMenuItem& item, std::int32_t id, std::uint32_t roles) {
    // One common role is enough: roles 6 and 4 share the bit 4. An item with the right identifier
    // but no common role does not end the search, which goes on below it and then beside it.
    if (item.GetId() == id && (item.GetRoles() & roles) != 0)
        return &item;
    for (const auto& child : item.GetChildren()) {
        if (IMenuItem* const found = FindMenuItemById(*child, id, roles))
            return found;
    }
    return nullptr;
}

CPrimitiveParameter* CMenuBuilder::GetPrimitiveParameter(std::int32_t dataSet, std::uint32_t parameterId) {
    // Gives null for a parameter that is not a primitive one.
    return dynamic_cast<CPrimitiveParameter*>(
        &RequireParameter(m_parameters.GetVirtualMemory(dataSet), parameterId));
}
