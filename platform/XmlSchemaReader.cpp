/*
 * Loads a schema document and turns it into the tables that validation uses. Reading takes two
 * passes over the root's children: the first registers the names of element types and reads the
 * common attribute types, the second fills in the element types, whose references can then point
 * forward as well as back. Attributes and content particles are read recursively into the model,
 * and whether a group may be empty is worked out from its parts. Errors in the schema are thrown
 * as _com_error, while rules that the reader does not know are collected in the schema for the
 * caller.
 */
#include <algorithm>
#include <charconv>

#include "platform/XmlDom.h"
#include "platform/XmlSchemaTypes.h"

namespace {

constexpr std::u16string_view schemaNamespace = u"urn:schemas-microsoft-com:xml-data";
constexpr std::u16string_view dataTypeNamespace = u"urn:schemas-microsoft-com:datatypes";

std::vector<std::u16string> SplitAtBlanks(std::u16string_view text) {
    std::vector<std::u16string> words;
    while (true) {
        // Both searches give npos when nothing is found, which min turns into the end of the text;
        // blanks at either end therefore yield no empty words.
        text.remove_prefix(std::min(text.find_first_not_of(u" \t\r\n"), text.size()));
        if (text.empty())
            return words;
        const std::size_t end = std::min(text.find_first_of(u" \t\r\n"), text.size());
        words.emplace_back(text.substr(0, end));
        text.remove_prefix(end);
    }
}

// What the reader makes use of.
constexpr std::u16string_view knownElements[] = {
    u"Schema",    u"ElementType", u"AttributeType", u"element",
    u"attribute", u"group",       u"datatype",      u"description",
};
// Holds attributes without a namespace together with those of the data type namespace, as
// NoteUnknownRules compares base names. An attribute that the reader learns to handle must be
// added here, or it is still reported as unknown.
constexpr std::u16string_view knownAttributes[] = {
    u"name",      u"type",     u"content", u"model",  u"order",     u"minOccurs",
    u"maxOccurs", u"required", u"default", u"values", u"maxLength",
};

template <class Value>
struct Option {
    std::u16string_view text;
    Value value;
};

// Works on references to the schema and the path, so both must outlive it. Pointers to attribute
// types are stored inside the same schema, whose containers must not move their elements.
class SchemaReader {
public:
    SchemaReader(XmlSchema& schema, const _bstr_t& path) : m_schema(schema), m_path(path) {}

    void Read() {
        const XMLDocumentPtr document = CreateDOMDocument();
        // Has to be set before load, which acts on it.
        document->setValidateOnParse(false);
        if (!document->load(m_path))
            Fail(document->parseError().reason);
        const XMLNodePtr root = document->documentElement();
        // Also catches a document without a root, since IsSchemaElement is false for null.
        if (!IsSchemaElement(root, u"Schema"))
            Fail(u"the root element is no Schema");
        NoteUnknownRules(root);
        // Element types are only entered by name here. An element type a that refers to b further
        // down would otherwise be refused as a reference to something undeclared.
        for (const XMLNodePtr& node : ChildElements(root)) {
            if (IsSchemaElement(node, u"AttributeType"))
                AddOnce(m_schema.attributeTypes, node) = ReadAttributeType(node);
            else if (IsSchemaElement(node, u"ElementType"))
                AddOnce(m_schema.elementTypes, node);
            else
                RefuseUnlessDescription(node);
        }
        // The find cannot miss, because the first pass has entered each of these names or failed.
        for (const XMLNodePtr& node : ChildElements(root)) {
            if (IsSchemaElement(node, u"ElementType"))
                ReadElementType(node, m_schema.elementTypes.find(Required(node, u"name"))->second);
        }
    }

private:
    [[noreturn]] void Fail(const _bstr_t& reason) const {
        throw _com_error(E_FAIL, u"The schema " + m_path + u" cannot be used: " + reason);
    }

    static bool IsSchemaElement(const XMLNodePtr& node, std::u16string_view name) {
        return node && node->namespaceURI().str() == schemaNamespace && node->baseName().str() == name;
    }

