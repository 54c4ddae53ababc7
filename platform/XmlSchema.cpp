/*
 * Keeps schemas by namespace and checks a document tree against them, adding default attributes on
 * the way. ValidateDocument walks the tree in document order; at each element whose namespace
 * begins with x-schema: the attributes are checked and supplied first, then the children are run
 * through a matcher for the content model. The first mismatch is thrown as a Violation, which ends
 * the walk and becomes the error. A lock guards the collection, while a validation holds shared
 * pointers to the schemas it uses, so one that is replaced meanwhile stays alive for it.
 */
#include "platform/XmlSchema.h"

#include <algorithm>
#include <mutex>

#include "platform/Counted.h"
#include "platform/XmlSchemaTypes.h"

namespace {

class CSchemaCollection final : public Counted<IXMLDOMSchemaCollection> {
public:
    // The file is read before the lock is taken, so lookups do not wait for it, and a schema that
    // cannot be used throws before the map changes: an earlier one for the namespace then stays.
    // Otherwise the new schema replaces it. The result names the rules that the reader does not
    // know, separated by blanks, and is empty when there are none.
    _bstr_t add(const _bstr_t& namespaceURI, const _bstr_t& path) override {
        std::shared_ptr<const XmlSchema> schema = ReadXmlSchema(namespaceURI, path);
        std::u16string unknownRules;
        for (const std::u16string& rule : schema->unknownRules)
            unknownRules += (unknownRules.empty() ? u"" : u" ") + rule;
        const std::scoped_lock lock(m_lock);
        m_schemas[namespaceURI.str()] = std::move(schema);
        return unknownRules;
    }
    bool contains(const _bstr_t& namespaceURI) override { return Find(namespaceURI.str()) != nullptr; }

    std::shared_ptr<const XmlSchema> Find(const std::u16string& namespaceURI) {
        const std::scoped_lock lock(m_lock);
        const auto place = m_schemas.find(namespaceURI);
        return place != m_schemas.end() ? place->second : nullptr;
    }

private:
    std::mutex m_lock;
    std::map<std::u16string, std::shared_ptr<const XmlSchema>> m_schemas;
};

// Thrown by the checks and caught in ValidateDocument. The place is an element in every throw,
// even when an attribute is wrong, because PathTo climbs from an element and would give an empty
// path for an attribute node.
struct Violation {
    XMLNodePtr place;
    std::u16string reason;
};

struct Child {
    XMLNodePtr node;
    std::u16string namespaceURI;
    std::u16string local;

    bool Is(const SchemaName& name) const { return local == name.local && namespaceURI == name.namespaceURI; }
};

// Looks for the child's name at any depth of the model, whatever the order or number of
// occurrences there.
bool Mentions(const SchemaParticle& particle, const Child& child) {
    if (particle.kind == SchemaParticle::Kind::Element)
        return child.Is(particle.name);
    return std::ranges::any_of(particle.children,
                               [&](const SchemaParticle& part) { return Mentions(part, child); });
}

// Follows the content model along the children. A model never leaves a choice open that the next child does
// not decide, so there is no way back.
class ContentMatcher {
public:
    // Keeps references to both arguments, so they must outlive the matcher; CheckContent uses it
    // as a temporary within one statement.
    ContentMatcher(const XMLNodePtr& parent, const std::vector<Child>& children)
        : m_parent(parent), m_children(children) {}

    // The model itself is matched once. Children left over after that are an error too: for a
    // sequence of one a, the children a a stop at position 1 with nothing expected.
    void Match(const SchemaParticle& model) {
        if (!MatchOnce(model) || m_position < m_children.size())
            Refuse();
    }

private:
    // Tells whether the next child can begin the particle, without consuming it. Names that do not
    // fit are collected for the error message as a side effect.
    bool CanStart(const SchemaParticle& particle) {
        if (particle.kind == SchemaParticle::Kind::Element) {
            if (m_position < m_children.size() && m_children[m_position].Is(particle.name))
                return true;
            m_expected.push_back(&particle.name);
            return false;
        }
        for (const SchemaParticle& part : particle.children) {
            if (CanStart(part))
                return true;
            // A later part of a sequence can come first only if those before it can be left out.
            // In a choice or in any order, each part may begin.
            if (particle.kind == SchemaParticle::Kind::Sequence && !part.canBeEmpty)
                return false;
        }
        return false;
    }

