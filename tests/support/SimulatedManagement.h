// The management objects of the simulated actuator, without a bus in between.
#pragma once

#include <functional>

#include "FF/IFFCommunication.h"
#include "foundation/Conversions.h"
#include "foundation/Exception.h"
#include "frame/ActuatorObjects.h"

// Answers reads from the objects of the simulated actuator in the same call. FMSReadFromMIB and
// FMSGetOd look up the "MIB" objects, while the other overrides do nothing. Tests reach the
// objects, the log of reads and the hook directly as public members.
class SimulatedManagement : public IFFCommunication {
public:
    std::vector<std::uint8_t> FMSReadFromMIB(std::uint16_t index, std::uint8_t subindex) override {
        reads.emplace_back(index, subindex);
        // Runs after the log entry and before the lookup, so the hook can still change what this
        // read returns.
        if (onRead)
            onRead();
        const std::optional<std::string> bytes = objects.Read("MIB", index, subindex);
        // An object that does not exist gives the same result as one without content.
        return CConversions::to_byte_array(_bstr_t::FromUtf8(bytes.value_or("")));
    }
    // Neither logged in reads nor announced through onRead.
    CFmsGetOdResponse FMSGetOd(const CFmsGetOdRequest& request) override {
        return {false, 1,
                _bstr_t::FromUtf8(
                    objects.Read("MIB", static_cast<std::uint16_t>(request.index), 0).value_or(""))};
    }

    void ExecuteCommand(const CCommandIdentifier&) override {}
    void WriteArrayElement(const CCommandIdentifier&, std::uint16_t, const _bstr_t&,
                           const std::function<void()>&) override {}
    void SMIdentifyRaw() override {}
    void SMFindTagRaw(const CSmQuery&) override {}
    void FMSStatusRaw(const _bstr_t&) override {}
    void FMSIdentifyRaw(const _bstr_t&) override {}
    void FMSGetOdRaw(const CFmsGetOdRequest&) override {}

    ActuatorObjects objects;
    std::vector<std::pair<std::uint16_t, std::uint8_t>> reads;  // index and subindex
    std::function<void()> onRead;
};
