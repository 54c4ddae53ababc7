// What the DTM asks the frame for: user interfaces, its data-set lock, other DTMs, dialogs. And what the
// frame has said about its user, its device and its FDT version.
#include "fdt/DTMBaseImpl.h"
#include "foundation/Conversions.h"
#include "foundation/Decouplers.h"
#include "foundation/FdtEnumerations.h"

namespace {

template <class Answer>
bool IsYes(const Answer& answer) {
    return SUCCEEDED(answer.result) && answer.value;
}

}  // namespace

void CDTMBaseImpl::LogFrameFailure(std::int32_t level, const CLocation& here, const OLECHAR* message,
                                   HRESULT result) {
    GetLogger().Log(level, GetTag(), here, message, CConversions::to_string(result));
}

bool CDTMBaseImpl::OpenActiveXRequest(const _bstr_t& functionCall) {
    return LogFailure("CDTMBaseImpl::OpenActiveXRequest", GetTag(), false, [&] {
        return IsYes(AskFrame(FdtFrameMethod::IFdtActiveX, &IFdtActiveX::OpenActiveXControlRequest,
                              GetSystemTag(), functionCall));
    });
}

bool CDTMBaseImpl::CloseActiveXRequest(const _bstr_t& invokeId, bool decoupled) {
    const CLocation here("CDTMBaseImpl::CloseActiveXRequest");
    return LogFailure(here, GetTag(), false, [&] {
        if (decoupled && m_window != nullptr) {
            VerifyCondition(FdtFrameMethod::IFdtActiveX);
            return PostCloseRequest(invokeId);
        }
        const auto answer =
            AskFrame(FdtFrameMethod::IFdtActiveX, &IFdtActiveX::CloseActiveXControlRequest, invokeId);
        if (!IsYes(answer) && answer.result != E_NOINTERFACE)
            LogFrameFailure(LOG_LEVEL_WARNING, here, u"IFdtActiveX::CloseActiveXControlRequest failed!",
                            answer.result);
        return IsYes(answer);
    });
}

bool CDTMBaseImpl::PostCloseRequest(const _bstr_t& invokeId) {
    {
        const std::scoped_lock guard(m_textLock);
        m_closeRequests.push_back(invokeId);
    }
    if (PostMessageW(m_window, WM_DECOUPLED_REQUEST, 0, 0))
        return true;
    const std::scoped_lock guard(m_textLock);
    const auto request = std::find(m_closeRequests.begin(), m_closeRequests.end(), invokeId);
    if (request != m_closeRequests.end())
        m_closeRequests.erase(request);
    return false;
}

void CDTMBaseImpl::RunDecoupledCloseRequests() {
    std::deque<_bstr_t> requests;
    {
        const std::scoped_lock guard(m_textLock);
        requests.swap(m_closeRequests);
    }
    for (const _bstr_t& invokeId : requests)
        CloseActiveXRequest(invokeId, false);
}

bool CDTMBaseImpl::LockDataSet() {
    return ChangeDataSetLock("CDTMBaseImpl::LockDataSet", FdtFrameMethod::IFdtContainerLockDataSet,
                             &IFdtContainer::LockDataSet, u"DataSet was successfully locked",
                             u"Cannot lock DTM dataset");
}

bool CDTMBaseImpl::UnlockDataSet() {
    return ChangeDataSetLock("CDTMBaseImpl::UnlockDataSet", FdtFrameMethod::IFdtContainerUnlockDataSet,
                             &IFdtContainer::UnlockDataSet, u"DataSet was successfully unlocked",
                             u"UnlockDataSet failed!");
}

bool CDTMBaseImpl::ChangeDataSetLock(const CLocation& here, FdtFrameMethod permission,
                                     HRESULT (IFdtContainer::*method)(BSTR, VARIANT_BOOL*),
                                     const OLECHAR* success, const OLECHAR* failure) {
    const _bstr_t systemTag = GetSystemTag();
    const bool isDone =
        LogFailure(here, GetTag(), false, [&] { return IsYes(AskFrame(permission, method, systemTag)); });
    // What the frame has granted holds, whatever becomes of the record.
    GiveBack(here, [&] {
        GetLogger().Log(isDone ? LOG_LEVEL_LIBRARY_TRACE : LOG_LEVEL_WARNING, GetTag(), here,
                        isDone ? success : failure, isDone ? systemTag : _bstr_t());
    });
    return isDone;
}

