/*
 * Simulates the actuator's object dictionaries as a map from VFD tag and index to a list of
 * elements, each a string of hexadecimal digits. The constructor expands the texts of
 * ActuatorTables into it through Set; Read, Write and PassTime then work on the stored digits.
 * Views of the transducer block are not stored but put together in Find on each read. m_lock
 * guards the map, and Find relies on its caller to hold it.
 */
#include "frame/ActuatorObjects.h"

#include <bit>
#include <charconv>
#include <numeric>
#include <sstream>

#include "frame/ActuatorTables.h"

namespace {

std::string Characters(const std::string& text, std::size_t length) {
    std::string digits;
    for (const unsigned char character : text)
        digits += ToDigits(character, 1);
    // Counts digits, two per byte. Shorter text is filled with zero bytes and longer text is cut:
    // "MIB" in 4 bytes becomes 4D494200.
    digits.resize(length * 2, '0');
    return digits;
}

// One part of a text in the tables.
void AddElements(std::vector<std::string>& elements, const std::string& part) {
    const std::size_t sign = part.find_first_of(":*");
    const std::string value = part.substr(0, sign);
    // The sign decides before the point does, so "1.20:6" is six characters, while "50.0" is a
    // float and becomes 42480000. "0000*7" gives seven separate elements, and ":32" gives 32 zero
    // bytes.
    if (sign == std::string::npos)
        elements.push_back(value.find('.') == std::string::npos
                               ? value
                               : ToDigits(std::bit_cast<std::uint32_t>(std::stof(value)), 4));
    else if (part[sign] == ':')
        elements.push_back(Characters(value, std::stoul(part.substr(sign + 1))));
    else
        elements.insert(elements.end(), std::stoul(part.substr(sign + 1)), value);
}

std::vector<std::string> Split(const std::string& text) {
    std::vector<std::string> elements;
    std::istringstream stream(text);
    for (std::string part; stream >> part;)
        AddElements(elements, part);
    return elements;
}

std::string Join(const std::vector<std::string>& elements, const char* separator) {
    std::string text;
    for (const std::string& element : elements)
        text += (text.empty() ? "" : separator) + element;
    return text;
}

std::string Header(const ActuatorTables::Block& block, std::size_t parameterCount) {
    // Index 0 stands for a block without views.
    const bool hasViews = block.views != 0;
    return Characters(block.tag, 32) + " 00000001 80020000 0001 0133 0001 00000640 00007D00 " +
           ToDigits(parameterCount, 2) + " 0000 " + ToDigits(block.views, 2) +
           (hasViews ? " 01 03" : " 00 00");
}

constexpr const char* TRANSDUCER = "TRANSDUCER";

}  // namespace

ActuatorObjects::ActuatorObjects(ActuatorType type) {
    Set("", 0, ActuatorTables::BLOCK_DICTIONARY);
    Set(MANAGEMENT_VFD, 0, ActuatorTables::MANAGEMENT_DICTIONARY);
    for (const ActuatorTables::Group& group : ActuatorTables::MANAGEMENT) {
        // Objects take consecutive indexes: the three of the group at 270 fill 270 to 272, and the
        // next group starts at 273.
        std::uint16_t index = group.index;
        for (const char* object : group.objects)
            Set(MANAGEMENT_VFD, index++, object);
    }
    // Has to follow the loop above, because for the Basic type it replaces the management object
    // 270 that the loop sets.
    AddBlocks(type);
}

void ActuatorObjects::AddBlocks(ActuatorType type) {
    const bool isBasic = type == ActuatorType::Basic;
    // How far a block lies below its index in the table. For Basic, RESOURCE moves from 406 to
    // 403; it loses 23 parameters, so TRANSDUCER moves by 26 from 477 to 451; it loses 5 more, so
    // AI_1 moves by 31 to 549.
    int shift = isBasic ? 3 : 0;
    for (const ActuatorTables::Block& block : ActuatorTables::BLOCKS) {
        auto index = static_cast<std::uint16_t>(block.index - shift);
        m_blocks[block.tag] = index;
        std::vector<const char*> parameters(block.parameters.begin(), block.parameters.end());
        if (isBasic && block.diagnostics.last != 0) {
            // Places count from 1 and the last one is included, hence the -1 here and none below.
            const auto first = parameters.begin() + block.diagnostics.first - 1;
            const auto behindLast = parameters.begin() + block.diagnostics.last;
            // Measured before the erase, which invalidates both iterators. The new shift applies
            // from the next block on.
            shift += static_cast<int>(behindLast - first);
            parameters.erase(first, behindLast);
        }
        // Uses the size after the erase, so the header states the number of parameters that really
        // follow it.
        Set("", index, Header(block, parameters.size()));
        for (const char* parameter : parameters)
            Set("", ++index, parameter);
    }
    if (!isBasic)
        return;
    constexpr std::uint16_t deviceType = 11;
    // Place 11 lies before the removed run, which starts at 42, so it is the same for both types.
    Set("", m_blocks["RESOURCE"] + deviceType, "0001");
    Set(MANAGEMENT_VFD, 270, "4000000001-A-000815:32");
}

void ActuatorObjects::Set(const std::string& vfdTag, std::uint16_t index, const std::string& elements) {
    const std::scoped_lock guard(m_lock);
    // Replaces the whole object or creates it. The element sizes set here are the ones that Write
    // later insists on.
    m_objects[{vfdTag, index}] = Split(elements);
}

std::string ActuatorObjects::Get(const std::string& vfdTag, std::uint16_t index) const {
    const std::scoped_lock guard(m_lock);
    return Join(Find(vfdTag, index), " ");
}

