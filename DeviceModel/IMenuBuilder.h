// Builds one tree of menus for each user-interface control. Entries and menus go to the menu that is open.
#pragma once

#include "DeviceModel/IMenuItem.h"

class CPrimitiveParameter;

class IMenuBuilder {
public:
    virtual ~IMenuBuilder() = default;

    virtual void StartMenuTree(const _bstr_t& progId, bool hideNavigation) = 0;

    // A label is by custom a text key in braces. Without an identifier the menu gets one of its own, and
    // without a name one that is made from it.
    virtual void BeginMenu(const _bstr_t& label, const _bstr_t& name = {}, bool visible = true) = 0;
    virtual void BeginMenu(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible = true,
                           std::int32_t helpContextId = -1) = 0;
    virtual void BeginTabContainer(const _bstr_t& label, const _bstr_t& name = {}, bool visible = true) = 0;
    virtual void BeginTabContainer(std::int32_t id, const _bstr_t& name, const _bstr_t& label,
                                   bool visible = true, std::int32_t helpContextId = -1) = 0;
    // Nothing happens when the open menu is no tab container.
    virtual void BeginTab(const _bstr_t& label, const _bstr_t& name = {}, bool visible = true) = 0;
    virtual void BeginTab(std::int32_t id, const _bstr_t& name, const _bstr_t& label, bool visible = true,
                          std::int32_t helpContextId = -1) = 0;
    virtual void EndTab() = 0;
    virtual void EndMenu() = 0;

    virtual void AddParameter(std::uint32_t id, const CEntryOptions& options = {}) = 0;
    virtual void AddBitParameter(std::uint32_t id, std::uint32_t bitMask,
                                 const CEntryOptions& options = {}) = 0;
    virtual void AddIndexedParameter(std::uint32_t id, const std::vector<CIndexStep>& path,
                                     const CEntryOptions& options = {}) = 0;
    virtual void AddParameterReference(std::uint32_t id, const CEntryOptions& options = {}) = 0;  // not shown
    virtual void AddFloatBar(std::uint32_t id, bool horizontal, const CEntryOptions& options = {}) = 0;
    virtual void AddMethodButton(const _bstr_t& methodName, bool visible = true) = 0;
    virtual void AddCustomDialog(std::uint32_t id) = 0;
    virtual void AddCaption(const _bstr_t& text, bool visible = true) = 0;
    virtual void AddCaption(std::uint32_t id, const _bstr_t& text, bool visible = true) = 0;
    virtual void AddStaticText(const _bstr_t& text, bool visible = true) = 0;
    virtual void AddImage(const _bstr_t& path) = 0;
    // These three give the open menu two columns.
    virtual void NextColumn() = 0;
    virtual void NewRow() = 0;
    virtual void SetVerticalDivider(bool divider) = 0;
    virtual void SetHelpContextId(std::int32_t id) = 0;

    // None when there is nothing of that identifier or name.
    virtual IMenuItem* GetMenuItem(std::int32_t id) = 0;
    virtual IMenuItem* FindMenuItem(std::uint32_t roles, const _bstr_t& progId, const _bstr_t& name) = 0;
    virtual const _MenuEntry* GetMenuEntry(std::uint32_t parameterId) = 0;
    virtual CPrimitiveParameter* GetPrimitiveParameter(std::int32_t dataSet, std::uint32_t parameterId) = 0;
};