    static std::vector<XMLNodePtr> ChildElements(const XMLNodePtr& node) {
        std::vector<XMLNodePtr> elements;
        for (XMLNodePtr child = node->firstChild(); child; child = child->nextSibling()) {
            if (child->nodeType() == NODE_ELEMENT)
                elements.push_back(child);
        }
        return elements;
    }

    // Elements of other namespaces are passed over without a word, so a schema may carry notes of
    // its own kind.
    void RefuseUnlessDescription(const XMLNodePtr& node) const {
        if (node->namespaceURI().str() == schemaNamespace && !IsSchemaElement(node, u"description"))
            Fail(u"unexpected element " + node->nodeName().str());
    }

    // Goes down the tree but not into descriptions or foreign elements, whose content is no rule.
    // Names go in without their prefix, and the collection's add returns them to its caller.
    void NoteUnknownRules(const XMLNodePtr& node) const {
        if (node->namespaceURI().str() != schemaNamespace || IsSchemaElement(node, u"description"))
            return;
        if (std::ranges::find(knownElements, node->baseName().str()) == std::end(knownElements))
            m_schema.unknownRules.insert(node->baseName().str());
        for (const XMLNodePtr& attribute : node->attributes()) {
            const _bstr_t space = attribute->namespaceURI();
            // Attributes of any other namespace are extensions and are not reported.
            const bool isRule = space.empty() || space.str() == dataTypeNamespace;
            if (isRule && !attribute->nodeName().str().starts_with(u"xmlns") &&
                std::ranges::find(knownAttributes, attribute->baseName().str()) == std::end(knownAttributes))
                m_schema.unknownRules.insert(attribute->baseName().str());
        }
        for (const XMLNodePtr& child : ChildElements(node))
            NoteUnknownRules(child);
    }

    // An absent attribute gives nullopt, an empty one an empty string. The difference matters for
    // default, where an empty text is a default value too.
    static std::optional<std::u16string> Attribute(const XMLNodePtr& node, std::u16string_view name,
                                                   std::u16string_view namespaceURI = {}) {
        for (const XMLNodePtr& attribute : node->attributes()) {
            if (attribute->baseName().str() == name && attribute->namespaceURI().str() == namespaceURI)
                return attribute->text().str();
        }
        return std::nullopt;
    }

    // Treats an empty value like a missing one.
    std::u16string Required(const XMLNodePtr& node, std::u16string_view name) const {
        const std::optional<std::u16string> value = Attribute(node, name);
        if (!value || value->empty())
            Fail(node->nodeName().str() + u" without " + std::u16string(name));
        return *value;
    }

    // The value that stands for the attribute's text; the first option when the attribute is absent.
    template <class Value>
    Value Choose(const XMLNodePtr& node, std::u16string_view name,
                 std::initializer_list<Option<Value>> options) const {
        // The order of the options matters to callers: the first is the default. Texts must match
        // exactly, so Yes is refused where yes is listed.
        const std::optional<std::u16string> text = Attribute(node, name);
        if (!text)
            return options.begin()->value;
        const auto* option = std::ranges::find(options, *text, &Option<Value>::text);
        if (option == options.end())
            Fail(std::u16string(name) + u" cannot be " + *text);
        return option->value;
    }

    template <class Types>
    typename Types::mapped_type& AddOnce(Types& types, const XMLNodePtr& node) const {
        // An existing entry is left as it is by try_emplace, and its name serves for the message.
        // A new entry is empty, and the caller fills it through the reference.
        const auto [place, added] = types.try_emplace(Required(node, u"name"));
        if (!added)
            Fail(place->first + u" is declared twice");
        return place->second;
    }

    // Rules may stand on the node itself or in a datatype child. The child is read second, so its
    // rules win where both give one.
    SchemaValueType ReadValueType(const XMLNodePtr& node) const {
        SchemaValueType type;
        ReadValueRules(node, type);
        for (const XMLNodePtr& child : ChildElements(node)) {
            if (IsSchemaElement(child, u"datatype"))
                ReadValueRules(child, type);
        }
        return type;
    }