    // Applies the occurrence rules. A particle that cannot start is fine if it may be empty. Each
    // round of the loop follows a successful CanStart and so consumes at least one child, which is
    // why a repeating particle comes to an end.
    bool MatchOccurrences(const SchemaParticle& particle) {
        if (!CanStart(particle))
            return particle.canBeEmpty;
        do {
            if (!MatchOnce(particle))
                return false;
        } while (particle.repeats && CanStart(particle));
        return true;
    }

    // Takes one occurrence. For a sequence a, b (optional), c and the children a d, it consumes a,
    // skips b, and fails at c; both b and c have been noted by then, so the message says that d is
    // not allowed and that b c are expected.
    bool MatchOnce(const SchemaParticle& particle) {
        const auto canStart = [this](const SchemaParticle& part) { return CanStart(part); };
        switch (particle.kind) {
            case SchemaParticle::Kind::Element:
                // Relies on the caller having asked CanStart, so the child is not compared again.
                // The names collected so far belong to the position just left and must go.
                ++m_position;
                m_expected.clear();
                return true;
            case SchemaParticle::Kind::Sequence:
                return std::ranges::all_of(
                    particle.children, [this](const SchemaParticle& part) { return MatchOccurrences(part); });
            case SchemaParticle::Kind::Choice: {
                const auto part = std::ranges::find_if(particle.children, canStart);
                return part != particle.children.end() ? MatchOccurrences(*part) : particle.canBeEmpty;
            }
            case SchemaParticle::Kind::AnyOrder:
                while (true) {
                    const auto part = std::ranges::find_if(particle.children, canStart);
                    if (part == particle.children.end())
                        return true;
                    // The loop offers all parts again after each match, so the occurrence limits
                    // of a single part make no difference here. Children that fit no part are left
                    // to whatever follows in the model, or to Match.
                    if (!MatchOnce(*part))
                        return false;
                }
        }
        return false;
    }

    [[noreturn]] void Refuse() const {
        std::vector<std::u16string> names;
        for (const SchemaName* name : m_expected) {
            // The same particle can be tried several times at one position, for example by
            // CanStart on a group and again on its parts, so names are listed once.
            if (std::ranges::find(names, name->written) == names.end())
                names.push_back(name->written);
        }
        std::u16string expected = names.empty() ? u"no further element is expected" : u"expected:";
        for (const std::u16string& name : names)
            expected += u" " + name;
        // With no child left to blame, the error points at the parent instead.
        if (m_position == m_children.size())
            throw Violation{m_parent, u"The content is not complete; " + expected};
        const XMLNodePtr& child = m_children[m_position].node;
        throw Violation{child,
                        u"The element " + child->nodeName().str() + u" is not allowed here; " + expected};
    }

    const XMLNodePtr& m_parent;
    const std::vector<Child>& m_children;
    std::size_t m_position = 0;
    // The pointers lead into the schema's model, which the validator keeps alive.
    std::vector<const SchemaName*> m_expected;  // tried in vain at this position
};

class Validator {
public:
    Validator(IXMLDOMDocument2& document, CSchemaCollection& schemas)
        : m_document(document), m_schemas(schemas) {}

