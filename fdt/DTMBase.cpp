// How the frame brings a DTM to life, leads it through its states and lets it go.
#include "fdt/DTMBase.h"
#include "foundation/DocumentOutline.h"

#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"

// Leads a DTM from Initialize through its states to its release. _Environment takes a new DTM to
// NewEnabled, from where _InitNew makes it Running, and takes other DTMs straight to Running.
// _Config, _SetCommunication and _ReleaseCommunication move it between Configured and
// CommunicationSet; _PrepareToDelete ends in Destroyed and _PrepareToRelease in Zombie. The calls
// of the frame run their work inside Answer under a DTMCondition. The reference in m_self keeps
// the object alive until Terminate, and the decoupler's window lets the release finish from a
// posted message, outside the frame's call.
CDTMBase::~CDTMBase() {
    const CLocation here("CDTMBase::~CDTMBase");
    GiveBack(here, [&] { GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, here, {}, {}); });
}

bool CDTMBase::Initialize(HMODULE module, const ComPtr<IDtm>& self) {
    const CLocation here("CDTMBase::Initialize");
    const bool isReady = LogFailure(here, GetTag(), false, [&] {
        // Without self there is no decoupler and no reference to itself, and _PrepareToRelease
        // later leaves the frame within the call.
        if (self) {
            CreateMessageDecoupler();
            m_self = self;
        }
        Callback_GetLoggingConfiguration();
        CDTMBaseImpl::Initialize(*this, module);
        return true;
    });
    // The language has a LogFailure of its own: a failure here is logged, but the DTM still counts
    // as ready.
    if (isReady) {
        LogFailure(here, GetTag(), [&] {
            const _bstr_t language = GetLanguageSupport().GetLcid();
            // Without a known LCID the language is 1033, US English.
            Callback_SetLanguage(language.empty() ? u"1033" : language);
        });
    }
    Trace(here);
    // Takes back the decoupler and the self reference of a failed start. The result is a local, so
    // the return needs no member.
    if (!isReady)
        Terminate();
    return isReady;
}

void CDTMBase::Terminate() {
    const CLocation here("CDTMBase::Terminate");
    Trace(here);
    CloseMessageDecoupler();
    if (IsInitialized())
        LogFailure(here, GetTag(), [&] { CDTMBaseImpl::Terminate(); });
    // The move into a local puts the release off to the closing brace, after the last use of a
    // member.
    const ComPtr<IDtm> self = std::move(m_self);  // perhaps the last reference to this object
}

void CDTMBase::Trace(const CLocation& here, const OLECHAR* message) noexcept {
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, message, {});
}

void CDTMBase::RefuseIfTerminated(const CLocation& here) {
    if (IsTerminated())
        throw CBaseException(here, ERROR_REJECTED_BY_STATE_MACHINE);
}

void CDTMBase::CreateMessageDecoupler() {
    // The unique_ptr frees the decoupler if Create throws. After release() it is freed along with
    // its window, so nothing here deletes it.
    auto decoupler = std::make_unique<CMessageDecoupler>();
    decoupler->Create(this);
    m_decoupler = decoupler.release();
    SetWindow(m_decoupler->GetWindow());
}

// Its window would otherwise call a DTM that is gone.
void CDTMBase::CloseMessageDecoupler() {
    SetWindow(nullptr);
    // The member is emptied first, so a further call, such as from Terminate after
    // AsynchronousReleaseDTM, ends at the null test.
    CMessageDecoupler* const decoupler = std::exchange(m_decoupler, nullptr);
    if (decoupler == nullptr)
        return;
    // Comes before DestroyWindow, which sends messages to the window before it returns.
    decoupler->ClearTarget();
    DestroyWindow(decoupler->GetWindow());
}

// A collection that already exists is preferred to a new dictionary. The result is not null: if
// both fail, it throws.
ComPtr<IChannelCollection> CDTMBase::OnCreateChannelCollection() {
    ComPtr<IChannelCollection> channels = GetChannelCollection();
    if (!channels)
        channels = CreateChannelDictionary();
    if (!channels)
        throw CBaseException(CLocation("CDTMBase::OnCreateChannelCollection"), ERROR_CANNOT_CREATE_COM_OBJECT,
                             u"CChannelDictionary");
    return channels;
}

