// Reads and writes parameters through the commands that carry them. A protocol derives from it to execute the
// commands.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <set>

#include "DeviceModel/CommandAssembler.h"
#include "DeviceModel/CommandSelection.h"
#include "DeviceModel/CommonServices.h"
#include "DeviceModel/ICommunication.h"
#include "DeviceModel/IOperations.h"
#include "DeviceModel/ParameterInterfaces.h"
#include "fdt/IDTMNotification.h"
#include "foundation/Exception.h"

class CPrimitiveParameter;

class CCommunicationService : public ICommunication, public ICommandBasedCommunication {
public:
    CCommunicationService(ICommonServices& services, IParameters& parameters, IDTMNotification& notification,
                          IUINotification& userInterfaces)
        : m_parameters(parameters),
          m_notification(notification),
          m_services(services),
          m_userInterfaces(userInterfaces) {}

    void ReadParameter(std::uint32_t id) override;
    std::vector<std::uint32_t> SelectReads(std::span<const std::uint32_t> ids) override;
    void WriteParameter(std::uint32_t id, bool readRelated) override;
    void HandleCommunicationRequest(const CCommunicationRequest& request) override;

    CCommandAssembler& GetCommandAssembler() override { return *m_commandAssembler; }
    CCommandSelector& GetCommandSelector() override { return m_commandSelector; }
    CCommandIdentifier GetCommandIdentifierForReading(std::uint32_t parameterId) override {
        return m_commandSelector.GetCommandIdentifierForParameter(parameterId, COMMAND_READ);
    }
    CCommandIdentifier GetCommandIdentifierForWriting(std::uint32_t parameterId) override {
        return m_commandSelector.GetCommandIdentifierForParameter(parameterId, COMMAND_WRITE);
    }

    void SetOperations(IOperations* operations) { m_operations = operations; }

protected:
    // The derived constructor hands over its assembler before anybody uses the service.
    void SetCommandAssembler(std::unique_ptr<CCommandAssembler> assembler) {
        m_commandAssembler = std::move(assembler);
    }

    // Every command is sent through this.
    void Execute(const CCommandIdentifier& identifier, CommandKind kind);
    // What the command carries stays known only when the device has answered on the same connection; a
    // refused write leaves the device as it was.
    void KeepTrue(const CCommandIdentifier& identifier, CommandKind kind,
                  const std::function<void()>& access);

    // Around the execution of a command. A failed action throws, and the command with it. The first one also
    // reads the unit parameters that the command does not carry.
    void ExecutePossiblePreReadActions(const CCommand& command);
    void ExecutePostReadActions(const CCommand& command) { ExecuteActions(command, ACTION_POST_READ); }
    void ExecutePreWriteActions(const CCommand& command) { ExecuteActions(command, ACTION_PRE_WRITE); }
    void ExecutePostWriteActions(const CCommand& command) { ExecuteActions(command, ACTION_POST_WRITE); }
    // Into the parameters of a read command; a response that ends early throws.
    void StoreResponse(const CCommandIdentifier& identifier, const _bstr_t& response);
    // What the device has accepted.
    void StoreRequest(const CCommandIdentifier& identifier, const _bstr_t& request);
    // True when users have to hear of it: for pages and documents, which ask again and again, only the first
    // time on this connection.
    bool RecordRefusal(const _bstr_t& message);
    // Tells open user interfaces when the state changes.
    void SetIsCommunicating(bool communicating) noexcept;
    // Tells the log and the frame of a failed access to the bus.
    void ReportCommunicationError(const CBaseException& error);
    // The same, and throws it again.
    [[noreturn]] void SignalSyncronizerCommunicationError(const CBaseException& error);

    IParameters& m_parameters;
    IDTMNotification& m_notification;
    ICommonServices& m_services;
    IUINotification& m_userInterfaces;

private:
    void ExecuteActions(const CCommand& command, TransferAction action);
    bool ExecuteAction(std::uint32_t parameterId, TransferAction action);
    void ReadUnitParameters(const CCommand& command);
    bool MayRead(std::uint32_t id);
    void ReadRelatedParameters(const CPrimitiveParameter& unitParameter);
    [[noreturn]] void ReportTransferError(std::uint32_t id, bool isRead, const CBaseException& error);

    CCommandSelector m_commandSelector;
    std::unique_ptr<CCommandAssembler> m_commandAssembler;
    IOperations* m_operations = nullptr;
    std::atomic<bool> m_isCommunicating = false;
    std::atomic<bool> m_isReadingRelated = false;

    std::mutex m_refusalsLock;
    std::set<_bstr_t> m_refusals;  // that users have been told of
    std::uint32_t m_refusalsConnection = 0;
};
