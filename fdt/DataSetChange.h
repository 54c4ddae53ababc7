// Who may change what the project stores, and whether the change got there: everybody asks here.
#pragma once

#include <functional>

#include "fdt/PersistenceManager.h"

// One change of the stored data. It needs the frame's lock, and what the user changes also has to wait for
// the end of transfers. What does not reach the data set is taken back, so that memory, pages and project
// agree.
class CDataSetChange {
public:
    enum class Origin { User, Frame, Transfer, Device };
    using Undo = std::function<void()>;

    // Throws with a message for the user when the data set cannot be changed now.
    CDataSetChange(CPersistenceManager& dataSet, IDTMStatus& status, Origin origin);
    // The same without the lock, for whoever finds nothing to change.
    static void RequirePossible(CPersistenceManager& dataSet, Origin origin);
    CDataSetChange(const CDataSetChange&) = delete;
    CDataSetChange& operator=(const CDataSetChange&) = delete;

    // Throws when the change could not be stored; it has been undone then.
    void Store(const Undo& undo);
    // With a new state. AllDataLoaded says that the device holds the same data.
    void Store(DataSetState state, const Undo& undo);

private:
    CPersistenceManager& m_dataSet;
    IDTMStatus& m_status;
    const Origin m_origin;
    const CDataSetLock m_lock;
};
