#include "frame/SimulatedActuator.h"

#include "frame/SimulatedBus.h"
#include "platform/Apartment.h"

namespace {

constexpr const OLECHAR* FIELDBUS_H1 = u"036D1691-387B-11D4-86E1-00E0987270B9";

}  // namespace

CSimulatedActuator::CSimulatedActuator(ActuatorType type)
    : CSimulatedActuator(type, std::make_shared<CAnswerThread>()) {}
CSimulatedActuator::CSimulatedActuator(ActuatorType type, std::shared_ptr<CAnswerThread> component)
    : m_bus(std::make_unique<CSimulatedBus>(type, std::move(component))) {}
CSimulatedActuator::~CSimulatedActuator() = default;

HRESULT CSimulatedActuator::Abort(BSTR document) {
    m_bus->Abort(document);
    return S_OK;
}

HRESULT CSimulatedActuator::ConnectRequest(IFdtCommunicationEvents* callback, BSTR invokeId, BSTR protocolId,
                                           BSTR request, VARIANT_BOOL* accepted) {
    if (_bstr_t::FromBSTR(protocolId) != FIELDBUS_H1)
        return E_INVALIDARG;
    DWORD cookie = 0;
    const HRESULT result =
        GetGlobalInterfaceTable()->RegisterInterfaceInGlobal(callback, IFdtCommunicationEvents::iid, &cookie);
    if (FAILED(result))
        return result;
    const HRESULT taken = m_bus->Take(invokeId, request, accepted, cookie);
    if (taken != S_OK || *accepted == VARIANT_FALSE)
        GetGlobalInterfaceTable()->RevokeInterfaceFromGlobal(cookie);
    return taken;
}

HRESULT CSimulatedActuator::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) {
    return m_bus->Take(invokeId, request, accepted);
}

HRESULT CSimulatedActuator::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* accepted) {
    std::function<void()> hook;
    m_bus->Change([&](BusSettings& settings) { hook.swap(settings.requestHook); });
    if (hook)
        hook();
    return m_bus->Take(invokeId, request, accepted);
}

HRESULT CSimulatedActuator::GetSupportedProtocols(BSTR* protocols) {
    const _bstr_t document =
        u"<FDT xmlns='x-schema:DTMProtocolsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        u"<fdt:BusCategories><fdt:BusCategory busCategory='" +
        _bstr_t(FIELDBUS_H1) + u"'/></fdt:BusCategories></FDT>";
    *protocols = document.Copy();
    return S_OK;
}

HRESULT CSimulatedActuator::SequenceBegin(BSTR, VARIANT_BOOL* accepted) {
    return AcceptSequence("begin", accepted);
}
HRESULT CSimulatedActuator::SequenceStart(BSTR, VARIANT_BOOL* accepted) {
    return AcceptSequence("start", accepted);
}
HRESULT CSimulatedActuator::SequenceEnd(BSTR, VARIANT_BOOL* accepted) {
    return AcceptSequence("end", accepted);
}

HRESULT CSimulatedActuator::AcceptSequence(const char* record, VARIANT_BOOL* accepted) {
    *accepted = m_bus->Accept(record) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// ---- What tests set ---------------------------------------------------------------------------------------

void CSimulatedActuator::SetObject(const std::string& vfdTag, std::uint16_t index,
                                   const std::string& elements) {
    m_bus->objects.Set(vfdTag, index, elements);
}

std::string CSimulatedActuator::GetObject(const std::string& vfdTag, std::uint16_t index) {
    return m_bus->objects.Get(vfdTag, index);
}

void CSimulatedActuator::SetNodeAddress(std::uint16_t address) {
    m_bus->Change([&](BusSettings& settings) { settings.nodeAddress = address; });
}

void CSimulatedActuator::SetAnswer(std::uint16_t index, ActuatorAnswer answer, int times) {
    SetAnswer(std::to_string(index), answer, times);
}

void CSimulatedActuator::SetAnswer(const std::string& request, ActuatorAnswer answer, int times) {
    m_bus->Change([&](BusSettings& settings) { settings.answers[request] = {answer, times}; });
}

void CSimulatedActuator::DeliverLateAnswers() {
    m_bus->DeliverLateAnswers();
}

void CSimulatedActuator::SetParentVersion(const _bstr_t& document) {
    m_bus->Change([&](BusSettings& settings) { settings.parentVersion = document; });
}

void CSimulatedActuator::SetAccepting(bool accepting) {
    m_bus->Change([&](BusSettings& settings) { settings.isAccepting = accepting; });
}

void CSimulatedActuator::SetAccessHook(std::function<void(std::uint16_t index)> hook) {
    m_bus->Change([&](BusSettings& settings) { settings.hook = std::move(hook); });
}

void CSimulatedActuator::SetRequestHook(std::function<void()> hook) {
    m_bus->Change([&](BusSettings& settings) { settings.requestHook = std::move(hook); });
}

const std::shared_ptr<CAnswerThread>& CSimulatedActuator::GetComponent() const {
    return m_bus->GetAnswerThread();
}

void CSimulatedActuator::ConfirmAborts() {
    m_bus->Change([](BusSettings& settings) { settings.confirmsAborts = true; });
}

void CSimulatedActuator::BreakConnection(bool namesChannel) {
    m_bus->BreakConnection(namesChannel);
}

void CSimulatedActuator::Restart() {
    m_bus->Restart(false);
}

void CSimulatedActuator::Exchange(const std::shared_ptr<ActuatorObjects>& other) {
    m_bus->Exchange(other);
}

void CSimulatedActuator::PassTime(std::uint32_t seconds) {
    m_bus->objects.PassTime(seconds);
}

void CSimulatedActuator::RestartComponent() {
    m_bus->Restart(true);
}

std::vector<std::string> CSimulatedActuator::TakeRequests() {
    return m_bus->TakeRequests();
}
