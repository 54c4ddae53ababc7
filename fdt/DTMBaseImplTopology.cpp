// The DTM's place in the tree of the frame's project: what stands below it, and below its channels.
#include "fdt/DTMBaseImpl.h"
#include "foundation/Conversions.h"
#include "foundation/DocumentOutline.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"

namespace {

void AppendSystemTags(std::vector<_bstr_t>& tags, const XMLDocumentPtr& children) {
    for (const XMLNodePtr tag : children->selectNodes(u"//DtmSystemTag/@systemTag"))
        tags.push_back(tag->text());
}

[[noreturn]] void ThrowRefused(const CLocation& here, const _bstr_t& method, HRESULT result) {
    throw CBaseException(here, ERROR_FRAME_CALL_FAILED, method + u" hr=" + CConversions::to_string(result));
}

}  // namespace

bool CDTMBaseImpl::IsProtocolRequired(const _bstr_t& childSystemTag, const _bstr_t& protocolId) {
    const CLocation here("CDTMBaseImpl::IsProtocolRequired");
    ComPtr<IUnknown> child = GetDTMForSystemTag(childSystemTag);
    if (!child)
        return false;
    const bool isRequired =
        LogFailure(here, GetTag(), false, [&] { return RequiresProtocol(here, child, protocolId); });
    child.Reset();
    ReleaseDTMForSystemTag(childSystemTag);
    return isRequired;
}

bool CDTMBaseImpl::RequiresProtocol(const CLocation& here, const ComPtr<IUnknown>& child,
                                    const _bstr_t& protocolId) {
    const auto parameters = QueryOptional<IDtmParameter>(child);
    if (!parameters)
        return false;
    const auto document = Ask(*parameters, &IDtmParameter::GetParameters, _bstr_t(u"FDT"));
    if (FAILED(document.result))
        return false;
    const XMLDocumentPtr protocols = GetXMLLoader().LoadFromString(
        CDeviceType(document.value, this).ExtractRequiredProtocols(), true, g_nullNamespaceManager);
    LogDocument(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, u"Required protocols of the child DTM",
                protocols->xml());
    for (const XMLNodePtr category : protocols->selectNodes(u"//fdt:BusCategory/@busCategory")) {
        if (CStringUtilities::IsEqual(category->text(), protocolId, true))
            return true;
    }
    return false;
}

std::vector<_bstr_t> CDTMBaseImpl::GetLinkedDTMs(const _bstr_t& systemTag, const _bstr_t& channelPath) {
    const CLocation here("CDTMBaseImpl::GetLinkedDTMs");
    const auto topology = GetFrameInterface<IFdtTopology>();
    std::vector<_bstr_t> tags;
    LogFailure(here, GetTag(), [&] {
        VerifyCondition(FdtFrameMethod::IFdtTopology);
        if (!topology) {
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), here,
                            u"Container application does not suppoert IFdtTopology", {});
            return;
        }
        const auto children = Ask(*topology, &IFdtTopology::GetChildNodes, systemTag, channelPath);
        if (FAILED(children.result)) {
            LogFrameFailure(LOG_LEVEL_WARNING, here, u"IFdtContainer::GetChildNodes failed!",
                            children.result);
            return;
        }
        AppendSystemTags(tags,
                         GetXMLLoader().LoadFromString(children.value, true, g_fdtCommonNamespaceManager));
    });
    return tags;
}

// Asks the frame about one of the DTM's own channels.
template <class Out>
auto CDTMBaseImpl::AskTopology(const CLocation& here, HRESULT (IFdtTopology::*method)(BSTR, BSTR, Out*),
                               const _bstr_t& subject, const _bstr_t& channelName) {
    VerifyCondition(FdtFrameMethod::IFdtTopology);
    const auto topology = GetFrameInterface<IFdtTopology>();
    if (!topology)
        throw CBaseException(here, ERROR_INTERFACE_NOT_SUPPORTED, u"IFdtTopology");
    const auto path = Ask(*FindChannelByName(channelName), &IFdtChannel::GetChannelPath);
    ThrowIfFailed(path.result);
    return Ask(*topology, method, subject, path.value);
}

std::vector<_bstr_t> CDTMBaseImpl::GetChildren(const _bstr_t& channelName) {
    const CLocation here("CDTMBaseImpl::GetChildren");
    return WithLocation(here, [&] {
        const auto children = AskTopology(here, &IFdtTopology::GetChildNodes, GetSystemTag(), channelName);
        if (FAILED(children.result))
            ThrowRefused(here, u"IFdtTopology::GetChildren", children.result);
        std::vector<_bstr_t> tags;
        AppendSystemTags(tags, GetXMLLoader().LoadFromString(children.value, false, g_nullNamespaceManager));
        return tags;
    });
}

void CDTMBaseImpl::DeleteChild(const _bstr_t& channelName, const _bstr_t& child) {
    const CLocation here("CDTMBaseImpl::DeleteChild");
    WithLocation(here, [&] {
        const auto deleted = AskTopology(here, &IFdtTopology::DeleteChild, child, channelName);
        if (FAILED(deleted.result) || !deleted.value)
            ThrowRefused(here, u"IFdtTopology::DeleteChild", deleted.result);
    });
}

_bstr_t CDTMBaseImpl::CreateChild(const _bstr_t& channelName, const _bstr_t& child) {
    const CLocation here("CDTMBaseImpl::CreateChild");
    return WithLocation(here, [&] {
        const auto created = AskTopology(here, &IFdtTopology::CreateChild, child, channelName);
        if (FAILED(created.result) || created.value.empty())
            ThrowRefused(here, u"IFdtTopology::CreateChild", created.result);
        return created.value;
    });
}
