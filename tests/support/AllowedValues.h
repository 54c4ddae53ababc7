// What a setting of a valve may hold, in the valve, in the project and on pages, after all that has happened
// to it. One byte in the valve, a percentage on pages.
#pragma once

#include <gtest/gtest.h>

#include <set>

#include "frame/Page.h"

inline int ToNumber(const PageField& field) {
    return std::stoi(field.text.ToUtf8());
}

class AllowedValues {
public:
    AllowedValues(std::uint32_t parameterId, std::uint16_t objectIndex)
        : id(parameterId), object(objectIndex) {}

    const std::uint32_t id;
    const std::uint16_t object;

    void Begin(int valve, int project) {
        m_stored = {project};
        OpenProject();
        ExchangeValve(valve);
    }

    // ---- The valve ----
    // A read that fails takes back what was known.
    void Read(int value) { m_inValve = m_read = {value}; }
    void ChangeInValve(int former, int value) {
        m_inValve.insert({former, value});
        m_read.insert(value);  // the answer to the last read may still be made
        m_own = value;
    }
    void ExchangeValve(int value) {
        m_own = value;
        m_inValve = {value};
        ForgetEntries();
    }

    // ---- The user ----
    void Enter(int value) { m_writable.insert(value); }
    void ForgetEntries() { m_writable = m_inProject; }

    // ---- The project ----
    void OpenProject() { m_writable = m_inProject = m_stored; }
    void AskForUpload() { m_storedSince.clear(); }
    // While no transfer is under way.
    void ForgetReplaced() { m_replaced.clear(); }
    // When the frame hears of its end. Something else may have been stored before that.
    void Upload() {
        m_inProject = m_storedSince;
        m_inProject.insert(m_read.begin(), m_read.end());
        m_stored = m_inProject;
        m_writable.insert(m_read.begin(), m_read.end());
    }
    void BeginToStore(int value) {
        m_inProject.insert(value);
        m_writable.insert(value);
    }
    void Store(int value) {
        m_replaced.merge(m_inProject);
        m_storedSince = m_stored = m_inProject = {value};
    }
    void StoreElsewhere(int value) { m_stored = {value}; }

    // ---- What must hold ----
    // The user may store something else before the frame hears of the end.
    void CheckDownloaded(int value) const {
        EXPECT_TRUE(m_inProject.contains(value) || m_replaced.contains(value))
            << value << " was downloaded to " << object;
    }
    void CheckStored(int value) {
        EXPECT_TRUE(m_inProject.contains(value)) << object << " is stored as " << value;
        m_inProject = {value};
    }
    void CheckShown(int value, int inValve) {
        m_inValve.insert(inValve);
        EXPECT_TRUE(m_inValve.contains(value)) << object << " is shown as " << value;
    }
    void CheckWritten(int inValve) {
        EXPECT_TRUE(inValve == m_own || m_writable.contains(inValve))
            << "Nobody has entered or stored what the valve holds: " << inValve << " in " << object;
        m_own = inValve;
    }

private:
    using Values = std::set<int>;

    Values m_inValve;      // since it was read last
    Values m_inProject;    // what the DTM may have of it
    Values m_stored;       // what the project may have when it is opened again
    Values m_replaced;     // what the DTM had of it before the user stored something during a transfer
    Values m_storedSince;  // an upload was asked for, by the user
    Values m_writable;     // what somebody has entered or stored
    Values m_read;         // what the last read may have found
    int m_own = 0;         // what the valve had of itself, or rightly got
};
