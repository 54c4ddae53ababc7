// The layout descriptions that are written from the menus.
#include <algorithm>

#include "DeviceModel/BrandingManager.h"
#include "DeviceModel/LayoutControls.h"
#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/ParameterDescriptionBuilder.h"
#include "fdt/UserInfo.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"

namespace {

constexpr const OLECHAR* emptyLayout =
    u"<UILayoutDescription><NavigationArea/><ApplicationArea enableIconTooltip='1'>\t"
    u"<GenericView viewId='0' layoutManager='SingleColumnLayout'/></ApplicationArea></UILayoutDescription>";
constexpr const OLECHAR* emptyNavigation = u"<UILayoutDescription><NavigationArea/></UILayoutDescription>";

enum MenuStatus : std::uint32_t {
    STATUS_NORMAL = 0,
    STATUS_DIFFERS = 3,
    STATUS_SEMANTIC_ERROR = 4,
    STATUS_NOT_AVAILABLE = 5,
    STATUS_DIFFERS_WITH_ERROR = 7,
};

XMLDocumentPtr Load(const _bstr_t& layout) {
    return GetXMLLoader().LoadFromString(layout, false, g_nullNamespaceManager);
}

_bstr_t Finish(const XMLDocumentPtr& document) {
    CTranslator().TranslateAttributeValues(document);
    return document->xml();
}

std::uint32_t GetUserRoles(const CUserInfo* user) {
    if (user == nullptr)
        return ROLE_OBSERVER;
    constexpr const char* here = "CMenuBuilder::GetUserRoles";
    std::uint32_t roles = ROLE_OBSERVER << user->GetUserLevel();
    // Without information from the frame, both questions throw.
    CatchFailure(here, [&] { roles |= user->IsAdministrator() * ROLE_ADMINISTRATOR; });
    CatchFailure(here, [&] { roles |= user->IsOEMService() * ROLE_OEM_SERVICE; });
    return roles;
}

bool IsOffered(const IMenuItem& item, std::uint32_t roles) {
    return item.IsVisible() && (item.GetRoles() & roles) != 0;
}

void DescribeTree(const XMLDocumentPtr& document, const _MenuTree& tree) {
    document->documentElement()->setAttribute(u"progId", tree.progId);
    document->selectSingleNode(u"//NavigationArea")
        ->asElement()
        ->setAttribute(u"hide", CConversions::to_string(tree.hideNavigation));
}

bool ShowsParameter(const _MenuEntry& entry) {
    return entry.options.isVisible && entry.id != 0 &&
           (entry.kind == ENTRY_PARAMETER || entry.kind == ENTRY_INDEXED_PARAMETER);
}

}  // namespace

_bstr_t CMenuBuilder::GetLayoutDescription(const CUserInfo* user, const _bstr_t& progId,
                                           std::int32_t dataSet) {
    CAutoLock lock(&m_lock);
    IVirtualMemory& memory = m_parameters.GetVirtualMemory(dataSet);
    m_roles = GetUserRoles(user);
    const XMLDocumentPtr document = Load(emptyLayout);
    const XMLNodePtr navigationArea = document->selectSingleNode(u"//NavigationArea");
    // What has been written before a failure is still of use.
    LogFailure("CMenuBuilder::GetLayoutDescription", {}, [&] {
        const _MenuTree* tree = FindMenuTree(progId);
        if (tree == nullptr)
            return;
        DescribeTree(document, *tree);
        for (const auto& item : tree->root->GetChildren()) {
            if (IsOffered(*item, m_roles))
                BuildNavigationEntryXml(*item, memory, navigationArea);
        }
    });
    RemoveEmptyNavigationEntries(navigationArea, document->selectSingleNode(u"//ApplicationArea"));
    return Finish(document);
}

void CMenuBuilder::BuildNavigationEntryXml(const IMenuItem& item, IVirtualMemory& dataSet,
                                           const XMLNodePtr& parent) {
    const XMLElementPtr entry = parent->ownerDocument()->createElement(u"Entry");
    entry->setAttribute(u"label", item.GetTag());
    entry->setAttribute(u"assignedApplicationViewId", item.GetId());
    if (item.GetParent() != nullptr && item.GetParent()->GetId() == ROOT_ITEM_ID)
        entry->setAttribute(u"tag", u"RootItem");
    const DataStatus status = GetDataStatus(item, dataSet);
    entry->setAttribute(u"dataStatus", CConversions::to_string(status.status));
    entry->setAttribute(u"semanticError", status.semanticError);
    parent->appendChild(entry);
    for (const auto& child : item.GetChildren()) {
        if (IsOffered(*child, m_roles))
            BuildNavigationEntryXml(*child, dataSet, entry);
    }
}

