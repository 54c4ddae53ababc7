/*
 * Takes a snapshot, by parameter id, of the edits in a data set; Discard can later drop these,
 * Restore put them back, and GetLaterEdits name newer ones. Each function holds the data set's
 * lock throughout.
 */
#include "DeviceModel/DataSetEdits.h"

#include "DeviceModel/PrimitiveParameter.h"

CDataSetEdits::CDataSetEdits(IVirtualMemory& dataSet) {
    const CAutoLock lock(&dataSet.GetLock());
    for (const std::uint32_t id : dataSet.GetModifiedParameters())
        m_edits[id] = dataSet.GetPrimitiveParameter(id).GetValueWrapper().GetEdit();
}

void CDataSetEdits::Discard(IVirtualMemory& dataSet) const {
    const CAutoLock lock(&dataSet.GetLock());
    for (const auto& [id, edit] : m_edits) {
        CValueWrapper& value = dataSet.GetPrimitiveParameter(id).GetValueWrapper();
        // A parameter recorded with 7 and since edited to 9 no longer matches and keeps its 9.
        if (value.GetEdit().bytes == edit.bytes)
            value.CopyValuesToWorkingCopy();
    }
}

void CDataSetEdits::Restore(IVirtualMemory& dataSet) const {
    const CAutoLock lock(&dataSet.GetLock());
    for (const auto& [id, edit] : m_edits) {
        CValueWrapper& value = dataSet.GetPrimitiveParameter(id).GetValueWrapper();
        // Equality means there is no edit now; otherwise a newer one would be overwritten.
        if (value.EqualsWorkingCopy())
            value.RestoreEdit(edit);
    }
}

std::vector<std::uint32_t> CDataSetEdits::GetLaterEdits(IVirtualMemory& dataSet) const {
    const CAutoLock lock(&dataSet.GetLock());
    std::vector<std::uint32_t> ids;
    for (const std::uint32_t id : dataSet.GetModifiedParameters()) {
        const auto former = m_edits.find(id);
        if (former == m_edits.end() ||
            former->second.bytes != dataSet.GetPrimitiveParameter(id).GetValueWrapper().GetEdit().bytes)
            ids.push_back(id);
    }
    return ids;
}
