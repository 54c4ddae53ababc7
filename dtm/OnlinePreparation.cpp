#include "dtm/OnlinePreparation.h"

#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IIdentificationService.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/OnlineConsistencyService.h"
#include "FF/FFH1AccessSynchron.h"
#include "fdt/PageProgIds.h"
#include "fdt/UIEvents.h"
#include "fdt/UserDialog.h"
#include "foundation/CatchLadder.h"
#include "foundation/LanguageSupport.h"

bool COnlinePreparation::PrepareOnlineAction() {
    struct CRun {
        explicit CRun(COnlinePreparation& preparation) : owner(preparation) {
            const std::scoped_lock guard(owner.m_lock);
            announcement = owner.m_announcement.lock();
            if (!announcement)
                owner.m_announcement = announcement = std::make_shared<char>();
            owner.m_isRunning = true;
        }
        ~CRun() {
            const std::scoped_lock guard(owner.m_lock);
            owner.m_announcement.reset();
            owner.m_isRunning = false;
        }
        COnlinePreparation& owner;
        std::shared_ptr<void> announcement;
    } const run(*this);

    if (GetIdentity() == Identity::Unknown)
        CheckDeviceIdentity();
    if (GetIdentity() != Identity::Confirmed)
        return false;
    GetOnlineDataSet().SetValueAgeLimit(300);
    return MakeDataSetConsistent();
}

COnlinePreparation::Identity COnlinePreparation::GetIdentity() {
    const std::scoped_lock guard(m_lock);
    return m_identity;
}

IVirtualMemory& COnlinePreparation::GetOnlineDataSet() {
    return m_model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
}

void COnlinePreparation::CheckDeviceIdentity() {
    IIdentificationService& identification =
        RequireService("COnlinePreparation::CheckDeviceIdentity", m_model.GetIdentificationService());
    const std::uint32_t connection = GetOnlineDataSet().GetConnection();
    const auto setSilenceKnown = [this](bool isKnown) {
        const std::scoped_lock guard(m_lock);
        return std::exchange(m_isSilenceKnown, isKnown);
    };
    // Already now: who forgets the failure during the check means this one, too.
    const bool isKnown = setSilenceKnown(true);
    m_pages.NotifyControl(ONLINE_PAGE, UI_EVENT_IDENTITY_CHECK_STARTED, {});
    const auto breakOff = [&](const CBaseException&) {
        setSilenceKnown(isKnown);
        m_pages.NotifyControl(ONLINE_PAGE, UI_EVENT_IDENTITY_CHECK_ENDED, u"2");
    };
    const bool isExpected = WithReport("COnlinePreparation::CheckDeviceIdentity", breakOff,
                                       [&] { return identification.IsExpectedDeviceTypeConnected(); });
    m_pages.NotifyControl(ONLINE_PAGE, UI_EVENT_IDENTITY_CHECK_ENDED, isExpected ? u"1" : u"2");
    // Silence may end by itself, so it is not remembered.
    const bool isSilent = !isExpected && !identification.HasFoundAnotherDevice();
    if (!isSilent) {
        setSilenceKnown(false);
        const std::scoped_lock guard(m_lock);
        if (connection != GetOnlineDataSet().GetConnection())  // that was another device
            return;
        m_identity = isExpected ? Identity::Confirmed : Identity::Mismatch;
    }
    if (!isExpected && !(isSilent && isKnown))
        ReportFailure(identification.GetLastErrorText());
}

void COnlinePreparation::ReportFailure(const _bstr_t& reason) {
    LogFailure("COnlinePreparation::ReportFailure", {}, [&] {
        CUserDialog(m_container)
            .ShowDialog(MESSAGE_STOP, Translate(u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_TITLE"), reason);
    });
    CloseConnection(CFFH1AccessSynchron::TIMEOUT);
}

bool COnlinePreparation::MakeDataSetConsistent() {
    COnlineConsistencyService* const consistency = m_model.GetOnlineConsistencyService();
    if (consistency == nullptr || consistency->IsDataSetConsistent())
        return true;
    consistency->CreateConsistentOnlineDataSet();
    // Not when the connection was another one in the end.
    const bool isDone = consistency->IsDataSetConsistent();
    const std::scoped_lock guard(m_lock);
    if (!isDone)
        m_identity = Identity::Unknown;
    return isDone;
}

void COnlinePreparation::CloseConnection(DWORD milliseconds) {
    const CBaseException failure = CatchFailure("COnlinePreparation::CloseConnection", [&] {
        if (m_access.IsConnected())
            m_access.Disconnect(milliseconds);
    });
    if (failure.IsSet())
        m_access.Abort(false);
}

void COnlinePreparation::ForgetDevice() {
    GetOnlineDataSet().ForgetValues();
    const std::scoped_lock guard(m_lock);
    m_identity = Identity::Unknown;
}

void COnlinePreparation::ForgetConnection(bool isLost) {
    isLost ? ForgetDevice() : GetOnlineDataSet().ForgetValues();
}

bool COnlinePreparation::IsPrepared() {
    const COnlineConsistencyService* const consistency = m_model.GetOnlineConsistencyService();
    return GetIdentity() == Identity::Confirmed &&
           (consistency == nullptr || consistency->IsDataSetConsistent());
}

bool COnlinePreparation::ForgetFailure() {
    const std::scoped_lock guard(m_lock);
    if (m_identity == Identity::Mismatch)
        m_identity = Identity::Unknown;
    m_isSilenceKnown = false;
    return m_identity != Identity::Confirmed;
}

std::shared_ptr<void> COnlinePreparation::Announce() {
    const std::scoped_lock guard(m_lock);
    std::shared_ptr<void> announcement = m_announcement.lock();
    if (announcement)
        return announcement;
    // Somebody may have cancelled a request that was dropped before it began.
    if (COnlineConsistencyService* const consistency = m_model.GetOnlineConsistencyService())
        consistency->ClearStaleAbort();
    m_announcement = announcement = std::make_shared<char>();
    return announcement;
}

bool COnlinePreparation::Cancel() {
    const std::scoped_lock guard(m_lock);
    if (m_announcement.expired())
        return false;
    m_identity = Identity::Unknown;
    COnlineConsistencyService* const consistency = m_model.GetOnlineConsistencyService();
    if (consistency != nullptr && !consistency->IsDataSetConsistent())
        consistency->RequestAbort();
    return m_isRunning;
}
