#include "DeviceModel/Operations.h"

#include "foundation/TextFormat.h"

IMethod* CMethodStore::GetMethod(std::int32_t id) const {
    const auto found = m_methods.find(id);
    if (found != m_methods.end())
        return found->second.get();
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR, u"Access violation!",
                                          FormatText(u"Method with id %d does not exist", {id}));
    return nullptr;
}

// The place of the one method that may run. It becomes free again whatever way the method ends.
class COperations::CRunningPlace {
public:
    explicit CRunningPlace(COperations& operations)
        : m_operations(operations), m_isTaken(!operations.m_isStarting.exchange(true)) {}
    ~CRunningPlace() {
        if (!m_isTaken)
            return;
        m_operations.m_runningMethod = nullptr;
        m_operations.m_isStarting = false;
    }
    CRunningPlace(const CRunningPlace&) = delete;
    CRunningPlace& operator=(const CRunningPlace&) = delete;

    bool IsTaken() const { return m_isTaken; }

private:
    COperations& m_operations;
    const bool m_isTaken;
};

COperations::COperations(CMethodEnvironment& environment)
    : m_services(*environment.commonServices), m_store(m_services) {
    environment.methodStore = &m_store;
}

bool COperations::StartMethod(std::int32_t id, const _bstr_t& context) {
    const CRunningPlace place(*this);
    if (!place.IsTaken()) {
        LogRefusedStart(context);
        return true;
    }
    IMethod* const method = GetMethod(id);
    if (method == nullptr)
        return true;
    m_runningMethod = method;
    method->Execute(context);
    return true;
}

void COperations::LogRefusedStart(const _bstr_t& context) const {
    IDeviceModelLogger& logger = m_services.GetDeviceModelLogger();
    // Only actions around transfers come without a context.
    if (context.empty())
        logger.Log(
            MODEL_LOG_WARNING, u"Possible endless recursion in Method Layer. The Method is not executed!",
            u"There is a method call while another method is running. This is probably an Action which is "
            u"calling another action");
    else
        logger.Log(MODEL_LOG_ERROR, u"Possible Corruption in Method Layer.",
                   u"There is a method call while another method is running. The Method is not executed!");
}

bool COperations::StartMethodByName(const _bstr_t& name, const _bstr_t& context) {
    return StartMethod(static_cast<std::int32_t>(m_services.GetNameLookup().GetIDForName(name)), context);
}

bool COperations::CancelMethod() {
    if (IMethod* const method = m_runningMethod) {
        method->Cancel();
        return true;
    }
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_WARNING, u"Corruption in Method Layer",
                                          u"There is a cancel but no method is running.");
    return false;
}

bool COperations::CanCancelMethod() {
    const IMethod* const method = m_runningMethod;
    return method == nullptr || !method->RefusesCancel();
}

bool COperations::OnMethodResponse(const _bstr_t& response) {
    if (IMethod* const method = m_runningMethod) {
        method->OnResponse(response);
        return true;
    }
    // The response itself may be a password.
    m_services.GetDeviceModelLogger().Log(MODEL_LOG_ERROR,
                                          u"There was a response for a method which is not running");
    return false;
}

IMethod* COperations::GetMethodByName(const _bstr_t& name) {
    return GetMethod(static_cast<std::int32_t>(m_services.GetNameLookup().GetIDForName(name)));
}
