// Adds views and controls to the layout description that user controls show.
#pragma once

#include "platform/XmlDom.h"

enum LayoutKind : std::int32_t { LAYOUT_SINGLE_COLUMN, LAYOUT_DUMMY };

class CUILayoutDescriptionBuilder {
public:
    // Works on the document's UILayoutDescription element, or makes one.
    explicit CUILayoutDescriptionBuilder(const XMLDocumentPtr& document);

    XMLElementPtr AddGenericView(std::uint32_t viewId, LayoutKind layout = LAYOUT_SINGLE_COLUMN,
                                 bool autoSizeLabels = false, std::uint32_t helpContextId = 0);
    // Into the view that was added last.
    XMLElementPtr AddCaptionControl(std::uint32_t controlId, const _bstr_t& label);
    static void AddChoiceCollection(const XMLElementPtr& control, const _bstr_t& caption, const _bstr_t& tag);
    _bstr_t GetXML() const { return m_document->xml(); }

private:
    XMLDocumentPtr m_document;
    XMLElementPtr m_layout;
    XMLElementPtr m_applicationArea;
    XMLElementPtr m_view;
};
