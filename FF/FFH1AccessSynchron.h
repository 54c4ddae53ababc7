// The device on Foundation Fieldbus H1. Every operation asks it and waits for the answer.
#pragma once

#include <atomic>
#include <functional>
#include <map>

#include "FF/CommunicationProvider.h"
#include "FF/FFRecords.h"
#include "foundation/Exception.h"
#include "platform/ThreadSupport.h"

// One thread at a time talks to the device: each operation waits until the others are done, and opens the
// channel and the connection that it needs. Whatever keeps an answer from coming is thrown; a refusal of the
// device is an answer.
class CFFH1AccessSynchron {
public:
    static constexpr DWORD TIMEOUT = 15000;

    // `exchanged` hears, on whatever thread, that another device answers at the address of the one before. It
    // is told again when it fails; it calls neither the device nor the frame.
    explicit CFFH1AccessSynchron(CCommunicationProvider& provider, std::function<void()> exchanged = {})
        : m_provider(provider), m_exchanged(std::move(exchanged)) {}
    CFFH1AccessSynchron(const CFFH1AccessSynchron&) = delete;
    CFFH1AccessSynchron& operator=(const CFFH1AccessSynchron&) = delete;

    // 16 to 255, or 0 for none; any other address throws and changes nothing. Connections to the previous
    // device are not used again. Without an address every operation throws.
    void SetDeviceNodeId(std::uint16_t nodeId);
    // While the device model starts. Tags without a kind are opened as VcrSelectorForTag.
    void RegisterVfdConnectKind(const _bstr_t& vfdTag, FmsConnectKind kind) { m_connectKinds[vfdTag] = kind; }

    // While one lives, whatever the calling thread asks goes over the channel that is open at the beginning,
    // or fails: another device may answer on the next. Others may talk to the device in between, from the
    // moment when `begun` is called.
    class CSameChannel {
    public:
        CSameChannel(CFFH1AccessSynchron& access, const std::function<void()>& begun);
        ~CSameChannel();
        CSameChannel(const CSameChannel&) = delete;
        CSameChannel& operator=(const CSameChannel&) = delete;

    private:
        CFFH1AccessSynchron& m_access;
    };

    // Another one for each channel that is opened. Once somebody has checked which device is behind one,
    // nothing is written over any other.
    std::uint32_t GetChannelNumber() const { return m_channel; }
    void SetCheckedChannel(std::uint32_t number) { m_checkedChannel = number; }

    bool IsConnected() { return m_provider.IsOnline(); }
    // Who waits for the others fails at once, as long as this holds: the channel is to go.
    void SetClosing(bool closing) { closing ? SetEvent(m_isClosing.Get()) : ResetEvent(m_isClosing.Get()); }
    void Connect();
    void Disconnect(DWORD milliseconds = TIMEOUT);  // throws when others keep the device for longer
    // Closes the connection to one virtual field device; the next request to it opens another.
    void FMSAbort(const _bstr_t& vfdTag, const CFmsAbortReason& reason = {});
    // Waits for nobody; never throws.
    void Abort(bool report);
    // The lower one of the installed schema and of what the frame's component supports.
    SchemaVersion GetSchemaVersion();

    CSmAnswer<CSmIdentifyResponse> SMIdentify();
    CSmAnswer<CSmReplyPhysicalDevice> SMFindTag(const CSmQueryPhysicalDevice& query);
    CSmAnswer<CSmReplyVFD> SMFindTag(const CSmQueryVFD& query);
    CSmAnswer<CSmReplyFB> SMFindTag(const CSmQueryFB& query);

    CFmsAnswer<CFmsReadResponse> FMSRead(const CFmsObject& object);
    CFmsAnswer<CFmsWriteResponse> FMSWrite(const CFmsObject& object, const _bstr_t& bytes);
    CFmsAnswer<CFmsStatusResponse> FMSStatus(const _bstr_t& vfdTag);
    CFmsAnswer<CFmsIdentifyResponse> FMSIdentify(const _bstr_t& vfdTag);
    CFmsAnswer<CFmsGetOdResponse> FMSGetOd(const CFmsGetOdRequest& request);

