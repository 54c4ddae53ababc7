#include "DeviceModel/OnlineConsistencyService.h"

#include <algorithm>

#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/UIEvents.h"
#include "foundation/CatchLadder.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

bool COnlineConsistencyService::CreateConsistentOnlineDataSet() {
    const std::uint32_t connection = m_dataSet.GetConnection();
    bool completed = false;
    const CBaseException failure = CatchFailure("COnlineConsistencyService::CreateConsistentOnlineDataSet",
                                                [&] { completed = ReadDataSet(); });
    m_connection = completed ? connection : 0;
    SignalEnd(completed ? u"success" : failure.IsSet() ? u"error" : u"canceled");
    m_isAbortRequested = false;
    return completed;
}

bool COnlineConsistencyService::ReadDataSet() {
    if (m_isAbortRequested)
        return false;
    SignalStart();
    const std::vector<std::uint32_t> edited = m_dataSet.GetModifiedParameters();
    const std::vector<std::uint32_t> ids = GetParameterList();
    double count = 0;
    for (const std::uint32_t id : m_communication.SelectReads(ids)) {
        if (m_isAbortRequested)
            return false;
        ReadUnlessRefused(m_communication, id);
        SignalProgress(Translate(u"ONLINE_CONSISTENCY_LOADING"),
                       static_cast<std::int32_t>(++count / static_cast<double>(ids.size()) * 100));
    }
    m_dataSet.RunAllUpdaters(UPDATERS_ON_CHANGE);
    ApplyDerivedValues(edited);
    return true;
}

std::vector<std::uint32_t> COnlineConsistencyService::GetParameterList() {
    return m_readMode == READ_UPDATED_PARAMETERS ? m_dataSet.GetUpdatedParameters()
                                                 : m_dataSet.GetReadableParameters();
}

// What was read is applied already, and updaters derive parameters of the DTM alone. A changed device
// parameter is an edit, perhaps made meanwhile, that has yet to be written: it must not pass for the device's
// value, and neither must what names it as its source.
void COnlineConsistencyService::ApplyDerivedValues(std::span<const std::uint32_t> edited) {
    const CAutoLock lock(&m_dataSet.GetLock());
    for (const std::uint32_t id : m_dataSet.GetModifiedParameters()) {
        const CPrimitiveParameter& parameter = m_dataSet.GetPrimitiveParameter(id);
        if (!parameter.IsDeviceParameter() && parameter.GetSources().empty() &&
            std::ranges::count(edited, id) == 0)
            parameter.GetValueWrapper().CopyWorkingCopyToValues();
    }
}

void COnlineConsistencyService::SignalStart() {
    m_notification.SignalProgress({}, 0, true);
    m_userInterfaces.NotifyAll(UI_EVENT_CONSISTENCY_CHECK_STARTED, {});
    m_userInterfaces.NotifyAll(UI_EVENT_CONSISTENCY_CHECK_PROGRESS, u"0");
}

void COnlineConsistencyService::SignalProgress(const _bstr_t& title, std::int32_t percentage) {
    m_notification.SignalProgress(title, percentage, true);
    m_userInterfaces.NotifyAll(UI_EVENT_CONSISTENCY_CHECK_PROGRESS, CConversions::to_string(percentage));
}

void COnlineConsistencyService::SignalEnd(const _bstr_t& result) {
    m_userInterfaces.NotifyAll(UI_EVENT_CONSISTENCY_CHECK_PROGRESS, u"100");
    m_notification.SignalProgress({}, 100, true);
    m_userInterfaces.NotifyAll(UI_EVENT_CONSISTENCY_CHECK_ENDED, result);
    m_notification.SignalProgress({}, 100, false);
}
