// Another valve behind the same communication component, with a frame and a DTM of its own. It does simple
// things, so all of them must succeed, whatever happens to the others.
#pragma once

#include <functional>
#include <optional>

#include "frame/Page.h"
#include "frame/SimulatedActuator.h"
#include "tests/support/RestlessTime.h"
#include "tests/support/SimulatedFrame.h"

class Neighbour {
public:
    using Open = std::function<ComPtr<IDtm>(const SimulatedFrame& in)>;

    Neighbour(const Open& open, const std::shared_ptr<CAnswerThread>& component, const LeapingClock& clock);
    ~Neighbour();
    Neighbour(const Neighbour&) = delete;
    Neighbour& operator=(const Neighbour&) = delete;

    static constexpr int KINDS_OF_WORK = 4;
    // Nothing while it is at work already, or its frame shows a window.
    void Work(int kind, int value);
    // In whatever method of its frame.
    void ShowWindows(const std::function<void(const _bstr_t& method)>& show);

private:
    void Upload(int value);
    void Read(int value);
    void Write(int value);
    void BreakConnection(int value);
    void ChangeValve(int value);

    SimulatedFrame m_frame;
    const LeapingClock& m_clock;
    const ComPtr<ComObject<CSimulatedActuator>> m_actuator;
    const ComPtr<IDtm> m_dtm;
    std::optional<CPage> m_page;
    bool m_isWorking = false;
    bool m_isReleased = false;
    std::optional<bool> m_end;  // of the transfer
};