// Does not lock: m_lock is not recursive, so locking it again here would block the caller that
// already holds it.
ActuatorObjects::Elements ActuatorObjects::Find(const std::string& vfdTag, std::uint16_t index) const {
    if (const auto found = m_objects.find({vfdTag, index}); found != m_objects.end())
        return found->second;
    // An index below the first view wraps round to a huge number and fails the range check. With
    // the first view at 1046, index 1051 gives view 5, the last.
    const std::size_t view = std::size_t{index} - ActuatorTables::BLOCKS[1].views;
    if (!vfdTag.empty() || view >= std::size(ActuatorTables::VIEWS))
        return {};
    Elements elements;
    // The order of the runs is the order of the elements: the second view shows place 79 before
    // 78.
    for (const ActuatorTables::Run& run : ActuatorTables::VIEWS[view]) {
        for (std::uint16_t parameter = run.first; parameter <= run.last; ++parameter) {
            const Elements& shown =
                m_objects.at({vfdTag, static_cast<std::uint16_t>(m_blocks.at(TRANSDUCER) + parameter)});
            elements.insert(elements.end(), shown.begin(), shown.end());
        }
    }
    return elements;
}

std::optional<std::string> ActuatorObjects::Read(const std::string& vfdTag, std::uint16_t index,
                                                 std::uint8_t subindex) const {
    const std::scoped_lock guard(m_lock);
    const Elements elements = Find(vfdTag, index);
    // Subindexes count from 1, so one equal to the size still names the last element.
    if (elements.empty() || subindex > elements.size())
        return std::nullopt;
    return subindex == 0 ? Join(elements, "") : elements[subindex - 1];
}

ActuatorObjects::Writing ActuatorObjects::Write(const std::string& vfdTag, std::uint16_t index,
                                                std::uint8_t subindex, const std::string& bytes) {
    const std::scoped_lock guard(m_lock);
    // Looks at stored objects only, so the computed views cannot be written and give NoObject.
    const auto found = m_objects.find({vfdTag, index});
    if (found == m_objects.end() || subindex > found->second.size())
        return Writing::NoObject;
    const std::span<std::string> elements =
        subindex == 0 ? std::span(found->second) : std::span(found->second).subspan(subindex - 1, 1);
    const std::size_t length =
        std::accumulate(elements.begin(), elements.end(), std::size_t{0},
                        [](std::size_t sum, const std::string& element) { return sum + element.size(); });
    // Compared before anything changes, so a wrong length leaves the object as it was. An object
    // set from "80 50.0" needs 10 digits as a whole and 8 for subindex 2.
    if (bytes.size() != length)
        return Writing::WrongLength;
    std::size_t place = 0;
    for (std::string& element : elements) {
        // Each element takes as many digits as it had, so the layout of the object never changes
        // here.
        element = bytes.substr(place, element.size());
        place += element.size();
    }
    return Writing::Done;
}

void ActuatorObjects::PassTime(std::uint32_t seconds) {
    const std::scoped_lock guard(m_lock);
    for (const ActuatorTables::Counter& counter : ActuatorTables::COUNTERS) {
        // Places in the transducer block are relative, because its start depends on the type;
        // management indexes are absolute.
        const std::uint16_t first = *counter.vfdTag == '\0' ? m_blocks.at(TRANSDUCER) : 0;
        std::string& element = m_objects.at({counter.vfdTag, first + counter.index}).at(counter.element - 1u);
        // Multiplies in 64 bits, since 32000 per second would overflow 32 bits after about 37
        // hours. The element keeps its width, so a four-byte counter wraps from FFFFFFFF to
        // 00000000.
        element = ToDigits(std::stoull(element, nullptr, 16) + std::uint64_t{counter.perSecond} * seconds,
                           element.size() / 2);
    }
}

void ActuatorObjects::Exchange(ActuatorObjects& other) {
    // Takes both locks without risk of deadlock when two threads exchange the same pair in
    // opposite order.
    const std::scoped_lock guard(m_lock, other.m_lock);
    // Both maps have to change hands together, because the block indexes are only valid for their
    // own objects.
    m_blocks.swap(other.m_blocks);
    m_objects.swap(other.m_objects);
}

std::optional<std::uint16_t> ActuatorObjects::FindBlock(const std::string& tag) const {
    for (const auto& [name, index] : m_blocks) {
        // Compares the tag now stored in the block's header, not the key of m_blocks, which stays
        // the same when a tag is rewritten.
        if (TextOfBytes(Read("", index, 1).value_or("")) == tag)
            return index;
    }
    return std::nullopt;
}

std::string ToDigits(std::uint64_t value, std::size_t bytes) {
    std::string digits;
    // Goes from the highest digit down. Higher bytes that do not fit are dropped: 11 in two bytes
    // is 000B, and 0x1FF in one byte is FF.
    for (std::size_t shift = bytes * 8; shift > 0; shift -= 4)
        digits += "0123456789ABCDEF"[value >> (shift - 4) & 0xF];
    return digits;
}

std::string TextOfBytes(const std::string& bytes) {
    std::string text;
    for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) {
        unsigned character = 0;
        std::from_chars(&bytes[i], &bytes[i] + 2, character, 16);
        // The first zero byte ends the text, so 41490000 gives "AI". A pair that does not start
        // with a hexadecimal digit leaves the 0 in place and ends it too.
        if (character == 0)
            break;
        text += static_cast<char>(character);
    }
    return text;
}