    // Changes only what the node states, so that rules read earlier remain in force.
    void ReadValueRules(const XMLNodePtr& node, SchemaValueType& type) const {
        if (const auto name = Attribute(node, u"type", dataTypeNamespace)) {
            type.dataType = FindSchemaDataType(*name);
            if (type.dataType == nullptr)
                Fail(u"unknown data type " + *name);
        }
        if (const auto values = Attribute(node, u"values", dataTypeNamespace))
            type.values = SplitAtBlanks(*values);
        if (const auto length = Attribute(node, u"maxLength", dataTypeNamespace))
            type.maximumLength = ReadLength(*length);
    }

    std::size_t ReadLength(const std::u16string& text) const {
        const std::string digits = _bstr_t(text).ToUtf8();
        std::size_t length = 0;
        const char* end = digits.data() + digits.size();
        const auto [read, error] = std::from_chars(digits.data(), end, length);
        // The whole text has to be a number: 12a stops early, and an empty text or -1 is an error
        // from the start, as from_chars takes no sign for unsigned types.
        if (error != std::errc() || read != end)
            Fail(u"maxLength cannot be " + text);
        return length;
    }

    bool ReadRequired(const XMLNodePtr& node) const {
        return Choose<bool>(node, u"required", {{u"no", false}, {u"yes", true}});
    }

    SchemaAttributeType ReadAttributeType(const XMLNodePtr& node) const {
        return {ReadValueType(node), ReadRequired(node), Attribute(node, u"default")};
    }

    SchemaName ReadReference(const XMLNodePtr& node) const {
        const std::u16string written = Required(node, u"type");
        const std::size_t colon = written.find(u':');
        // A name without a prefix belongs to the schema being read, whatever default namespace the
        // document declares.
        if (colon == written.npos)
            return {m_schema.namespaceURI, written, written};
        const std::u16string declaration = u"xmlns:" + written.substr(0, colon);
        // Searches outwards, so the innermost declaration of the prefix counts. With
        // xmlns:p="x-schema:b", p:size becomes the local name size in x-schema:b, and the written
        // form is kept for messages.
        for (XMLNodePtr place = node; place; place = place->parentNode()) {
            for (const XMLNodePtr& attribute : place->attributes()) {
                if (attribute->nodeName().str() == declaration)
                    return {attribute->text().str(), written.substr(colon + 1), written};
            }
        }
        Fail(u"undeclared prefix in " + written);
    }

    // Without attributes of its own, an element type has mixed content and an open model.
    void ReadElementType(const XMLNodePtr& node, SchemaElementType& element) {
        using enum SchemaElementType::Content;
        element.content = Choose<SchemaElementType::Content>(
            node, u"content",
            {{u"mixed", Mixed}, {u"eltOnly", ElementsOnly}, {u"textOnly", TextOnly}, {u"empty", Empty}});
        element.open = Choose<bool>(node, u"model", {{u"open", true}, {u"closed", false}});
        element.text = ReadValueType(node);
        // Needs the content read above: mixed content defaults to any order, the other kinds to a
        // sequence.
        element.model.kind = ReadOrder(
            node, element.content == Mixed ? SchemaParticle::Kind::AnyOrder : SchemaParticle::Kind::Sequence);

        // Attribute types declared inside this element type. Children are read in order, so such a
        // type is known to the attribute elements that come after it.
        std::map<std::u16string, const SchemaAttributeType*> ownTypes;
        for (const XMLNodePtr& child : ChildElements(node)) {
            if (IsSchemaElement(child, u"AttributeType"))
                AddOnce(ownTypes, child) =
                    &m_schema.localAttributeTypes.emplace_back(ReadAttributeType(child));
            else if (IsSchemaElement(child, u"attribute"))
                element.attributes.push_back(ReadAttribute(child, ownTypes));
            else if (!IsSchemaElement(child, u"datatype"))
                AddParticle(child, element.model);
        }
        // Must follow the loop, as the result depends on the finished list of particles.
        FinishGroup(element.model);
    }

