#include "dtm/OnlineView.h"

#include "FF/FFDeviceModel.h"
#include "FF/FFValueArray.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

XMLDocumentPtr Load(const _bstr_t& text) {
    return GetXMLLoader().LoadFromString(text, true, g_nullNamespaceManager);
}

std::optional<CSmQuery> ReadQuery(const XMLDocumentPtr& document) {
    const auto read = [](const XMLNodePtr& query, const OLECHAR* attribute) {
        return CXMLUtilities::GetAttributeValue(query, {}, attribute);
    };
    if (const XMLNodePtr device = document->selectSingleNode(u"//SmQueryPhysicalDevice"))
        return CSmQueryPhysicalDevice{read(device, u"tag")};
    if (const XMLNodePtr vfd = document->selectSingleNode(u"//SmQueryVFD"))
        return CSmQueryVFD{read(vfd, u"tag"), read(vfd, u"vfdtag")};
    const XMLNodePtr block = document->selectSingleNode(u"//SmQueryFB");
    if (!block)
        return std::nullopt;
    CSmQueryFB query{read(block, u"tag")};
    if (CXMLUtilities::HasNode(block, u"./@elementID"))
        query.elementId = CConversions::to_uint(read(block, u"elementID"));
    return query;
}

}  // namespace

IFFCommunication& COnlineView::GetDevice() {
    return RequireService("COnlineView::GetDevice", m_model.GetFFCommunication());
}

void COnlineView::HandleSmIdentifyRequest(const _bstr_t&) {
    GetDevice().SMIdentifyRaw();
}

void COnlineView::HandleSmFindTagRequest(const _bstr_t& text) {
    if (const std::optional<CSmQuery> query = ReadQuery(Load(text)))
        GetDevice().SMFindTagRaw(*query);
}

void COnlineView::HandleFmsStatusRequest(const _bstr_t& text) {
    GetDevice().FMSStatusRaw(text);
}

void COnlineView::HandleFmsGetOdRequest(const _bstr_t& text) {
    const XMLDocumentPtr document = Load(text);
    const auto read = [&](const OLECHAR* attribute) {
        return CXMLUtilities::GetAttributeValue(document, u"/FmsGetOdRequest", attribute);
    };
    GetDevice().FMSGetOdRaw({.vfdTag = read(u"vfdTag"),
                             .index = CConversions::to_ushort(read(u"index")),
                             .allAttributes = CConversions::to_bool(read(u"allAttribute")),
                             .startFlag = CConversions::to_bool(read(u"bStartFlag"))});
}

void COnlineView::HandleFmsIdentifyRequest(const _bstr_t& text) {
    GetDevice().FMSIdentifyRaw(text);
}

void COnlineView::HandleReadViewRequest(const _bstr_t& text) {
    RequireService("COnlineView::HandleReadViewRequest", m_model.GetViewService()).ReadViewFromDevice(text);
}

// Writes what is entered for the element; the rest of the array stays as it is in the device.
void COnlineView::HandleWriteSingleArrayElementRequest(const _bstr_t& text) {
    const CLocation here("COnlineView::HandleWriteSingleArrayElementRequest");
    const XMLDocumentPtr document = Load(text);
    const auto read = [&](const OLECHAR* attribute) {
        return CXMLUtilities::GetAttributeValue(document, u"/WriteSingleArrayElement", attribute, true);
    };
    const std::uint32_t arrayId = CConversions::to_uint(read(u"arrayID"));
    const std::uint16_t index = CConversions::to_ushort(read(u"elementIndex"));

    IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
    auto* const array = dynamic_cast<CFFValueArray*>(&online.GetPrimitiveParameter(arrayId));
    if (array == nullptr || !array->IsVisible() || !array->IsWritable())
        throw CBaseException(here, ERROR_INVALID_FUNCTION_ARGUMENT, CConversions::to_string(arrayId));
    const _bstr_t element = array->GetElement(index);
    if (!array->IsCurrent() && !array->IsElementEntered(index))
        throw CBaseException(here, Translate(u"ONLINE_VALUE_NOT_READ"), array->GetName());
    GetDevice().WriteArrayElement(
        RequireService(here, m_model.GetCommunicationService()).GetCommandIdentifierForWriting(arrayId),
        index, element, [&] { array->StoreElement(index, CConversions::to_byte_array(element)); });
}
