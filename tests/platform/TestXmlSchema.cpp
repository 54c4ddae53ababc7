/*
 * Writes small schemas into a temporary folder, adds them to a collection under their x-schema:
 * names and validates documents against it while they are loaded. Most tests go from Add to
 * ExpectReason, which calls Check and compares the reason of the parse error. Check leaves its
 * document in the fixture, where a test can look at the tree or the error position until the next
 * check replaces it. Schemas stay in the collection for the rest of a test, so the order of Add
 * and ExpectReason matters.
 */
#include <gtest/gtest.h>

#include "platform/XmlDom.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// The prefix other is bound to x-schema:Other.xml in every schema, whether or not that one has
// been added, so declarations can refer to it as other:tag.
std::string SchemaText(const std::string& declarations) {
    return "<Schema xmlns='urn:schemas-microsoft-com:xml-data' "
           "xmlns:dt='urn:schemas-microsoft-com:datatypes' "
           "xmlns:other='x-schema:Other.xml'>" +
           declarations + "</Schema>";
}

class XmlSchemaTest : public testing::Test {
protected:
    void Add(const std::string& name, const std::string& declarations) {
        // The file name is also the end of the namespace: Own.xml becomes x-schema:Own.xml. The
        // answer of add is dropped here; a test that needs it calls add itself.
        schemas->add(_bstr_t::FromUtf8("x-schema:" + name), folder.Write(name, SchemaText(declarations)));
    }

    // The reason against the document; empty when it is valid.
    std::string Check(const std::string& xml) {
        document = CreateDOMDocument();
        // The schemas must be set before loading, because loadXML itself validates and returns
        // false for an invalid document.
        document->setSchemas(schemas);
        if (document->loadXML(_bstr_t::FromUtf8(xml)))
            return {};
        const std::string reason = document->parseError().reason.ToUtf8();
        // A load that fails without a reason must not look like a valid document, which is
        // reported as an empty text.
        return reason.empty() ? "no reason" : reason;
    }

    void ExpectReason(const std::string& xml, const std::string& expected) {
        // An empty expectation demands a valid document. Any other one needs to be only a part of
        // the reason, so "expected: A B" also fits a longer message with a place at its end.
        const std::string reason = Check(xml);
        if (expected.empty())
            EXPECT_EQ(reason, "") << xml;
        else
            EXPECT_NE(reason.find(expected), reason.npos) << xml << "\n" << reason;
    }

    TemporaryFolder folder;
    XMLSchemaCollectionPtr schemas = CreateSchemaCollection();
    XMLDocumentPtr document;
};

