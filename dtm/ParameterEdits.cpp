#include "dtm/ParameterEdits.h"

#include "DeviceModel/DataSetEdits.h"
#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/DataSetChange.h"
#include "fdt/UserDialog.h"
#include "foundation/LanguageSupport.h"

IVirtualMemory& CParameterEdits::GetOfflineDataSet() {
    return m_model.GetParameters().GetVirtualMemory(DATA_SET_OFFLINE);
}

void CParameterEdits::ApplyOfflineEdits() {
    const std::vector<std::uint32_t> ids = GetOfflineDataSet().GetModifiedParameters();
    // What is typed during a transfer may equal what that has just put there.
    if (ids.empty())
        return CDataSetChange::RequirePossible(m_dataSet, CDataSetChange::Origin::User);
    const _bstr_t objection = Apply(ids);
    if (!objection.empty())
        throw CBaseException(CLocation("CParameterEdits::ApplyOfflineEdits"), objection, {});
}

_bstr_t CParameterEdits::ApplyOfflineValue(std::uint32_t parameterId, const _bstr_t& value) {
    IUIService& pages = RequireService("CParameterEdits::ApplyOfflineValue", m_model.GetUIService());
    const CDataSetEdits formerEdits(GetOfflineDataSet());
    const _bstr_t refusal = pages.SetEngineeringValue(DATA_SET_OFFLINE, parameterId, value);
    if (!refusal.empty())
        return refusal;
    std::vector<std::uint32_t> ids = formerEdits.GetLaterEdits(GetOfflineDataSet());
    ids.push_back(parameterId);
    return Apply(ids);
}

_bstr_t CParameterEdits::Apply(std::span<const std::uint32_t> parameterIds) {
    CDataSetChange change(m_dataSet, m_status, CDataSetChange::Origin::User);
    IVirtualMemory& dataSet = GetOfflineDataSet();
    _bstr_t objection;
    std::vector<std::uint32_t> valid;
    for (const std::uint32_t id : parameterIds) {
        if (dataSet.GetPrimitiveParameter(id).Validate(objection))
            valid.push_back(id);
    }
    const CBinaryBuffer formerValues = *dataSet.GetBuffer(VALUE_BUFFER);
    if (dataSet.GetBufferAdministration().ApplyParameters(valid))
        change.Store(DataSetState::ValidModified, [&] { dataSet.SetBuffer(formerValues); });
    return objection;
}

void CParameterEdits::DiscardEdits(std::int32_t dataSetKind) {
    m_model.GetParameters().GetVirtualMemory(dataSetKind).GetBufferAdministration().DiscardWorkingCopy();
}

void CParameterEdits::AskApplyOfflineChanges() {
    if (!GetOfflineDataSet().GetBufferAdministration().HasUnappliedChanges())
        return;
    const std::int32_t pressed =
        CUserDialog(m_container)
            .ShowDialog(MESSAGE_QUESTION, Translate(u"OFFLINEUI_MSGBOX_TITLE"),
                        Translate(u"OFFLINEUI_ASK_USER_CLOSE_UI_V11"), BUTTONS_YES_NO, DEFAULT_NO);
    if (pressed == PRESSED_YES)
        ApplyOfflineEdits();
    else if (pressed == PRESSED_NO)
        DiscardEdits(DATA_SET_OFFLINE);
}
