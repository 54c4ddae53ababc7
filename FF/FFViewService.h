// Views: objects of the device that each carry the values of many parameters, so that one request refreshes a
// whole page.
#pragma once

#include <map>
#include <span>

#include "DeviceModel/CommandAssembler.h"
#include "FF/IFFCommunication.h"

// Filled while the device model starts, and only read afterwards.
class CFFViewService {
public:
    // The views of a block lie one behind the other from the first index on.
    CFFViewService(CCommandAssembler& commands, IFFCommunication& communication, const _bstr_t& vfdTag)
        : m_commands(commands), m_communication(communication), m_vfdTag(vfdTag) {}

    void StartBlock(std::uint16_t firstIndex) { m_nextIndex = firstIndex; }
    // The parameters in the order of the device. Each repetition of the first one begins another object.
    void AddView(const _bstr_t& name, std::span<const std::uint32_t> parameterIds);

    // Into the data set of the calling thread. Nothing happens for an unknown name; a failed read throws.
    void ReadViewFromDevice(const _bstr_t& name);

private:
    static constexpr std::uint32_t FIRST_COMMAND = 0xF0000001;  // far above those of the parameters

    CCommandAssembler& m_commands;
    IFFCommunication& m_communication;
    const _bstr_t m_vfdTag;
    std::uint16_t m_nextIndex = 0;
    std::uint32_t m_nextCommand = FIRST_COMMAND;
    std::map<_bstr_t, std::vector<CCommandIdentifier>> m_readCommands;
};