TEST_F(XmlSchemaTest, ChecksWhatElementsHold) {
    // Sequence wants one A, then any number of B, then at most one C. One takes a single child out
    // of two, Many takes both in any order and number, even none. Groups repeats the pair of A and
    // either B or C before a final D: A C A B D goes through the group twice, while D alone skips
    // it.
    Add("Own.xml",
        "<ElementType name='A' content='empty'/><ElementType name='B' content='empty'/>"
        "<ElementType name='C' content='empty'/><ElementType name='D' content='empty'/>"
        "<ElementType name='Sequence' content='eltOnly' model='closed'><element type='A'/>"
        "<element type='B' minOccurs='0' maxOccurs='*'/><element type='C' minOccurs='0'/></ElementType>"
        "<ElementType name='One' content='eltOnly' order='one'><element type='A'/><element "
        "type='B'/></ElementType>"
        "<ElementType name='Many' content='eltOnly' order='many'><element type='A'/><element "
        "type='B'/></ElementType>"
        "<ElementType name='Groups' content='eltOnly'><group minOccurs='0' maxOccurs='*'><element type='A'/>"
        "<group order='one'><element type='B'/><element type='C'/></group></group><element "
        "type='D'/></ElementType>"
        "<ElementType name='Text' content='textOnly' dt:type='int'/>"
        "<ElementType name='Mixed' content='mixed'><element type='A'/></ElementType>");
    // The reasons list what could come next at the point of failure: after A B in Sequence that is
    // another B or a C. A wrong child is itself the place, but for an incomplete element the place
    // is the parent. Places count from 0, so A[1] is the second A.
    const struct {
        const char* content;
        const char* reason;
    } cases[] = {
        {"<Sequence><A/></Sequence>", ""},
        {"<Sequence><A/><B/><B/><C/></Sequence>", ""},
        {"<Sequence/>", "not complete; expected: A (at /Sequence)"},
        {"<Sequence><B/></Sequence>", "element B is not allowed here; expected: A (at /Sequence/B)"},
        {"<Sequence><A/><C/><B/></Sequence>", "element B is not allowed here; no further element"},
        {"<Sequence><A/><B/><A/></Sequence>", "expected: B C (at /Sequence/A[1])"},
        {"<Sequence><A/><Unknown/></Sequence>", "Unknown is not allowed"},
        {"<Sequence><A/>text</Sequence>", "cannot hold text"},
        {"<Sequence><A/><B>text</B></Sequence>", "cannot hold text"},
        {"<One><B/></One>", ""},
        {"<One/>", "expected: A B"},
        {"<One><A/><B/></One>", "B is not allowed"},
        {"<Many><B/><A/><B/></Many>", ""},
        {"<Many/>", ""},
        {"<Many><C/></Many>", "expected: A B"},
        {"<Groups><D/></Groups>", ""},
        {"<Groups><A/><C/><A/><B/><D/></Groups>", ""},
        {"<Groups><A/><D/></Groups>", "expected: B C"},
        {"<Groups><A/><B/></Groups>", "not complete; expected: A D"},
        {"<Text>-17</Text>", ""},
        {"<Text>many</Text>", "must be of the type int"},
        {"<Text><A/></Text>", "A is not allowed"},
        {"<Mixed>some <A/> text<A/></Mixed>", ""},
        {"<Undeclared/>", "Undeclared is not declared in x-schema:Own.xml"},
    };
    for (const auto& [content, reason] : cases) {
        std::string xml = content;
        // The namespace goes right behind the name of the outermost element, at the first space,
        // slash or bracket: <One/> becomes <One xmlns='x-schema:Own.xml'/>. The children inherit
        // it, so the cases can be written without it.
        ExpectReason(xml.insert(xml.find_first_of(" />"), " xmlns='x-schema:Own.xml'"), reason);
    }
}

TEST_F(XmlSchemaTest, ChecksAttributes) {
    // The attribute own is declared inside E, the others at the top of the schema; both kinds can
    // be referred to. Since E is closed, an attribute that is not referred to is refused.
    Add("Own.xml",
        "<AttributeType name='needed' required='yes'/><AttributeType name='kind' dt:type='enumeration' "
        "dt:values='one two'/><AttributeType name='small' dt:type='ui1'/><AttributeType name='ratio' "
        "dt:type='r8'/>"
        "<AttributeType name='flag' dt:type='boolean'/><AttributeType name='bytes' dt:type='bin.hex'/>"
        "<AttributeType name='key' dt:type='uuid'/>"
        "<ElementType name='E' content='empty' model='closed'><attribute type='needed'/><attribute "
        "type='kind'/>"
        "<attribute type='small'/><attribute type='ratio'/><attribute type='flag'/><attribute type='bytes'/>"
        "<attribute type='key'/><AttributeType name='own' dt:type='i2'/><attribute "
        "type='own'/></ElementType>");
    // Numbers are tried at the edges of their types: ui1 takes 255 but neither 256 nor -1, i2
    // takes -32768 but not 32768. A required attribute only has to be present, so needed='' is
    // enough. The value inf is refused although the C library would read it as a number, and abc
    // has an odd number of hexadecimal digits. Declaring a namespace does not count as an
    // attribute, so it passes even in a closed element.
    const struct {
        const char* attributes;
        const char* reason;
    } cases[] = {
        {"needed=''", ""},
        {"needed='' kind='two' small='255' ratio='-1.5e3' flag='1' bytes='0aFF' own='-32768'", ""},
        {"needed='' key='036D1691-387B-11D4-86E1-00E0987270B9'", ""},
        {"kind='one'", "The attribute needed is missing (at /E)"},
        {"needed='' kind='three'", "kind must be one of one two"},
        {"needed='' small='256'", "small must be"},
        {"needed='' small='-1'", "of the type ui1"},
        {"needed='' small=''", "of the type ui1"},
        {"needed='' ratio='inf'", "ratio"},
        {"needed='' flag='true'", "flag"},
        {"needed='' bytes='abc'", "bytes"},
        {"needed='' key='036D1691'", "key"},
        {"needed='' own='32768'", "own"},
        {"needed='' unknown='1'", "The attribute unknown is not allowed"},
        {"needed='' xmlns:other='x-schema:Other.xml'", ""},
        {"needed='' xmlns:free='urn:free' free:note='1'", "free:note is not allowed"},
    };
    for (const auto& [attributes, reason] : cases)
        ExpectReason(std::string("<E xmlns='x-schema:Own.xml' ") + attributes + "/>", reason);
}

