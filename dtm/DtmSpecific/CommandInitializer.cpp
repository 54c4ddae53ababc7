#include "dtm/DtmSpecific/CommandInitializer.h"

#include <algorithm>

#include "DeviceModel/CommandAssembler.h"
#include "dtm/DtmSpecific/ActuatorDescription.h"
#include "foundation/Exception.h"
#include "foundation/Logger.h"
#include "foundation/SharedObjects.h"
#include "platform/Numbers.h"

using namespace CommandTable;

namespace {

constexpr bool IsWritable(std::uint32_t writable, std::size_t element) {
    return (writable >> element & 1) != 0;
}

}  // namespace

void CFFCommandInitializer::Initialize() {
    AddBlock(TRANSDUCER, m_capabilities.GetTransducerBlock());
    AddBlock(RESOURCE, m_capabilities.GetResourceBlock());

    // Only their order tells which is which, and that is worth nothing when one is missing.
    const std::vector<std::uint16_t> functions = m_capabilities.GetBlockIndexes(CffSection::FunctionBlock);
    if (functions.size() < std::size(FUNCTION_BLOCKS)) {
        GetLogger().Log(LOG_LEVEL_ERROR, {}, CLocation("CFFCommandInitializer::Initialize"),
                        u"Blocks are missing in the capabilities file and cannot be reached",
                        u"Function blocks");
        return;
    }
    for (std::size_t i = 0; i < std::size(FUNCTION_BLOCKS); ++i)
        AddBlock(FUNCTION_BLOCKS[i], functions[i]);
}

void CFFCommandInitializer::AddBlock(const CBlock& block, std::uint16_t startIndex) {
    CPlace place{block.firstCommand, startIndex};
    std::uint32_t headerIds[HEADER.count];
    for (std::uint32_t i = 0; i < HEADER.count; ++i)
        headerIds[i] = GetHeaderId(block.number, HEADER.names[i]);
    AddObject(GetHeaderId(block.number), headerIds, HEADER.writable, false, place);
    AddParameters(block.number, block.parameters, place);

    const auto layout =
        std::find_if(block.layouts.begin(), block.layouts.end(),
                     [&](const CLayout& candidate) { return candidate.startIndex == startIndex; });
    if (layout == block.layouts.end())
        return;
    CPlace added{layout->firstAddedCommand, place.index};
    for (const CAddedParameters& parameters : layout->added)
        AddAddedParameters(parameters, added);
    place.index = added.index;
    AddParameters(block.number, block.end, place);
}

void CFFCommandInitializer::AddParameters(std::uint32_t block, std::span<const CParameterRun> parameters,
                                          CPlace& place) {
    for (const CParameterRun& run : parameters) {
        const CElements& elements = run.elements;
        for (std::uint32_t name = run.firstName; name < std::uint32_t{run.firstName} + run.count; ++name) {
            std::vector<std::uint32_t> elementIds;
            for (std::uint32_t i = 0; i < elements.count; ++i)
                elementIds.push_back(GetParameterId(block, name, elements.names[i]));
            AddObject(GetParameterId(block, name), elementIds, elements.writable,
                      elements.count != 0 || elements.writable != 0, place);
        }
    }
}

void CFFCommandInitializer::AddObject(std::uint32_t id, std::span<const std::uint32_t> elementIds,
                                      std::uint32_t writable, bool isWrittenWhole, CPlace& place) {
    const std::span<const std::uint32_t> whole(&id, 1);
    const std::span<const std::uint32_t> items = elementIds.empty() ? whole : elementIds;
    AddCommand(place, COMMAND_READ, 0, items, whole);
    if (isWrittenWhole)
        AddCommand(place, COMMAND_WRITE, 0, items, whole);
    for (std::size_t i = 0; i < elementIds.size(); ++i) {
        const auto subindex = static_cast<std::uint8_t>(i + 1);
        const std::span<const std::uint32_t> element = elementIds.subspan(i, 1);
        if (IsWritable(writable, i))
            AddCommand(place, COMMAND_WRITE, subindex, element, element);
        AddCommand(place, COMMAND_READ, subindex, element, element);
    }
    ++place.index;
}

void CFFCommandInitializer::AddAddedParameters(const CAddedParameters& parameters, CPlace& place) {
    if (parameters.elementCount != 0)
        return AddAddedRecord(parameters, place);
    for (std::uint32_t i = 0; i < parameters.count; ++i)
        AddObject(parameters.firstId + i, {}, 0, parameters.writable != 0, place);
}

void CFFCommandInitializer::AddAddedRecord(const CAddedParameters& record, CPlace& place) {
    std::vector<std::uint32_t> served{record.firstId};
    for (std::uint32_t i = 0; i < record.elementCount; ++i)
        served.push_back(record.firstElementId + i);
    const std::span<const std::uint32_t> elements = std::span(served).subspan(1);
    AddCommand(place, COMMAND_READ, 0, elements, served);
    if (record.isWrittenWhole)
        AddCommand(place, COMMAND_WRITE, 0, elements, served);
    for (std::size_t i = 0; i < elements.size(); ++i)
        if (IsWritable(record.writable, i))
            AddCommand(place, COMMAND_WRITE, static_cast<std::uint8_t>(i + 1), elements.subspan(i, 1),
                       elements.subspan(i, 1));
    ++place.index;
}

void CFFCommandInitializer::AddCommand(CPlace& place, CommandKind kind, std::uint8_t subindex,
                                       std::span<const std::uint32_t> parameterIds,
                                       std::span<const std::uint32_t> servedIds) {
    const auto index = static_cast<std::uint16_t>(place.index);
    if (index != place.index)
        throw CBaseException(CLocation("CFFCommandInitializer::AddCommand"), ERROR_INVALID_INDEX);
    auto command = std::make_unique<CFFCommand>(place.command, m_vfdTag, index, kind, subindex);
    for (const std::uint32_t id : parameterIds)
        kind == COMMAND_READ ? command->AddResponseItem(id) : command->AddRequestItem(id);
    const auto number = static_cast<std::int32_t>(place.command++);
    for (const std::uint32_t id : servedIds)
        m_selector.RegisterCommand(id, {number, 0}, kind);
    m_store.AddCommand(std::move(command), number);
}

namespace {

struct CommandsOfLayout {
    CCommandStore store;
    CCommandSelector selector;
};

// Devices with their blocks at the same places have the same commands.
_bstr_t GetLayout(const _bstr_t& vfdTag, const CCffExtractor& capabilities) {
    _bstr_t layout = vfdTag;
    for (const CffSection section :
         {CffSection::ResourceBlock, CffSection::TransducerBlock, CffSection::FunctionBlock}) {
        layout += u"\n";
        for (const std::uint16_t index : capabilities.GetBlockIndexes(section))
            layout += u" " + NumberText(index);
    }
    return layout;
}

}  // namespace

void CActuatorDescription::AddCommands(CCommandAssembler& assembler, CCommandSelector& selector,
                                       const _bstr_t& vfdTag, const CCffExtractor& capabilities) {
    const auto commands = GetSharedObjects().Get<CommandsOfLayout>(GetLayout(vfdTag, capabilities), [&] {
        const auto built = std::make_shared<CommandsOfLayout>();
        CFFCommandInitializer(built->store, built->selector, vfdTag, capabilities).Initialize();
        return built;
    });
    assembler.GetStore().SetCommonCommands({commands, &commands->store});
    selector.SetCommonCommands({commands, &commands->selector});
}