    // A null root gives no error. Default attributes can be added during the walk because it
    // follows child and sibling links only, and attributes are not among those.
    void CheckTree(const XMLNodePtr& root) {
        XMLNodePtr node = root;
        while (node) {
            if (node->nodeType() == NODE_ELEMENT)
                CheckElement(node);
            node = Next(node, root);
        }
    }

private:
    static XMLNodePtr Next(XMLNodePtr node, const XMLNodePtr& root) {
        if (XMLNodePtr child = node->firstChild())
            return child;
        // Climbs until a node has a next sibling. Stopping at the root keeps the walk from
        // reaching the root's own siblings.
        for (; node && !(node == root); node = node->parentNode()) {
            if (XMLNodePtr sibling = node->nextSibling())
                return sibling;
        }
        return nullptr;
    }

    static bool HasSchema(std::u16string_view namespaceURI) { return namespaceURI.starts_with(u"x-schema:"); }

    // The first hit is kept in m_used, so the whole validation sees one and the same schema per
    // namespace, and the raw pointers returned here remain valid until the validator is gone. A
    // miss is not remembered and is looked up again.
    const XmlSchema* FindSchema(const std::u16string& namespaceURI) {
        std::shared_ptr<const XmlSchema>& schema = m_used[namespaceURI];
        if (schema == nullptr)
            schema = m_schemas.Find(namespaceURI);
        return schema.get();
    }

    const XmlSchema& RequireSchema(const std::u16string& namespaceURI, const XMLNodePtr& place) {
        if (const XmlSchema* schema = FindSchema(namespaceURI))
            return *schema;
        throw Violation{place, u"There is no schema for the namespace " + namespaceURI};
    }

    // Null both for a missing schema and for an undeclared attribute, for callers that can go on
    // without the type; RequireAttributeType turns each case into its own error.
    const SchemaAttributeType* FindAttributeType(const SchemaName& name) {
        const XmlSchema* schema = FindSchema(name.namespaceURI);
        if (schema == nullptr)
            return nullptr;
        const auto type = schema->attributeTypes.find(name.local);
        return type != schema->attributeTypes.end() ? &type->second : nullptr;
    }

    const SchemaAttributeType& RequireAttributeType(const SchemaName& name, const XMLNodePtr& place) {
        RequireSchema(name.namespaceURI, place);
        if (const SchemaAttributeType* type = FindAttributeType(name))
            return *type;
        throw Violation{place,
                        u"The attribute " + name.written + u" is not declared in " + name.namespaceURI};
    }

    void CheckElement(const XMLNodePtr& element) {
        const std::u16string namespaceURI = element->namespaceURI().str();
        // Elements of other namespaces are not checked themselves, but their attributes may belong
        // to a schema, and CheckTree still visits their children.
        if (!HasSchema(namespaceURI)) {
            for (const XMLNodePtr& attribute : element->attributes())
                CheckFreeAttribute(element, attribute);
            return;
        }
        const XmlSchema& schema = RequireSchema(namespaceURI, element);
        const auto type = schema.elementTypes.find(element->baseName().str());
        if (type == schema.elementTypes.end())
            throw Violation{element, u"The element " + element->nodeName().str() + u" is not declared in " +
                                         namespaceURI};
        CheckAttributes(element, schema, type->second);
        CheckContent(element, type->second);
    }

    // An attribute that no element type asks for, but that belongs to a schema of its own.
    void CheckFreeAttribute(const XMLNodePtr& element, const XMLNodePtr& attribute) {
        const std::u16string namespaceURI = attribute->namespaceURI().str();
        if (!HasSchema(namespaceURI) || IsDeclaration(attribute))
            return;
        const SchemaName name{namespaceURI, attribute->baseName().str(), attribute->nodeName().str()};
        CheckValue(element, attribute, RequireAttributeType(name, element).type);
    }

    static bool IsDeclaration(const XMLNodePtr& attribute) {
        const _bstr_t name = attribute->nodeName();
        return name == u"xmlns" || name.str().starts_with(u"xmlns:");
    }