HRESULT CDTMBase::_Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_Environment", .condition = DTMCondition::IDtmEnvironment}, result,
                  [&](bool& accepted) {
                      SetSystemTag(_bstr_t::FromBSTR(systemTag));
                      SetContainer(ComPtr<IFdtContainer>(container));
                      BuildSchemaCache();
                      // Read before the state changes: NewCreated becomes NewEnabled and still
                      // needs _InitNew, while any other state becomes Running.
                      const bool isNew = GetState() == DTMState::NewCreated;
                      SetState(isNew ? DTMState::NewEnabled : DTMState::Running);
                      accepted = true;
                  });
}

void CDTMBase::BuildSchemaCache() {
    const _bstr_t folder = GetXmlSchemaPath();
    if (!folder.empty())
        GetXMLLoader().CreateSchemaCacheFromFolder(folder, true);
}

HRESULT CDTMBase::_InitNew(BSTR deviceType, VARIANT_BOOL* result) {
    const CLocation here("CDTMBase::_InitNew");
    return Answer({.location = here, .condition = DTMCondition::IDtmInitNew}, result, [&](bool& accepted) {
        const _bstr_t document = _bstr_t::FromBSTR(deviceType);
        CDeviceType offered(document, this);
        if (!Callback_IsDeviceTypeSupported(offered)) {
            // A refused device type is no exception: it is signalled and logged with its document,
            // and the state stays as it was.
            SignalError(CBaseException(here, ERROR_DEVICE_TYPE_NOT_SUPPORTED).GetMessage());
            LogDocument(LOG_LEVEL_ERROR, GetTag(), here, u"Device type was not accepted!", document);
            return;
        }
        // The device type is set before Store, and Running comes last, so an exception from Store
        // leaves the old state.
        GetPersistenceManager().StartDevice(offered);
        SetDeviceType(offered);
        GetPersistenceManager().Store();
        SetState(DTMState::Running);
        accepted = true;
    });
}

HRESULT CDTMBase::_Config(BSTR userInformation, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_Config", .condition = DTMCondition::IDtmConfig}, result,
                  [&](bool& accepted) {
                      SetUserInfo(_bstr_t::FromBSTR(userInformation));
                      SetState(DTMState::Configured);
                      accepted = true;
                  });
}

HRESULT CDTMBase::_SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result) {
    const CLocation here("CDTMBase::_SetCommunication");
    return Answer({.location = here, .condition = DTMCondition::IDtmSetCommunication}, result,
                  [&](bool& accepted) {
                      // Thrown outside the inner LogFailure, so a null pointer does not disturb
                      // the present communication or state.
                      if (communication == nullptr)
                          throw CBaseException(here, ERROR_INVALID_COMMUNICATION_POINTER);
                      // The frame may use the device as soon as it hears of the state.
                      accepted = LogFailure(here, GetTag(), false, [&] {
                          // Set before the callback, which can already use the pointer.
                          SetCommunication(ComPtr<IFdtCommunication>(communication));
                          if (!Callback_SetCommunication())
                              return false;
                          SetState(DTMState::CommunicationSet);
                          return true;
                      });
                      // A refusal by the callback and a failure both end here, and the pointer set
                      // above is taken back.
                      if (!accepted)
                          ForgetCommunication();
                  });
}

void CDTMBase::ForgetCommunication() {
    // The pointer goes first, so whoever hears of Configured finds the DTM without it.
    SetCommunication({});
    SetState(DTMState::Configured);
}

HRESULT CDTMBase::_PrepareToReleaseCommunication(VARIANT_BOOL* result) {
    return Answer({.location = "CDTMBase::_PrepareToReleaseCommunication",
                   .condition = DTMCondition::IDtmPrepareToReleaseCommunication,
                   .refusedWhileBusy = true},
                  result, [&](bool& accepted) {
                      // A callback that needs more time sets this and has to see to the signal
                      // itself. Otherwise an accepted call signals at once.
                      bool signalsLater = false;
                      accepted = Callback_PrepareToReleaseCommunication(signalsLater);
                      if (accepted && !signalsLater)
                          SignalPreparedToReleaseCommunication();
                  });
}

HRESULT CDTMBase::_ReleaseCommunication(VARIANT_BOOL* result) {
    return Answer(
        {.location = "CDTMBase::_ReleaseCommunication", .condition = DTMCondition::IDtmReleaseCommunication},
        result, [&](bool& accepted) {
            if (!Callback_ReleaseCommunication())
                return;
            // Stored before the communication is forgotten, so an exception here leaves pointer
            // and state in place.
            if (GetPersistenceManager().IsModified())
                StoreChanges();  // what the device has told in passing
            ForgetCommunication();
            accepted = true;
        });
}

