#include "frame/Project.h"

#include <charconv>

#include "platform/Files.h"
#include "platform/XmlDom.h"

namespace {

constexpr const OLECHAR* extension = u".xml";
constexpr const char* digits = "0123456789abcdef";

_bstr_t ToHexadecimal(const std::string& bytes) {
    std::u16string text;
    for (const unsigned char byte : bytes) {
        text += static_cast<OLECHAR>(digits[byte / 16]);
        text += static_cast<OLECHAR>(digits[byte % 16]);
    }
    return text;
}

// Below the folder. A tag may hold what no file name can, and be longer; it is then spread over folders.
_bstr_t GetFileName(const _bstr_t& systemTag) {
    constexpr std::size_t longestName = 244;  // a file that is being replaced has 11 characters more
    std::u16string name = ToHexadecimal(systemTag.ToUtf8()).str();
    for (std::size_t end = longestName; end < name.size(); end += longestName + 1)
        name.insert(end, 1, u'\\');
    return name + extension;
}

std::string FromHexadecimal(const _bstr_t& text, const _bstr_t& file) {
    const std::string characters = text.ToUtf8();
    std::string bytes;
    for (std::size_t i = 0; i < characters.size(); i += 2) {
        unsigned char byte = 0;
        const char* const end = characters.data() + std::min(i + 2, characters.size());
        const auto read = std::from_chars(characters.data() + i, end, byte, 16);
        if (read.ptr != characters.data() + i + 2)
            throw _com_error(E_FAIL, file + u" holds a damaged data set");
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::string ToText(const _bstr_t& systemTag, const std::string& bytes) {
    const XMLDocumentPtr document = CreateDOMDocument();
    const XMLNodePtr project = document->appendChild(document->createElement(u"Project"));
    const XMLElementPtr device = document->createElement(u"Device");
    device->setAttribute(u"systemTag", systemTag);
    device->setText(ToHexadecimal(bytes));
    project->appendChild(device);
    return document->xml().ToUtf8();
}

}  // namespace

CProject::CProject(const _bstr_t& file) : m_folder(file + u".devices\\") {
    if (GetFileAttributesW(file) != INVALID_FILE_ATTRIBUTES)
        Load(file);
    LoadFolder(m_folder);
}

void CProject::LoadFolder(const _bstr_t& folder) {
    for (const FileEntry& entry : ListFolder(folder)) {
        if (entry.attributes == FILE_ATTRIBUTE_DIRECTORY)
            LoadFolder(folder + entry.name + u"\\");
        else if (entry.name.str().ends_with(extension))
            Load(folder + entry.name);
    }
}

void CProject::Load(const _bstr_t& file) {
    const XMLDocumentPtr document = CreateDOMDocument();
    if (!document->load(file) || document->documentElement()->nodeName() != u"Project")
        throw _com_error(E_FAIL, file + u" is no project");
    for (const XMLNodePtr device : document->selectNodes(u"/Project/Device")) {
        const XMLElementPtr element = device->asElement();
        m_dataSets[element->getAttribute(u"systemTag").ToText()] = FromHexadecimal(device->text(), file);
    }
}

std::optional<std::string> CProject::GetDataSet(const _bstr_t& systemTag) const {
    const auto found = m_dataSets.find(systemTag);
    return found != m_dataSets.end() ? std::optional(found->second) : std::nullopt;
}

bool CProject::StoreDataSet(const _bstr_t& systemTag, const std::string& bytes) {
    const _bstr_t file = m_folder + GetFileName(systemTag);
    CreateFolder(file.str().substr(0, file.str().rfind(u'\\')));
    if (!ReplaceFileContent(file, ToText(systemTag, bytes)))
        return false;
    m_dataSets[systemTag] = bytes;
    return true;
}
