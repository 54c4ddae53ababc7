/*
 * Parses the text of a capabilities file into records and answers questions about them. Read
 * fetches the records from the shared objects with the whole text as the key and hands over a
 * CReader to make them. The reader joins continued lines, matches section headers against
 * CFF_SECTIONS, stores each value at the position of its key, and finally drops blocks that cannot
 * be addressed. The getters look values up through FindValue; the plain ones return 0 or an empty
 * text for a missing value, while those for the VFD tag, the blocks and the device type throw.
 */
#include "FF/CffExtractor.h"

#include <algorithm>
#include <set>

#include "foundation/CatchLadder.h"
#include "foundation/Logger.h"
#include "foundation/SharedObjects.h"
#include "platform/Files.h"
#include "platform/IgnoreCase.h"
#include "platform/Numbers.h"
#include "platform/SingleByteText.h"

namespace {

using Text = std::u16string_view;

// Only the blank itself is removed; ReadLine has turned tabs and other control characters into
// blanks before. For a text of blanks alone, both searches find nothing and the result is empty.
Text Trim(Text text) {
    text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
    return text.substr(0, text.find_last_not_of(u' ') + 1);
}

// Cuts off what stands in front of the separator.
Text TakePart(Text& rest, OLECHAR separator) {
    const Text part = rest.substr(0, rest.find(separator));
    // The separator goes too: "a+b" yields "a" and leaves "b". Without a separator the part is the
    // whole text and nothing is left, which is what ends the loops of the callers.
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
    return part;
}

// Two slashes within quotes belong to the value, so only those outside start a comment. After a
// quote that is never closed, the rest of the line is kept.
Text RemoveComment(Text line) {
    bool isQuoted = false;
    for (std::size_t i = 0; i < line.size(); ++i) {
        isQuoted ^= line[i] == u'"';
        if (!isQuoted && line.substr(i).starts_with(u"//"))
            return line.substr(0, i);
    }
    return line;
}

// Each side is handled by itself, so a text with only one quote loses that one, and a lone quote
// becomes an empty text.
Text RemoveQuotes(Text text) {
    if (text.starts_with(u'"'))
        text.remove_prefix(1);
    if (text.ends_with(u'"'))
        text.remove_suffix(1);
    return text;
}

std::optional<std::uint32_t> ParseNumber(Text text, std::uint8_t bits) {
    const bool isHexadecimal = text.starts_with(u"0x") || text.starts_with(u"0X");
    std::uint32_t number = 0;
    if (ReadNumber(text, number, isHexadecimal ? 16 : 10) != NumberReading::Done)
        return {};
    // Widened to 64 bits because shifting a 32-bit number by 32 is undefined, and keys may have 32
    // bits. With 8 bits, 255 passes and 256 does not.
    if (std::uint64_t{number} >> bits != 0)
        return {};
    return number;
}

// An empty value counts as false. Of the numbers, 0 and 1 stand for themselves and 255 also means
// true; others, such as 2, are rejected.
std::optional<std::uint32_t> ParseFlag(Text text) {
    if (text.empty() || EqualIgnoreCase(text, u"false"))
        return 0;
    if (EqualIgnoreCase(text, u"true"))
        return 1;
    const std::optional<std::uint32_t> number = ParseNumber(text, 8);
    if (number == 0 || number == 1)
        return number;
    return number == 255 ? std::optional<std::uint32_t>(1) : std::nullopt;
}

// The digits stay text, so leading zeros survive and the length is not bound to 32 bits: "0x01af"
// becomes "01AF".
std::optional<_bstr_t> ParseHexText(Text text) {
    if (text.starts_with(u"0x") || text.starts_with(u"0X"))
        text.remove_prefix(2);
    if (text.empty() || text.find_first_not_of(u"0123456789ABCDEFabcdef") != Text::npos)
        return {};
    std::u16string digits(text);
    // Comparing with 'a' is enough, because the check above has left only digits and letters up to
    // F, and the small letters have the highest codes among them.
    for (OLECHAR& digit : digits)
        digit = digit >= u'a' ? static_cast<OLECHAR>(digit - u'a' + u'A') : digit;
    return digits;
}

// Blanks next to brackets and to each other mean nothing in a header.
void RemoveNeedlessBlanks(std::u16string& header) {
    // A blank goes when it follows another blank or an opening bracket, so at most one can remain
    // before the closing bracket: "[ X  1 ]" becomes "[X 1 ]" and then "[X 1]".
    const auto isNeedless = [](OLECHAR before, OLECHAR character) {
        return character == u' ' && (before == u' ' || before == u'[');
    };
    header.erase(std::unique(header.begin(), header.end(), isNeedless), header.end());
    if (header.ends_with(u" ]"))
        header.erase(header.size() - 2, 1);
}

// The numbers in the header when it is the one that the pattern describes.
std::optional<std::array<std::uint32_t, 2>> MatchHeader(Text header, Text pattern) {
    // Each # in the pattern takes a number up to 255 that ends at a blank or a bracket; everything
    // else must agree exactly, including case. The pattern "[X # Y #]" turns "[X 2 Y 10]" into 2
    // and 10. A pattern may have two # at most, as the array has no more room; numbers that it
    // does not have stay 0.
    std::array<std::uint32_t, 2> numbers{};
    auto number = numbers.begin();
    for (; !pattern.empty(); pattern.remove_prefix(1)) {
        if (pattern.front() != u'#') {
            if (!header.starts_with(pattern.front()))
                return {};
            header.remove_prefix(1);
            continue;
        }
        const Text digits = header.substr(0, header.find_first_of(u" ]"));
        const std::optional<std::uint32_t> value = ParseNumber(digits, 8);
        if (!value)
            return {};
        *number++ = *value;
        header.remove_prefix(digits.size());
    }
    return header.empty() ? std::optional(numbers) : std::nullopt;
}

[[noreturn]] void ThrowMissing(const CLocation& here, CCffField field) {
    throw CBaseException(here, ERROR_INFORMATION_NOT_AVAILABLE,
                         GetSectionType(field.section).header + _bstr_t(u" ") + field.GetKey().name);
}

// What else the file may say of a device. None of it is needed here.
bool IsKnownToBeNeedless(Text header) {
    // The words may stand anywhere in the header. They only decide whether a warning is logged;
    // the section is skipped either way.
    constexpr Text words[] = {u"Capability", u" Channels]",       u" Defaults]",
                              u" Type",      u" Example Values]", u"[Trend Object Usage"};
    return std::ranges::any_of(words, [&](Text word) { return header.find(word) != Text::npos; });
}

// Depends on the order of the enumeration: the kinds of blocks must stay next to each other, from
// the resource block to the transducer block.
constexpr bool IsBlock(CffSection section) {
    return section >= CffSection::ResourceBlock && section <= CffSection::TransducerBlock;
}

// The device's other VFD is for management; a block there has an index of its own in another dictionary.
constexpr std::uint32_t BLOCK_VFD = 2;

// All kinds of blocks have the same keys.
constexpr CCffField BLOCK_INDEX{CffSection::ResourceBlock, u"Block_Index"};

}  // namespace

