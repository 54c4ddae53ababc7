// What the DTM's own user controls ask for: what they show, single values, and device methods.
#include "DeviceModel/MenuBuilder.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "dtm/Actuator.h"
#include "dtm/DTMCoreImpl.h"
#include "dtm/DataSource.h"
#include "fdt/PageProgIds.h"
#include "fdt/UIEvents.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

// ---- Descriptions -----------------------------------------------------------------------------------------

template <class Describe>
HRESULT CDTMCoreImpl::AnswerDescription(const CLocation& here, BSTR* description, Describe describe) {
    return Answer({.location = here, .failure = E_FAIL}, description, [&](_bstr_t& text) {
        text = describe(RequireService(here, m_actuator->model.GetUIService()));
    });
}

HRESULT CDTMCoreImpl::_GetLayoutDescription(BSTR progId, std::int32_t dataSource, BSTR* layout) {
    return AnswerDescription("CDTMCoreImpl::_GetLayoutDescription", layout, [&](IUIService& pages) {
        return pages.GetLayoutDescription(&GetUserInfo(), _bstr_t::FromBSTR(progId),
                                          MapParameterSet(dataSource));
    });
}

HRESULT CDTMCoreImpl::_GetLayoutDescriptionEx(BSTR progId, std::int32_t dataSource, std::int32_t number,
                                              BSTR* layout) {
    return AnswerDescription("CDTMCoreImpl::_GetLayoutDescriptionEx", layout, [&](IUIService& pages) {
        return pages.GetLayoutDescriptionEx(&GetUserInfo(), _bstr_t::FromBSTR(progId),
                                            MapParameterSet(dataSource), number);
    });
}

HRESULT CDTMCoreImpl::_GetViewData(std::int32_t dataSource, BSTR view, BSTR* viewData) {
    return AnswerDescription("CDTMCoreImpl::_GetViewData", viewData, [&](IUIService& pages) {
        return pages.GetViewData(MapParameterSet(dataSource), _bstr_t::FromBSTR(view));
    });
}

HRESULT CDTMCoreImpl::_GetViewDataEx(BSTR progId, std::int32_t dataSource, std::int32_t number,
                                     BSTR* viewData) {
    return AnswerDescription("CDTMCoreImpl::_GetViewDataEx", viewData, [&](IUIService& pages) {
        return pages.GetViewDataEx(&GetUserInfo(), _bstr_t::FromBSTR(progId), MapParameterSet(dataSource),
                                   number);
    });
}

HRESULT CDTMCoreImpl::_GetParameterDescription(std::int32_t dataSource, std::uint32_t parameterId,
                                               std::int32_t* parameterType, BSTR* description) {
    return AnswerDescription(
        "CDTMCoreImpl::_GetParameterDescription", description, [&](IUIService& pages) -> _bstr_t {
            if (parameterType == nullptr)
                return u"<ControlData />";
            return pages.GetParameterDescription(MapParameterSet(dataSource), parameterId, *parameterType);
        });
}

HRESULT CDTMCoreImpl::_GetUserInterfaceKind(BSTR functionCall, std::int32_t* kind) {
    const CLocation here("CDTMCoreImpl::_GetUserInterfaceKind");
    return Answer({.location = here, .failure = E_FAIL}, kind, [&](std::int32_t& dataSet) {
        switch (CFunctionManagerImpl::GetFunctionId(_bstr_t::FromBSTR(functionCall))) {
            case FUNCTION_OFFLINE:
                dataSet = DATA_SET_OFFLINE;
                break;
            case FUNCTION_ONLINE:
                dataSet = DATA_SET_ONLINE;
                break;
            case 0:
                throw CBaseException(here, ERROR_FUNCTION_NOT_FOUND);
            default:
                break;
        }
    });
}

// ---- Edits ------------------------------------------------------------------------------------------------

HRESULT CDTMCoreImpl::_SetEngineeringValue(std::int32_t dataSource, std::uint32_t parameterId, BSTR value,
                                           BSTR* refusal) {
    const CLocation here("CDTMCoreImpl::_SetEngineeringValue");
    _bstr_t reason;
    const HRESULT answer = Answer({.location = here, .failure = E_FAIL}, [&] {
        const std::int32_t dataSet = MapParameterSet(dataSource);
        const _bstr_t text = _bstr_t::FromBSTR(value);
        reason = dataSet == DATA_SET_ONLINE ? m_actuator->writer.Enter(parameterId, text)
                                            : RequireService(here, m_actuator->model.GetUIService())
                                                  .SetEngineeringValue(dataSet, parameterId, text);
        SendNavigationLayout(dataSource);
    });
    if (refusal != nullptr)
        *refusal = reason.Copy();
    return answer;
}