ComPtr<IUnknown> CDTMBaseImpl::GetDTMForSystemTag(const _bstr_t& systemTag) {
    const CLocation here("CDTMBaseImpl::GetDTMForSystemTag");
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, {}, {});
    ComPtr<IUnknown> dtm;
    // A call that the frame must not get now is no failure: there is no such DTM then.
    CatchFailure(here, [&] {
        const auto answer =
            AskFrame(FdtFrameMethod::IFdtTopology, &IFdtTopology::GetDtmForSystemTag, systemTag);
        if (FAILED(answer.result)) {
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), here, u"SystemTag not found!", {});
            return;
        }
        ++s_systemTagDTMs;
        dtm = answer.value;
    });
    return dtm;
}

bool CDTMBaseImpl::ReleaseDTMForSystemTag(const _bstr_t& systemTag) {
    const CLocation here("CDTMBaseImpl::ReleaseDTMForSystemTag");
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here, {}, {});
    bool isReleased = false;
    CatchFailure(here, [&] {
        isReleased =
            IsYes(AskFrame(FdtFrameMethod::IFdtTopology, &IFdtTopology::ReleaseDtmForSystemTag, systemTag));
    });
    if (isReleased)
        --s_systemTagDTMs;
    else
        GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), here, u"ReleaseDTMForSystemTag failed!", {});
    return isReleased;
}

_bstr_t CDTMBaseImpl::UserDialog(const _bstr_t& message) {
    const CLocation here("CDTMBaseImpl::UserDialog");
    return LogFailure(here, GetTag(), _bstr_t(), [&] {
        const auto answer =
            AskFrame(FdtFrameMethod::IFdtDialog, &IFdtDialog::UserDialog, GetSystemTag(), message);
        if (SUCCEEDED(answer.result))
            return answer.value;
        GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), here, u"UserDialog failed!", {});
        return _bstr_t();
    });
}

void CDTMBaseImpl::SetUserInfo(const _bstr_t& userInformation) {
    WithLocation("CDTMBaseImpl::SetUserInfo", [&] { m_userInfo.LoadFromXML(userInformation); });
}

void CDTMBaseImpl::SetDeviceType(const CDeviceType& deviceType) {
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), CLocation("CDTMBaseImpl::SetDeviceType"), {}, {});
    deviceType.CopyTo(m_deviceType);
}

void CDTMBaseImpl::SetFdtVersion(FdtVersion version) {
    if (m_versionExtender->GetVersion() == version)
        return;
    const CLocation here("CDTMBaseImpl::SetFdtVersion");
    if (version == FdtVersion::Fdt_1_2_1) {
        m_versionExtender = std::make_unique<CFdtVersionExtender_1_2_1>(*this);
    } else {
        if (version != FdtVersion::Fdt_1_2)
            GetLogger().Log(LOG_LEVEL_WARNING, GetTag(), here, u"Unknown Fdt Version, fall back to 1.2", {});
        m_versionExtender = std::make_unique<CFdtVersionExtender_1_2>(*this);
    }
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), here,
                    u"Running in " + FdtVersionToString(static_cast<std::int32_t>(GetFdtVersion())), {});
}

void CDTMBaseImpl::RegisterLibraryNotification(LibraryNotification notification, bool wanted) {
    m_libraryNotifications.at(static_cast<std::size_t>(notification)) = wanted;
}

bool CDTMBaseImpl::IsLibraryNotificationRegistered(LibraryNotification notification) const {
    return m_libraryNotifications.at(static_cast<std::size_t>(notification));
}

bool CDTMBaseImpl::NotifyLibrary(LibraryNotification notification) {
    const bool isWanted = IsLibraryNotificationRegistered(notification);
    if (isWanted)
        m_callback.Callback_StateChanged(notification);
    return isWanted;
}
