// The object dictionaries of the simulated actuator. Safe on every thread.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

enum class ActuatorType { FieldDiagnostics, Basic };

// An empty tag is the VFD of the blocks. Bytes are upper-case hexadecimal digits.
class ActuatorObjects {
public:
    static constexpr const char* MANAGEMENT_VFD = "MIB";
    enum class Writing { Done, NoObject, WrongLength };

    explicit ActuatorObjects(ActuatorType type = ActuatorType::FieldDiagnostics);

    void Set(const std::string& vfdTag, std::uint16_t index, const std::string& elements);
    std::string Get(const std::string& vfdTag, std::uint16_t index) const;

    // Subindex 0 is the whole object. Nothing for an object or an element that is not there.
    std::optional<std::string> Read(const std::string& vfdTag, std::uint16_t index,
                                    std::uint8_t subindex) const;
    // Changes all or nothing.
    Writing Write(const std::string& vfdTag, std::uint16_t index, std::uint8_t subindex,
                  const std::string& bytes);
    // The valve goes on living: its clock and its counters run.
    void PassTime(std::uint32_t seconds);
    // The two valves change their places.
    void Exchange(ActuatorObjects& other);
    // The block with this tag.
    std::optional<std::uint16_t> FindBlock(const std::string& tag) const;

private:
    using Elements = std::vector<std::string>;

    Elements Find(const std::string& vfdTag, std::uint16_t index) const;

    // Each block without the parameters that the type lacks; those behind them move up.
    void AddBlocks(ActuatorType type);

    std::map<std::string, std::uint16_t> m_blocks;  // where they begin, by the tags that they came with
    mutable std::mutex m_lock;
    std::map<std::pair<std::string, std::uint16_t>, Elements> m_objects;
};

// A number with its most significant byte first.
std::string ToDigits(std::uint64_t value, std::size_t bytes);
// The text in a visible string, without what fills it up.
std::string TextOfBytes(const std::string& bytes);