class CCffExtractor::CReader {
public:
    // The result gets the map before anything is read, because RequireCapabilitiesFile asks it for
    // values while reading is still going on.
    CReader(CCffExtractor& result, const _bstr_t& path) : m_result(result), m_path(path) {
        m_result.m_records = m_records;
    }

    void Read(Text text) {
        for (Text rest = text; !rest.empty();)
            ReadLine(TakePart(rest, u'\n'));
        if (!m_line.empty())
            LogSkipped(u"The file ends within a line", m_line);
        // Index 0 counts as taken from the start, which rejects blocks whose index is 0 or
        // missing. The records are visited in the order of their keys, so the first of two blocks
        // with the same index stays. Blocks of the other VFD are sorted out before HasOwnIndex and
        // therefore do not occupy an index.
        std::set<std::uint32_t> indexes{0};
        std::erase_if(*m_records, [&](const auto& record) {
            return IsBlock(record.first.section) &&
                   (record.first.numbers[0] != BLOCK_VFD || !HasOwnIndex(record, indexes));
        });
    }

private:
    void ReadLine(Text part) {
        std::u16string plain(RemoveComment(part));
        // This also turns the carriage return at the end of a line into a blank, which Trim then
        // removes; otherwise a backslash before it would not be recognised as a continuation.
        std::replace_if(
            plain.begin(), plain.end(), [](OLECHAR c) { return c < u' '; }, u' ');
        part = Trim(plain);
        if (part.empty())
            return;
        // The pieces are collected in m_line until one does not end with a backslash. Empty lines
        // and lines with only a comment have returned above, so they do not end a continued line.
        const bool isContinued = part.ends_with(u'\\');
        m_line += part.substr(0, part.size() - (isContinued ? 1 : 0));
        if (isContinued)
            return;
        m_line = Trim(m_line);
        if (m_line.starts_with(u'['))
            EnterSection();
        else if (!m_isInUnknownSection)
            ReadValue();
        m_line.clear();
    }

