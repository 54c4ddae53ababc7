// How a DTM comes and goes, the frame's interfaces, and the DTM's channels.
#include "fdt/DTMBaseImpl.h"

#include "fdt/Channel.h"
#include "foundation/GIT.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "platform/Files.h"

namespace {

// The DTMs of the process share the schema cache and the language texts. The last one to go clears both.
std::mutex processLock;
// Guarded by processLock. Counts from Initialize to LeaveProcess, not from constructor to
// destructor, so a DTM that was never initialized does not keep the shared data alive.
unsigned livingDTMs = 0;

constexpr const OLECHAR* companionFile = u"Harrowgate_01.dll";

// The library must stay loaded until this returns, since the entry point runs inside it. A library
// without that export counts as a failed registration.
HRESULT RegisterServer(HMODULE library) {
    const auto entry = reinterpret_cast<HRESULT (*)()>(GetProcAddress(library, "DllRegisterServer"));
    return entry != nullptr ? entry() : E_FAIL;
}

}  // namespace

// The members are built in the order the header declares them, and several receive references to
// earlier ones. m_stateMachine must stay declared before m_onlineStateObserver, because
// GetStateTracker is called on it here. What is passed as *this is still under construction.
CDTMBaseImpl::CDTMBaseImpl(IDTMBaseCallback& callback)
    : m_callback(callback),
      m_versionExtender(std::make_unique<CFdtVersionExtender_1_2>(*this)),
      m_persistenceAdapter(*this, m_deviceType),
      m_persistenceManager(*this, *this, *this, callback, m_persistenceAdapter, m_awaitedThreads),
      m_parameterDocument(this),
      m_uiManager(*this, *this, m_activities),
      m_functionManager(*this, *this, m_uiManager, callback),
      m_linkedDTMs(*this),
      m_onlineStateObserver(m_stateMachine.GetStateTracker(), *this, *this, m_uiManager) {}

CDTMBaseImpl::~CDTMBaseImpl() {
    // Without the tag: the part of the DTM that knows it has gone already.
    const CLocation here("CDTMBaseImpl::~CDTMBaseImpl");
    GiveBack(here, [&] { GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, here, {}, {}); });
}

void CDTMBaseImpl::Initialize(IDTMBaseCustomization& customization, HMODULE module) {
    {
        // Counted before any step that can throw, so that Terminate finds the count balanced even
        // after a failed Initialize. The block ends the lock before libraries are loaded.
        const std::scoped_lock guard(processLock);
        ++livingDTMs;
        m_isCounted = true;
    }
    SelfRegistration(module);
    // Replaces the dictionary that SelfRegistration may have left in m_channels from its trial.
    m_channels = customization.OnCreateChannelCollection();
    m_parameterDocument.Initialize();
    m_functionManager.Initialize();
    m_onlineStateObserver.Initialize();
}

void CDTMBaseImpl::Terminate() {
    const CLocation here("CDTMBaseImpl::Terminate");
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, {}, {});
    // Set first, so that new calls are refused while the rest is taken down. The steps below that
    // may throw have a LogFailure each, so one failure does not keep the others from running.
    m_isTerminated = true;
    m_window = nullptr;
    LogFailure(here, GetTag(), [&] { m_uiManager.Terminate(); });
    LogFailure(here, GetTag(), [&] { m_onlineStateObserver.Unregister(); });
    LogFailure(here, GetTag(), [&] { SetContainer({}); });
    LogFailure(here, GetTag(), [&] { SetCommunication({}); });
    m_stateMachine.GetStateTracker().Clear();
    LeaveProcess();
    if (s_systemTagDTMs != 0)
        GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), here,
                        u"Imbalance between GetDTMForSystemTag and ReleaseDTMForSystemTag detected!", {});
    // Clearing the vector only drops the DTM's own references. The frame may still hold a channel,
    // which must therefore forget its owner before the DTM goes.
    for (const auto& channel : m_ownChannels)
        channel->ForgetOwner();
    m_ownChannels.clear();
    m_channels.Reset();
    m_activities.WaitUntilIdle();
}

void CDTMBaseImpl::LeaveProcess() {
    const std::scoped_lock guard(processLock);
    // The exchange lets each Initialize be undone once only. A second Terminate ends here with a
    // warning; without this, livingDTMs, being unsigned, would wrap around below 0.
    if (!std::exchange(m_isCounted, false)) {
        GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), CLocation("CDTMBaseImpl::Terminate"),
                        u"Imbalance between Initialize and Terminate detected!", {});
        return;
    }
    // With two living DTMs the first to leave brings the count to 1 and returns; the second brings
    // it to 0 and clears. The lock is still held then, so a DTM that is just starting waits in
    // Initialize until the clearing is over.
    if (--livingDTMs != 0)
        return;
    GetXMLLoader().ReleaseSchemaCache();
    GetLanguageSupport().Clear();
}