TEST_F(XmlSchemaTest, FollowsReferencesToSchemasAddedLater) {
    // Adding succeeds although other:tag and other:Part cannot be found yet. They are looked up
    // when a document is checked, so the first check has to come before Other.xml is added.
    Add("Own.xml",
        "<ElementType name='E' content='eltOnly' model='closed'><attribute type='other:tag' required='yes'/>"
        "<element type='other:Part'/></ElementType>");
    // The document says o where the schema says other; names are matched by namespace and not by
    // prefix. The tag of Part has no prefix because it belongs to the schema of its own element.
    const std::string valid =
        "<E xmlns='x-schema:Own.xml' xmlns:o='x-schema:Other.xml' o:tag='1'><o:Part tag='2'/></E>";
    ExpectReason(valid, "There is no schema for the namespace x-schema:Other.xml");

    Add("Other.xml",
        "<AttributeType name='tag' dt:type='int'/>"
        "<ElementType name='Part' content='empty' model='closed'><attribute type='tag'/></ElementType>");
    ExpectReason(valid, "");
    ExpectReason("<E xmlns='x-schema:Own.xml' tag='1'/>", "The attribute tag is not allowed");
    // The reason names an attribute with the prefix of the document, o:tag, but an expected
    // element as the schema writes it, other:Part.
    ExpectReason("<E xmlns='x-schema:Own.xml' xmlns:o='x-schema:Other.xml' o:tag='x'><o:Part/></E>",
                 "o:tag must");
    // Without a prefix, Part falls into the default namespace x-schema:Own.xml and is therefore a
    // different element from the expected one.
    ExpectReason("<E xmlns='x-schema:Own.xml' xmlns:o='x-schema:Other.xml' o:tag='1'><Part/></E>",
                 "Part is not allowed here; expected: other:Part");
}

