// What only a device on the fieldbus can be asked for.
#pragma once

#include <functional>
#include <vector>

#include "DeviceModel/Command.h"
#include "FF/FFRecords.h"

// The virtual field device that manages a device's place on the bus.
inline constexpr const OLECHAR* MANAGEMENT_VFD = u"MIB";

class IFFCommunication {
public:
    virtual ~IFFCommunication() = default;
    // Reads or writes, as the command says. Throws when the device refuses or does not answer.
    virtual void ExecuteCommand(const CCommandIdentifier& identifier) = 0;
    // One element of an array, counted from 0, with the command that writes the whole array. Keeps the value
    // with `store` when the device has accepted it. Throws likewise.
    virtual void WriteArrayElement(const CCommandIdentifier& identifier, std::uint16_t element,
                                   const _bstr_t& bytes, const std::function<void()>& store) = 0;
    // An object of the management VFD, or one element of it. Both bring no bytes when the device refuses, and
    // throw only when it does not answer.
    virtual std::vector<std::uint8_t> FMSReadFromMIB(std::uint16_t index, std::uint8_t subindex = 0) = 0;
    virtual CFmsGetOdResponse FMSGetOd(const CFmsGetOdRequest& request) = 0;

    // These hand the device's response, as it came, to all open user controls. Throw when none came.
    virtual void SMIdentifyRaw() = 0;
    virtual void SMFindTagRaw(const CSmQuery& query) = 0;
    virtual void FMSStatusRaw(const _bstr_t& vfdTag) = 0;
    virtual void FMSIdentifyRaw(const _bstr_t& vfdTag) = 0;
    virtual void FMSGetOdRaw(const CFmsGetOdRequest& request) = 0;
};
