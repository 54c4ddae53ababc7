// A device that is nothing but the bytes of its objects, and the communication service that reaches it. Tests
// say per object how it answers.
#pragma once

#include <functional>
#include <map>
#include <mutex>

#include "DeviceModel/CommunicationService.h"

enum DeviceAnswer {
    ANSWER_NORMAL,
    ANSWER_REFUSED,  // the device says no
    ANSWER_SILENT,   // the request times out
    ANSWER_SHORT,    // the last byte of the response is missing
};

class SimulatedDevice : public CCommunicationService {
public:
    SimulatedDevice(ICommonServices& services, IParameters& parameters, IDTMNotification& notification,
                    IUINotification& userInterfaces);

    // Makes the commands that read and write the object and registers them for its parameters. The read
    // command has the number of the index, the write command one that is higher by WRITE_COMMANDS.
    void AddObject(std::uint16_t index, const std::vector<std::uint32_t>& parameterIds, const _bstr_t& bytes);
    static constexpr std::uint32_t WRITE_COMMANDS = 1000;

    // Hexadecimal, as they travel.
    void SetBytes(std::uint16_t index, const _bstr_t& bytes);
    _bstr_t GetBytes(std::uint16_t index) const;
    void SetAnswer(std::uint16_t index, DeviceAnswer answer);
    // Runs on the thread that reads or writes, before the device answers.
    void SetAccessHook(std::function<void(std::uint16_t index)> hook) { m_hook = std::move(hook); }
    // What reached the device since the last call: "read 10", "write 10 00FF".
    std::vector<std::string> TakeAccesses();

    void ExecuteReadCommand(const CCommandIdentifier& identifier) override;
    void ExecuteWriteCommand(const CCommandIdentifier& identifier) override;

    using CCommunicationService::SetIsCommunicating;

private:
    struct Object {
        _bstr_t bytes;
        DeviceAnswer answer = ANSWER_NORMAL;
    };

    const CFFCommand& GetFFCommand(const CCommandIdentifier& identifier);
    void Execute(const CFFCommand& command, const std::function<void()>& exchange);
    void Access(const CFFCommand& command, const std::string& text);
    _bstr_t Read(const CFFCommand& command);
    void Write(const CFFCommand& command, const _bstr_t& bytes);

    mutable std::mutex m_guard;
    std::map<std::uint16_t, Object> m_objects;
    std::vector<std::string> m_accesses;
    std::function<void(std::uint16_t index)> m_hook;
};
