/*
 * Checks which nodes a selection path finds, in which order, and which paths are refused. Found
 * turns a selection into a line of ids and values and compares selectSingleNode with selectNodes
 * on the way, so an expectation made through it covers both. Most cases share one document with
 * two namespaces, unique ids and nested lists, and start from the document, an element, an
 * attribute or a detached copy.
 */
#include <gtest/gtest.h>

#include "platform/XmlDom.h"

namespace {

// A failed load is reported but does not stop the test, and the document is returned all the same.
XMLDocumentPtr Load(const _bstr_t& text) {
    XMLDocumentPtr document = CreateDOMDocument();
    EXPECT_TRUE(document->loadXML(text)) << document->parseError().reason;
    return document;
}

// The values of the attributes and the ids of the elements that were found.
_bstr_t Found(const XMLNodePtr& node, const _bstr_t& path) {
    // Elements are shown by their id and other nodes by their value. If all hits had an empty id
    // or value, the result would look like no hit and the comparison with first would fail, so
    // elements that are looked for need an id.
    _bstr_t found;
    for (const XMLNodePtr& part : node->selectNodes(path)) {
        found += found.empty() ? u"" : u" ";
        const XMLElementPtr element = part->asElement();
        found += element ? element->getAttribute(u"id").ToText() : part->nodeValue().ToText();
    }
    const XMLNodePtr first = node->selectSingleNode(path);
    EXPECT_EQ(found.empty(), !first) << path;
    if (first) {
        // Both calls must give the same node, not just an equal one.
        EXPECT_TRUE(first == node->selectNodes(path)->item(0)) << path;
    }
    return found;
}

// The inner List stands between e0 and e3. Collecting entries parent by parent would give e0 e3 e1
// e2, so the expected e0 e1 e2 e3 shows that results are put in document order.
const _bstr_t topology =
    u"<FDT id='fdt' xmlns='x-schema:Parameter.xml' xmlns:fdt='x-schema:DataTypes.xml' fdt:tag='top'>"
    u"<fdt:BusCategory id='none'/>"
    u"<fdt:BusCategory id='required'><fdt:CommunicationTypeEntry "
    u"communicationType='required'/></fdt:BusCategory>"
    u"<fdt:BusCategory id='both'><fdt:CommunicationTypeEntry communicationType='required'/>"
    u"<fdt:CommunicationTypeEntry communicationType='supported'/></fdt:BusCategory>"
    u"<DtmDevice id='device' fdt:tag='valve'>"
    u"<fdt:DtmDocument id='german' documentClassification='manual' documentLanguageId='7'/>"
    u"<fdt:DtmDocument id='english' documentClassification='manual' documentLanguageId='9'/>"
    u"<fdt:DtmDocument id='any' documentClassification='manual'/>"
    u"<List id='outer'><Entry id='e0' number='0'/><List id='inner'><Entry id='e1'/><Entry id='e2'/></List>"
    u"<Entry id='e3'/></List></DtmDevice></FDT>";

}  // namespace

TEST(XmlSelection, FindsWhatThePathsOfTheSystemMean) {
    const XMLDocumentPtr document = Load(topology);
    const XMLNodePtr device = document->selectSingleNode(u"/FDT/DtmDevice");
    const XMLNodePtr german = document->selectSingleNode(u"//fdt:DtmDocument");
    // Names match with their prefix: DtmDocument does not find fdt:DtmDocument, and @tag does not
    // find fdt:tag. Entry[0] gives e0 and e1, the first entry of each list. A position too large
    // for an integer finds nothing instead of wrapping round to a small one. Alternatives that
    // meet the same node give it once. From device, .//@fdt:tag includes the attribute of device
    // itself, and .. leads from an attribute to its element but from the document to nothing.
    const struct {
        XMLNodePtr from;
        const OLECHAR* path;
        const OLECHAR* found;
    } cases[] = {
        {document, u"/FDT", u"fdt"},
        {document, u"FDT/DtmDevice", u"device"},
        {document, u"/FDT/*/@fdt:tag", u"valve"},
        {document, u"//FDT/DtmDevice/@fdt:tag", u"valve"},
        {document, u"//@fdt:tag", u"top valve"},
        {document, u"//@tag", u""},
        {document, u"//DtmDocument", u""},
        {document, u"//fdt:FDT", u""},
        {document, u"//*[@number='0']", u"e0"},
        {document, u"//fdt:BusCategory[not(fdt:CommunicationTypeEntry)]", u"none"},
        {document, u"//fdt:BusCategory[fdt:CommunicationTypeEntry/@communicationType='supported']", u"both"},
        {document, u"//fdt:DtmDocument[@documentLanguageId]", u"german english"},
        {document, u"//fdt:DtmDocument[not(@documentLanguageId)]", u"any"},
        {document, u"//fdt:DtmDocument[@documentClassification='manual' and @documentLanguageId='9']",
         u"english"},
        // Positions count from 0 among the equally named children of each parent.
        {document, u"//Entry[0]", u"e0 e1"},
        {document, u"//fdt:BusCategory[2]/@id", u"both"},
        {document, u"//Entry[99999999999999999999]", u""},
        // In document order and each node once, however the parts of the path find them.
        {document, u"//List/Entry", u"e0 e1 e2 e3"},
        {document, u"//List/Entry/@id", u"e0 e1 e2 e3"},
        {document, u"(//Entry|//List|//Entry)", u"outer e0 inner e1 e2 e3"},
        {document, u"/FDT/DtmDevice|/fdt:FDT/fdt:DtmDevice", u"device"},
        // From a node on; "//" always takes the whole document.
        {device, u"//BusCategory|//fdt:BusCategory", u"none required both"},
        {device, u".//Entry", u"e0 e1 e2 e3"},
        {device, u".//@fdt:tag", u"valve"},
        {device, u"./List", u"outer"},
        {device, u"List/Entry/@number", u"0"},
        {device, u"@fdt:tag", u"valve"},
        {device, u".", u"device"},
        {device, u"Entry", u""},
        {german->asElement()->getAttributeNode(u"documentLanguageId"), u"../@documentClassification",
         u"manual"},
        {german, u"../../@fdt:tag", u"top"},
        {document, u"..", u""},
    };
    // Both sides are turned into _bstr_t so that texts are compared and not pointers.
    for (const auto& item : cases)
        EXPECT_EQ(_bstr_t(item.found), Found(item.from, item.path)) << _bstr_t(item.path);
}