// The page marks the menus that have edits or faults.
void CDTMCoreImpl::SendNavigationLayout(std::int32_t dataSource) {
    const std::int32_t dataSet = MapParameterSet(dataSource);
    auto* const menus = dynamic_cast<CMenuBuilder*>(m_actuator->model.GetUIService());
    if (menus == nullptr || (dataSet != DATA_SET_OFFLINE && dataSet != DATA_SET_ONLINE))
        return;
    const _bstr_t page = dataSet == DATA_SET_OFFLINE ? OFFLINE_PAGE : ONLINE_PAGE;
    GetUIManager().NotifyControl(page, UI_EVENT_NAVIGATION_LAYOUT,
                                 menus->BuildNavigationLayout(dataSet, page));
}

// ---- Single values of the device --------------------------------------------------------------------------

namespace {

// What the device has to read for it.
std::vector<std::uint32_t> GetDeviceParameters(const CParameterBase& parameter) {
    if (parameter.IsDeviceParameter())
        return {parameter.GetId()};
    const auto* const primitive = dynamic_cast<const CPrimitiveParameter*>(&parameter);
    if (primitive != nullptr && !primitive->IsReadable())
        return {};
    std::vector<std::uint32_t> ids;
    for (const CPrimitiveParameter* source : parameter.GetSources())
        ids.push_back(source->GetId());
    return ids;
}

}  // namespace

HRESULT CDTMCoreImpl::_RequestParameterRead(std::int32_t dataSource, BSTR requestKey,
                                            std::uint32_t parameterId, VARIANT_BOOL atFront,
                                            VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_RequestParameterRead");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](bool& isQueued) {
        IVirtualMemory& online = m_actuator->model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE);
        const CParameterBase* const parameter = online.GetParameter(parameterId);
        if (parameter == nullptr)
            return;
        const std::vector<std::uint32_t> ids = GetDeviceParameters(*parameter);
        if (ids.empty())
            return;
        if (GetState() != DTMState::Online)
            return online.NotifyParameterChanged(UI_EVENT_PARAMETER_STORED, parameterId);
        for (const std::uint32_t id : ids)
            isQueued |= RequestRead(id, dataSource, _bstr_t::FromBSTR(requestKey),
                                    atFront == VARIANT_TRUE ? QueuePlace::Front : QueuePlace::End) ==
                        ReadAnswer::Queued;
    });
}

HRESULT CDTMCoreImpl::_RequestParameterWrite(std::int32_t dataSource, BSTR requestKey,
                                             std::uint32_t parameterId, VARIANT_BOOL atFront,
                                             VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_RequestParameterWrite");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](bool& isQueued) {
        const CParameterBase* const parameter =
            m_actuator->model.GetParameters().GetVirtualMemory(DATA_SET_ONLINE).GetParameter(parameterId);
        if (parameter == nullptr || !parameter->IsDeviceParameter())
            return;
        isQueued = RequestWrite(parameterId, dataSource, _bstr_t::FromBSTR(requestKey),
                                atFront == VARIANT_TRUE ? QueuePlace::Front : QueuePlace::End);
    });
}

// The worker drops what is not for a connected device.
bool CDTMCoreImpl::CanReachDevice(std::int32_t dataSource) {
    return IsDeviceDataSource(dataSource) && GetStateMachine().IsCommunicationSet();
}

CDTMCoreImpl::ReadAnswer CDTMCoreImpl::RequestRead(std::uint32_t id, std::int32_t dataSource,
                                                   const _bstr_t& requestKey, QueuePlace place) {
    const CLocation here("CDTMCoreImpl::RequestRead");
    CCommunicationService& communication = RequireService(here, m_actuator->model.GetCommunicationService());
    if (!CanReachDevice(dataSource) || !communication.GetCommandSelector().HasReadCommand(id))
        return ReadAnswer::Refused;
    if (IsReadWaiting(id))
        return ReadAnswer::Waiting;
    if (Queue({.code = CommandCode::EditSession,
               .place = place,
               .dataSource = dataSource,
               .kind = EDIT_READ_PARAMETER,
               .text = CConversions::to_string(id),
               .requestKey = requestKey,
               .announcement = m_actuator->preparation.Announce()}))
        return ReadAnswer::Queued;
    communication.GetCommandAssembler().ForgetOnlineValues(communication.GetCommandIdentifierForReading(id));
    return ReadAnswer::Refused;
}

