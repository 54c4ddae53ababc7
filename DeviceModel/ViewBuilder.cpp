#include "DeviceModel/ViewBuilder.h"

#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/Numbers.h"

_bstr_t CViewBuilder::GetViewData(IVirtualMemory& dataSet, IParameterDescriptionBuilder& descriptions,
                                  const _bstr_t& controlList) {
    return LogFailure("CViewBuilder::GetViewData", {}, _bstr_t(u"<ViewData />"), [&] {
        CXMLDocumentWriter writer;
        writer.AddElement(u"ViewData");
        const XMLDocumentPtr list = GetXMLLoader().LoadFromString(controlList, true, g_nullNamespaceManager);
        for (const XMLNodePtr tag : list->selectNodes(u"/ListOfControls/Control/@tag"))
            DescribeControl(dataSet, descriptions, tag->text(), writer);
        // A value belongs to the user: a text in braces is no key there.
        CTranslator().TranslateAttributeValues(writer.GetDocument(), CTranslator::UnknownKeys::Mark,
                                               u"value");
        return writer.GetXML();
    });
}

void CViewBuilder::DescribeControl(IVirtualMemory& dataSet, IParameterDescriptionBuilder& descriptions,
                                   const _bstr_t& tag, CXMLDocumentWriter& writer) {
    std::uint32_t id = 0;
    if (ReadNumber(tag, id) == NumberReading::Done)
        descriptions.GetParameterDescription(dataSet, id, true, writer);
    else
        DescribeMethod(tag, writer);
}

void CViewBuilder::DescribeMethod(const _bstr_t& name, CXMLDocumentWriter& writer) {
    writer.AddElement(u"ControlData");
    writer.SetAttribute(u"name", u"");
    const IMethod* const method =
        name.empty() || m_operations == nullptr ? nullptr : m_operations->GetMethodByName(name);
    if (method != nullptr) {
        writer.SetAttribute(u"tag", name);
        if (!method->GetHelp().empty())
            writer.SetAttribute(u"tooltip", Translate(method->GetHelp()));
        writer.SetAttribute(u"label", Translate(method->GetLabel()));
        writer.SetAttribute(u"onlineMethod", u"1");
    }
    writer.MoveToParent();
}