bool CMenuBuilder::RemoveEmptyNavigationEntries(const XMLNodePtr& node, const XMLNodePtr& applicationArea) {
    bool isEmpty = true;
    for (const XMLNodePtr child : node->childNodes())
        isEmpty = RemoveEmptyNavigationEntries(child, applicationArea) && isEmpty;
    const _bstr_t viewId = CXMLUtilities::GetAttributeValue(node, {}, u"assignedApplicationViewId");
    if (!isEmpty || viewId.empty())
        return false;
    const XMLNodePtr view = applicationArea->selectSingleNode(
        u".//GenericView[@viewId=" + CXMLUtilities::QuoteForSelection(viewId) + u"]");
    if (!view || view->firstChild())
        return false;
    CXMLUtilities::RemoveXMLElement(node);
    return true;
}

_bstr_t CMenuBuilder::GetLayoutDescriptionEx(const CUserInfo* user, const _bstr_t& progId,
                                             std::int32_t dataSet, std::int32_t viewId) {
    CAutoLock lock(&m_lock);
    IVirtualMemory& memory = m_parameters.GetVirtualMemory(dataSet);
    const _MenuTree* tree = FindMenuTree(progId);
    if (tree == nullptr)
        return emptyLayout;
    return LogFailure("CMenuBuilder::GetLayoutDescriptionEx", {}, _bstr_t(emptyLayout), [&]() -> _bstr_t {
        const IMenuItem* item = FindMenuItemById(*tree->root, viewId, GetUserRoles(user));
        if (item == nullptr)
            return emptyLayout;
        const XMLDocumentPtr document = Load(emptyLayout);
        DescribeTree(document, *tree);
        const _bstr_t picture =
            m_brandingManager != nullptr ? m_brandingManager->GetLargeDevicePicturePath({}) : _bstr_t();
        CLayoutControls(memory, m_services.GetNameLookup(), m_operations, document)
            .BuildApplicationViewXml(*item, document->selectSingleNode(u"//ApplicationArea"), picture);
        return Finish(document);
    });
}

_bstr_t CMenuBuilder::BuildNavigationLayout(std::int32_t dataSet, const _bstr_t& progId) {
    CAutoLock lock(&m_lock);
    const XMLDocumentPtr document = Load(emptyNavigation);
    LogFailure("CMenuBuilder::BuildNavigationLayout", {}, [&] {
        const _MenuTree* tree = FindMenuTree(progId);
        if (tree == nullptr)
            return;
        IVirtualMemory& memory = m_parameters.GetVirtualMemory(dataSet);
        for (const auto& item : tree->root->GetChildren()) {
            if (IsOffered(*item, m_roles))
                AppendApplicationViewXml(*item, memory, document->selectSingleNode(u"//NavigationArea"));
        }
    });
    return Finish(document);
}

std::uint32_t CMenuBuilder::AppendApplicationViewXml(const IMenuItem& item, IVirtualMemory& dataSet,
                                                     const XMLNodePtr& navigationArea) {
    const DataStatus own = GetDataStatus(item, dataSet);
    std::uint32_t status = own.status;
    for (const auto& child : item.GetChildren()) {
        if (IsOffered(*child, m_roles))
            status = std::max(status, AppendApplicationViewXml(*child, dataSet, navigationArea));
    }
    const XMLElementPtr view = navigationArea->ownerDocument()->createElement(u"ApplicationView");
    view->setAttribute(u"viewID", item.GetId());
    view->setAttribute(u"state", CConversions::to_string(status));
    view->setAttribute(u"semanticError", own.semanticError);
    navigationArea->appendChild(view);
    return status;
}

CMenuBuilder::DataStatus CMenuBuilder::GetDataStatus(const IMenuItem& item, IVirtualMemory& dataSet) {
    // One menu with a fault does not take those behind it with it.
    return LogFailure("CMenuBuilder::GetDataStatus", {}, DataStatus{STATUS_NOT_AVAILABLE, {}},
                      [&] { return CollectDataStatus(item, dataSet); });
}

CMenuBuilder::DataStatus CMenuBuilder::CollectDataStatus(const IMenuItem& item, IVirtualMemory& dataSet) {
    bool differs = false;
    bool hasError = false;
    DataStatus result;
    for (const _MenuEntry* entry : item.GetEntries()) {
        if (!ShowsParameter(*entry))
            continue;
        const CParameterState state = GetParameterState(dataSet, RequireParameter(dataSet, entry->id));
        if (state.hasSemanticError)
            result.semanticError = state.semanticError;
        if (!state.isAvailable) {
            result.status = differs && hasError ? STATUS_DIFFERS_WITH_ERROR : STATUS_NOT_AVAILABLE;
            return result;
        }
        differs |= state.differs;
        hasError |= state.hasSemanticError;
    }
    if (hasError)
        result.status = differs ? STATUS_DIFFERS_WITH_ERROR : STATUS_SEMANTIC_ERROR;
    else
        result.status = differs ? STATUS_DIFFERS : STATUS_NORMAL;
    return result;
}
