/*
 * Turns a node and everything below it into XML text. WriteXml makes a writer for a single use;
 * Write picks the form by node type and comes back to itself through WriteElement for the
 * children. The text grows in m_text, while m_declarations works as a stack of the namespace
 * declarations that the open elements have added. Prefixes that are declared only above the
 * written part are collected in m_missing, and Finish puts them into the first element after the
 * walk. The writer keeps views into the nodes' strings, so the tree must stay unchanged, under its
 * document's lock, until Finish is done.
 */
#include "platform/XmlWriter.h"

#include <algorithm>

namespace {

// The top six bits decide: 0xD800 to 0xDBFF begin a pair. U+1F600 is 0xD83D 0xDE00, and 0xD83D &
// 0xFC00 gives 0xD800.
bool IsHigh(OLECHAR c) {
    return (c & 0xFC00) == 0xD800;
}

bool IsLow(OLECHAR c) {
    return (c & 0xFC00) == 0xDC00;
}

// Called for characters that are no part of a pair.
bool IsForbidden(OLECHAR c) {
    // XML 1.0 has no place for these characters, not even as references: control characters except
    // tab, line feed and carriage return, halves of pairs, 0xFFFE and 0xFFFF.
    return (c < u' ' && c != u'\t' && c != u'\n' && c != u'\r') || (c >= 0xD800 && c < 0xE000) || c >= 0xFFFE;
}

enum class Place { Markup, Text, Attribute };

// How a character is written that would mean something else there, or would be changed on reading. Null when
// it can stand as it is.
const OLECHAR* Reference(OLECHAR c, Place place) {
    // Comments, processing instructions and CDATA sections know no references, so an &amp; would
    // be read back as five characters.
    if (place == Place::Markup)
        return nullptr;
    const bool isAttribute = place == Place::Attribute;
    switch (c) {
        case u'&':
            return u"&amp;";
        case u'<':
            return u"&lt;";
        // Keeps "]]>" out of plain text, where XML does not allow it.
        case u'>':
            return u"&gt;";
        // A reader turns a bare carriage return into a line feed; a reference survives.
        case u'\r':
            return u"&#13;";
        case u'"':
            return isAttribute ? u"&quot;" : nullptr;
        // A bare line feed or tab in an attribute is read back as a space.
        case u'\n':
            return isAttribute ? u"&#10;" : nullptr;
        case u'\t':
            return isAttribute ? u"&#9;" : nullptr;
        default:
            return nullptr;
    }
}

class XmlWriter {
public:
    void Write(const XmlNode& node);
    std::u16string Finish();

private:
    // Both views point into strings of the tree, which therefore has to outlive the entry.
    struct Declaration {
        std::u16string_view prefix;
        std::u16string_view uri;
    };

    void WriteElement(const XmlNode& element);
    void AddDeclarations(const XmlNode& element);
    bool IsInEffect(const XmlNode& declaration, std::size_t outerDeclarations) const;
    void WriteAttribute(std::u16string_view name, std::u16string_view value);
    void WriteCharacters(std::u16string_view text, Place place);
    void WriteCData(std::u16string_view text);
    void Declare(const XmlNode& element, const XmlNode& user);
    const Declaration* Find(std::u16string_view prefix) const;
    std::u16string_view DefaultNamespace() const;

