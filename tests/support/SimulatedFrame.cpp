/*
 * Turns the calls that reach a frame container into a log and scripted answers. Each call is
 * logged, then passed to the handler for all methods and last to the one for its own method, which
 * can thus overrule the first.
 */
#include "tests/support/SimulatedFrame.h"

#include "foundation/Paths.h"

SimulatedFrame::SimulatedFrame() : m_container(MakeComObject<CFrameContainer>()) {
    m_container->SetHandler([this](FrameCall& call) { OnCall(call); });
}

void SimulatedFrame::UseSchemas(const _bstr_t& folder) {
    AnswerText("IFdtContainer::GetXMLSchemaPath", CombinePath(GetModuleDirectory(), u"schemas\\" + folder));
}

void SimulatedFrame::On(const std::string& method, CFrameContainer::Handler handler) {
    // There is one handler per method, so the latest of On, Refuse, Fail and AnswerText wins.
    m_handlers[method] = std::move(handler);
}

void SimulatedFrame::Refuse(const std::string& method) {
    On(method, [](FrameCall& call) { call.accepted = VARIANT_FALSE; });
}

void SimulatedFrame::Fail(const std::string& method) {
    On(method, [](FrameCall& call) { call.result = E_FAIL; });
}

void SimulatedFrame::AnswerText(const std::string& method, const _bstr_t& text) {
    On(method, [text](FrameCall& call) { call.text = text; });
}

void SimulatedFrame::OnCall(FrameCall& call) {
    std::string record = call.method.ToUtf8() + "(";
    const char* separator = "";
    for (const _bstr_t& argument : call.arguments) {
        record += separator + argument.ToUtf8();
        separator = ", ";
    }
    m_calls.push_back(record + ")");
    // A handler may call the DTM, which may call the frame again.
    if (m_everyHandler)
        m_everyHandler(call);
    // Runs a copy, because a handler may replace itself through On or clear them all while it is
    // still running.
    if (const auto handler = m_handlers.find(call.method.ToUtf8()); handler != m_handlers.end())
        CFrameContainer::Handler(handler->second)(call);
}