// Also by a request for another parameter of the same object; not when a write comes after it.
bool CDTMCoreImpl::IsReadWaiting(std::uint32_t id) {
    CCommunicationService& communication =
        RequireService("CDTMCoreImpl::IsReadWaiting", m_actuator->model.GetCommunicationService());
    const CCommandIdentifier command = communication.GetCommandIdentifierForReading(id);
    bool isWaiting = false;
    m_worker.ForEachWaiting([&](const CommandRequest& request) {
        const bool isRead = request.kind == EDIT_READ_PARAMETER;
        if (request.code != CommandCode::EditSession || (!isRead && request.kind != EDIT_WRITE_PARAMETER))
            return;
        const std::uint32_t other = CConversions::to_uint(request.text);
        if (communication.GetCommandSelector().HasReadCommand(other) &&
            communication.GetCommandIdentifierForReading(other) == command)
            isWaiting = isRead;
    });
    return isWaiting;
}

bool CDTMCoreImpl::RequestWrite(std::uint32_t id, std::int32_t dataSource, const _bstr_t& requestKey,
                                QueuePlace place) {
    return CanReachDevice(dataSource) && Queue({.code = CommandCode::EditSession,
                                                .place = place,
                                                .dataSource = dataSource,
                                                .kind = EDIT_WRITE_PARAMETER,
                                                .text = CConversions::to_string(id),
                                                .requestKey = requestKey});
}

HRESULT CDTMCoreImpl::_CancelParameterReads(BSTR requestKey, VARIANT_BOOL all, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMCoreImpl::_CancelParameterReads"}, result, [&](bool& isDone) {
        CancelParameterRequests(EDIT_READ_PARAMETER, _bstr_t::FromBSTR(requestKey), all == VARIANT_TRUE);
        isDone = true;
    });
}

HRESULT CDTMCoreImpl::_CancelParameterWrites(BSTR requestKey, VARIANT_BOOL all, VARIANT_BOOL* result) {
    return Answer({.location = "CDTMCoreImpl::_CancelParameterWrites"}, result, [&](bool& isDone) {
        CancelParameterRequests(EDIT_WRITE_PARAMETER, _bstr_t::FromBSTR(requestKey), all == VARIANT_TRUE);
        isDone = true;
    });
}

void CDTMCoreImpl::CancelParameterRequests(EditSessionKind kind, const _bstr_t& requestKey, bool all) {
    m_worker.Drop([&](const CommandRequest& request) {
        return request.code == CommandCode::EditSession && request.kind == kind &&
               (all || request.requestKey == requestKey);
    });
}

// ---- Device methods ---------------------------------------------------------------------------------------

HRESULT CDTMCoreImpl::_InvokeMethod(BSTR argument, BSTR method, VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_InvokeMethod");
    return Answer({.location = here}, result, [&](bool& isQueued) {
        const _bstr_t name = _bstr_t::FromBSTR(method);
        if (!GetStateMachine().IsCommunicationSet() ||
            RequireService(here, m_actuator->model.GetOperations()).GetMethodByName(name) == nullptr)
            return;
        isQueued = m_worker.Post(
            {.code = CommandCode::InvokeMethod, .text = name, .secondText = _bstr_t::FromBSTR(argument)});
    });
}

HRESULT CDTMCoreImpl::_CancelMethod(std::int32_t, VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_CancelMethod");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](bool& isDone) {
        IOperations& operations = RequireService(here, m_actuator->model.GetOperations());
        if (operations.IsMethodRunning())
            operations.CancelMethod();
        isDone = true;
    });
}

HRESULT CDTMCoreImpl::_SetMethodResponse(BSTR response, VARIANT_BOOL* result) {
    const CLocation here("CDTMCoreImpl::_SetMethodResponse");
    return Answer({.location = here, .failure = E_FAIL}, result, [&](bool& isDone) {
        RequireService(here, m_actuator->model.GetOperations()).OnMethodResponse(_bstr_t::FromBSTR(response));
        isDone = true;
    });
}
