/*
 * Turns a menu item into a view element and its visible entries, in their order, into control
 * elements below it. Entries for columns and rows write nothing; they change the flags for the
 * place of the next control, which AddControl writes into double-column views. These flags are
 * shared by the whole object and start anew with each view. Parameters get a control by their
 * class, their display style and the options of the entry.
 */
#include "DeviceModel/LayoutControls.h"

#include "DeviceModel/DataTypeTable.h"
#include "DeviceModel/ImageParameter.h"
#include "DeviceModel/LookupService.h"
#include "DeviceModel/MenuItems.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLUtilities.h"

namespace {

_bstr_t Flag(bool value) {
    return CConversions::to_string(value);
}

_bstr_t Number(std::uint32_t value) {
    return CConversions::to_string(value);
}

// Keys in braces are translated together, when the document is complete.
_bstr_t KeyInBraces(const _bstr_t& key) {
    // An empty key stays empty, so that no pair of braces without a key gets into the document.
    return key.empty() ? key : u"{" + key + u"}";
}

bool IsInBraces(const _bstr_t& text) {
    // The length is tested first because front and back need at least one character.
    return text.length() >= 2 && text.str().front() == u'{' && text.str().back() == u'}';
}

void SetHelpContext(const XMLElementPtr& control, const _MenuEntry& entry) {
    // -1 means that the entry has no help context. Controls spell this attribute helpContextID,
    // views spell it helpContextId.
    if (entry.options.helpContextId != -1)
        control->setAttribute(u"helpContextID", entry.options.helpContextId);
}

void SetReadOnly(const XMLElementPtr& control, const _MenuEntry& entry) {
    // The attribute is written only to disable a control; without it the reader's default applies.
    if (entry.options.isReadOnly)
        control->setAttribute(u"enabled", u"0");
}

void SetIcon(const XMLElementPtr& control, const _MenuEntry& entry) {
    control->setAttribute(u"showInstanceDatasetIcon", Flag(entry.options.showInstanceDataSetIcon));
}

XMLElementPtr AddElement(const XMLElementPtr& parent, const OLECHAR* name) {
    return parent->appendChild(parent->ownerDocument()->createElement(name))->asElement();
}

void AddBitEnumeratorXml(const XMLElementPtr& list, const CPossibleEnumValue& bit, const _bstr_t& helpKey) {
    const XMLElementPtr enumerator = AddElement(list, u"BitEnumerator");
    enumerator->setAttribute(u"label", KeyInBraces(bit.labelKey));
    enumerator->setAttribute(u"value", Number(bit.value));
    if (!helpKey.empty())
        enumerator->setAttribute(u"tooltip", KeyInBraces(helpKey));
    enumerator->setAttribute(u"status", u"ok");
}

// A mask other than 0 asks for one bit, shown by a control of its own, and the display style does
// not matter then. Only the handling of the parameter counts here; a read-only entry keeps the
// check control and is disabled by SetReadOnly.
const OLECHAR* GetBitControl(const CBitEnumParameter& parameter, std::uint32_t bitMask) {
    if (bitMask != 0)
        return parameter.GetHandling() == HANDLING_READ ? u"FdtBitControl" : u"FdtBitCheckControl";
    switch (parameter.GetDisplayStyle()) {
        case BIT_STYLE_LED:
            return u"FdtLEDControl";
        case BIT_STYLE_LED2:
            return u"FdtLEDControl2";
        default:
            return u"FdtBitEnumeratedControl";
    }
}

// True for a menu without entries or with one visible caption. Hidden entries count as well: a
// caption next to a hidden parameter makes two entries, so the result is false.
bool ShowsOnlyItsCaption(const IMenuItem& item) {
    const auto& entries = item.GetEntries();
    return entries.empty() || (entries.size() == 1 && entries.front()->kind == ENTRY_CAPTION &&
                               entries.front()->options.isVisible);
}

}  // namespace

void CLayoutControls::BuildApplicationViewXml(const IMenuItem& item, const XMLNodePtr& parent,
                                              const _bstr_t& devicePicture) {
    // A tab container is not a view itself: its tabs come back through this method one by one, and
    // each of them sets the flags for its own view.
    if (const auto* container = dynamic_cast<const CTabContainerMenuItem*>(&item)) {
        BuildTabContainerXml(*container, parent, devicePicture);
        return;
    }
    // The flags have to be set before GetView, which reads m_isDoubleColumn for the layout
    // manager. The first control of a view starts a row even without an entry for a new row.
    m_isDoubleColumn = item.IsDoubleColumn();
    m_isNewRow = true;
    m_isSecondColumn = false;
    const XMLElementPtr view = GetView(item, parent);
    // A hidden entry is skipped before it can touch the flags, so a new row that was announced is
    // kept for the next visible entry.
    for (const _MenuEntry* entry : item.GetEntries()) {
        if (entry->options.isVisible)
            BuildEntryXml(view, *entry);
    }
    if (ShowsOnlyItsCaption(item))
        BuildImageControlXml(view, devicePicture, {});
}

