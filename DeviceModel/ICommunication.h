// Access to the device by parameter and by command.
#pragma once

#include <memory>

#include "DeviceModel/Command.h"

class CCommandAssembler;
class CCommandSelector;

// Remembers during a run of reads which parameters came in already, so that no command is sent twice. All
// operations may be called from any thread, and none throws.
class ICommunicationOptimizer {
public:
    virtual ~ICommunicationOptimizer() = default;
    virtual void ForgetParameter(std::uint32_t id) = 0;
    virtual void MarkParameterRead(std::uint32_t id) = 0;
    // False when all parameters of the command that reads this one were read, and when no command reads it.
    // They all count as read from now on.
    virtual bool IsReadNeeded(std::uint32_t id) = 0;
    virtual void ResetReadParameters() = 0;
    virtual void ForgetCommandOf(std::uint32_t id) = 0;
};

enum CommunicationRequestKind : std::int32_t { REQUEST_READ = 0, REQUEST_WRITE = 1 };

struct CCommunicationRequest {
    std::int32_t kind = REQUEST_READ;
    std::uint32_t parameterId = 0;
    // Not read by the service itself.
    _bstr_t text{};
    _bstr_t secondText{};
};

// Works with the data set that the calling thread has selected. Every failure is logged, reported to the
// frame and thrown.
class ICommunication {
public:
    virtual ~ICommunication() = default;
    // Does nothing for a parameter that is hidden, not readable or in no command.
    virtual void ReadParameter(std::uint32_t id) = 0;
    // A device that refuses the value makes this throw. With the flag, the parameters whose unit this one
    // names are read again.
    virtual void WriteParameter(std::uint32_t id, bool readRelated) = 0;
    virtual void HandleCommunicationRequest(const CCommunicationRequest& request) = 0;
    virtual ICommunicationOptimizer* GetCommunicationOptimizer() = 0;  // may be none
    virtual void SetCommunicationOptimizer(std::unique_ptr<ICommunicationOptimizer> optimizer) = 0;
};

class ICommandBasedCommunication {
public:
    virtual ~ICommandBasedCommunication() = default;
    virtual CCommandAssembler& GetCommandAssembler() = 0;
    virtual CCommandSelector& GetCommandSelector() = 0;
    // Both throw when the device refuses or does not answer.
    virtual void ExecuteReadCommand(const CCommandIdentifier& identifier) = 0;
    virtual void ExecuteWriteCommand(const CCommandIdentifier& identifier) = 0;
    virtual CCommandIdentifier GetCommandIdentifierForReading(std::uint32_t parameterId) = 0;
    virtual CCommandIdentifier GetCommandIdentifierForWriting(std::uint32_t parameterId) = 0;
};