    void EnterSection() {
        RemoveNeedlessBlanks(m_line);
        for (std::size_t i = 0; i < std::size(CFF_SECTIONS); ++i) {
            const auto numbers = MatchHeader(m_line, CFF_SECTIONS[i].header);
            if (!numbers)
                continue;
            const auto section = static_cast<CffSection>(i);
            // The file type must have been read by now, so the file header has to come before the
            // device header. A missing type reads as 0 and is refused as well.
            if (section == CffSection::DeviceHeader)
                RequireCapabilitiesFile();
            m_section = &CFF_SECTIONS[i];
            // A header that occurs again continues the record it already has, and the values in it
            // stay. The record gets one place for each key of its section, so that FindValue can
            // use a key's position without checking the size.
            m_record = &(*m_records)[{section, *numbers}];
            m_record->resize(m_section->keys.size());
            m_isInUnknownSection = false;
            return;
        }
        // Until the next known header, ReadLine drops the values, so they do not end up in the
        // record of the section before.
        m_isInUnknownSection = true;
        if (!IsKnownToBeNeedless(m_line))
            LogSkipped(u"Unknown section", m_line);
    }

    void RequireCapabilitiesFile() const {
        if (m_result.GetNumber({CffSection::FileHeader, u"FileType"}) != 1)
            throw CBaseException(CLocation("CCffExtractor::Read"), ERROR_UNEXPECTED_FILE_CONTENT,
                                 u"Only Capabilities Files are supported.");
    }

    void ReadValue() {
        Text value = m_line;
        // Only the first equals sign separates, so a value may contain more of them. Without one,
        // the name is the whole line, which shows that it is no key line.
        const Text name = Trim(TakePart(value, u'='));
        const bool isKeyLine = name.size() < m_line.size();
        // Before the first known section there is no record, so no key is found and the line is
        // logged as unknown.
        const std::span<const CCffKey> keys =
            m_record != nullptr ? m_section->keys : std::span<const CCffKey>();
        const auto key = std::find_if(keys.begin(), keys.end(), [&](const CCffKey& candidate) {
            return EqualIgnoreCase(candidate.name, name);
        });
        if (!isKeyLine || key == keys.end()) {
            LogSkipped(u"Unknown line", m_line);
            return;
        }
        std::optional<Value>& place = (*m_record)[static_cast<std::size_t>(key - keys.begin())];
        // The first value wins. One that was rejected has left its place empty, so a later line
        // with the same key can still fill it.
        if (place) {
            LogSkipped(u"Repeated value", m_line);
            return;
        }
        place = ParseValue(*key, Trim(value));
        if (!place)
            RejectValue();
    }

