// Access to the device by parameter and by command.
#pragma once

#include <span>

#include "DeviceModel/Command.h"

class CCommandAssembler;
class CCommandSelector;

enum CommunicationRequestKind : std::int32_t { REQUEST_READ = 0, REQUEST_WRITE = 1 };

struct CCommunicationRequest {
    std::int32_t kind = REQUEST_READ;
    std::uint32_t parameterId = 0;
    // Not read by the service itself.
    _bstr_t text{};
    _bstr_t secondText{};
};

// Works with the data set that the calling thread has selected. Whatever the device sends or accepts is the
// online value as well; after a failure the online value is not known, unless the device has refused to take
// another one. Every failure is logged, reported to the frame and thrown.
class ICommunication {
public:
    virtual ~ICommunication() = default;
    // Does nothing for a parameter that is hidden, not readable or in no command.
    virtual void ReadParameter(std::uint32_t id) = 0;
    // What must be read to know all of these: one parameter for each read command.
    virtual std::vector<std::uint32_t> SelectReads(std::span<const std::uint32_t> ids) = 0;
    // A device that refuses the value makes this throw. With the flag, the parameters whose unit this one
    // names are read again.
    virtual void WriteParameter(std::uint32_t id, bool readRelated) = 0;
    // What a page asks for. Users hear of a value that the device refuses to tell once for each connection.
    virtual void HandleCommunicationRequest(const CCommunicationRequest& request) = 0;
};

// False when the device refuses to tell the value, which says nothing about others. Users hear of it once
// for each connection, as for pages. Other failures are thrown.
bool ReadUnlessRefused(ICommunication& communication, std::uint32_t id);

class ICommandBasedCommunication {
public:
    virtual ~ICommandBasedCommunication() = default;
    virtual CCommandAssembler& GetCommandAssembler() = 0;
    virtual CCommandSelector& GetCommandSelector() = 0;
    // Both throw when the device refuses or does not answer. ERROR_DEVICE_MODEL stands for a refusal.
    virtual void ExecuteReadCommand(const CCommandIdentifier& identifier) = 0;
    virtual void ExecuteWriteCommand(const CCommandIdentifier& identifier) = 0;
    virtual CCommandIdentifier GetCommandIdentifierForReading(std::uint32_t parameterId) = 0;
    virtual CCommandIdentifier GetCommandIdentifierForWriting(std::uint32_t parameterId) = 0;
};
