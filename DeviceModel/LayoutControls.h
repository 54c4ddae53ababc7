// Writes the view of one menu item with its controls into a layout description.
#pragma once

#include "DeviceModel/IMenuItem.h"
#include "DeviceModel/IOperations.h"
#include "DeviceModel/IVirtualMemory.h"
#include "platform/XmlDom.h"

class CBitEnumParameter;
class CEnumParameter;
class CLookupService;
class CNumericParameter;
class CTabContainerMenuItem;

// Serves one request: the place of the next control belongs to the view that is being written.
class CLayoutControls {
public:
    CLayoutControls(IVirtualMemory& dataSet, CLookupService& names, IOperations* operations,
                    const XMLDocumentPtr& document)
        : m_dataSet(dataSet), m_names(names), m_operations(operations), m_document(document) {}

    // A menu gives a "GenericView", a tab container a "TabbedContainer" of them. A menu that shows nothing
    // but its caption gets the device picture.
    void BuildApplicationViewXml(const IMenuItem& item, const XMLNodePtr& parent,
                                 const _bstr_t& devicePicture);

private:
    void BuildTabContainerXml(const CTabContainerMenuItem& container, const XMLNodePtr& parent,
                              const _bstr_t& devicePicture);
    XMLElementPtr GetView(const IMenuItem& item, const XMLNodePtr& parent);
    void BuildEntryXml(const XMLElementPtr& view, const _MenuEntry& entry);
    void BuildParameterControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                  CParameterBase& parameter);
    void BuildPrimitiveControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                  CPrimitiveParameter& parameter);
    void BuildStandardControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                 CPrimitiveParameter& parameter, const OLECHAR* element);
    void BuildNumericControlXml(const XMLElementPtr& view, const _MenuEntry& entry,
                                CNumericParameter& parameter);
    void BuildEnumControlXml(const XMLElementPtr& view, const _MenuEntry& entry, CEnumParameter& parameter);
    void BuildBitControlXml(const XMLElementPtr& view, const _MenuEntry& entry, CBitEnumParameter& parameter);
    void BuildOptionControlXml(const XMLElementPtr& view, const _MenuEntry& entry, CEnumParameter& parameter);
    void BuildFloatBarControlXml(const XMLElementPtr& view, const _MenuEntry& entry);
    void BuildImageControlXml(const XMLElementPtr& view, const _bstr_t& path, const _bstr_t& tag);
    void BuildTextControlXml(const XMLElementPtr& view, const OLECHAR* element, const OLECHAR* attribute,
                             const _bstr_t& text);
    void BuildCustomDialogControlXml(const XMLElementPtr& view, const _MenuEntry& entry);
    void BuildMethodControlXml(const XMLElementPtr& view, const _bstr_t& methodName);
    XMLElementPtr CreateControl(const OLECHAR* element);
    void AddControl(const XMLElementPtr& view, const XMLElementPtr& control);  // with its place

    IVirtualMemory& m_dataSet;
    CLookupService& m_names;
    IOperations* m_operations;
    const XMLDocumentPtr m_document;
    bool m_isDoubleColumn = false;
    bool m_isNewRow = true;
    bool m_isSecondColumn = false;
};
