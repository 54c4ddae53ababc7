// The method layer: runs device methods, one at a time.
#pragma once

#include "platform/BStr.h"

class IMethod {
public:
    virtual ~IMethod() = default;
    // Runs the method to its end.
    virtual void Execute(const _bstr_t& context) = 0;
    // These three reach a running method from other threads.
    virtual void Cancel() = 0;
    virtual void OnResponse(const _bstr_t& response) = 0;
    virtual bool RefusesCancel() const = 0;

    // Text keys; icon and button text may be empty.
    virtual _bstr_t GetLabel() const = 0;
    virtual _bstr_t GetHelp() const = 0;
    virtual bool IsOffered() const = 0;
    virtual _bstr_t GetIcon() const = 0;
    virtual _bstr_t GetButtonText() const = 0;
};

class IOperations {
public:
    virtual ~IOperations() = default;
    // True also for a method that does not exist and for one that is refused because another one runs: both
    // are logged, and false would stop the edit or the command that started it.
    virtual bool StartMethod(std::int32_t id, const _bstr_t& context) = 0;
    virtual bool StartMethodByName(const _bstr_t& name, const _bstr_t& context) = 0;
    virtual bool CancelMethod() = 0;
    virtual bool CanCancelMethod() = 0;
    virtual bool OnMethodResponse(const _bstr_t& response) = 0;
    // None when there is no such method. An unknown name throws.
    virtual IMethod* GetMethod(std::int32_t id) = 0;
    virtual IMethod* GetMethodByName(const _bstr_t& name) = 0;
    virtual bool IsMethodRunning() = 0;
};
