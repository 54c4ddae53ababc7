/*
 * Loads the layout file once, in the constructor, and answers later layout requests from the
 * builder that holds it. If loading fails, the builders of the base class are released too, so the
 * whole service falls silent together.
 */
#include "DeviceModel/UIService.h"

#include "foundation/CatchLadder.h"

CUIService::CUIService(IParameters& parameters, ICommonServices& services, IOperations* operations,
                       IDTMNotification& notification, const _bstr_t& layoutFile)
    : CUIServiceBase(parameters, services, operations) {
    const CBaseException error =
        CatchFailure("CUIService::CUIService", [&] { m_layoutBuilder.emplace().Load(layoutFile); });
    if (!error.IsSet())
        return;
    services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, error.GetMessage(), error.GetDetails());
    notification.SignalError(u"Error Loading UI Description! DTM's User Interfaces won't work!");
    ReleaseBuilders();
    // The optional was filled before Load failed. GetLayoutDescription tests only whether it is
    // filled, so a half-loaded builder must not stay.
    m_layoutBuilder.reset();
}

_bstr_t CUIService::GetLayoutDescription(const CUserInfo*, const _bstr_t& progId, std::int32_t dataSet) {
    if (!m_layoutBuilder) {
        m_services.GetDeviceModelLogger().Log(
            MODEL_LOG_ERROR,
            u"Error in CUIService::GetLayoutDescription - there is no layout builder available");
        return u"<UILayoutDescription />";
    }
    // One builder serves all data sets, so the one asked for is set before each layout.
    m_layoutBuilder->SetDataSet(&m_parameters.GetVirtualMemory(dataSet));
    return m_layoutBuilder->GetLayout(progId);
}