void CLayoutControls::BuildTabContainerXml(const CTabContainerMenuItem& container, const XMLNodePtr& parent,
                                           const _bstr_t& devicePicture) {
    // Without tabs there is no element at all, but a container whose tabs are all hidden still
    // gives an empty one.
    if (container.GetTabs().empty())
        return;
    const XMLElementPtr element = CreateControl(u"TabbedContainer");
    element->setAttribute(u"viewId", container.GetId());
    parent->appendChild(element);
    for (const auto& tab : container.GetTabs()) {
        if (tab->IsVisible())
            BuildApplicationViewXml(*tab, element, devicePicture);
    }
}

// Finds the view of the item directly below the parent or creates it. A view that is found keeps
// its attributes, and the controls that follow are appended behind those it already has. The
// identifier is a number, so it needs no escaping inside the quotes of the XPath.
XMLElementPtr CLayoutControls::GetView(const IMenuItem& item, const XMLNodePtr& parent) {
    const _bstr_t viewId = CConversions::to_string(item.GetId());
    if (const XMLNodePtr view = parent->selectSingleNode(u"./GenericView[@viewId='" + viewId + u"']"))
        return view->asElement();
    const XMLElementPtr view = CreateControl(u"GenericView");
    view->setAttribute(u"viewId", viewId);
    // A tag in braces stays as it is for the translation of the complete document; any other tag
    // is translated now.
    view->setAttribute(u"label",
                       IsInBraces(item.GetTag()) ? item.GetTag() : TranslateOptional(item.GetTag()));
    view->setAttribute(u"layoutManager", m_isDoubleColumn ? u"DoubleColumnLayout" : u"SingleColumnLayout");
    if (m_isDoubleColumn)
        view->setAttribute(u"verticalDivider", Flag(item.HasVerticalDivider()));
    // Negative identifiers, such as the -1 of menus that are numbered automatically, stand for no
    // help context.
    if (item.GetHelpContextId() >= 0)
        view->setAttribute(u"helpContextId", item.GetHelpContextId());
    parent->appendChild(view);
    return view;
}

void CLayoutControls::BuildEntryXml(const XMLElementPtr& view, const _MenuEntry& entry) {
    // The two layout entries return instead of breaking, so they do not reach the reset at the
    // end. For new row, A, next column, B, C the places are: A starts the row in the first column,
    // B and C follow in the second one without starting a row. Only another new row leads back to
    // the first column.
    switch (entry.kind) {
        case ENTRY_NEXT_COLUMN:
            m_isSecondColumn = true;
            return;
        case ENTRY_NEW_ROW:
            m_isNewRow = true;
            m_isSecondColumn = false;
            return;
        case ENTRY_PARAMETER:
            BuildParameterControlXml(view, entry, RequireParameter(m_dataSet, entry.id));
            break;
        case ENTRY_INDEXED_PARAMETER:
            // The index is read while the view is written, so the control belongs to the element
            // that is selected at this moment. Without an element the entry is left out.
            if (CParameterBase* element = ResolveIndexedParameter(m_dataSet, entry.id, entry.indexPath))
                BuildParameterControlXml(view, entry, *element);
            break;
        case ENTRY_METHOD_BUTTON:
            BuildMethodControlXml(view, entry.text);
            break;
        case ENTRY_CAPTION:
            BuildTextControlXml(view, u"FdtCaptionControl", u"label", entry.text);
            break;
        case ENTRY_STATIC_TEXT:
            BuildTextControlXml(view, u"FdtStaticTextControl", u"staticText", entry.text);
            break;
        case ENTRY_IMAGE:
            // The empty tag tells that no parameter stands behind this picture.
            BuildImageControlXml(view, entry.text, {});
            break;
        case ENTRY_FLOAT_BAR:
            BuildFloatBarControlXml(view, entry);
            break;
        case ENTRY_CUSTOM_DIALOG:
            BuildCustomDialogControlXml(view, entry);
            break;
        // A reference is known to the menu but gets no control.
        case ENTRY_PARAMETER_REFERENCE:
            break;
    }
    // Only the entry directly after the start of a row may carry newRow.
    m_isNewRow = false;
}

void CLayoutControls::BuildParameterControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                               CParameterBase& parameter) {
    // The attributes of one parameter belong together.
    CAutoLock lock(&m_dataSet.GetLock());
    // Other kinds of parameters, such as whole arrays, get no control. The path of an image
    // parameter is translated here, because BuildImageControlXml writes what it is given.
    if (auto* primitive = dynamic_cast<CPrimitiveParameter*>(&parameter))
        BuildPrimitiveControlXml(view, entry, *primitive);
    else if (const auto* image = dynamic_cast<CImageParameter*>(&parameter))
        BuildImageControlXml(view, TranslatePath(image->GetImagePath()), Number(parameter.GetId()));
}