    // The response as it came, whatever it says; empty after a failure, which is logged.
    _bstr_t SMIdentifyRaw();
    _bstr_t SMFindTagRaw(const CSmQuery& query);
    _bstr_t FMSStatusRaw(const _bstr_t& vfdTag);
    _bstr_t FMSIdentifyRaw(const _bstr_t& vfdTag);
    _bstr_t FMSGetOdRaw(const CFmsGetOdRequest& request);

private:
    friend class CAutoFFH1AccessRelease;

    struct CIdentifiedDevice {
        std::uint16_t nodeId = 0;
        _bstr_t devId;
    };
    struct CFmsConnection {
        _bstr_t communicationReference;
        CIdentifiedDevice device;
    };

    // Runs the service for the owner of the device.
    template <class Service>
    auto Serve(const CLocation& here, Service&& service);
    template <class Service>
    _bstr_t ServeRaw(const CLocation& here, Service&& service);

    CDataLinkAddress GetDeviceAddress() const;
    // Its reference. Opened when it is not, but never for a write: another device may answer on the new one.
    _bstr_t GetChannel();
    _bstr_t Request(const _bstr_t& document) { return m_provider.TransactionRequest(document, TIMEOUT); }

    _bstr_t Identify(const CDataLinkAddress& address);
    _bstr_t FindTag(const CSmQuery& query);
    template <class Query>
    CSmAnswer<typename Query::Reply> ReadTag(const CLocation& here, const Query& query);

    // Sends the document that is made for the connection to the virtual field device.
    template <class MakeDocument>
    _bstr_t RequestFms(const _bstr_t& vfdTag, MakeDocument&& makeDocument);
    template <class Response, class MakeDocument>
    CFmsAnswer<Response> ReadFms(const CLocation& here, const _bstr_t& vfdTag, MakeDocument&& makeDocument);

    // After a request without an answer. Device and component may have forgotten the connections without a
    // word; the next request opens others then.
    void CheckConnections();

    // The reference of the connection.
    _bstr_t EnsureFmsConnection(const _bstr_t& vfdTag);
    _bstr_t FMSInitiate(const _bstr_t& vfdTag, const CDataLinkAddress& address);
    _bstr_t GetPdTag(const CDataLinkAddress& address);
    // Gives the channel up, and throws, when another device stands at the address by now.
    void RequireSameDevice(const CIdentifiedDevice& device);
    void CloseFmsConnection(const _bstr_t& vfdTag, const CFmsAbortReason& reason);

    static constexpr std::uint32_t NO_CHANNEL = ~0u;

    // The thread that stays on one channel, and its number; 0: there is none.
    struct CBoundThread {
        DWORD id = 0;
        std::uint32_t channel = 0;
    };

    CCommunicationProvider& m_provider;
    const std::function<void()> m_exchanged;
    const HandleOwner m_ownership{CreateMutexW(false)};
    const HandleOwner m_isClosing{CreateEventW(true, false)};
    std::atomic<std::uint16_t> m_deviceNodeId = 0;
    std::map<_bstr_t, FmsConnectKind> m_connectKinds;
    std::map<_bstr_t, CFmsConnection> m_connections;  // by tag; only for the owner
    std::atomic<bool> m_isWriting = false;

    // Which device is it? By address, on whatever channel: whether edits are for it.
    std::map<std::uint16_t, _bstr_t> m_devices;  // their identifiers; only for the owner
    // The last one that was talked to on this channel: whether the known values are its own.
    CIdentifiedDevice m_device;  // only for the owner
    // Whether it can still be the same: for a reader, and for writes after a check of its type.
    std::atomic<std::uint32_t> m_channel = 0;
    std::atomic<CBoundThread> m_boundThread;
    std::atomic<std::uint32_t> m_checkedChannel = 0;
};

// Keeps the device to the calling thread for one scope, for several operations that belong together. The same
// thread may take it again. Serves incoming calls while it waits; throws when the time is over.
class CAutoFFH1AccessRelease {
public:
    CAutoFFH1AccessRelease(const CLocation& here, CFFH1AccessSynchron& access,
                           DWORD milliseconds = CFFH1AccessSynchron::TIMEOUT);
    ~CAutoFFH1AccessRelease();
    CAutoFFH1AccessRelease(const CAutoFFH1AccessRelease&) = delete;
    CAutoFFH1AccessRelease& operator=(const CAutoFFH1AccessRelease&) = delete;

private:
    CFFH1AccessSynchron& m_access;
};
