/*
 * Builds a layout description inside an XML document that the caller supplies. The constructor
 * finds or makes the root element, AddGenericView puts views into one shared ApplicationArea, and
 * AddCaptionControl fills the latest view, so a view has to be added first.
 */
#include "fdt/UILayoutDescriptionBuilder.h"

#include "foundation/Conversions.h"

namespace {

XMLElementPtr Append(const XMLDocumentPtr& document, const XMLNodePtr& parent, const _bstr_t& name) {
    return parent->appendChild(document->createElement(name))->asElement();
}

XMLElementPtr FindOrAppend(const XMLDocumentPtr& document, const XMLNodePtr& parent, const _bstr_t& path,
                           const _bstr_t& name) {
    // The path decides how far the search goes: "//" covers the whole document, wherever the
    // parent stands, while "./" covers only the parent's own children. A new element goes directly
    // under the parent in both cases.
    const XMLNodePtr found = parent->selectSingleNode(path + name);
    return found ? found->asElement() : Append(document, parent, name);
}

}  // namespace

CUILayoutDescriptionBuilder::CUILayoutDescriptionBuilder(const XMLDocumentPtr& document)
    : m_document(document), m_layout(FindOrAppend(document, document, u"//", u"UILayoutDescription")) {}

XMLElementPtr CUILayoutDescriptionBuilder::AddGenericView(std::uint32_t viewId, LayoutKind layout,
                                                          bool autoSizeLabels, std::uint32_t helpContextId) {
    // Looked up only with the first view, so a description without views gets no empty
    // ApplicationArea.
    if (!m_applicationArea)
        m_applicationArea = FindOrAppend(m_document, m_layout, u"//", u"ApplicationArea");
    m_view = Append(m_document, m_applicationArea, u"GenericView");
    m_view->setAttribute(u"layoutManager", layout == LAYOUT_DUMMY ? u"DummyLayout" : u"SingleColumnLayout");
    if (autoSizeLabels)
        m_view->setAttribute(u"autoSizeLables", u"1");
    // 0 means no help context, and the attribute is left out.
    if (helpContextId != 0)
        m_view->setAttribute(u"helpContextId", CConversions::to_string(helpContextId));
    m_view->setAttribute(u"viewId", CConversions::to_string(viewId));
    return m_view;
}

XMLElementPtr CUILayoutDescriptionBuilder::AddCaptionControl(std::uint32_t controlId, const _bstr_t& label) {
    const XMLElementPtr control = Append(m_document, m_view, u"FdtCaptionControl");
    control->setAttribute(u"controlId", CConversions::to_string(controlId));
    control->setAttribute(u"label", label);
    return control;
}

void CUILayoutDescriptionBuilder::AddChoiceCollection(const XMLElementPtr& control, const _bstr_t& caption,
                                                      const _bstr_t& tag) {
    const XMLDocumentPtr document = control->ownerDocument();
    // Later calls for the same control find this collection again and add their choice to it.
    const XMLElementPtr choices = FindOrAppend(document, control, u"./", u"ChoiceCollection");
    const XMLElementPtr choice = Append(document, choices, u"Choice");
    choice->setAttribute(u"caption", caption);
    choice->setAttribute(u"tag", tag);
}
