/*
 * Turns a text or a file into a detached node tree. The Read functions fill an XmlSource with
 * UTF-8, and ParseXml hands it to an XmlTreeBuilder, which runs Expat over it and links nodes from
 * the callbacks. The builder keeps the open element, the depth, the pending text and the
 * namespaces in scope, and external entities are read by a child parser into that same state.
 * Failures end in the XMLParseError with a null tree; exceptions are held until Expat has returned
 * and are then raised again.
 */
#include "platform/XmlParser.h"

// Without it the limits on entity expansion are not declared.
#define XML_DTD
#include <expat.h>

#include <algorithm>
#include <exception>
#include <limits>
#include <unordered_map>

#include "platform/Files.h"
#include "platform/SingleByteText.h"

namespace {

// Deeper than any document of the system; what walks trees may recurse.
constexpr std::size_t maximumDepth = 500;
// Entities may make a text this many times as long, once they have added so many bytes.
constexpr float maximumExpansion = 10;
// 1 << 20 is 1048576 bytes, so a small text may exceed the factor of 10 without being refused.
constexpr unsigned long long freeExpansion = 1 << 20;

// 1 and more are the numbers of the parser.
constexpr std::uint32_t errorBase = 0x80040200;
constexpr HRESULT unreadableText = MakeResult(errorBase);

void SetError(XMLParseError& error, const _bstr_t& path, const _bstr_t& reason) {
    error = {unreadableText, path, reason, {}, 0, 0, 0};
}

// Tells whether each surrogate is part of a pair. 0xD83D 0xDE00 passes; 0xDE00 alone fails because
// it is a second half, and 0xD83D at the end fails because nothing follows.
bool HasWholeCharacters(std::u16string_view text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        // The mask keeps the top five bits, which are the same for 0xD800 to 0xDFFF, the whole
        // surrogate range.
        if ((text[i] & 0xF800) != 0xD800)
            continue;
        if (text[i] >= 0xDC00 || i + 1 == text.size() || (text[i + 1] & 0xFC00) != 0xDC00)
            return false;
        // Steps over the second half, which the next round would otherwise take for a stray one.
        ++i;
    }
    return true;
}

// An odd last byte is dropped by the division; ToUtf8 refuses such input itself. The bytes 00 41
// give 0x0041 as big endian and 0x4100 as little endian.
std::u16string ReadUtf16(std::string_view bytes, bool isBigEndian) {
    std::u16string text(bytes.size() / 2, u'\0');
    for (std::size_t i = 0; i < text.size(); ++i) {
        // Without the cast to unsigned, a byte from 0x80 up could be negative and spoil the other
        // half of the unit.
        const auto first = static_cast<unsigned char>(bytes[2 * i]);
        const auto second = static_cast<unsigned char>(bytes[2 * i + 1]);
        text[i] = static_cast<OLECHAR>(isBigEndian ? first << 8 | second : second << 8 | first);
    }
    return text;
}

// The encoding that the text itself names, in small letters; empty when it names none.
std::string DeclaredEncoding(std::string_view text) {
    if (!text.starts_with("<?xml"))
        return {};
    // Ends the search at the declaration, so that the word "encoding" further on in the document
    // is not found. Without "?>" the whole text is kept.
    text = text.substr(0, text.find("?>"));
    const std::size_t name = text.find("encoding");
    const std::size_t begin = name == text.npos ? text.npos : text.find_first_of("'\"", name);
    if (begin == text.npos)
        return {};
    text.remove_prefix(begin + 1);
    std::string encoding(text.substr(0, text.find_first_of("'\"")));
    std::transform(encoding.begin(), encoding.end(), encoding.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c | 0x20) : c; });
    return encoding;
}