TEST_F(XmlSchemaTest, PassesWhatHasNoSchemaButChecksWhatIsInside) {
    Add("Own.xml",
        "<AttributeType name='size' dt:type='int'/><ElementType name='E' content='empty' model='closed'/>"
        "<ElementType name='Open' content='eltOnly'><element type='E'/></ElementType>");
    // Neither elements without a namespace nor those of urn:b need a schema. Their content is
    // still walked through, so an E further down is checked.
    ExpectReason("<Any a='1'><urn:b xmlns:urn='urn:b'/>text</Any>", "");
    ExpectReason("<Any><E xmlns='x-schema:Own.xml'/></Any>", "");
    ExpectReason("<Any>\n<E xmlns='x-schema:Own.xml' a='1'/></Any>", "a is not allowed (at /Any/E)");
    // The line break puts E on the second line, and lines count from 1. This reads the document of
    // the check just before.
    EXPECT_EQ(document->parseError().line, 2);
    // An attribute from a namespace with a schema is checked even when its element has none.
    ExpectReason("<Any xmlns:o='x-schema:Own.xml' o:size='big'/>", "o:size must");
    // A namespace that begins with x-schema: must have a schema, unlike urn:b above.
    ExpectReason("<E xmlns='x-schema:Missing.xml'/>",
                 "There is no schema for the namespace x-schema:Missing.xml");
    // Open is not closed, so foreign elements may stand around E and do not take its place in the
    // sequence. This does not extend to the schema's own elements: a second E is one too many.
    ExpectReason("<Open xmlns='x-schema:Own.xml' xmlns:u='urn:u' u:a='1'><u:x/><E/><u:y/></Open>", "");
    ExpectReason("<Open xmlns='x-schema:Own.xml'><E/><E/></Open>", "E is not allowed");
}

TEST_F(XmlSchemaTest, AddsDefaultAttributesToTheTree) {
    Add("Other.xml", "<AttributeType name='mode' default='slow'/>");
    // The default at the reference goes before the one at the declaration, so unit becomes mm and
    // not m. A default also satisfies required='yes'.
    Add("Own.xml",
        "<AttributeType name='version' default='1.2'/><AttributeType name='unit' required='yes' default='m'/>"
        "<ElementType name='E' content='empty' model='closed'><attribute type='version'/>"
        "<attribute type='unit' default='mm'/><attribute type='other:mode'/></ElementType>");
    // Defaults are added while loading and only where the attribute is absent, so version keeps
    // the 2 from the document instead of 1.2.
    ExpectReason("<E xmlns='x-schema:Own.xml' version='2'/>", "");
    const XMLElementPtr element = document->documentElement();
    EXPECT_EQ(element->getAttribute(u"version").ToText(), u"2");
    EXPECT_EQ(element->getAttribute(u"unit").ToText(), u"mm");
    EXPECT_EQ(element->getAttribute(u"other:mode").ToText(), u"slow");
    // The tree with its added attributes must be valid when written out, which needs a declaration
    // for the prefix of other:mode.
    ExpectReason(document->xml().ToUtf8(), "");
}

TEST_F(XmlSchemaTest, DefaultAttributesKeepTheirNamespaceUnderAnyPrefix) {
    Add("Other.xml", "<AttributeType name='mode' default='slow'/>");
    Add("Own.xml",
        "<ElementType name='E' content='empty' model='closed'><attribute type='other:mode'/></ElementType>");
    // In both documents the prefix other already means something else, and in the second other_ is
    // taken as well. The added attribute must still end up in x-schema:Other.xml, or the closed E
    // would refuse it on the second load.
    for (const char* xml :
         {"<other:E xmlns:other='x-schema:Own.xml'/>",
          "<A xmlns:other='urn:a' xmlns:other_='urn:b' other:x='1'><E xmlns='x-schema:Own.xml'/></A>"}) {
        ExpectReason(xml, "");
        // The text is kept before the next check replaces the document. A second load must find
        // the attribute present and add nothing, so both texts are equal.
        const std::string written = document->xml().ToUtf8();
        ExpectReason(written, "");
        EXPECT_EQ(document->xml().ToUtf8(), written) << "nothing is missing any more";
    }
}

