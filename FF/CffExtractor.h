// The device's capabilities file: which blocks and which abilities it has, and where its objects lie.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "FF/CffTables.h"

// Read once while the device starts; after that any thread may ask.
class CCffExtractor {
public:
    // False, with the reason in the log, when the file cannot be used. Lines that mean nothing to us are
    // logged and skipped. Devices with the same file share what it says.
    bool Read(const _bstr_t& path);

    // Of the section with this number, or of its first one; 0 and empty when the file does not say.
    std::uint32_t GetNumber(CCffField field, std::uint32_t number = 0) const;
    std::uint32_t GetSecondNumber(CCffField field, std::uint32_t number = 0) const;  // behind the comma
    _bstr_t GetText(CCffField field, std::uint32_t number = 0) const;

    // These throw when the file lacks what every device has.
    _bstr_t GetVfdTag(std::uint32_t systemManagementVfd) const;  // 1 is for management, 2 holds the blocks
    std::uint16_t GetResourceBlock() const;
    std::uint16_t GetTransducerBlock() const;  // the first one
    std::uint16_t GetDeviceType() const;

    // Where the blocks of a section begin in the object dictionary, in ascending order.
    std::vector<std::uint16_t> GetBlockIndexes(CffSection blocks) const;

private:
    class CReader;
    struct Value {
        std::array<std::uint32_t, 2> numbers{};
        _bstr_t text;
    };
    struct RecordKey {
        CffSection section;
        std::array<std::uint32_t, 2> numbers{};  // as in the header
        friend auto operator<=>(const RecordKey&, const RecordKey&) = default;
    };
    using Record = std::vector<std::optional<Value>>;  // as the keys of its section

    std::uint16_t GetFirstBlock(CCffField index) const;
    const Value* FindValue(CCffField field, std::uint32_t number = 0) const;

    using Records = std::map<RecordKey, Record>;

    std::shared_ptr<const Records> m_records = std::make_shared<Records>();
};