// Converts in place; on failure the bytes stay as they were and reason is set. A UTF-16 byte order
// mark outranks the declared encoding. A text that starts with a UTF-8 mark does not begin with
// "<?xml", so it counts as undeclared and passes unchanged.
bool ToUtf8(std::string& bytes, _bstr_t& reason) {
    const bool isBigEndian = bytes.starts_with("\xFE\xFF");
    if (isBigEndian || bytes.starts_with("\xFF\xFE")) {
        const std::u16string text = ReadUtf16(std::string_view(bytes).substr(2), isBigEndian);
        // The mark is two bytes long, so an odd total means that half a unit is left over.
        if (bytes.size() % 2 != 0 || !HasWholeCharacters(text)) {
            reason = u"The text is no valid UTF-16.";
            return false;
        }
        bytes = _bstr_t(text).ToUtf8();
        return true;
    }
    const std::string encoding = DeclaredEncoding(bytes);
    if (encoding.empty() || encoding == "utf-8" || encoding == "us-ascii")
        return true;
    // The two encodings differ in the bytes 0x80 to 0x9F, hence the flag for ReadSingleBytes.
    const bool isWindows = encoding == "windows-1252";
    if (!isWindows && encoding != "iso-8859-1") {
        reason = u"The text cannot be read in its encoding: " + _bstr_t::FromUtf8(encoding);
        return false;
    }
    bytes = _bstr_t(ReadSingleBytes(bytes, isWindows)).ToUtf8();
    return true;
}

// is_transparent, together with std::equal_to<>, lets the table be searched with a string_view,
// without building a std::string for each name.
struct TextHash {
    using is_transparent = void;
    std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
using NameTable = std::unordered_map<std::string, XmlNamePtr, TextHash, std::equal_to<>>;

struct ParserDeleter {
    void operator()(XML_Parser parser) const { XML_ParserFree(parser); }
};
using ParserHandle = std::unique_ptr<XML_ParserStruct, ParserDeleter>;

// Builds the tree while the text is read. The callbacks are called from C, which an exception cannot pass.
class XmlTreeBuilder {
public:
    // m_parent is taken from m_top, so m_top must stay declared before it. The top node is only a
    // holder, whose children the caller moves to the real document.
    XmlTreeBuilder(XmlDocumentLock& lock, bool resolveExternals, XMLParseError& error)
        : m_lock(lock),
          m_resolveExternals(resolveExternals),
          m_error(error),
          m_top(new XmlNode(lock, NODE_DOCUMENT, nullptr)),
          m_parent(m_top.get()) {}

    XmlTree Build(const std::string& text, const _bstr_t& path);

private:
    // A declaration in scope, with the depth of the element that made it, by which EndElement
    // finds it again.
    struct Namespace {
        std::string prefix;
        _bstr_t uri;
        std::size_t depth;
    };

    // What is read at the moment: the document or an external entity.
    struct Source {
        XML_Parser parser = nullptr;
        _bstr_t path;
    };
    // Swaps a source in and, on leaving by return or exception, swaps the previous one back.
    // Nested entities thus form a stack, and m_source names the parser that is running, for
    // stopping it and for error positions.
    class SourceScope {
    public:
        SourceScope(Source& current, Source source) : m_current(current), m_other(std::move(source)) {
            std::swap(m_current, m_other);
        }
        ~SourceScope() { std::swap(m_current, m_other); }
        SourceScope(const SourceScope&) = delete;
        SourceScope& operator=(const SourceScope&) = delete;

    private:
        Source& m_current;
        Source m_other;
    };

    // What a callback throws stops the parser and is raised again when that has returned.
    template <class Body>
    static void Handle(void* pointer, Body&& body) noexcept {
        // Expat may still make some calls after it was stopped; they are ignored once an exception
        // is held, so the first one is kept.
        auto& builder = *static_cast<XmlTreeBuilder*>(pointer);
        if (builder.m_exception != nullptr)
            return;
        try {
            body(builder);
        } catch (...) {
            builder.m_exception = std::current_exception();
            XML_StopParser(builder.m_source.parser, XML_FALSE);
        }
    }
    void SetHandlers(XML_Parser parser);
    bool Read(XML_Parser parser, const std::string& text, const _bstr_t& path);
    void ReportError(XML_Parser parser, const std::string& text);
    void Fail(const _bstr_t& reason);
    void BeginElement(const char* name, const char** attributes);
    void EndElement();
    bool ReadEntity(XML_Parser parser, const char* context, const char* systemId);
    void FlushText();
    void SetCData(bool isCData);
    void Append(DOMNodeType type, const char* name, const char* value);
    void AddNamespace(std::string_view prefix, const char* uri);
    XmlNamePtr FindName(NameTable& names, std::string_view written, bool isAttribute);
    const _bstr_t* FindNamespace(std::string_view prefix) const;