    static void CheckValue(const XMLNodePtr& element, const XMLNodePtr& attribute,
                           const SchemaValueType& type) {
        // The reason names no value: it reaches logs, and the value may be secret.
        if (!type.Accepts(attribute->text()))
            throw Violation{element,
                            u"The attribute " + attribute->nodeName().str() + u" must be " + type.Describe()};
    }

    void CheckAttributes(const XMLNodePtr& element, const XmlSchema& schema, const SchemaElementType& type) {
        // Starts with all declared attributes; each one found in the element is taken out, and the
        // rest are supplied or reported at the end.
        std::vector<const SchemaAttribute*> missing;
        for (const SchemaAttribute& declared : type.attributes)
            missing.push_back(&declared);

        for (const XMLNodePtr& attribute : element->attributes()) {
            if (IsDeclaration(attribute))
                continue;
            const std::u16string namespaceURI = attribute->namespaceURI().str();
            const std::u16string local = attribute->baseName().str();
            const auto declared = std::ranges::find_if(missing, [&](const SchemaAttribute* candidate) {
                // Attributes of the schema's own namespace are written without a prefix and so
                // have no namespace in the document. Those from another schema must carry that
                // schema's namespace.
                const bool isOwn = candidate->name.namespaceURI == schema.namespaceURI;
                return candidate->name.local == local &&
                       namespaceURI == (isOwn ? std::u16string() : candidate->name.namespaceURI);
            });
            if (declared != missing.end()) {
                const SchemaAttribute& known = **declared;
                // The reader leaves the type null for an attribute of another schema; it is looked
                // up here, and its absence is an error once the attribute is used.
                CheckValue(element, attribute,
                           known.type != nullptr ? known.type->type
                                                 : RequireAttributeType(known.name, element).type);
                missing.erase(declared);
            } else if (type.open && !namespaceURI.empty()) {
                // An open type admits extra attributes only with a namespace; one without is
                // refused as undeclared.
                CheckFreeAttribute(element, attribute);
            } else {
                throw Violation{element,
                                u"The attribute " + attribute->nodeName().str() + u" is not allowed"};
            }
        }
        // Comes after the loop over the attributes, so that the list is not changed while it is
        // being read.
        for (const SchemaAttribute* declared : missing)
            Supply(element, schema, *declared);
    }

    // The name with a prefix that means the namespace at the element; the schema's own may be taken there.
    static _bstr_t NameAt(const XMLNodePtr& element, const SchemaName& name) {
        const std::size_t colon = name.written.find(u':');
        if (colon == name.written.npos)
            return name.written;
        std::u16string prefix = name.written.substr(0, colon);
        // If the schema writes p:size but p means something else at the element, p_ is tried, then
        // p__, until a prefix is unbound or already has the right meaning.
        while (!CanMean(element, prefix, name.namespaceURI))
            prefix += u'_';
        return prefix + u':' + name.local;
    }

    static bool CanMean(const XMLNodePtr& element, const std::u16string& prefix,
                        const std::u16string& namespaceURI) {
        // The nearest declaration decides, as it hides those further out. If none is found up to
        // the top, the prefix is free.
        for (XMLNodePtr place = element; place; place = place->parentNode()) {
            const XMLElementPtr holder = place->asElement();
            if (const XMLNodePtr meaning = holder ? holder->getAttributeNode(u"xmlns:" + prefix) : nullptr)
                return meaning->text().str() == namespaceURI;
        }
        return true;
    }