TEST_F(XmlSchemaTest, ChecksTheRulesOfDataTypesAndNamesTheOnesItDoesNotKnow) {
    // maxLength counts characters for a string but bytes for bin.hex: 0102 has four digits and two
    // bytes and fits a limit of 2, while 010203 does not. A datatype element inside a declaration
    // has the same effect as the attribute dt:type.
    const std::string declarations =
        "<AttributeType name='tag' dt:type='string' dt:maxLength='3'/>"
        "<AttributeType name='bytes' dt:type='bin.hex' dt:maxLength='2'/>"
        "<AttributeType name='count'><datatype dt:type='ui1'/></AttributeType>"
        "<ElementType name='E' content='textOnly'><datatype dt:type='int'/><attribute type='tag'/>"
        "<attribute type='bytes'/><attribute type='count'/></ElementType>";
    const _bstr_t path = folder.Write("Own.xml", SchemaText(declarations));
    // An empty answer means that every data type rule in the file is applied.
    EXPECT_EQ(schemas->add(u"x-schema:Own.xml", path), u"");
    ExpectReason("<E xmlns='x-schema:Own.xml' tag='abc' bytes='0102' count='255'>1</E>", "");
    ExpectReason("<E xmlns='x-schema:Own.xml' tag='abcd'>1</E>",
                 "tag must be of the type string and not longer than 3");
    ExpectReason("<E xmlns='x-schema:Own.xml' bytes='010203'>1</E>", "bytes");
    ExpectReason("<E xmlns='x-schema:Own.xml' count='256'>1</E>", "count");
    ExpectReason("<E xmlns='x-schema:Own.xml'>one</E>", "of the type int");

    const std::string others =
        "<AttributeType name='a' dt:min='1' dt:max='2'/><AttributeType name='b' dt:max='2'>"
        "<description>no <b rule='1'/></description></AttributeType>";
    // Rules that are not applied do not stop the schema from being added; each is named once, so
    // max appears once though two attributes use it. The content of a description is not read as
    // declarations, otherwise b would be an unexpected element.
    EXPECT_EQ(schemas->add(u"x-schema:Other.xml", folder.Write("Other.xml", SchemaText(others))), u"max min");
}

TEST_F(XmlSchemaTest, RefusesFilesThatAreNoSchema) {
    // A plain <Schema/> lacks the namespace and so is no Schema. Names without a prefix must be
    // declared in the same file when it is added, unlike those with a declared prefix, which may
    // be resolved later. The wrapper does not declare p.
    const struct {
        std::string text;
        const char* reason;
    } cases[] = {
        {"<Schema", "cannot be used"},
        {"<Schema/>", "no Schema"},
        {SchemaText("<ElementType/>"), "ElementType without name"},
        {SchemaText("<ElementType name='E'/><ElementType name='E'/>"), "E is declared twice"},
        {SchemaText("<Elementtype name='E'/>"), "unexpected element Elementtype"},
        {SchemaText("<ElementType name='E' content='any'/>"), "content cannot be any"},
        {SchemaText("<ElementType name='E'><element type='F'/></ElementType>"), "F is not declared"},
        {SchemaText("<ElementType name='E'><attribute type='a'/></ElementType>"), "a is not declared"},
        {SchemaText("<ElementType name='E'><element type='p:F'/></ElementType>"), "undeclared prefix in p:F"},
        {SchemaText("<AttributeType name='a' dt:type='integer'/>"), "unknown data type integer"},
        {SchemaText("<AttributeType name='a' dt:maxLength='-1'/>"), "maxLength cannot be -1"},
    };
    for (const auto& [text, reason] : cases) {
        const _bstr_t path = folder.Write("Bad.xml", text);
        try {
            schemas->add(u"x-schema:Bad.xml", path);
            // Reached only when add accepts the text; without it such a case would pass unnoticed.
            ADD_FAILURE() << text;
        } catch (const _com_error& error) {
            EXPECT_NE(error.Description().ToUtf8().find(reason), std::string::npos) << error.Description();
        }
        // A refused schema must leave no entry behind under its name.
        EXPECT_FALSE(schemas->contains(u"x-schema:Bad.xml"));
    }
    EXPECT_THROW(schemas->add(u"x-schema:None.xml", folder.DrivePath("None.xml")), _com_error);
}

}  // namespace