HRESULT CDTMBase::_PrepareToDelete(VARIANT_BOOL* result) {
    const CLocation here("CDTMBase::_PrepareToDelete");
    return Answer(
        {.location = here, .condition = DTMCondition::IDtmPrepareToDelete, .refusedWhileBusy = true}, result,
        [&](bool& accepted) {
            if (!Callback_PrepareToDelete())
                return;
            // Tested after the callback, so views that it has closed no longer count.
            if (GetUIManager().HasOpenControls())
                throw CBaseException(here, ERROR_DTM_HAS_OPEN_VIEWS);
            SetState(DTMState::Destroyed);
            accepted = true;
        });
}

HRESULT CDTMBase::_PrepareToRelease(VARIANT_BOOL* result) {
    const CLocation here("CDTMBase::_PrepareToRelease");
    return Answer(
        {.location = here, .condition = DTMCondition::IDtmPrepareToRelease, .refusedWhileBusy = true}, result,
        [&](bool& accepted) {
            if (!Callback_PrepareToRelease())
                return;
            GetUIManager().Shutdown();
            StoreIfConfigured();
            // After a refusal the frame can ask again, or go on with the DTM.
            const auto stay = [this](const CBaseException&) { GetUIManager().Reopen(); };
            // Its user may have connected the device in a window meanwhile.
            WithReport(here, stay, [&] { VerifyCondition(DTMCondition::IDtmPrepareToRelease); });
            const bool leavesLater = m_decoupler != nullptr;
            // If the message cannot be posted, the call ends without acceptance and the state is
            // still the old one.
            if (leavesLater && !m_decoupler->PostClose())
                return GetUIManager().Reopen();
            // From here on the DTM goes, whatever else fails.
            accepted = true;
            // Only logged, because the close message may already be under way and the call can no
            // longer become a refusal.
            LogFailure(here, GetTag(), [&] { SetState(DTMState::Zombie); });
            Trace(here, u"DTM is in zombie state");
            if (!leavesLater)
                LeaveFrame();
        });
}

void CDTMBase::StoreIfConfigured() {
    // In any other state, such as Running, the DTM leaves without storing.
    if (GetState() != DTMState::Configured)
        return;
    StoreChanges();
    // The DTM goes all the same, but nobody shall believe that the project has the changes.
    if (GetPersistenceManager().LacksChanges())
        SignalError(Translate(u"DATASET_NOT_SAVED"));
}

// The frame may release the DTM as soon as it has the notice.
void CDTMBase::LeaveFrame() {
    const CLocation here("CDTMBase::LeaveFrame");
    // Two separate guards: a lock that cannot be given back does not hold up the notice. The lock
    // goes first, while the DTM surely still exists.
    LogFailure(here, GetTag(), [&] { GetPersistenceManager().GiveBackLock(); });
    LogFailure(here, GetTag(), [&] { SignalPreparedToRelease(); });
}

void CDTMBase::AsynchronousReleaseDTM() {
    Trace("CDTMBase::AsynchronousReleaseDTM");
    m_decoupler = nullptr;  // it is deleting itself
    SetWindow(nullptr);
    // Read once, before the notice, and used for both decisions below.
    const bool isIdle = GetActivities().IsIdle();
    // If the release cannot be put off, the frame still gets its notice, but Terminate is skipped
    // because isIdle is false.
    if (!isIdle && PutOffRelease())
        return;
    LeaveFrame();
    // Better a DTM that stays than one that ends under its caller.
    if (isIdle)
        Terminate();
}

// Somebody is still inside, perhaps further up on this very thread: the release begins again once they have
// left.
bool CDTMBase::PutOffRelease() {
    return LogFailure(CLocation("CDTMBase::PutOffRelease"), GetTag(), false, [&] {
        // A fresh decoupler, since the one that brought the close message is on its way out.
        CreateMessageDecoupler();
        // Captures the window handle and not this, so the callback touches no member of the DTM.
        // If the window is gone by then, PostMessageW merely fails.
        GetActivities().WhenIdle(
            [window = m_decoupler->GetWindow()] { PostMessageW(window, WM_DECOUPLED_CLOSE, 0, 0); });
        return true;
    });
}