    std::optional<Value> ParseValue(const CCffKey& key, Text text) {
        if (key.kind == CFF_TEXT)
            return Value{{}, _bstr_t(RemoveQuotes(text))};
        if (key.kind == CFF_HEX_TEXT) {
            const std::optional<_bstr_t> digits = ParseHexText(text);
            return digits ? std::optional(Value{{}, *digits}) : std::nullopt;
        }
        // Only a pair is split at the comma. For other kinds the exchange empties the text, so the
        // second number is 0, as it is for a pair without a second part: "3,5" gives 3 and 5, "3"
        // gives 3 and 0.
        const Text first = key.kind == CFF_PAIR ? TakePart(text, u',') : std::exchange(text, {});
        const std::optional<std::uint32_t> number =
            key.kind == CFF_FLAG ? ParseFlag(first) : ParseWords(key, first);
        const std::optional<std::uint32_t> second = text.empty() ? 0 : ParseWords(key, text);
        return number && second ? std::optional(Value{{*number, *second}, {}}) : std::nullopt;
    }

    // A word that is not known does not take the others with it.
    std::optional<std::uint32_t> ParseWords(const CCffKey& key, Text text) {
        if (key.keywords.empty())
            return ParseNumber(text, key.bits);
        // The values are combined bit by bit, so a repeated word changes nothing. With A as 1 and
        // B as 4 in a key of 8 bits, "A+B+16" gives 21. An unknown word is rejected by itself,
        // which either throws or leaves it out, depending on the section.
        std::uint32_t sum = 0;
        while (!text.empty()) {
            const Text word = Trim(TakePart(text, u'+'));
            const auto keyword = std::find_if(key.keywords.begin(), key.keywords.end(),
                                              [&](const CCffKeyword& known) { return known.word == word; });
            const std::optional<std::uint32_t> value =
                keyword != key.keywords.end() ? keyword->value : ParseNumber(word, key.bits);
            if (value)
                sum |= *value;
            else if (!word.empty())
                RejectValue();
        }
        return sum;
    }

    void RejectValue() const {
        if (!m_section->skipsBadValues)
            throw CBaseException(CLocation("CCffExtractor::Read"), ERROR_UNEXPECTED_FILE_CONTENT, m_line);
        LogSkipped(u"Bad value", m_line);
    }

    // Commands for a block in a wrong place would reach other objects.
    bool HasOwnIndex(const std::pair<const RecordKey, Record>& block,
                     std::set<std::uint32_t>& indexes) const {
        const std::optional<Value>& index = block.second[BLOCK_INDEX.position];
        const std::uint32_t number = index ? index->numbers[0] : 0;
        if (indexes.insert(number).second)
            return true;
        LogSkipped(u"Block without an index of its own",
                   GetSectionType(block.first.section).header + _bstr_t(u" ") + NumberText(number));
        return false;
    }

    void LogSkipped(const _bstr_t& reason, const _bstr_t& what) const {
        GetLogger().Log(LOG_LEVEL_WARNING, m_path, CLocation("CCffExtractor::Read"), reason, what);
    }

    const std::shared_ptr<Records> m_records = std::make_shared<Records>();
    CCffExtractor& m_result;
    const _bstr_t m_path;
    std::u16string m_line;
    const CCffSectionType* m_section = nullptr;
    Record* m_record = nullptr;
    bool m_isInUnknownSection = false;
};

