// The commands of the device, and their messages as upper-case hexadecimal text.
#pragma once

#include "DeviceModel/CommandDataAssembler.h"
#include "DeviceModel/CommandDataDisassembler.h"
#include "DeviceModel/CommandStore.h"

class CCommandAssembler {
public:
    CCommandAssembler(IParameters& parameters, std::unique_ptr<CCommandDataAssembler> assembler,
                      std::unique_ptr<CCommandDataDisassembler> disassembler)
        : m_parameters(parameters),
          m_assembler(std::move(assembler)),
          m_disassembler(std::move(disassembler)) {}

    void AddCommand(std::unique_ptr<CCommand> command, std::int32_t number) {
        m_store.AddCommand(std::move(command), number);
    }
    const CCommand* GetCommand(std::int32_t number) const { return m_store.GetCommand(number); }
    CCommandStore& GetStore() { return m_store; }

    // Empty when there is nothing to send.
    _bstr_t AssembleRequest(const CCommandIdentifier& identifier);
    // Into the parameters of the calling thread's data set. False when the response ended early.
    [[nodiscard]] bool DisassembleResponse(const CCommandIdentifier& identifier, const _bstr_t& response);
    // The same with what was sent.
    [[nodiscard]] bool DisassembleRequest(const CCommandIdentifier& identifier, const _bstr_t& request);
    // Those of the parameters that the command carries.
    void ForgetOnlineValues(const CCommandIdentifier& identifier);

private:
    const CTransaction* FindTransaction(const CCommandIdentifier& identifier) const;

    IParameters& m_parameters;
    CCommandStore m_store;
    const std::unique_ptr<CCommandDataAssembler> m_assembler;
    const std::unique_ptr<CCommandDataDisassembler> m_disassembler;
};
