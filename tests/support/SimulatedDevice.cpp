/*
 * Carries out read and write commands on a map of byte strings instead of a bus. An object is
 * added first, which makes its two commands; executing one of them runs the inherited actions
 * around the exchange, while Access logs it and throws if the test has chosen a failure. One mutex
 * guards objects and log, so the test may look at them while another thread communicates.
 */
#include "tests/support/SimulatedDevice.h"

#include "foundation/CatchLadder.h"

SimulatedDevice::SimulatedDevice(ICommonServices& services, IParameters& parameters,
                                 IDTMNotification& notification, IUINotification& userInterfaces)
    : CCommunicationService(services, parameters, notification, userInterfaces) {
    SetCommandAssembler(
        std::make_unique<CCommandAssembler>(parameters, std::make_unique<CCommandDataAssembler>(parameters),
                                            std::make_unique<CCommandDataDisassembler>(parameters)));
}

void SimulatedDevice::AddObject(std::uint16_t index, const std::vector<std::uint32_t>& parameterIds,
                                const _bstr_t& bytes) {
    SetBytes(index, bytes);
    auto read = std::make_unique<CFFCommand>(index, u"DEVICE", index, COMMAND_READ);
    // Object 10 gets read command 10 and write command 1010. Two objects whose indexes lie 1000
    // apart would therefore share a command number.
    auto write = std::make_unique<CFFCommand>(index + WRITE_COMMANDS, u"DEVICE", index, COMMAND_WRITE);
    // Both commands get their items in the order of the ids, so request and response have the same
    // layout.
    for (const std::uint32_t id : parameterIds) {
        read->AddResponseItem(id);
        write->AddRequestItem(id);
        GetCommandSelector().RegisterCommand(id, {index, 0}, COMMAND_READ);
        GetCommandSelector().RegisterCommand(id, {static_cast<std::int32_t>(index + WRITE_COMMANDS), 0},
                                             COMMAND_WRITE);
    }
    GetCommandAssembler().AddCommand(std::move(read), index);
    GetCommandAssembler().AddCommand(std::move(write), static_cast<std::int32_t>(index + WRITE_COMMANDS));
}

void SimulatedDevice::SetBytes(std::uint16_t index, const _bstr_t& bytes) {
    const std::lock_guard lock(m_guard);
    // Creates the object if it is new and leaves a chosen answer as it is. The other methods use
    // at(), which throws for an index that was never set.
    m_objects[index].bytes = bytes;
}

_bstr_t SimulatedDevice::GetBytes(std::uint16_t index) const {
    const std::lock_guard lock(m_guard);
    return m_objects.at(index).bytes;
}

void SimulatedDevice::SetAnswer(std::uint16_t index, DeviceAnswer answer) {
    const std::lock_guard lock(m_guard);
    m_objects.at(index).answer = answer;
}

std::vector<std::string> SimulatedDevice::TakeAccesses() {
    const std::lock_guard lock(m_guard);
    return std::exchange(m_accesses, {});
}

void SimulatedDevice::ExecuteReadCommand(const CCommandIdentifier& identifier) {
    const CFFCommand& command = GetFFCommand(identifier);
    // Runs outside Execute: a failure here reaches the caller directly, and the communicating
    // state is not touched.
    ExecutePossiblePreReadActions(command);
    Execute(command, [&] {
        StoreResponse(identifier, Read(command));
        ExecutePostReadActions(command);
    });
}

void SimulatedDevice::ExecuteWriteCommand(const CCommandIdentifier& identifier) {
    const CFFCommand& command = GetFFCommand(identifier);
    ExecutePreWriteActions(command);
    Execute(command, [&] {
        // Assembled inside the exchange, so a failure to build the request is handled like one of
        // the device.
        const _bstr_t request = GetCommandAssembler().AssembleRequest(identifier);
        Write(command, request);
        StoreRequest(identifier, request);
        ExecutePostWriteActions(command);
    });
}

const CFFCommand& SimulatedDevice::GetFFCommand(const CCommandIdentifier& identifier) {
    // The cast throws std::bad_cast for a command of another class; those from AddObject fit.
    return dynamic_cast<const CFFCommand&>(*GetCommandAssembler().GetCommand(identifier.command));
}

void SimulatedDevice::Execute(const CFFCommand& command, const std::function<void()>& exchange) {
    SetIsCommunicating(true);
    // The failure is kept as a value, so that the communicating state is reset before the error
    // goes on to the caller.
    const CBaseException error = CatchFailure("SimulatedDevice::Execute", exchange);
    if (error.IsSet() && command.GetKind() == COMMAND_WRITE)
        SignalSyncronizerCommunicationError(error);
    SetIsCommunicating(false);
    if (error.IsSet())
        throw error;
}

void SimulatedDevice::Access(const CFFCommand& command, const std::string& text) {
    // Called without the mutex, since the hook may use SetBytes or SetAnswer, which lock it
    // themselves. What it sets already counts for this access.
    if (m_hook)
        m_hook(command.GetIndex());
    const std::lock_guard lock(m_guard);
    // Logged before the answer is looked at, so refused and silent accesses show up too.
    m_accesses.push_back(text);
    const DeviceAnswer answer = m_objects.at(command.GetIndex()).answer;
    if (answer == ANSWER_REFUSED)
        throw CBaseException(CLocation("SimulatedDevice::Access"), ERROR_DEVICE_MODEL);
    if (answer == ANSWER_SILENT)
        throw CBaseException(CLocation("SimulatedDevice::Access"), ERROR_TIMEOUT);
}

_bstr_t SimulatedDevice::Read(const CFFCommand& command) {
    Access(command, "read " + std::to_string(command.GetIndex()));
    const std::lock_guard lock(m_guard);
    const Object& object = m_objects.at(command.GetIndex());
    // Two hexadecimal digits are one byte: "00FF" is read as "00".
    const std::size_t missing = object.answer == ANSWER_SHORT ? 2 : 0;
    return object.bytes.str().substr(0, object.bytes.length() - missing);
}

void SimulatedDevice::Write(const CFFCommand& command, const _bstr_t& bytes) {
    Access(command, "write " + std::to_string(command.GetIndex()) + " " + bytes.ToUtf8());
    // Not reached when Access throws, so a failed write leaves the old bytes. ANSWER_SHORT affects
    // reads only.
    SetBytes(command.GetIndex(), bytes);
}
