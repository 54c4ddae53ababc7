// What a schema file declares, and the reader of such files.
#pragma once

#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "platform/BStr.h"

// A name that a schema refers to. Other schemas are looked up only when a document needs them, so that files
// may be added in any order.
struct SchemaName {
    std::u16string namespaceURI;
    std::u16string local;
    std::u16string written;  // with the prefix of the schema file
};

struct SchemaDataType {
    std::u16string_view name;
    bool (*accepts)(std::u16string_view value);
};

const SchemaDataType* FindSchemaDataType(std::u16string_view name);

struct SchemaValueType {
    const SchemaDataType* dataType = nullptr;  // none: any text
    std::vector<std::u16string> values;        // of an enumeration
    std::size_t maximumLength = std::u16string::npos;

    bool Accepts(std::u16string_view value) const;
    std::u16string Describe() const;
};

struct SchemaAttributeType {
    SchemaValueType type;
    bool required = false;
    std::optional<std::u16string> defaultValue;
};

// An attribute of one element type. Its own settings go before those of the attribute type.
struct SchemaAttribute {
    SchemaName name;
    const SchemaAttributeType* type = nullptr;  // none: declared in another schema
    bool required = false;
    std::optional<std::u16string> defaultValue;
};

struct SchemaParticle {
    enum class Kind { Element, Sequence, Choice, AnyOrder };

    Kind kind = Kind::Sequence;
    bool repeats = false;
    bool canBeEmpty = false;
    SchemaName name;                       // of an element
    std::vector<SchemaParticle> children;  // of the others
};

struct SchemaElementType {
    enum class Content { Empty, TextOnly, ElementsOnly, Mixed };

    Content content = Content::Mixed;
    bool open = true;  // what belongs to other namespaces may be added
    SchemaValueType text;
    std::vector<SchemaAttribute> attributes;
    SchemaParticle model;
};

struct XmlSchema {
    std::u16string namespaceURI;
    std::map<std::u16string, SchemaAttributeType, std::less<>> attributeTypes;
    std::map<std::u16string, SchemaElementType, std::less<>> elementTypes;
    std::deque<SchemaAttributeType> localAttributeTypes;
    std::set<std::u16string> unknownRules;  // that the file asks for, but that are not checked
};

// Raises the reason when the file is no schema.
std::shared_ptr<const XmlSchema> ReadXmlSchema(const _bstr_t& namespaceURI, const _bstr_t& path);
