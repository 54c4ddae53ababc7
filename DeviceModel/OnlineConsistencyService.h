// Makes the online data set agree with the device before online values are shown.
#pragma once

#include <atomic>
#include <span>
#include <vector>

#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IParameters.h"
#include "fdt/IDTMNotification.h"

enum ConsistencyReadMode : std::int32_t {
    READ_UPDATED_PARAMETERS = 0,
    READ_ALL_PARAMETERS = 1,
};

class COnlineConsistencyService {
public:
    COnlineConsistencyService(ICommunication& communication, IVirtualMemory& onlineDataSet,
                              IDTMNotification& notification, IUINotification& userInterfaces)
        : m_communication(communication),
          m_dataSet(onlineDataSet),
          m_notification(notification),
          m_userInterfaces(userInterfaces) {}

    // Never throws; user interfaces see its progress and its end.
    bool CreateConsistentOnlineDataSet();
    // Whether that has succeeded on the present connection.
    bool IsDataSetConsistent() const { return m_connection == m_dataSet.GetConnection(); }
    // From any thread. Ends the run before its next read; without a run, the next one at its start.
    void RequestAbort() { m_isAbortRequested = true; }
    // A request that came after the last run must not end the next one. Only while there is none.
    void ClearStaleAbort() { m_isAbortRequested = false; }
    void SetReadMode(std::int32_t mode) { m_readMode = mode; }

private:
    // False when it was aborted.
    bool ReadDataSet();
    std::vector<std::uint32_t> GetParameterList();
    void ApplyDerivedValues(std::span<const std::uint32_t> edited);
    void SignalStart();
    void SignalProgress(const _bstr_t& title, std::int32_t percentage);
    void SignalEnd(const _bstr_t& result);

    ICommunication& m_communication;
    IVirtualMemory& m_dataSet;
    IDTMNotification& m_notification;
    IUINotification& m_userInterfaces;
    std::atomic<std::uint32_t> m_connection = 0;
    std::atomic<bool> m_isAbortRequested = false;
    std::atomic<std::int32_t> m_readMode = READ_UPDATED_PARAMETERS;
};
