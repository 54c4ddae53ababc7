/*
 * Loads a layout file and hands out the XML of single layouts from it. GetLayout queries m_layouts
 * without a check, so a Load that succeeded has to come first.
 */
#include "DeviceModel/LayoutBuilder.h"

#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"

void CLayoutBuilder::Load(const _bstr_t& path) {
    const CLocation here("CLayoutBuilder::Load");
    // Cleared first, so that a failed load does not leave the layouts of an earlier file behind.
    m_layouts = nullptr;
    const CBaseException failure = CatchFailure(
        here, [&] { m_layouts = GetXMLLoader().LoadFromFile(path, true, g_nullNamespaceManager); });
    if (failure.IsSet())
        throw CBaseException(here, Translate(u"ID_ERROR_NOPUILAYOUTFILE") + u" (" + path + u")", {});
}

_bstr_t CLayoutBuilder::GetLayout(const _bstr_t& progId) const {
    XMLNodePtr common;
    for (const XMLNodePtr layout : m_layouts->selectNodes(u"//UILayoutDescription")) {
        const XMLNodePtr owner = layout->asElement()->getAttributeNode(u"progId");
        if (owner && owner->text() == progId)
            return layout->xml();
        // Only the first layout without a progId is remembered, and the search goes on, since an
        // exact match further down still wins.
        if (!owner && !common)
            common = layout;
    }
    return common ? common->xml() : u"<UILayoutDescription />";
}