    XmlDocumentLock& m_lock;
    const bool m_resolveExternals;
    XMLParseError& m_error;
    XmlTree m_top;
    // Where new nodes are appended: the top node at first, then the innermost open element.
    XmlNode* m_parent;
    std::size_t m_depth = 0;
    Source m_source;
    // Character data not yet made into a node; FlushText empties it.
    std::string m_text;
    bool m_isCData = false;
    // The builder's own reason, which ReportError prefers to Expat's message.
    _bstr_t m_failure;
    std::exception_ptr m_exception;
    // In order of declaration, so the innermost are at the back.
    std::vector<Namespace> m_namespaces;
    // Kept apart from the attribute names because the default namespace applies to an element
    // without a prefix but not to such an attribute.
    NameTable m_elementNames;
    NameTable m_attributeNames;
};

// Called for the main parser only: the parsers that Expat makes for external entities inherit the
// handlers and the user data, so their callbacks reach this builder too.
void XmlTreeBuilder::SetHandlers(XML_Parser parser) {
    XML_SetUserData(parser, this);
    XML_SetElementHandler(
        parser,
        [](void* builder, const char* name, const char** attributes) {
            Handle(builder, [&](XmlTreeBuilder& self) { self.BeginElement(name, attributes); });
        },
        [](void* builder, const char*) { Handle(builder, [](XmlTreeBuilder& self) { self.EndElement(); }); });
    // Expat may deliver one run of text in several pieces, none of them null-terminated. They are
    // gathered here and become a node only when something else begins or ends.
    XML_SetCharacterDataHandler(parser, [](void* builder, const char* text, int length) {
        Handle(builder,
               [&](XmlTreeBuilder& self) { self.m_text.append(text, static_cast<std::size_t>(length)); });
    });
    XML_SetCdataSectionHandler(
        parser, [](void* builder) { Handle(builder, [](XmlTreeBuilder& self) { self.SetCData(true); }); },
        [](void* builder) { Handle(builder, [](XmlTreeBuilder& self) { self.SetCData(false); }); });
    XML_SetCommentHandler(parser, [](void* builder, const char* text) {
        Handle(builder, [&](XmlTreeBuilder& self) { self.Append(NODE_COMMENT, nullptr, text); });
    });
    XML_SetProcessingInstructionHandler(parser, [](void* builder, const char* target, const char* text) {
        Handle(builder,
               [&](XmlTreeBuilder& self) { self.Append(NODE_PROCESSING_INSTRUCTION, target, text); });
    });
    XML_SetXmlDeclHandler(parser, [](void* builder, const char* version, const char*, int) {
        Handle(builder, [&](XmlTreeBuilder& self) {
            // Those of external entities end there.
            if (version != nullptr && self.m_top->FirstChild() == nullptr)
                self.Append(NODE_PROCESSING_INSTRUCTION, "xml",
                            ("version=\"" + std::string(version) + '"').c_str());
        });
    });
    // Expat calls this instead of reporting an error when the declaration might stand in a part
    // that was not read. Without it the reference would vanish from the text.
    XML_SetSkippedEntityHandler(parser, [](void* builder, const char*, int) {
        Handle(builder, [](XmlTreeBuilder& self) { self.Fail(u"An entity is not defined."); });
    });
    XML_SetExternalEntityRefHandler(
        parser,
        [](XML_Parser reader, const char* context, const char*, const char* systemId, const char*) -> int {
            // Stays false when ReadEntity throws; a zero result makes the outer parse fail as
            // well.
            bool isRead = false;
            Handle(XML_GetUserData(reader),
                   [&](XmlTreeBuilder& self) { isRead = self.ReadEntity(reader, context, systemId); });
            return isRead;
        });
    // A document with an external DTD is read together with it here, unless it says
    // standalone="yes"; in the other branch such a document is refused.
    if (m_resolveExternals) {
        XML_SetParamEntityParsing(parser, XML_PARAM_ENTITY_PARSING_UNLESS_STANDALONE);
    } else {
        // Without declarations that stand elsewhere, parts of the text would be left out silently.
        XML_SetNotStandaloneHandler(parser, [](void*) -> int { return XML_STATUS_ERROR; });
    }
}

// Returns null when the text fails, with the details in m_error. A held exception takes precedence
// and is raised only here, after Expat has returned.
XmlTree XmlTreeBuilder::Build(const std::string& text, const _bstr_t& path) {
    const ParserHandle parser(XML_ParserCreate("UTF-8"));
    if (parser == nullptr)
        throw _com_error(E_OUTOFMEMORY);
    SetHandlers(parser.get());
    // Expat accepts these limits only on the root parser, and what entity parsers read is counted
    // there as well.
    XML_SetBillionLaughsAttackProtectionMaximumAmplification(parser.get(), maximumExpansion);
    XML_SetBillionLaughsAttackProtectionActivationThreshold(parser.get(), freeExpansion);
    const bool isRead = Read(parser.get(), text, path);
    if (m_exception != nullptr)
        std::rethrow_exception(m_exception);
    return isRead ? std::move(m_top) : nullptr;
}

// Feeds the whole text in one final call. The source is set first because the callbacks use it.
bool XmlTreeBuilder::Read(XML_Parser parser, const std::string& text, const _bstr_t& path) {
    const SourceScope scope(m_source, {parser, path});
    // XML_Parse takes its length as an int. For a longer text it is not called, so Expat's code is
    // 0 and the reported error is errorBase itself, with the reason set here.
    const bool isShort = text.size() <= std::numeric_limits<int>::max();
    if (!isShort)
        m_failure = u"The text is too long.";
    const bool isRead =
        isShort && XML_Parse(parser, text.data(), static_cast<int>(text.size()), 1) == XML_STATUS_OK;
    // When an entity fails, its own Read has already recorded the error; the outer parser then
    // fails too and must not overwrite it.
    if (!isRead && m_exception == nullptr && m_error.errorCode == S_OK)
        ReportError(parser, text);
    return isRead;
}

void XmlTreeBuilder::ReportError(XML_Parser parser, const std::string& text) {
    const XML_Error code = XML_GetErrorCode(parser);
    // Expat gives -1 when it has no position, so the index is held between 0 and the size of the
    // text.
    const std::size_t at =
        std::min(text.size(), static_cast<std::size_t>(std::max(0L, XML_GetCurrentByteIndex(parser))));
    // Expat's code 7, a mismatched tag, becomes 0x80040207.
    m_error.errorCode = MakeResult(errorBase + static_cast<std::uint32_t>(code));
    m_error.url = m_source.path;
    m_error.reason = m_failure.empty() ? _bstr_t::FromUtf8(XML_ErrorString(code)) : m_failure;
    m_error.line = static_cast<LONG>(XML_GetCurrentLineNumber(parser));
    // Expat counts columns from 0, the error from 1.
    m_error.linepos = static_cast<LONG>(XML_GetCurrentColumnNumber(parser)) + 1;
    // Counts UTF-16 units, not bytes: with "<a>é" before the error the byte index is 5 and filepos
    // is 4.
    m_error.filepos = static_cast<LONG>(_bstr_t::FromUtf8(text.substr(0, at)).length());
    m_error.srcText = XmlSourceLine(text, m_error.line, m_error.linepos);
}

// Keeps the first reason. Stopping makes XML_Parse return an error, which Read then reports with
// this reason. The stop does not leave the callback, so callers must return at once.
void XmlTreeBuilder::Fail(const _bstr_t& reason) {
    if (m_failure.empty())
        m_failure = reason;
    XML_StopParser(m_source.parser, XML_FALSE);
}

// Works in two passes over the name and value pairs, which end with a null. Declarations come
// first, because a prefix may be used before it is declared in the same tag, as in <p:a p:b="1"
// xmlns:p="u"/>. The second pass makes a node of every attribute, declarations included.
void XmlTreeBuilder::BeginElement(const char* name, const char** attributes) {
    FlushText();
    // Raised before the declarations are stored, so that they carry this element's depth.
    if (++m_depth > maximumDepth)
        return Fail(u"Elements are nested too deep.");
    for (const char** attribute = attributes; *attribute != nullptr; attribute += 2) {
        const std::string_view written = attribute[0];
        if (written == "xmlns")
            AddNamespace({}, attribute[1]);
        if (written.starts_with("xmlns:"))
            AddNamespace(written.substr(6), attribute[1]);
    }
    const auto line = static_cast<LONG>(XML_GetCurrentLineNumber(m_source.parser));
    XmlNamePtr elementName = FindName(m_elementNames, name, false);
    if (elementName == nullptr)
        return;
    auto* element = new XmlElement(m_lock, std::move(elementName), line);
    m_parent->Link(*element, nullptr);
    m_parent = element;
    for (const char** attribute = attributes; *attribute != nullptr; attribute += 2) {
        XmlNamePtr attributeName = FindName(m_attributeNames, attribute[0], true);
        if (attributeName == nullptr)
            return;
        element->Link(*new XmlNode(m_lock, NODE_ATTRIBUTE, std::move(attributeName),
                                   _bstr_t::FromUtf8(attribute[1]), line),
                      nullptr);
    }
}

void XmlTreeBuilder::EndElement() {
    // A stopped parser still ends an empty element.
    if (!m_failure.empty())
        return;
    // Pending text belongs to the element that ends, so it is linked before m_parent moves up.
    FlushText();
    // Drops what this element declared, however many entries that is, and must run before the
    // depth is lowered. Declarations of outer elements have a smaller depth and stay.
    while (!m_namespaces.empty() && m_namespaces.back().depth == m_depth)
        m_namespaces.pop_back();
    --m_depth;
    m_parent = m_parent->Parent();
}

void XmlTreeBuilder::SetCData(bool isCData) {
    // Flushes under the old flag, so a<![CDATA[b]]>c becomes a text, a CDATA section and a text.
    FlushText();
    m_isCData = isCData;
}

// Text of blanks and line breaks alone, such as indentation, makes no node, while " x " keeps its
// blanks. A CDATA section always makes one, even when empty.
void XmlTreeBuilder::FlushText() {
    const bool isWhitespace = m_text.find_first_not_of(" \t\r\n") == m_text.npos;
    if (m_isCData || !isWhitespace)
        m_parent->Link(*new XmlNode(m_lock, m_isCData ? NODE_CDATA_SECTION : NODE_TEXT, nullptr,
                                    _bstr_t::FromUtf8(m_text)),
                       nullptr);
    m_text.clear();
}

void XmlTreeBuilder::Append(DOMNodeType type, const char* name, const char* value) {
    // Text read before this node has to be linked first to keep the document order.
    FlushText();
    XmlNamePtr nodeName;
    if (name != nullptr)
        nodeName = std::make_shared<XmlName>(_bstr_t::FromUtf8(name), _bstr_t());
    m_parent->Link(*new XmlNode(m_lock, type, std::move(nodeName), _bstr_t::FromUtf8(value)), nullptr);
}

void XmlTreeBuilder::AddNamespace(std::string_view prefix, const char* uri) {
    // xmlns="" is allowed and cancels the default namespace; xmlns:p="" is refused.
    if (!prefix.empty() && *uri == '\0')
        return Fail(u"A prefix cannot be declared as nothing.");
    m_namespaces.push_back({std::string(prefix), _bstr_t::FromUtf8(uri), m_depth});
}

// Null means that the prefix is not declared, an empty URI that there is no namespace. The result
// may point into m_namespaces, so it holds only until that changes.
const _bstr_t* XmlTreeBuilder::FindNamespace(std::string_view prefix) const {
    static const _bstr_t none;
    if (prefix == "xml" || prefix == "xmlns")
        return &none;
    // Searched from the back, so an inner declaration hides an outer one of the same prefix.
    for (std::size_t i = m_namespaces.size(); i-- > 0;) {
        if (m_namespaces[i].prefix == prefix)
            return &m_namespaces[i].uri;
    }
    return prefix.empty() ? &none : nullptr;
}

// Nodes of one name share it. Null when the name is wrong; the text fails then.
XmlNamePtr XmlTreeBuilder::FindName(NameTable& names, std::string_view written, bool isAttribute) {
    const std::size_t colon = written.find(':');
    const bool hasPrefix = colon != written.npos;
    const _bstr_t none;
    const _bstr_t* uri =
        hasPrefix || !isAttribute ? FindNamespace(written.substr(0, hasPrefix ? colon : 0)) : &none;
    // Catches ":a", "a:" and "a:b:c".
    const bool isWrong = hasPrefix && (colon == 0 || written.find(':', colon + 1) != written.npos ||
                                       colon + 1 == written.size());
    if (uri == nullptr || isWrong) {
        Fail((isWrong ? u"This is no name: " : u"The prefix of this name is not declared: ") +
             _bstr_t::FromUtf8(written));
        return nullptr;
    }
    auto known = names.find(written);
    if (known == names.end())
        known = names.emplace(written, nullptr).first;
    // One written name can mean different namespaces. In <a xmlns="u1"><a xmlns="u2"/><a/></a> the
    // entry changes to u2 and back to u1, each time with a new name object; nodes made earlier
    // keep theirs.
    if (known->second == nullptr || known->second->NamespaceURI() != *uri)
        known->second = std::make_shared<XmlName>(_bstr_t::FromUtf8(written), *uri);
    return known->second;
}

// The file that the entity names, seen from the one that refers to it; empty when it names something else.
_bstr_t EntityPath(const _bstr_t& referrer, std::string_view systemId) {
    constexpr std::string_view fileScheme = "file://";
    // Must come before the test for "://", which would refuse this scheme as well.
    if (systemId.starts_with(fileScheme))
        return _bstr_t::FromUtf8(systemId.substr(fileScheme.size()));
    const std::string folder = referrer.ToUtf8();
    // Other schemes and network paths give an empty path, which ReadEntity treats as unreadable.
    if (systemId.find("://") != systemId.npos || systemId.starts_with("\\\\"))
        return {};
    if (systemId.starts_with('/') || systemId.find(":\\") != systemId.npos)
        return _bstr_t::FromUtf8(systemId);
    // From "/d/a.xml" the id "b.dtd" gives "/d/b.dtd". A referrer without a separator gives npos +
    // 1, which is 0, so the id stands alone.
    return _bstr_t::FromUtf8(folder.substr(0, folder.find_last_of("/\\") + 1) + std::string(systemId));
}

// Reads the entity with a child parser that adds to the same tree. A false result makes the
// referring parser fail.
bool XmlTreeBuilder::ReadEntity(XML_Parser parser, const char* context, const char* systemId) {
    const _bstr_t path =
        m_resolveExternals && systemId != nullptr ? EntityPath(m_source.path, systemId) : _bstr_t();
    XmlSource source;
    if (path.empty() || !ReadXmlFile(path, source, m_error)) {
        m_failure = u"An external entity cannot be read.";
        // ReadXmlFile has described the entity's file. Clearing that lets the outer Read report
        // the error at the place of the reference, with m_failure as its reason.
        m_error = {};
        return false;
    }
    const ParserHandle reader(XML_ExternalEntityParserCreate(parser, context, "UTF-8"));
    return reader != nullptr && Read(reader.get(), source.text, path);
}

}  // namespace

