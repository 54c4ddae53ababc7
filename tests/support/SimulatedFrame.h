// A frame that records what it is called for, and answers as each test wants. It agrees to everything else.
#pragma once

#include <map>

#include "frame/FrameContainer.h"

class SimulatedFrame {
public:
    SimulatedFrame();
    ~SimulatedFrame() { m_container->SetHandler({}); }
    SimulatedFrame(const SimulatedFrame&) = delete;
    SimulatedFrame& operator=(const SimulatedFrame&) = delete;

    ComPtr<IFdtContainer> GetContainer() const { return m_container; }

    // From now on the frame lacks the interface.
    template <class I>
    void Withhold() {
        m_container->SetOffered<I>(false);
    }
    // The folder of the schemas, "Fdt1.2" or "Fdt1.2.1"; without it the frame names none.
    void UseSchemas(const _bstr_t& folder);

    // What the frame does in a method, named as "IFdtContainer::LockDataSet", on its own thread.
    void On(const std::string& method, CFrameContainer::Handler handler);
    // What it does before that in every one of its methods.
    void OnEvery(CFrameContainer::Handler handler) { m_everyHandler = std::move(handler); }
    void ForgetAnswers() { m_handlers.clear(); }
    void Refuse(const std::string& method);
    void Fail(const std::string& method);
    void AnswerText(const std::string& method, const _bstr_t& text);

    // The calls since the last time, such as "IDtmEvents::OnProgress(SYSTEM_TAG, Upload, 50, yes)".
    std::vector<std::string> TakeCalls() { return std::exchange(m_calls, {}); }

private:
    void OnCall(FrameCall& call);

    std::map<std::string, CFrameContainer::Handler> m_handlers;
    CFrameContainer::Handler m_everyHandler;
    std::vector<std::string> m_calls;
    ComPtr<ComObject<CFrameContainer>> m_container;
};
