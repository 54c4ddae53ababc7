// The faces of a parameter: towards the device, towards code, towards the user, and around its transfers.
#pragma once

#include <span>
#include <vector>

#include "platform/BStr.h"

class CValueWrapper;
class IOperations;

class ITransmittable {
public:
    virtual ~ITransmittable() = default;
    // Takes the first GetRawSize bytes as received from the device; fewer throw.
    virtual void SetRawValue(std::span<const std::uint8_t> bytes) = 0;
    virtual std::uint32_t GetRawSize() const = 0;
    // A copy: the stored bytes may change or move at any time.
    virtual std::vector<std::uint8_t> GetRawValue() const = 0;
};

class IRuntimeEvaluation {
public:
    virtual ~IRuntimeEvaluation() = default;
    virtual CValueWrapper& GetValueWrapper() const = 0;
};

class IDisplayable {
public:
    virtual ~IDisplayable() = default;
    virtual _bstr_t GetEngineeringValue() = 0;
    // Never throws: a refused text answers false with a translated reason and changes nothing.
    virtual bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& error) = 0;
    virtual _bstr_t GetUnitText() = 0;  // in the current language
    virtual _bstr_t GetHelp() const = 0;
    virtual _bstr_t GetLabel() const = 0;
};

enum TransferAction { ACTION_PRE_READ, ACTION_PRE_WRITE, ACTION_POST_READ, ACTION_POST_WRITE };

// Device methods by their identifiers; 0 is none.
class IParameterAction {
public:
    virtual ~IParameterAction() = default;
    virtual void SetPreEditAction(std::int32_t methodId, IOperations* executor) = 0;
    virtual std::int32_t GetPreEditActionId() const = 0;
    virtual void AddPostEditAction(std::int32_t methodId, IOperations* executor) = 0;
    virtual std::int32_t GetPostEditActionId() const = 0;  // the last one added
    virtual void SetTransferActionId(TransferAction action, std::int32_t methodId) = 0;
    virtual std::int32_t GetTransferActionId(TransferAction action) const = 0;
};
