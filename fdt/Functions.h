// The functions that the DTM offers in the frame.
#pragma once

#include "fdt/IDTMNotification.h"
#include "fdt/IDTMStatus.h"

class CUIManager;

enum FunctionAvailability : std::int32_t {
    AVAILABLE_WITH_COMMUNICATION,
    AVAILABLE_WITHOUT_COMMUNICATION,
    AVAILABLE_ALWAYS,
};

// Operation phase 0 stands for none and restricts nothing.
class IFunction {
public:
    virtual ~IFunction() = default;
    virtual std::int32_t GetId() const = 0;
    virtual bool IsAvailable(std::int32_t operationPhase) const = 0;
    virtual bool IsVisible(std::int32_t operationPhase) const = 0;
    virtual bool IsChecked(std::int32_t operationPhase) const = 0;
    // Texts are in the current language.
    virtual bool HasLabel() const = 0;
    virtual _bstr_t GetLabel() const = 0;
    virtual bool HasName() const = 0;
    virtual _bstr_t GetName() const = 0;
};

// A function that is a user control.
class IFunctionActiveXInfo {
public:
    virtual ~IFunctionActiveXInfo() = default;
    virtual _bstr_t GetProgId() const = 0;
};

// A function that runs in the DTM and reports its own end.
class IFunctionCommand {
public:
    virtual ~IFunctionCommand() = default;
    virtual void Execute(const _bstr_t& invokeId, IDTMNotification* notification) = 0;
};

class CFunctionBase : public IFunction {
public:
    CFunctionBase(std::int32_t id, IDTMStatus& status) : m_id(id), m_status(status) {}
    void SetLabel(const _bstr_t& label);  // normally the key of a text
    void SetAvailability(FunctionAvailability availability) { m_availability = availability; }

    std::int32_t GetId() const override { return m_id; }
    bool IsAvailable(std::int32_t operationPhase) const override;
    bool IsVisible(std::int32_t) const override { return true; }
    bool IsChecked(std::int32_t) const override { return false; }
    bool HasLabel() const override { return m_hasLabel; }
    _bstr_t GetLabel() const override;
    bool HasName() const override { return false; }
    _bstr_t GetName() const override { return {}; }

private:
    std::int32_t m_id;
    IDTMStatus& m_status;
    FunctionAvailability m_availability = AVAILABLE_ALWAYS;
    bool m_hasLabel = false;
    _bstr_t m_label;
};

// Available only while its control is not open.
class CFunctionActiveX : public CFunctionBase, public IFunctionActiveXInfo, public IFunctionCommand {
public:
    CFunctionActiveX(std::int32_t id, IDTMStatus& status, const _bstr_t& progId, CUIManager& uiManager)
        : CFunctionBase(id, status), m_progId(progId), m_uiManager(uiManager) {}

    bool IsAvailable(std::int32_t operationPhase) const override;
    _bstr_t GetProgId() const override { return m_progId; }
    void Execute(const _bstr_t& invokeId, IDTMNotification* notification) override;

private:
    _bstr_t m_progId;
    CUIManager& m_uiManager;
};