    std::u16string m_text;
    std::vector<Declaration> m_declarations;  // in effect at the current place
    // Declarations that the written part uses without having them. They go into its first element, so that
    // none is repeated in every child.
    std::vector<Declaration> m_missing;
    // Zero means that no element was begun yet. A real position is never zero, as it lies behind
    // "<" and the name.
    std::size_t m_missingAt = 0;
};

// Searches from the innermost declaration outwards, then among the missing ones, which will stand
// in the first element and so lie outside the others. The pointer is good only until the next
// push_back.
const XmlWriter::Declaration* XmlWriter::Find(std::u16string_view prefix) const {
    for (std::size_t i = m_declarations.size(); i-- > 0;) {
        if (m_declarations[i].prefix == prefix)
            return &m_declarations[i];
    }
    for (const Declaration& declaration : m_missing) {
        if (declaration.prefix == prefix)
            return &declaration;
    }
    return nullptr;
}

std::u16string_view XmlWriter::DefaultNamespace() const {
    const Declaration* declaration = Find(u"");
    return declaration != nullptr ? declaration->uri : u"";
}

void XmlWriter::Write(const XmlNode& node) {
    const _bstr_t& value = node.Value();
    switch (node.Type()) {
        case NODE_ELEMENT:
            return WriteElement(node);
        case NODE_ATTRIBUTE:
            return WriteAttribute(node.Name().Written(), value);
        case NODE_TEXT:
            return WriteCharacters(value, Place::Text);
        case NODE_CDATA_SECTION:
            return WriteCData(value);
        case NODE_COMMENT:
            m_text += u"<!--";
            WriteCharacters(value, Place::Markup);
            m_text += u"-->";
            return;
        case NODE_PROCESSING_INSTRUCTION:
            m_text += u"<?";
            m_text += node.Name().Written();
            // The space separates the target from its data and is left out when there is none:
            // "<?a b?>", but "<?a?>".
            m_text += value.empty() ? u"" : u" ";
            WriteCharacters(value, Place::Markup);
            m_text += u"?>";
            return;
        case NODE_DOCUMENT:
            for (const XmlNode* child = node.FirstChild(); child != nullptr; child = child->Next())
                Write(*child);
    }
}

// Adds the element's declarations, but not those that say what holds anyway.
void XmlWriter::AddDeclarations(const XmlNode& element) {
    for (const XmlNode* attribute = element.FirstAttribute(); attribute != nullptr;
         attribute = attribute->Next()) {
        if (!attribute->IsDeclaration())
            continue;
        const XmlName& name = attribute->Name();
        // In xmlns:a the declared prefix is the base name, "a"; a plain xmlns declares the empty
        // prefix.
        const std::u16string_view prefix = name.HasPrefix() ? name.Base() : u"";
        const std::u16string_view uri = attribute->Value();
        const Declaration* outer = Find(prefix);
        // An empty URI with nothing declared outside changes nothing, so xmlns="" on a topmost
        // element is dropped. Below xmlns="u" it differs and is kept.
        if (outer != nullptr ? outer->uri != uri : !uri.empty())
            m_declarations.push_back({prefix, uri});
    }
}

bool XmlWriter::IsInEffect(const XmlNode& declaration, std::size_t outerDeclarations) const {
    // Compares addresses, not texts: AddDeclarations stored a view of this very value. If
    // xmlns:a="u" already holds outside and the element has both xmlns:a="u" and xmlns:b="u",
    // equal texts would make the dropped a look added because of b.
    return std::any_of(
        m_declarations.begin() + static_cast<std::ptrdiff_t>(outerDeclarations), m_declarations.end(),
        [&](const Declaration& added) { return added.uri.data() == declaration.Value().str().data(); });
}

void XmlWriter::WriteElement(const XmlNode& element) {
    const std::u16string_view name = element.Name().Written();
    const std::size_t outerDeclarations = m_declarations.size();
    m_text += u'<';
    m_text += name;
    // Only the first element sets this, directly behind its name, where attributes may still be
    // inserted.
    if (m_missingAt == 0)
        m_missingAt = m_text.size();
    // Must come before Declare, which would otherwise take a prefix for missing that the element
    // declares itself.
    AddDeclarations(element);
    Declare(element, element);
    for (const XmlNode* attribute = element.FirstAttribute(); attribute != nullptr;
         attribute = attribute->Next()) {
        if (!attribute->IsDeclaration()) {
            // May write an xmlns attribute of its own, so it has to run while the start tag is
            // open and before the attribute is written.
            Declare(element, *attribute);
        } else if (!IsInEffect(*attribute, outerDeclarations)) {
            continue;
        }
        WriteAttribute(attribute->Name().Written(), attribute->Value());
    }
    if (element.FirstChild() == nullptr) {
        m_text += u"/>";
    } else {
        m_text += u'>';
        for (const XmlNode* child = element.FirstChild(); child != nullptr; child = child->Next())
            Write(*child);
        m_text += u"</";
        m_text += name;
        m_text += u'>';
    }
    // What this element declared ends with it; its siblings must not rely on it.
    m_declarations.resize(outerDeclarations);
}

// Makes the namespace of the element or of one of its attributes known where it is not.
void XmlWriter::Declare(const XmlNode& element, const XmlNode& user) {
    const XmlName& name = user.Name();
    const std::u16string_view prefix = name.Prefix();
    if (!name.HasPrefix()) {
        const std::u16string_view uri = name.NamespaceURI();
        // An attribute without prefix is in no namespace, whatever the default is. An element that
        // has its own xmlns must not get a second one, since a repeated attribute is not
        // well-formed.
        if (user.Type() == NODE_ATTRIBUTE || DefaultNamespace() == uri || element.FindAttribute(u"xmlns"))
            return;
        // The URI may be empty: an element without namespace below xmlns="u" gets xmlns="" and so
        // does not slip into "u".
        WriteAttribute(u"xmlns", uri);
        m_declarations.push_back({prefix, uri});
        return;
    }
    const Declaration* declaration = Find(prefix);
    // For a prefix unknown to the written part, the tree is asked what it means at this node.
    const std::u16string_view uri = declaration != nullptr ? name.NamespaceURI() : user.ScopedNamespace();
    // The prefix xml is bound by the standard and needs no declaration.
    if (uri.empty() || prefix == u"xml" || (declaration != nullptr && declaration->uri == uri))
        return;
    // Nothing in effect contradicts the prefix, so it can go to the first element. A prefix that
    // is in effect with another URI has to be declared anew right here.
    if (declaration == nullptr) {
        m_missing.push_back({prefix, uri});
        return;
    }
    const std::u16string written = u"xmlns:" + std::u16string(prefix);
    if (element.FindAttribute(written) != nullptr)
        return;
    WriteAttribute(written, uri);
    m_declarations.push_back({prefix, uri});
}

void XmlWriter::WriteAttribute(std::u16string_view name, std::u16string_view value) {
    m_text += u' ';
    m_text += name;
    m_text += u"=\"";
    WriteCharacters(value, Place::Attribute);
    m_text += u'"';
}

void XmlWriter::WriteCData(std::u16string_view text) {
    constexpr std::u16string_view end = u"]]>";
    m_text += u"<![CDATA[";
    // Splits between "]]" and ">", so that no section contains its own end. "a]]>b" becomes
    // "<![CDATA[a]]]]><![CDATA[>b]]>", which reads back as the same text.
    for (std::size_t at = text.find(end); at != text.npos; at = text.find(end)) {
        WriteCharacters(text.substr(0, at + 2), Place::Markup);
        m_text += u"]]><![CDATA[";
        text.remove_prefix(at + 2);
    }
    WriteCharacters(text, Place::Markup);
    m_text += end;
}

// Copies unchanged stretches in one go; written is where the stretch not yet copied begins. For
// "a<b", "a" and "&lt;" are added at i = 1, written becomes 2, and "b" follows after the loop.
void XmlWriter::WriteCharacters(std::u16string_view text, Place place) {
    std::size_t written = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const OLECHAR c = text[i];
        // Quick way for most text: '>' is the highest character that Reference replaces, and the
        // forbidden ones start at 0xD800.
        if (c > u'>' && c < 0xD800)
            continue;
        if (IsHigh(c) && i + 1 < text.size() && IsLow(text[i + 1])) {
            ++i;
            continue;
        }
        const OLECHAR* replacement = IsForbidden(c) ? u"?" : Reference(c, place);
        if (replacement == nullptr)
            continue;
        m_text.append(text, written, i - written);
        m_text += replacement;
        written = i + 1;
    }
    m_text.append(text, written);
}

std::u16string XmlWriter::Finish() {
    if (m_missing.empty())
        return std::move(m_text);
    // WriteAttribute can only append, so the text is cut behind the first element's name and the
    // rest put back afterwards. "<a:y/>" is cut at 4 and becomes "<a:y xmlns:a="u"/>". Only
    // WriteElement leads to missing entries, so the position is set by then.
    std::u16string rest = m_text.substr(m_missingAt);
    m_text.resize(m_missingAt);
    for (const Declaration& declaration : m_missing)
        WriteAttribute(u"xmlns:" + std::u16string(declaration.prefix), declaration.uri);
    return m_text + rest;
}

}  // namespace

_bstr_t WriteXml(const XmlNode& node) {
    XmlWriter writer;
    writer.Write(node);
    return writer.Finish();
}
