#include "FF/FFH1XMLBuilder.h"

#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

using namespace RequestDocuments;

namespace {

constexpr const OLECHAR* REFERENCE = u"fftypes:communicationReference";

struct ConnectMode {
    const OLECHAR* option;
    bool namesTag;  // whether the device chooses the virtual field device by its tag
};

ConnectMode GetConnectMode(FmsConnectKind kind) {
    switch (kind) {
        case FmsConnectKind::NmaAccess:
            return {u"NMAAccess", false};
        case FmsConnectKind::VcrSelector:
            return {u"VCRSelector", false};
        case FmsConnectKind::FbapConnect:
            return {u"FBAPConnect", false};
        case FmsConnectKind::VcrSelectorForTag:
            break;
    }
    return {u"VCRSelector", true};
}

template <class Number>
_bstr_t Text(Number value) {
    return CConversions::to_string(value);
}

template <class Number>
std::optional<_bstr_t> Text(const std::optional<Number>& value) {
    return value ? std::optional(Text(*value)) : std::nullopt;
}

}  // namespace

_bstr_t CFFH1XMLBuilder::Fill(const OLECHAR* document, std::initializer_list<Value> values,
                              const std::optional<CDataLinkAddress>& address) {
    const XMLDocumentPtr filled = GetXMLLoader().LoadFromString(document, false, g_nullNamespaceManager);
    const auto set = [&](const _bstr_t& attribute, const _bstr_t& text) {
        filled->selectSingleNode(u"//@" + attribute)->setNodeValue(text);
    };
    for (const auto& [attribute, text] : values) {
        const _bstr_t name = attribute;
        if (text)
            set(name, *text);
        else
            CXMLUtilities::RemoveXMLAttribute(filled->selectSingleNode(u"//*[@" + name + u"]"), name);
    }
    if (address) {
        set(u"linkId", Text(address->linkId));
        set(u"nodeId", Text(address->nodeId));
        set(u"selector", Text(address->selector));
    }
    return filled->xml();
}

_bstr_t CFFH1XMLBuilder::DisconnectRequest(const _bstr_t& reference) {
    return Fill(DISCONNECT, {{REFERENCE, reference}});
}

_bstr_t CFFH1XMLBuilder::Abort(const _bstr_t& reference) {
    return Fill(ABORT, {{REFERENCE, reference}});
}

_bstr_t CFFH1XMLBuilder::SmIdentifyRequest(const _bstr_t& reference, const CDataLinkAddress& address) {
    return Fill(SM_IDENTIFY, {{REFERENCE, reference}}, address);
}

_bstr_t CFFH1XMLBuilder::SmFindTagQuery(const _bstr_t& reference, const CDataLinkAddress& address,
                                        const CSmQuery& query) {
    if (const auto* device = std::get_if<CSmQueryPhysicalDevice>(&query))
        return Fill(SM_FIND_PHYSICAL_DEVICE, {{REFERENCE, reference}, {u"fdt:tag", device->tag}}, address);
    if (const auto* vfd = std::get_if<CSmQueryVFD>(&query))
        return Fill(SM_FIND_VFD,
                    {{REFERENCE, reference}, {u"fdt:tag", vfd->tag}, {u"fftypes:vfdTag", vfd->vfdTag}},
                    address);
    const auto& block = std::get<CSmQueryFB>(query);
    return Fill(SM_FIND_FB,
                {{REFERENCE, reference}, {u"fdt:tag", block.tag}, {u"elementID", Text(block.elementId)}},
                address);
}

_bstr_t CFFH1XMLBuilder::FmsInitiate(const CFmsInitiateRequest& request) {
    const ConnectMode mode = GetConnectMode(request.kind);
    return Fill(FMS_INITIATE,
                {{u"connectOption", mode.option},
                 {REFERENCE, request.communicationReference},
                 {u"fdt:tag", request.pdTag},
                 {u"vfdTag", mode.namesTag ? request.vfdTag : _bstr_t()},
                 {u"versionOdCalling", Text(request.versionOd)},
                 {u"profileNumberCalling", Text(request.profileNumber)},
                 {u"accessProtectionSupportedCalling", Text(request.accessProtectionSupported)},
                 {u"passwordAndAccessGroupsCallingAvailable", request.passwordAndAccessGroups}},
                request.address);
}

_bstr_t CFFH1XMLBuilder::FmsAbort(const _bstr_t& reference, const CFmsAbortReason& reason) {
    return Fill(FMS_ABORT,
                {{REFERENCE, reference},
                 {u"abortIdentifier", reason.identifier},
                 {u"abortReason", Text(reason.reason)},
                 {u"abortDetail", reason.detail.empty() ? std::nullopt : std::optional(reason.detail)}});
}

_bstr_t CFFH1XMLBuilder::FmsStatus(const _bstr_t& reference) {
    return Fill(FMS_STATUS, {{REFERENCE, reference}});
}

_bstr_t CFFH1XMLBuilder::FmsIdentify(const _bstr_t& reference) {
    return Fill(FMS_IDENTIFY, {{REFERENCE, reference}});
}

_bstr_t CFFH1XMLBuilder::FmsRead(const _bstr_t& reference, const CFmsObject& object) {
    if (object.subindex == 0)
        return Fill(FMS_READ, {{REFERENCE, reference}, {u"fdt:index", Text(object.index)}});
    return Fill(
        FMS_READ_ELEMENT,
        {{REFERENCE, reference}, {u"fdt:index", Text(object.index)}, {u"subIndex", Text(object.subindex)}});
}

_bstr_t CFFH1XMLBuilder::FmsWrite(const _bstr_t& reference, const CFmsObject& object, const _bstr_t& bytes) {
    if (object.subindex == 0)
        return Fill(FMS_WRITE,
                    {{REFERENCE, reference}, {u"fdt:index", Text(object.index)}, {u"byteArray", bytes}});
    return Fill(FMS_WRITE_ELEMENT, {{REFERENCE, reference},
                                    {u"fdt:index", Text(object.index)},
                                    {u"subIndex", Text(object.subindex)},
                                    {u"byteArray", bytes}});
}

_bstr_t CFFH1XMLBuilder::FmsGetOd(const _bstr_t& reference, const CFmsGetOdRequest& request) {
    const auto fill = [&](const OLECHAR* document, const Value& object) {
        return Fill(document, {{REFERENCE, reference},
                               {u"allAttributes", Text(request.allAttributes)},
                               {u"startFlag", Text(request.startFlag)},
                               object});
    };
    if (request.name)
        return fill(FMS_GET_OD_BY_NAME[static_cast<std::size_t>(request.name->kind)],
                    {u"fdt:name", request.name->text});
    return fill(request.fromIndexOn ? FMS_GET_OD_FROM : FMS_GET_OD, {u"fdt:index", Text(request.index)});
}
