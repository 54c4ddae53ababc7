// HelpWriter FOLDER FILE: packs the topics into an HTML help file. The format allows for compression, which a
// file of this size does not need.
#include <algorithm>
#include <cctype>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <stdexcept>
#include <string>
#include <vector>

#include "dtm/DtmSpecific/HelpTopics.h"

namespace {

constexpr std::uint32_t ENGLISH = 0x409;
// Written in the link fields of the directory header and page, where no further page or block is
// referred to.
constexpr std::uint32_t NONE = 0xFFFFFFFF;
// Used both as a field in the file header and as the fixed length that BuildDirectoryPage pads to,
// so the two cannot drift apart.
constexpr std::size_t DIRECTORY_PAGE = 0x1000;

// Lowest byte first, whatever the byte order of the machine. The width comes from the type, so
// callers cast first: a std::uint16_t of 0x0409 gives the two bytes 09 04.
template <class Number>
std::string Bytes(Number number) {
    std::string bytes;
    for (std::size_t i = 0; i < sizeof(Number); ++i)
        bytes += static_cast<char>(number >> 8 * i);
    return bytes;
}

// Cuts each argument to 32 bits and joins the results in the order of the arguments. At least one
// is needed, since a fold over + has no value for none.
template <class... Numbers>
std::string DWords(Numbers... numbers) {
    return (Bytes(static_cast<std::uint32_t>(numbers)) + ...);
}

template <class... Numbers>
std::string QWords(Numbers... numbers) {
    return (Bytes(static_cast<std::uint64_t>(numbers)) + ...);
}

// Seven bits a byte, the highest ones first.
std::string Packed(std::size_t number) {
    // The last byte is the one with its top bit clear, which tells a reader where the number ends.
    // 300 leaves 0x2C here, then 300 >> 7 = 2 goes in front as 0x82, giving 82 2C. Zero still
    // takes one byte.
    std::string bytes(1, static_cast<char>(number & 0x7F));
    while ((number >>= 7) != 0)
        bytes.insert(bytes.begin(), static_cast<char>(number | 0x80));
    return bytes;
}

// The middle number holds two 16-bit fields at once, the first of them in its low half: 0x11D07BAA
// is written as AA 7B D0 11. The array has nine elements because a literal of eight bytes brings
// its NUL; the explicit length keeps zero bytes inside.
std::string Guid(std::uint32_t begin, std::uint32_t middle, const char (&end)[9]) {
    return DWords(begin, middle) + std::string(end, 8);
}

std::string ReadFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file)
        throw std::runtime_error("cannot read " + path.string());
    return {std::istreambuf_iterator<char>(file), {}};
}

// The topics themselves are only what stands between these.
std::string BuildPage(const std::string& topic) {
    // Each topic must hold a plain h1 element, whose text becomes the title; 4 is the length of
    // the opening tag.
    const std::size_t title = topic.find("<h1>") + 4;
    return "<!DOCTYPE html>\n<html lang=\"en\">\n<head>\n<meta charset=\"utf-8\">\n<title>" +
           topic.substr(title, topic.find("</h1>") - title) +
           "</title>\n<style>\n"
           "body { font: 14px sans-serif; margin: 1.5em; color: #3b4a57; max-width: 45em; }\n"
           "h1 { font-size: 1.5em; }\n"
           "dt { font-weight: bold; margin-top: .6em; }\n"
           "</style>\n</head>\n<body>\n" +
           topic + "</body>\n</html>\n";
}

// The length field has 16 bits, so the data must stay below 65536 bytes.
std::string SystemEntry(std::uint16_t code, const std::string& data) {
    return Bytes(code) + Bytes(static_cast<std::uint16_t>(data.size())) + data;
}

// The order in which viewers look for them.
struct CaseInsensitive {
    // Also decides which names are equal: two that differ only in case share one entry of the map,
    // and the later assignment replaces the earlier content.
    bool operator()(const std::string& left, const std::string& right) const {
        return std::ranges::lexicographical_compare(left, right, {}, &CaseInsensitive::Fold,
                                                    &CaseInsensitive::Fold);
    }
    // Taking an unsigned char keeps bytes above 0x7F from reaching tolower as negative numbers,
    // which it does not accept.
    static int Fold(unsigned char character) { return std::tolower(character); }
};

using Files = std::map<std::string, std::string, CaseInsensitive>;

