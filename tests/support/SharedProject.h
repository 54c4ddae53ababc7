// A device that is open at several workplaces. The project has what was saved last and one lock; the frames
// tell the DTMs what happens elsewhere.
#pragma once

#include "tests/support/SimulatedFrame.h"

class Workplace;

class SharedProject {
public:
    // What the frames tell; as a rule each DTM hears of the others' locks and changes at once.
    struct Habits {
        bool tellsLocks = true;
        bool tellsChangesAfterUnlock = false;
        bool tellsOwnChanges = false;  // also to the DTM that has made them
        bool tellsOwnLocks = false;
        bool namesDevice = true;
    };

    SharedProject(std::string dataSet, const Habits& habits)
        : m_habits(habits), m_dataSet(std::move(dataSet)) {}
    SharedProject(const SharedProject&) = delete;
    SharedProject& operator=(const SharedProject&) = delete;

    const std::string& GetDataSet() const { return m_dataSet; }

private:
    friend class Workplace;

    const Habits m_habits;
    std::string m_dataSet;
    std::vector<Workplace*> m_workplaces;
    const Workplace* m_holder = nullptr;  // of the lock
};

// One frame with its DTM of the device, which both belong to the caller. Everything happens on the frames'
// common thread.
class Workplace {
public:
    Workplace(SharedProject& project, SimulatedFrame& frame, const ComPtr<IDtm>& dtm);
    ~Workplace();
    Workplace(const Workplace&) = delete;
    Workplace& operator=(const Workplace&) = delete;

    // False when the DTM refuses; the project then keeps what it had.
    bool Save();

private:
    bool Lock();
    bool Unlock();
    void TellChange();
    template <class Call>
    void TellOthers(Call call, bool tellsOwn) const;

    SharedProject& m_project;
    SimulatedFrame& m_frame;
    const ComPtr<IDtm> m_dtm;
    bool m_hasUntoldChange = false;
    bool m_isOutdated = false;  // somebody else has saved
};
