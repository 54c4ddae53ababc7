#pragma once

#include <atomic>
#include <map>
#include <memory>

#include "DeviceModel/CommonServices.h"
#include "DeviceModel/IOperations.h"

struct CBaseLibraryInterfaces;
class CMethodStore;
class ICommunication;
class IIdentificationService;
class IParameters;
class IUIService;

// What device methods work with. Nothing is owned; what a device model lacks is null.
struct CMethodEnvironment {
    virtual ~CMethodEnvironment() = default;

    CBaseLibraryInterfaces* baseLibraryInterfaces = nullptr;
    IParameters* parameters = nullptr;
    ICommunication* communication = nullptr;
    ICommonServices* commonServices = nullptr;
    CMethodStore* methodStore = nullptr;
    IIdentificationService* identificationService = nullptr;
    IUIService* uiService = nullptr;
    IOperations* operations = nullptr;
};

class CMethodStore {
public:
    explicit CMethodStore(ICommonServices& services) : m_services(services) {}

    void AddMethod(std::int32_t id, std::unique_ptr<IMethod> method) { m_methods[id] = std::move(method); }
    IMethod* GetMethod(std::int32_t id) const;  // logs an unknown identifier

private:
    ICommonServices& m_services;
    std::map<std::int32_t, std::unique_ptr<IMethod>> m_methods;
};

class COperations : public IOperations {
public:
    // Puts its store into the environment, which must hold the common services.
    explicit COperations(CMethodEnvironment& environment);

    bool StartMethod(std::int32_t id, const _bstr_t& context) override;
    bool StartMethodByName(const _bstr_t& name, const _bstr_t& context) override;
    bool CancelMethod() override;
    bool CanCancelMethod() override;
    bool OnMethodResponse(const _bstr_t& response) override;
    IMethod* GetMethod(std::int32_t id) override { return m_store.GetMethod(id); }
    IMethod* GetMethodByName(const _bstr_t& name) override;
    bool IsMethodRunning() override { return m_runningMethod != nullptr; }

private:
    class CRunningPlace;

    void LogRefusedStart(const _bstr_t& context) const;

    ICommonServices& m_services;
    CMethodStore m_store;
    std::atomic<bool> m_isStarting = false;  // from before the method is looked up until it has ended
    std::atomic<IMethod*> m_runningMethod = nullptr;
};
