// Hooks that generated code attaches to parameters.
#pragma once

#include "platform/BStr.h"

class CPrimitiveParameter;
class IMenuBuilder;
class IOperations;
class IVirtualMemory;

// Sets other parameters from the value of the one that it is attached to.
class CUpdaterBase {
public:
    CUpdaterBase(IVirtualMemory& memory, IOperations* operations)
        : m_memory(memory), m_operations(operations) {}
    virtual ~CUpdaterBase() = default;

    virtual void UpdateOnChange() { Update(); }   // after a typed setter or an edit
    virtual void UpdateOnReceive() { Update(); }  // after a value from the device
    virtual void Update() {}
    // Before any updater runs for many values that were replaced at once: what updaters keep of former values
    // is out of date.
    virtual void OnValuesReplaced() {}
    // Only the updaters of the offline data set get one.
    void SetContext(IMenuBuilder* context) { m_context = context; }

protected:
    IVirtualMemory& m_memory;
    IOperations* m_operations;
    IMenuBuilder* m_context = nullptr;
};

class CValidatorBase {
public:
    virtual ~CValidatorBase() = default;
    // A refusal answers false with a message.
    virtual bool Validate(CPrimitiveParameter& parameter, _bstr_t& message) = 0;
};
