#include "dtm/ParameterEdits.h"

#include <map>

#include "DeviceModel/IDeviceModel.h"
#include "DeviceModel/IParameters.h"
#include "DeviceModel/IUIService.h"
#include "DeviceModel/PrimitiveParameter.h"
#include "fdt/PersistenceManager.h"
#include "fdt/UserDialog.h"
#include "foundation/LanguageSupport.h"

namespace {

using Edits = std::map<std::uint32_t, std::vector<std::uint8_t>>;

Edits GetEdits(IVirtualMemory& dataSet) {
    Edits edits;
    for (const std::uint32_t id : dataSet.GetModifiedParameters())
        edits[id] = dataSet.GetPrimitiveParameter(id).GetValueWrapper().GetEdit();
    return edits;
}

void RequireLock(const CDataSetLock& lock) {
    if (!lock)
        throw CBaseException(CLocation("CParameterEdits::RequireLock"), ERROR_DATASET_CANNOT_BE_LOCKED);
}

}  // namespace

IVirtualMemory& CParameterEdits::GetOfflineDataSet() {
    return m_model.GetParameters().GetVirtualMemory(DATA_SET_OFFLINE);
}

void CParameterEdits::ApplyOfflineEdits() {
    const std::vector<std::uint32_t> ids = GetOfflineDataSet().GetModifiedParameters();
    if (ids.empty())
        return;
    const CDataSetLock lock(m_dataSet);
    RequireLock(lock);
    const _bstr_t objection = Apply(ids);
    if (!objection.empty())
        throw CBaseException(CLocation("CParameterEdits::ApplyOfflineEdits"), objection, {});
}

_bstr_t CParameterEdits::ApplyOfflineValue(std::uint32_t parameterId, const _bstr_t& value) {
    IUIService& pages = RequireService("CParameterEdits::ApplyOfflineValue", m_model.GetUIService());
    // First, so that a value that cannot be stored does not become an edit.
    const CDataSetLock lock(m_dataSet);
    RequireLock(lock);
    const Edits formerEdits = GetEdits(GetOfflineDataSet());
    const _bstr_t refusal = pages.SetEngineeringValue(DATA_SET_OFFLINE, parameterId, value);
    if (!refusal.empty())
        return refusal;
    std::vector<std::uint32_t> ids = {parameterId};
    for (const auto& [id, edit] : GetEdits(GetOfflineDataSet())) {
        const auto former = formerEdits.find(id);
        if (former == formerEdits.end() || former->second != edit)
            ids.push_back(id);
    }
    return Apply(ids);
}

// The caller has locked the data set.
_bstr_t CParameterEdits::Apply(std::span<const std::uint32_t> parameterIds) {
    _bstr_t objection;
    std::vector<std::uint32_t> valid;
    for (const std::uint32_t id : parameterIds) {
        if (GetOfflineDataSet().GetPrimitiveParameter(id).Validate(objection))
            valid.push_back(id);
    }
    if (GetOfflineDataSet().GetBufferAdministration().ApplyParameters(valid)) {
        m_status.SetDataSetState(DataSetState::ValidModified);
        m_dataSet.SetDirty();
        m_dataSet.Publish(true, false);
    }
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