void CLayoutControls::BuildPrimitiveControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                               CPrimitiveParameter& parameter) {
    const OLECHAR* element = GetDataTypeInfo(parameter.GetTypeCode()).control;
    // This holds for all primitive parameters, although only the last branch below uses the
    // element name from the table: a type without a control there is left out even if it is a
    // number or a list.
    if (!parameter.IsVisible() || element == nullptr)
        return;
    // The first cast that fits decides, so the order matters as soon as one of these classes
    // derives from another.
    if (auto* number = dynamic_cast<CNumericParameter*>(&parameter))
        BuildNumericControlXml(view, entry, *number);
    else if (auto* bits = dynamic_cast<CBitEnumParameter*>(&parameter))
        BuildBitControlXml(view, entry, *bits);
    else if (auto* list = dynamic_cast<CEnumParameter*>(&parameter))
        BuildEnumControlXml(view, entry, *list);
    else
        BuildStandardControlXml(view, entry, parameter, element);
}

void CLayoutControls::BuildEnumControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                          CEnumParameter& parameter) {
    // Option buttons are tested first, so they stay option buttons in a read-only entry and are
    // only disabled.
    if (parameter.GetDisplayStyle() == ENUM_STYLE_OPTION_BUTTONS) {
        BuildOptionControlXml(view, entry, parameter);
        return;
    }
    // One of the three reasons is enough for plain text: the parameter can only be read, the entry
    // is read-only, or the style asks for it. Otherwise the user gets a combo box.
    const bool isText = parameter.GetHandling() == HANDLING_READ || entry.options.isReadOnly ||
                        parameter.GetDisplayStyle() == ENUM_STYLE_TEXT;
    BuildStandardControlXml(view, entry, parameter,
                            isText ? u"FdtEnumTextControl" : u"FdtCustomComboBoxControl");
}

void CLayoutControls::BuildStandardControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                              CPrimitiveParameter& parameter, const OLECHAR* element) {
    const XMLElementPtr control = CreateControl(element);
    control->setAttribute(u"tag", Number(parameter.GetId()));
    // -1 leaves the width to the control; any other value goes into a child element, not into an
    // attribute.
    if (entry.options.controlWidth != -1)
        AddElement(control, u"OverwriteSize")->setAttribute(u"controlWidth", entry.options.controlWidth);
    SetHelpContext(control, entry);
    const auto* text = dynamic_cast<CStringParameter*>(&parameter);
    // Only texts have a declared length to size the control by, so the option has no effect on
    // other parameters.
    if (entry.options.autoSize && text != nullptr) {
        control->setAttribute(u"autoSize", u"1");
        control->setAttribute(u"stringLength", Number(text->GetDeclaredLength()));
    }
    SetReadOnly(control, entry);
    SetIcon(control, entry);
    AddControl(view, control);
}

void CLayoutControls::BuildNumericControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                             CNumericParameter& parameter) {
    const XMLElementPtr control = CreateControl(u"FdtNumericControl");
    control->setAttribute(u"tag", Number(parameter.GetId()));
    SetReadOnly(control, entry);
    SetHelpContext(control, entry);
    SetIcon(control, entry);
    // Without a format the attribute is left out rather than written empty.
    if (!parameter.GetEditFormat().empty())
        control->setAttribute(u"editFormat", parameter.GetEditFormat());
    AddControl(view, control);
}

void CLayoutControls::BuildBitControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                         CBitEnumParameter& parameter) {
    const XMLElementPtr control = CreateControl(GetBitControl(parameter, entry.bitMask));
    if (entry.bitMask != 0)
        control->setAttribute(u"bitMask", Number(entry.bitMask));
    control->setAttribute(u"tag", Number(parameter.GetId()));
    SetHelpContext(control, entry);
    SetReadOnly(control, entry);
    SetIcon(control, entry);
    const XMLElementPtr list = AddElement(control, u"BitEnumeratorList");
    for (const CPossibleEnumValue& bit : parameter.GetEntries()) {
        // Without a mask all bits are listed. A mask is compared as a whole: 4 lists the bit with
        // the value 4, and 6 lists only an entry whose value is 6, not those for 2 and 4. If
        // nothing fits, the control is written with an empty list.
        if (entry.bitMask == 0 || bit.value == entry.bitMask)
            AddBitEnumeratorXml(list, bit, parameter.GetEntryHelp(bit.value));
    }
    AddControl(view, control);
}