    SchemaAttribute ReadAttribute(
        const XMLNodePtr& node, const std::map<std::u16string, const SchemaAttributeType*>& ownTypes) const {
        SchemaAttribute attribute{ReadReference(node), nullptr, ReadRequired(node),
                                  Attribute(node, u"default")};
        // The other schema may not be loaded yet, so the type stays null and the validator looks
        // it up when it checks a document.
        if (attribute.name.namespaceURI != m_schema.namespaceURI)
            return attribute;
        // A type declared inside the element type hides a common one of the same name.
        if (const auto own = ownTypes.find(attribute.name.local); own != ownTypes.end()) {
            attribute.type = own->second;
            return attribute;
        }
        const auto common = m_schema.attributeTypes.find(attribute.name.local);
        if (common == m_schema.attributeTypes.end())
            Fail(u"the attribute type " + attribute.name.written + u" is not declared");
        attribute.type = &common->second;
        return attribute;
    }

    SchemaParticle::Kind ReadOrder(const XMLNodePtr& node, SchemaParticle::Kind usual) const {
        using enum SchemaParticle::Kind;
        // The empty text comes first and therefore stands for a missing order as well.
        return Choose<SchemaParticle::Kind>(
            node, u"order", {{u"", usual}, {u"seq", Sequence}, {u"one", Choice}, {u"many", AnyOrder}});
    }

    void AddParticle(const XMLNodePtr& node, SchemaParticle& parent) const {
        SchemaParticle particle;
        if (IsSchemaElement(node, u"element")) {
            particle.kind = SchemaParticle::Kind::Element;
            particle.name = ReadReference(node);
            // Names of the own schema can be checked because the first pass has registered them
            // all. Those of other schemas are taken as written.
            if (particle.name.namespaceURI == m_schema.namespaceURI &&
                !m_schema.elementTypes.contains(particle.name.local))
                Fail(u"the element type " + particle.name.written + u" is not declared");
        } else if (IsSchemaElement(node, u"group")) {
            particle.kind = ReadOrder(node, SchemaParticle::Kind::Sequence);
            for (const XMLNodePtr& child : ChildElements(node))
                AddParticle(child, particle);
            FinishGroup(particle);
        } else {
            RefuseUnlessDescription(node);
            return;
        }
        particle.repeats = Choose<bool>(node, u"maxOccurs", {{u"1", false}, {u"*", true}});
        // Comes after FinishGroup, which would overwrite the flag, and only ever sets it: a group
        // whose parts are all optional may be empty even with minOccurs 1.
        if (!Choose<bool>(node, u"minOccurs", {{u"1", true}, {u"0", false}}))
            particle.canBeEmpty = true;
        parent.children.push_back(std::move(particle));
    }

    // A choice may be empty if one of its parts may, or if it has none; a sequence only if all its
    // parts may, which also holds for no parts. Any order accepts nothing at all, so it may always
    // be empty.
    static void FinishGroup(SchemaParticle& group) {
        const auto canBeEmpty = &SchemaParticle::canBeEmpty;
        if (group.kind == SchemaParticle::Kind::Choice)
            group.canBeEmpty = group.children.empty() || std::ranges::any_of(group.children, canBeEmpty);
        else
            group.canBeEmpty = group.kind == SchemaParticle::Kind::AnyOrder ||
                               std::ranges::all_of(group.children, canBeEmpty);
    }

    XmlSchema& m_schema;
    const _bstr_t& m_path;
};

}  // namespace

// Never returns null, as failures are thrown; the collection's add relies on this. The namespace
// must be set before reading, since names without a prefix are resolved to it.
std::shared_ptr<const XmlSchema> ReadXmlSchema(const _bstr_t& namespaceURI, const _bstr_t& path) {
    const auto schema = std::make_shared<XmlSchema>();
    schema->namespaceURI = namespaceURI.str();
    SchemaReader(*schema, path).Read();
    return schema;
}