    // The default in the element type's declaration goes before that of the attribute type. A
    // default also satisfies a required attribute: with required yes and default 3, the attribute
    // is added with the value 3 and no error arises.
    void Supply(const XMLNodePtr& element, const XmlSchema& schema, const SchemaAttribute& declared) {
        const SchemaAttributeType* type =
            declared.type != nullptr ? declared.type : FindAttributeType(declared.name);
        std::optional<std::u16string> value = declared.defaultValue;
        if (!value && type != nullptr)
            value = type->defaultValue;
        if (value) {
            const bool isOwn = declared.name.namespaceURI == schema.namespaceURI;
            const XMLNodePtr attribute = m_document.createNode(
                NODE_ATTRIBUTE, isOwn ? _bstr_t(declared.name.local) : NameAt(element, declared.name),
                isOwn ? _bstr_t() : _bstr_t(declared.name.namespaceURI));
            attribute->setNodeValue(*value);
            element->asElement()->setAttributeNode(attribute);
        } else if (declared.required || (type != nullptr && type->required)) {
            throw Violation{element, u"The attribute " + declared.name.written + u" is missing"};
        }
    }

    static void CheckContent(const XMLNodePtr& element, const SchemaElementType& type) {
        using enum SchemaElementType::Content;
        std::vector<Child> children;
        bool hasText = false;
        for (XMLNodePtr node = element->firstChild(); node; node = node->nextSibling()) {
            const DOMNodeType kind = node->nodeType();
            if (kind == NODE_ELEMENT)
                children.push_back({node, node->namespaceURI().str(), node->baseName().str()});
            hasText = hasText || kind == NODE_TEXT || kind == NODE_CDATA_SECTION;
        }
        if (hasText && (type.content == Empty || type.content == ElementsOnly))
            throw Violation{element, u"The element " + element->nodeName().str() + u" cannot hold text"};
        if (type.open) {
            const std::u16string own = element->namespaceURI().str();
            // An open type tolerates foreign elements anywhere, so they are dropped before
            // matching. Foreign ones that the model names stay and must be in their place, and
            // unexpected elements of the own namespace are still refused.
            std::erase_if(children, [&](const Child& child) {
                return child.namespaceURI != own && !Mentions(type.model, child);
            });
        }
        ContentMatcher(element, children).Match(type.model);
        // Data type, values and length apply to the text of text-only elements; in mixed content
        // the text is not checked.
        if (type.content == TextOnly && !type.text.Accepts(element->text()))
            throw Violation{
                element, u"The text of " + element->nodeName().str() + u" must be " + type.text.Describe()};
    }

    IXMLDOMDocument2& m_document;
    CSchemaCollection& m_schemas;
    std::map<std::u16string, std::shared_ptr<const XmlSchema>> m_used;
};

// The names from the root on. Among siblings of one name each has its number, counted as selections do.
std::u16string PathTo(const XMLNodePtr& element) {
    // The number counts earlier siblings of the same name and is left out when it is 0. The third
    // item in a list becomes /list/item[2], the first just /list/item.
    std::u16string path;
    for (XMLNodePtr node = element; node && node->nodeType() == NODE_ELEMENT; node = node->parentNode()) {
        const _bstr_t name = node->nodeName();
        std::size_t number = 0;
        for (XMLNodePtr before = node->previousSibling(); before; before = before->previousSibling())
            number += before->nodeName() == name ? 1 : 0;
        const _bstr_t position =
            number == 0 ? _bstr_t() : _bstr_t::FromUtf8("[" + std::to_string(number) + "]");
        path = u"/" + name.str() + position.str() + path;
    }
    return path;
}

}  // namespace

// Default attributes added before the failing element remain in the tree. The error is written
// only on failure, and exceptions other than a Violation pass through to the caller.
bool ValidateDocument(IXMLDOMDocument2& document, IXMLDOMSchemaCollection& schemas, XMLParseError& error) {
    try {
        // CreateSchemaCollection is the only source of collections.
        Validator(document, static_cast<CSchemaCollection&>(schemas)).CheckTree(document.documentElement());
        return true;
    } catch (const Violation& violation) {
        error.errorCode = E_FAIL;
        error.reason = violation.reason + u" (at " + PathTo(violation.place) + u").";
        error.line = violation.place->sourceLine();
        return false;
    }
}

XMLSchemaCollectionPtr CreateSchemaCollection() {
    return XMLSchemaCollectionPtr::Attach(new CSchemaCollection);
}