// Makes sure that the companion library's channel dictionary can be created.
void CDTMBaseImpl::SelfRegistration(HMODULE module) {
    if (module == nullptr)
        return;
    // A trial: if the dictionary can be created, nothing needs registering.
    m_channels = CreateChannelDictionary();
    if (m_channels)
        return;
    const CLocation here("CDTMBaseImpl::SelfRegistration");
    // An exception in the lambda becomes E_FAIL, so that every failure ends in the one throw
    // below.
    const HRESULT result = LogFailure(here, GetTag(), E_FAIL, [&] {
        // The system folder comes first. The first copy that loads decides: if its registration
        // fails, the other folder is not tried.
        for (const _bstr_t& folder : {GetSystemFolder(), GetModuleDirectory(module)}) {
            HMODULE const library = LoadLibraryW(CombinePath(folder, companionFile));
            if (library == nullptr)
                continue;
            // Frees the library only after RegisterServer has returned its result.
            const std::unique_ptr<Module, bool (*)(HMODULE)> loaded(library, FreeLibrary);
            return RegisterServer(library);
        }
        return E_FAIL;
    });
    if (FAILED(result))
        throw CBaseException(here, ERROR_CANNOT_CREATE_COM_OBJECT);
}

ComPtr<IChannelCollection> CDTMBaseImpl::CreateChannelDictionary() {
    ComPtr<IChannelCollection> dictionary;
    // The HRESULT is not kept; callers test the pointer instead.
    CoCreateInstance(CLSID_ChannelDictionary, dictionary);
    return dictionary;
}

void CDTMBaseImpl::SetSystemTag(const _bstr_t& systemTag) {
    const std::scoped_lock guard(m_textLock);
    m_systemTag = systemTag;
}

void CDTMBaseImpl::SetContainer(const ComPtr<IFdtContainer>& container) {
    // The exchange hands the old cookie to one caller only, so two threads cannot revoke the same
    // one. An empty container stops after this, which is how Terminate lets go of the frame; the
    // schema path stays.
    GetGIT().RevokeInterface(m_containerCookie.exchange(0));
    if (!container)
        return;
    m_containerCookie = GetGIT().RegisterInterface(container.Get(), IFdtContainer::iid);
    // Asked before m_textLock is taken. The frame may call back into the DTM, and a call that
    // needs the same lock would then block.
    const _bstr_t path = Ask(*container, &IFdtContainer::GetXMLSchemaPath).value;
    const std::scoped_lock guard(m_textLock);
    m_xmlSchemaPath = path;
}

void CDTMBaseImpl::SetCommunication(const ComPtr<IFdtCommunication>& communication) {
    GetGIT().RevokeInterface(m_communicationCookie.exchange(0));
    if (communication)
        m_communicationCookie = GetGIT().RegisterInterface(communication.Get(), IFdtCommunication::iid);
}

_bstr_t CDTMBaseImpl::GetXmlSchemaPath() {
    const std::scoped_lock guard(m_textLock);
    // The copy is made before the guard lets go of the lock.
    return m_xmlSchemaPath;
}

ComPtr<IFdtCommunication> CDTMBaseImpl::GetFdtCommunication() {
    // Fetched anew for each use, because the pointer has to suit the apartment of the calling
    // thread.
    return GetGIT().GetInterfaceFromGlobal<IFdtCommunication>(m_communicationCookie);
}

ComPtr<IFdtContainer> CDTMBaseImpl::GetContainer() {
    return GetGIT().GetInterfaceFromGlobal<IFdtContainer>(m_containerCookie);
}

// A collection without the administration interface is left alone, silently. The channel learns
// its id before it is added, and a failure there throws, so no channel enters the collection with
// its id refused.
void CDTMBaseImpl::AddChannel(const _bstr_t& channelId, const ComPtr<IFdtChannel>& channel) {
    const auto administration = QueryOptional<IChannelCollectionAdministration>(m_channels);
    if (!administration)
        return;
    if (const auto configuration = QueryOptional<IChannelConfiguration>(channel))
        ThrowIfFailed(Tell(*configuration, &IChannelConfiguration::SetChannelId, channelId));
    ThrowIfFailed(Tell(*administration, &IChannelCollectionAdministration::Add, channelId, channel));
}

ComPtr<IFdtChannel> CDTMBaseImpl::CreateChannel(const ChannelProperties& properties) {
    ComPtr<ComObject<CChannel>> channel;
    const CBaseException error =
        CatchFailure(CLocation("CDTMBaseImpl::CreateChannel"), [&] { channel = MakeComObject<CChannel>(); });
    // The caller must be ready for an empty pointer; the failure does not reach it as an
    // exception.
    if (error.IsSet())
        return {};
    channel->SetChannelProperties(properties);
    // Kept so that Terminate can reach the channel. Putting it into the collection is left to
    // AddChannel.
    m_ownChannels.push_back(channel);
    return QueryOptional<IFdtChannel>(channel);
}

// Empties the collection only; m_ownChannels keeps its channels until Terminate.
void CDTMBaseImpl::ClearChannelCollection() {
    if (const auto administration = QueryOptional<IChannelCollectionAdministration>(m_channels))
        ThrowIfFailed(administration->Clear());
}

ComPtr<IFdtChannel> CDTMBaseImpl::FindChannelByName(const _bstr_t& name) {
    if (!m_channels)
        throw _com_error(E_POINTER);
    const auto found = Ask(*m_channels, &IChannelCollection::GetItem, _variant_t(name));
    // A call that succeeds but yields no channel also counts as not found, so the caller never
    // gets an empty pointer.
    if (FAILED(found.result) || !found.value)
        throw CBaseException(CLocation("CDTMBaseImpl::FindChannelByName"), ERROR_CHANNEL_NOT_FOUND);
    return found.value;
}
