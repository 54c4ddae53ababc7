#include "dtm/DeviceWorker.h"

CDeviceWorker::CPause::CPause(CDeviceWorker& worker) : m_queue(worker.m_queue) {
    constexpr int attempts = 100;
    constexpr DWORD milliseconds = 10;
    m_queue.Pause();
    for (int i = 0; i < attempts && !m_isReached && m_queue.IsRunning(); ++i) {
        Threading::PumpMessages();
        Sleep(milliseconds);
        m_isReached = m_queue.IsPaused();
    }
}