bool ReadXmlText(const _bstr_t& text, XmlSource& source, XMLParseError& error) {
    if (!HasWholeCharacters(text)) {
        SetError(error, {}, u"The text is no valid UTF-16.");
        return false;
    }
    source.text = text.ToUtf8();
    return true;
}

bool ReadXmlFile(const _bstr_t& path, XmlSource& source, XMLParseError& error) {
    source.path = path;
    if (const DWORD result = ReadWholeFile(path, source.text); result != 0) {
        SetError(error, path, u"The file cannot be read.");
        // Wraps the system's error number as an HRESULT: 2, file not found, becomes 0x80070002.
        error.errorCode = MakeResult(0x80070000 | result);
        return false;
    }
    _bstr_t reason;
    if (ToUtf8(source.text, reason))
        return true;
    SetError(error, path, reason);
    return false;
}

XmlTree ParseXml(const XmlSource& source, XmlDocumentLock& lock, XMLParseError& error) {
    return XmlTreeBuilder(lock, source.resolveExternals, error).Build(source.text, source.path);
}

// Returns the given line, counted from 1, cut to at most 200 units around the position.
_bstr_t XmlSourceLine(std::string_view source, LONG line, LONG position) {
    // Removes one line per round. Without a further line break everything goes; for an empty
    // source size() - 1 wraps round, the + 1 brings it back to 0, and nothing is removed.
    for (LONG i = 1; i < line; ++i)
        source.remove_prefix(std::min(source.find('\n'), source.size() - 1) + 1);
    std::u16string text = _bstr_t::FromUtf8(source.substr(0, source.find_first_of("\r\n"))).str();
    constexpr std::size_t longest = 200;
    // Position 350 starts the excerpt at 250, and positions up to 100 start it at 0.
    const std::size_t begin = static_cast<std::size_t>(position) > longest / 2
                                  ? static_cast<std::size_t>(position) - longest / 2
                                  : 0;
    // substr raises an exception for a start beyond the end, hence the limit.
    return text.substr(std::min(begin, text.size()), longest);
}
