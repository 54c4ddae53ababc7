// Menus as the layout writers read them.
#pragma once

#include <memory>
#include <vector>

#include "DeviceModel/IndexPath.h"
#include "platform/BStr.h"

enum UserRole : std::uint32_t {
    ROLE_OBSERVER = 1,
    ROLE_OPERATOR = 2,
    ROLE_MAINTENANCE = 4,
    ROLE_PLANNING_ENGINEER = 8,
    ROLE_OEM_SERVICE = 16,
    ROLE_ADMINISTRATOR = 32,
    ROLE_ALL = 63,
};

enum MenuEntryKind : std::int32_t {
    ENTRY_PARAMETER = 1,
    ENTRY_METHOD_BUTTON = 2,
    ENTRY_CAPTION = 3,
    ENTRY_STATIC_TEXT = 4,
    ENTRY_INDEXED_PARAMETER = 5,
    ENTRY_IMAGE = 6,
    ENTRY_FLOAT_BAR = 7,
    ENTRY_NEXT_COLUMN = 8,
    ENTRY_NEW_ROW = 9,
    ENTRY_CUSTOM_DIALOG = 10,
    ENTRY_PARAMETER_REFERENCE = 11,
};

struct CEntryOptions {
    bool isVisible = true;
    bool isReadOnly = false;
    bool autoSize = false;  // texts as wide as their greatest length
    std::int32_t helpContextId = -1;
    std::int32_t controlWidth = -1;
    bool showInstanceDataSetIcon = false;
};

// One control of a view, or an instruction for its layout.
struct _MenuEntry {
    MenuEntryKind kind;
    std::uint32_t id = 0;  // of the parameter or the dialog
    _bstr_t text = {};     // caption, text, method name or picture path
    CEntryOptions options = {};
    std::uint32_t bitMask = 0;  // of the one bit that is shown
    bool isHorizontal = true;
    std::vector<CIndexStep> indexPath = {};
};

class IMenuItem {
public:
    virtual ~IMenuItem() = default;

    virtual void AddChild(std::unique_ptr<IMenuItem> item) = 0;
    virtual void AddEntry(const _MenuEntry& entry) = 0;  // the menu builder owns it
    virtual void AddRoles(std::uint32_t roles) = 0;
    virtual std::uint32_t GetRoles() const = 0;
    virtual std::int32_t GetId() const = 0;
    virtual IMenuItem* GetParent() const = 0;
    virtual const _bstr_t& GetTag() const = 0;  // the label
    virtual void SetTag(const _bstr_t& label) = 0;
    virtual bool IsVisible() const = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual const std::vector<std::unique_ptr<IMenuItem>>& GetChildren() const = 0;
    virtual const std::vector<const _MenuEntry*>& GetEntries() const = 0;
    virtual const _MenuEntry* FindEntry(std::uint32_t id) const = 0;  // the first one
    // By place; none outside the list.
    std::int32_t GetChildCount() const { return static_cast<std::int32_t>(GetChildren().size()); }
    IMenuItem* GetChild(std::int32_t index) const {
        return index >= 0 && index < GetChildCount() ? GetChildren()[index].get() : nullptr;
    }
    std::int32_t GetEntryCount() const { return static_cast<std::int32_t>(GetEntries().size()); }
    const _MenuEntry* GetEntry(std::int32_t index) const {
        return index >= 0 && index < GetEntryCount() ? GetEntries()[index] : nullptr;
    }
    virtual void SetDoubleColumn(bool doubleColumn) = 0;
    virtual bool IsDoubleColumn() const = 0;
    virtual void SetVerticalDivider(bool divider) = 0;
    virtual bool HasVerticalDivider() const = 0;
    virtual void SetHelpContextId(std::int32_t id) = 0;
    virtual std::int32_t GetHelpContextId() const = 0;
};