Files CollectFiles(const std::filesystem::path& folder) {
    Files files{{"/", {}}};
    // Offset 0 holds an empty text, so the first name starts at offset 1.
    std::string names(1, '\0');
    std::string topics;
    std::uint32_t number = 0;
    for (const std::string name : HELP_FILES) {
        files["/" + name] = BuildPage(ReadFile(folder / name));
        // Must come before the name is appended, because the size so far is the offset where the
        // name will start. After a first name of 9 characters, the second starts at 1 + 9 + 1 =
        // 11.
        topics += DWords(number++, names.size());
        names += name + '\0';
    }
    // The leading number counts bytes, not topics: 8 for each topic.
    files["/#IVB"] = DWords(topics.size()) + topics;
    files["/#STRINGS"] = names;
    // The closing NUL of each text is part of the counted data, so it is added as a character of
    // its own.
    files["/#SYSTEM"] = DWords(3) + SystemEntry(2, HELP_FILES[0] + std::string(1, '\0')) +
                        SystemEntry(3, std::string("Valve actuator") + '\0') +
                        SystemEntry(4, DWords(ENGLISH, 0, 0, 0, 0, 0, 0, 0, 0));
    // The only way of storing that is used here.
    std::string name;
    // Widens each character to 16 bits, low byte first.
    for (const char character : std::string("Uncompressed"))
        name += {character, '\0'};
    // Lengths here count 16-bit units: three numbers, 12 characters and the closing zero make the
    // 16 in front.
    files["::DataSpace/NameList"] = Bytes<std::uint16_t>(16) + Bytes<std::uint16_t>(1) +
                                    Bytes<std::uint16_t>(12) + name + Bytes<std::uint16_t>(0);
    return files;
}

std::string BuildDirectoryPage(const Files& files) {
    std::string entries;
    std::string places;  // every fifth entry is listed at the page's end, backwards
    std::size_t count = 0;
    std::size_t offset = 0;
    // The offsets add up in the order of the map. BuildHelpFile joins the contents in that same
    // order, and both must change together.
    for (const auto& [name, content] : files) {
        // Notes where the entry about to be added begins, so the first place recorded is that of
        // the sixth entry.
        if (count != 0 && count % 5 == 0)
            places.insert(0, Bytes(static_cast<std::uint16_t>(entries.size())));
        ++count;
        // The root entry comes first and is empty, which gives 01 2F 00 00 00.
        entries += Packed(name.size()) + name + Packed(0) + Packed(offset) + Packed(content.size());
        offset += content.size();
    }
    places += Bytes(static_cast<std::uint16_t>(count));
    // The four letters and four numbers of 4 bytes that open the page.
    constexpr std::size_t headerSize = 20;
    if (headerSize + entries.size() + places.size() > DIRECTORY_PAGE)
        throw std::runtime_error("more topics than one directory page can list");
    // Everything behind the entries counts as unused, the places and their count included. The
    // check above keeps the padding below from going negative.
    const std::size_t unused = DIRECTORY_PAGE - headerSize - entries.size();
    return "PMGL" + DWords(unused, 0, NONE, NONE) + entries + std::string(unused - places.size(), '\0') +
           places;
}

std::string BuildHelpFile(const Files& files) {
    std::string content;
    for (const auto& file : files)
        content += file.second;

    // These sizes must match what is written below: 4 + 20 + 2 * 16 + 40 = 0x60, then 8 + 8 + 8 =
    // 0x18, then 4 + 48 + 16 + 16 = 0x54. The directory thus starts at 0x78 and the content at
    // 0x10CC. Any field added below must be added here too.
    constexpr std::size_t headerSize = 0x60;
    constexpr std::size_t sizeSection = 0x18;
    constexpr std::size_t directoryHeader = 0x54;
    constexpr std::size_t directory = headerSize + sizeSection;
    constexpr std::size_t begin = directory + directoryHeader + DIRECTORY_PAGE;
    constexpr char storage[] = "\x9E\x0C\x00\xA0\xC9\x22\xE6\xEC";
    constexpr char index[] = "\x9D\xF9\x00\xA0\xC9\x22\xE6\xEC";
    return "ITSF" + DWords(3, headerSize, 1, 0, ENGLISH) + Guid(0x7C01FD10, 0x11D07BAA, storage) +
           Guid(0x7C01FD11, 0x11D07BAA, storage) +
           QWords(headerSize, sizeSection, directory, directoryHeader + DIRECTORY_PAGE, begin) +
           DWords(0x1FE, 0) + QWords(begin + content.size()) + DWords(0, 0) + "ITSP" +
           DWords(1, directoryHeader, 10, DIRECTORY_PAGE, 2, 1, NONE, 0, 0, NONE, 1, ENGLISH) +
           Guid(0x5D02926A, 0x11D0212E, index) + DWords(directoryHeader, NONE, NONE, NONE) +
           BuildDirectoryPage(files) + content;
}

}  // namespace

int main(int count, char** arguments) try {
    if (count != 3)
        throw std::runtime_error("HelpWriter FOLDER FILE");
    // The whole file is built in memory before the output is opened, so a topic that cannot be
    // read leaves an existing help file as it was.
    const std::string help = BuildHelpFile(CollectFiles(arguments[1]));
    std::filesystem::create_directories(std::filesystem::path(arguments[2]).parent_path());
    std::ofstream file(arguments[2], std::ios::binary);
    // Flushing inside the condition makes a late write error count; the destructor of the stream
    // would drop it.
    if (!file.write(help.data(), static_cast<std::streamsize>(help.size())).flush())
        throw std::runtime_error(std::string("cannot write ") + arguments[2]);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
}