void CLayoutControls::BuildOptionControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                            CEnumParameter& parameter) {
    const XMLElementPtr control = CreateControl(u"FdtOptionControl");
    control->setAttribute(u"tag", Number(parameter.GetId()));
    SetHelpContext(control, entry);
    // Unlike in the other controls, this attribute is written in both cases.
    control->setAttribute(u"enabled", Flag(!entry.options.isReadOnly));
    SetIcon(control, entry);
    // One below the other, as many as there are.
    control->setAttribute(u"horizontal", u"0");
    control->setAttribute(u"itemsEachLine", u"4294967295");
    XMLElementPtr choices;
    for (const CPossibleEnumValue& value : parameter.GetEntries()) {
        // The collection is created with the first value, so a parameter without values gets none.
        if (!choices)
            choices = AddElement(control, u"ChoiceCollection");
        const XMLElementPtr choice = AddElement(choices, u"Choice");
        // Captions are translated at once, while the labels of bits stay as keys in braces.
        choice->setAttribute(u"caption", TranslateOptional(value.labelKey));
        choice->setAttribute(u"tag", Number(value.value));
    }
    AddControl(view, control);
}

void CLayoutControls::BuildFloatBarControlXml(const XMLElementPtr& view, const _MenuEntry& entry) {
    // A bar needs a number; an entry for another kind of parameter is left out.
    if (dynamic_cast<CNumericParameter*>(&RequireParameter(m_dataSet, entry.id)) == nullptr)
        return;
    const XMLElementPtr control = CreateControl(u"FdtFloatBarControl");
    control->setAttribute(u"tag", Number(entry.id));
    control->setAttribute(u"horizontalBar", Flag(entry.isHorizontal));
    SetIcon(control, entry);
    AddControl(view, control);
}

// Writes path and tag unchanged, so callers translate the path beforehand if it needs that.
void CLayoutControls::BuildImageControlXml(const XMLElementPtr& view, const _bstr_t& path,
                                           const _bstr_t& tag) {
    const XMLElementPtr control = CreateControl(u"FdtImageControl");
    control->setAttribute(u"tag", tag);
    control->setAttribute(u"imagePath", path);
    AddControl(view, control);
}

void CLayoutControls::BuildTextControlXml(const XMLElementPtr& view, const OLECHAR* element,
                                          const OLECHAR* attribute, const _bstr_t& text) {
    const XMLElementPtr control = CreateControl(element);
    // Captions and static texts differ in the attribute that holds the text, so the caller names
    // it.
    control->setAttribute(attribute, text);
    AddControl(view, control);
}

void CLayoutControls::BuildCustomDialogControlXml(const XMLElementPtr& view, const _MenuEntry& entry) {
    const XMLElementPtr control = CreateControl(u"FdtCustomDialogControl");
    control->setAttribute(u"tag", Number(entry.id));
    // Appended without AddControl, so it has no Location even in a double-column view.
    view->appendChild(control);
}

void CLayoutControls::BuildMethodControlXml(const XMLElementPtr& view, const _bstr_t& methodName) {
    WithLocation("CLayoutControls::BuildMethodControlXml", [&] {
        const IMethod* method = m_operations != nullptr ? m_operations->GetMethodByName(methodName) : nullptr;
        // Without operations, with an unknown name or for a method that is not offered, the view
        // simply gets no button. The return leaves only the lambda.
        if (method == nullptr || !method->IsOffered())
            return;
        const _bstr_t icon = method->GetIcon();
        const _bstr_t text = method->GetButtonText();
        // An icon or a text is enough for the labelled button; the plain one is for methods that
        // have neither.
        const bool hasLabel = !icon.empty() || !text.empty();
        const XMLElementPtr control =
            CreateControl(hasLabel ? u"FdtLabelButtonControl" : u"FdtButtonControl");
        control->setAttribute(u"tag", methodName);
        if (!icon.empty())
            control->setAttribute(u"icon", TranslatePath(icon));
        if (!text.empty())
            control->setAttribute(u"buttonText", Translate(text));
        // An unknown name throws here, before the control is appended, so no unfinished button
        // stays in the view.
        control->setAttribute(u"actionId", Number(m_names.GetIDForName(methodName)));
        AddControl(view, control);
    });
}

XMLElementPtr CLayoutControls::CreateControl(const OLECHAR* element) {
    // The new element belongs to the document but stands nowhere in it until it is appended.
    return m_document->createElement(element);
}

void CLayoutControls::AddControl(const XMLElementPtr& view, const XMLElementPtr& control) {
    // The place is read from the flags and not changed here; BuildEntryXml moves it on. Column is
    // false for the first column and true for the second. Single-column views need no place, as
    // the order of the controls is enough.
    if (m_isDoubleColumn) {
        const XMLElementPtr location = AddElement(control, u"Location");
        location->setAttribute(u"newRow", Flag(m_isNewRow));
        location->setAttribute(u"column", Flag(m_isSecondColumn));
    }
    view->appendChild(control);
}
