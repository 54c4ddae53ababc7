/*
 * Carries one change of the stored data from permission to storage. The constructor refuses unless
 * the lock is held and the origin may change data now; Store then writes the change or has it
 * undone. The lock is a member, so the change in memory and its Store belong within the life of
 * one object.
 */
#include "fdt/DataSetChange.h"

#include "foundation/LanguageSupport.h"

CDataSetChange::CDataSetChange(CPersistenceManager& dataSet, IDTMStatus& status, Origin origin)
    : m_dataSet(dataSet), m_status(status), m_origin(origin), m_lock(dataSet) {
    const CLocation here("CDataSetChange::CDataSetChange");
    dataSet.RequireLatest(here);
    // A lock not answered yet is told apart from a refused one and gets its own message.
    if (m_lock.GetAnswer() == LockAnswer::NotYet)
        throw CBaseException(here, Translate(u"DATASET_LOCK_NOT_ANSWERED"), {});
    if (!m_lock || !dataSet.HoldsLock())
        throw CBaseException(here, ERROR_DATASET_CANNOT_BE_LOCKED);
    RequirePossible(dataSet, origin);
}

void CDataSetChange::RequirePossible(CPersistenceManager& dataSet, Origin origin) {
    const CLocation here("CDataSetChange::RequirePossible");
    dataSet.RequireLatest(here);
    if (origin == Origin::User && !dataSet.GetTransfers().IsIdle())
        throw CBaseException(here, Translate(u"DATASET_CHANGE_DURING_TRANSFER"), {});
}

void CDataSetChange::Store(const Undo& undo) {
    const CLocation here("CDataSetChange::Store");
    WithReport(
        here, [&](const CBaseException&) { GiveBack(here, undo); },
        [&] { m_dataSet.Store(m_origin == Origin::Device); });
    m_dataSet.RequestSave();
}

void CDataSetChange::Store(DataSetState state, const Undo& undo) {
    const DataSetState formerState = m_status.GetDataSetState();
    const bool wasModifiedInDevice = m_status.IsModifiedInDevice();
    m_status.SetDataSetState(state);
    if (state == DataSetState::AllDataLoaded)
        m_status.SetIsModifiedInDevice(false);
    // The status was changed before storing, so its former values go back together with the
    // caller's data.
    Store([&] {
        undo();
        m_status.SetDataSetState(formerState);
        m_status.SetIsModifiedInDevice(wasModifiedInDevice);
    });
}