bool CCffExtractor::Read(const _bstr_t& path) {
    return LogFailure(CLocation("CCffExtractor::Read"), path, false, [&] {
        std::string bytes;
        // Any failure to read is reported as a missing file.
        if (ReadWholeFile(path, bytes) != 0)
            throw CBaseException(CLocation("CCffExtractor::Read"), ERROR_MISSING_FILE, path);
        const _bstr_t text = ReadSingleBytes(bytes);
        // The text is parsed into an extractor of its own and the records are assigned last, so an
        // exception on the way leaves this object with those it had.
        m_records = GetSharedObjects().Get<Records>(text, [&] {
            CCffExtractor result;
            CReader(result, path).Read(text);
            return result.m_records;
        });
        return true;
    });
}

// A missing value and a real 0 look the same here. Callers that must tell them apart need
// FindValue, as GetDeviceType does.
std::uint32_t CCffExtractor::GetNumber(CCffField field, std::uint32_t number) const {
    const Value* value = FindValue(field, number);
    return value != nullptr ? value->numbers[0] : 0;
}

std::uint32_t CCffExtractor::GetSecondNumber(CCffField field, std::uint32_t number) const {
    const Value* value = FindValue(field, number);
    return value != nullptr ? value->numbers[1] : 0;
}

_bstr_t CCffExtractor::GetText(CCffField field, std::uint32_t number) const {
    const Value* value = FindValue(field, number);
    return value != nullptr ? value->text : _bstr_t();
}

_bstr_t CCffExtractor::GetVfdTag(std::uint32_t systemManagementVfd) const {
    constexpr CCffField TAG{CffSection::SmVfd, u"VFD_TAG"};
    const _bstr_t tag = GetText(TAG, systemManagementVfd);
    if (tag.empty())
        ThrowMissing(CLocation("CCffExtractor::GetVfdTag"), TAG);
    return tag;
}

std::uint16_t CCffExtractor::GetResourceBlock() const {
    return GetFirstBlock(BLOCK_INDEX);
}

std::uint16_t CCffExtractor::GetTransducerBlock() const {
    return GetFirstBlock({CffSection::TransducerBlock, u"Block_Index"});
}

// The first block is the one with the lowest index, whatever numbers its header has.
std::uint16_t CCffExtractor::GetFirstBlock(CCffField index) const {
    const std::vector<std::uint16_t> indexes = GetBlockIndexes(index.section);
    if (indexes.empty())
        ThrowMissing(CLocation("CCffExtractor::GetFirstBlock"), index);
    return indexes.front();
}

std::uint16_t CCffExtractor::GetDeviceType() const {
    constexpr CCffField TYPE{CffSection::ResourceBlockDefaults, u"DEV_TYPE"};
    const Value* type = FindValue(TYPE, BLOCK_VFD);
    if (type == nullptr)
        ThrowMissing(CLocation("CCffExtractor::GetDeviceType"), TYPE);
    return static_cast<std::uint16_t>(type->numbers[0]);
}

std::vector<std::uint16_t> CCffExtractor::GetBlockIndexes(CffSection blocks) const {
    std::vector<std::uint16_t> indexes;
    // The index can be read without a check because the reader has dropped every block that lacks
    // one. This holds only for the sections that IsBlock accepts.
    for (const auto& [key, record] : *m_records)
        if (key.section == blocks)
            indexes.push_back(static_cast<std::uint16_t>(record[BLOCK_INDEX.position]->numbers[0]));
    std::sort(indexes.begin(), indexes.end());
    return indexes;
}

const CCffExtractor::Value* CCffExtractor::FindValue(CCffField field, std::uint32_t number) const {
    // The search needs records ordered by section and then by header numbers. The number 0 takes
    // the first record of the section; any other must agree with the first header number. With
    // records for {2, 1} and {2, 4}, asking for 2 finds {2, 1}, and asking for 3 finds nothing.
    const auto found = m_records->lower_bound({field.section, {number, 0}});
    if (found == m_records->end() || found->first.section != field.section)
        return nullptr;
    if (number != 0 && found->first.numbers[0] != number)
        return nullptr;
    const std::optional<Value>& value = found->second[field.position];
    return value ? &*value : nullptr;
}
