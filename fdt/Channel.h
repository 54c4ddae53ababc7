// One FDT channel of the DTM.
#pragma once

#include "fdt/CallFrame.h"
#include "fdt/ChannelHandlers.h"
#include "fdt/CompanionInterfaces.h"
#include "fdt/IChannelAdministration.h"
#include "platform/ComObject.h"
#include "platform/DispatchImpl.h"
#include "platform/XmlDom.h"

// Whether channels offer what the later FDT version added.
inline bool g_fdt121ChannelInterfacesEnabled = true;

// An interface that only channels with one of these flags answer.
template <class I, std::uint32_t Flags, const bool* Enabled = nullptr>
struct OfferedWith {
    static constexpr IID iid = I::iid;
    template <class C>
    static void* Cast(C& channel) {
        const bool isOffered =
            (channel.GetProperties().flags & Flags) != 0 && (Enabled == nullptr || *Enabled);
        return isOffered ? static_cast<I*>(&channel) : nullptr;
    }
};

// An operation of the communication handler with so many texts.
template <class>
using HandlerText = const _bstr_t&;
template <class... Texts>
using HandlerRequest = bool (IChannelCommunicationHandler::*)(HandlerText<Texts>..., std::uint32_t);

class CRepository;

class CChannel : public ComObjectRoot,
                 public DispatchImpl<IChannelConfiguration, LIBID_Harrowgate>,
                 public DispatchImpl<IFdtChannel, LIBID_Fdt100>,
                 public DispatchImpl<IFdtChannelSubTopology, LIBID_Fdt100>,
                 public DispatchImpl<IFdtChannelSubTopology2, LIBID_Fdt100>,
                 public DispatchImpl<IFdtCommunication, LIBID_Fdt100>,
                 public DispatchImpl<IFdtFunctionBlockData, LIBID_Fdt100>,
                 public DispatchImpl<IFdtChannelScan, LIBID_Fdt100> {
public:
    using Interfaces = InterfaceMap<
        IChannelConfiguration, IFdtChannel, AnsweredBy<IDispatch, IChannelConfiguration>,
        OfferedWith<IFdtCommunication, CHANNEL_COMMUNICATION | CHANNEL_MODULE_SLOT>,
        OfferedWith<IFdtFunctionBlockData, CHANNEL_COMMUNICATION | CHANNEL_MODULE_SLOT>,
        OfferedWith<IFdtChannelSubTopology, CHANNEL_COMMUNICATION>,
        OfferedWith<IFdtChannelSubTopology2, CHANNEL_COMMUNICATION, &g_fdt121ChannelInterfacesEnabled>,
        OfferedWith<IFdtChannelScan, CHANNEL_COMMUNICATION, &g_fdt121ChannelInterfacesEnabled>>;

    CChannel();
    void SetChannelProperties(const ChannelProperties& properties) { m_properties = properties; }
    const ChannelProperties& GetProperties() const { return m_properties; }
    // The channel may be held longer than its DTM lives; without an owner it refuses every call.
    void ForgetOwner() { m_properties.owner = nullptr; }

    // IChannelConfiguration
    HRESULT SetParameterXML(BSTR document) override;
    HRESULT GetParameterXML(BSTR* document) override;
    HRESULT IsChannelProtected(VARIANT_BOOL* result) override;
    HRESULT GetChannelFlags(std::uint32_t* flags) override;
    HRESULT GetChannelId(BSTR* id) override;
    HRESULT SetChannelId(BSTR id) override;
    HRESULT GetChannelTag(BSTR* tag) override;
    HRESULT SetChannelTag(BSTR tag) override;
    HRESULT GetSupportedProtocolsXML(BSTR* protocols) override;
    HRESULT AddSupportedProtocol(BSTR protocolId, BSTR protocolName) override;
    HRESULT Reserved1(BSTR, BSTR, BSTR, BSTR, BSTR) override { return E_NOTIMPL; }
    HRESULT Reserved2(BSTR, BSTR) override { return E_NOTIMPL; }

    // IFdtChannel
    HRESULT GetChannelPath(BSTR* path) override;
    HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* document) override;
    HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR document,
                                 VARIANT_BOOL* result) override;

    // IFdtCommunication
    HRESULT Abort(BSTR document) override;
    HRESULT ConnectRequest(IFdtCommunicationEvents* callback, BSTR invokeId, BSTR protocolId, BSTR request,
                           VARIANT_BOOL* accepted) override;
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT GetSupportedProtocols(BSTR* protocols) override;
    HRESULT SequenceBegin(BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT SequenceStart(BSTR request, VARIANT_BOOL* accepted) override;
    HRESULT SequenceEnd(BSTR request, VARIANT_BOOL* accepted) override;

    // IFdtChannelSubTopology, IFdtChannelSubTopology2, IFdtChannelScan
    HRESULT ScanRequest(BSTR invokeId, VARIANT_BOOL* result) override;
    HRESULT ValidateAddChild(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT ValidateRemoveChild(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT OnAddChild(BSTR systemTag) override;
    HRESULT OnRemoveChild(BSTR systemTag) override;
    HRESULT SetChildrenAdresses(BSTR deviceList, BSTR* result) override;
    HRESULT ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) override;

    // IFdtFunctionBlockData
    HRESULT SetFailSafeData(BSTR document, VARIANT_BOOL* result) override;
    HRESULT GetFailSafeData(BSTR parameterPath, BSTR* document) override;

private:
    // The frame of an operation, see AnswerCall. The DTM stays in use while it lasts.
    template <class... ResultAndWork>
    HRESULT Answer(const EntryPoint& entry, ResultAndWork&&... resultAndWork);
    // Hands a child DTM's request to the communication handler.
    template <class... Texts>
    HRESULT AskHandler(const EntryPoint& entry, VARIANT_BOOL* accepted, HandlerRequest<Texts...> request,
                       Texts... texts);
    HRESULT NotifyChildChange(const EntryPoint& entry, BSTR systemTag, bool added);

    // Both throw when the maker of the channel gave none.
    IChannelCommunicationHandler& RequireCommunicationHandler(const CLocation& here) const;
    IChannelTopologyHandler& RequireTopologyHandler(const CLocation& here) const;

    _bstr_t GetParameterText();
    void TakeChannelParameters(const _bstr_t& protocolId, const _bstr_t& text);
    bool IsProtocolSupported(const _bstr_t& protocolId);
    bool FitsChild(const XMLDocumentPtr& parameters);
    static XMLDocumentPtr ValidateChannelParameters(const _bstr_t& text, bool validate);
    // The tag and what else can be changed lives in the data set, not here.
    CRepository& GetRepository() const;
    void StoreChannelProperties(const XMLDocumentPtr& document);
    void ApplyStoredProperties(const XMLDocumentPtr& document);
    _bstr_t MakePropertyKey(const _bstr_t& property) const;

    ChannelProperties m_properties;
    _bstr_t m_channelId;
    XMLDocumentPtr m_parameters;
    XMLDocumentPtr m_protocols;
};
