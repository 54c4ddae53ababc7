// Creates the commands that read and write the parameters of the actuator's blocks.
#pragma once

#include "DeviceModel/CommandSelection.h"
#include "DeviceModel/CommandStore.h"
#include "dtm/DtmSpecific/CommandTable.h"

class CCffExtractor;

// A block that the capabilities file does not know gets no commands: without its place in the object
// dictionary they would reach other objects.
class CFFCommandInitializer {
public:
    CFFCommandInitializer(CCommandStore& store, CCommandSelector& selector, const _bstr_t& vfdTag,
                          const CCffExtractor& capabilities)
        : m_store(store), m_selector(selector), m_vfdTag(vfdTag), m_capabilities(capabilities) {}

    void Initialize();

private:
    // Where the next command goes. Numbers rise by one with each command.
    struct CPlace {
        std::uint32_t command;
        std::uint32_t index;
    };

    void AddBlock(const CommandTable::CBlock& block, std::uint16_t startIndex);
    void AddParameters(std::uint32_t block, std::span<const CommandTable::CParameterRun> parameters,
                       CPlace& place);
    void AddObject(std::uint32_t id, std::span<const std::uint32_t> elementIds, std::uint32_t writable,
                   bool isWrittenWhole, CPlace& place);
    void AddAddedParameters(const CommandTable::CAddedParameters& parameters, CPlace& place);
    void AddAddedRecord(const CommandTable::CAddedParameters& record, CPlace& place);
    void AddCommand(CPlace& place, CommandKind kind, std::uint8_t subindex,
                    std::span<const std::uint32_t> parameterIds, std::span<const std::uint32_t> servedIds);

    CCommandStore& m_store;
    CCommandSelector& m_selector;
    const _bstr_t m_vfdTag;
    const CCffExtractor& m_capabilities;
};