TEST(XmlSelection, DeclaredPrefixesMeanNamespaces) {
    const XMLDocumentPtr document =
        Load(u"<a xmlns='urn:1' xmlns:p='urn:2'><b id='1'/><p:b id='2' p:k='3'/></a>");
    EXPECT_EQ(u"", Found(document, u"//q:b"));
    // From here on the prefixes of the property count, not those of the document: p now means
    // urn:1 and finds the element written as plain b, while the one written p:b is found as q:b.
    // Single and double quotes are both accepted, and so is a space at the end.
    document->setProperty(u"SelectionNamespaces", u"xmlns:p='urn:1' xmlns:q=\"urn:2\" ");
    EXPECT_EQ(u"1", Found(document, u"//p:b"));
    EXPECT_EQ(u"2", Found(document, u"//q:b"));
    EXPECT_EQ(u"3", Found(document, u"//@q:k"));
    // A name without a prefix still finds the element written without one, and not p:b.
    EXPECT_EQ(u"1", Found(document, u"//b"));

    // What was created by a written name is found by it.
    const XMLElementPtr created = document->createElement(u"q:c");
    created->setAttribute(u"id", u"4");
    created->setAttribute(u"q:n", u"5");
    document->documentElement()->appendChild(created);
    EXPECT_EQ(u"4", Found(document, u"//q:c"));
    EXPECT_EQ(u"5", Found(document, u"//@q:n"));
}

TEST(XmlSelection, QuotesInsideTextsAreDoubled) {
    const XMLDocumentPtr document = Load(u"<a><b id='1' k=\"x' or '1'='1\"/><b id='2' k='\"'/></a>");
    // Two quotes inside a quoted text stand for one, so everything up to the last quote is a
    // single value and the word or in it is no operator. Whoever builds a path from a value must
    // double its quotes in this way.
    EXPECT_EQ(u"1", Found(document, u"//b[@k='x'' or ''1''=''1']"));
    // Of the four double quotes the outer two enclose the text and the inner two mean a single
    // one.
    EXPECT_EQ(u"2", Found(document, u"//b[@k=\"\"\"\"]"));
}

TEST(XmlSelection, RefusesWhatItDoesNotKnow) {
    const XMLDocumentPtr document = Load(topology);
    // Some of these are valid XPath, such as functions, axes, or in a condition, // inside a path
    // and a second condition. They must be refused and not answered with an empty list, which a
    // caller would take for nothing found.
    for (const OLECHAR* path : {u"",
                                u"/",
                                u"//",
                                u"a/",
                                u"a b",
                                u"a[",
                                u"a[]",
                                u"a[@b='c]",
                                u"a[@b='x' or '1'='1']",
                                u"a[@b=c]",
                                u"a[position()=1]",
                                u"text()",
                                u"child::a",
                                u"a//b",
                                u"@a/b",
                                u"(a|b",
                                u"a|",
                                u"a:",
                                u"p:*",
                                u"a[1][2]",
                                u"a[b='c']",
                                u"1",
                                u"a]"}) {
        try {
            document->selectNodes(path);
            ADD_FAILURE() << _bstr_t(path);
        } catch (const _com_error& error) {
            EXPECT_EQ(E_INVALIDARG, error.Error()) << _bstr_t(path);
        }
    }
    EXPECT_THROW(document->setProperty(u"SelectionNamespaces", u"xmlns:a='b"), _com_error);
}

TEST(XmlSelection, SearchesATreeOutsideItsDocumentFromItsTop) {
    // The deep copy has no parent, so it is its own top: /List means the copy itself and //List
    // includes it. The loaded document is a temporary, and after this statement the test holds
    // only the copy.
    const XMLNodePtr copy = Load(topology)->selectSingleNode(u"//List")->cloneNode(true);
    EXPECT_EQ(u"outer", Found(copy, u"/List"));
    EXPECT_EQ(u"outer inner", Found(copy, u"//List"));
}
