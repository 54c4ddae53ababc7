/*
 * Checks the helpers that read, change, copy and compare XML trees, and the writer and iterator
 * built around them. Each test loads a small literal document, works on it, and compares the
 * resulting markup or the order of child names. Much of it is about the border between doing
 * nothing, returning an empty text and throwing when a path, attribute or node is not there. Names
 * without a prefix also match prefixed ones, which several expectations rely on.
 */
#include <gtest/gtest.h>

#include "foundation/XMLComparer.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "tests/support/ExpectError.h"

namespace {

XMLDocumentPtr Load(const _bstr_t& xml) {
    return GetXMLLoader().LoadFromString(xml, false, g_nullNamespaceManager);
}

// Puts a space behind each name, the last one too, which is why the expected texts end in a space.
std::string ChildNames(const XMLNodePtr& parent) {
    std::string names;
    for (XMLNodePtr child = parent->firstChild(); child; child = child->nextSibling())
        names += child->nodeName().ToUtf8() + " ";
    return names;
}

TEST(XMLUtilitiesTest, InsertsBehindTheElementsThatPrecede) {
    // The new element goes behind the leading run of children whose names are listed. With only A
    // listed, the run ends at p:B, although another A follows. B matches p:B by its local name.
    // With only C listed, the first child already ends the run, so New comes first.
    const struct {
        std::vector<_bstr_t> preceding;
        const char* order;
    } cases[] = {
        {{}, "New A p:B A C "},           {{u"A"}, "A New p:B A C "},
        {{u"A", u"B"}, "A p:B A New C "}, {{u"p:B", u"A", u"C"}, "A p:B A C New "},
        {{u"C"}, "New A p:B A C "},
    };
    for (const auto& [preceding, order] : cases) {
        // Loaded anew for each case, since the insertion changes the tree.
        const XMLDocumentPtr document = Load(u"<R xmlns:p='urn:p'><A/><p:B/><A/><C/></R>");
        const XMLNodePtr root = document->documentElement();
        CXMLUtilities::InsertElementInOrder(root, document->createElement(u"New"), preceding);
        EXPECT_EQ(ChildNames(root), order);
    }
}

TEST(XMLUtilitiesTest, InsertsCopiesAndNodesThemselves) {
    const XMLDocumentPtr document = Load(u"<R><P/><A x='1'><B/></A></R>");
    const XMLNodePtr child = document->selectSingleNode(u"/R/A");
    const XMLNodePtr copy = CXMLUtilities::InsertChildAt(document, u"/R/P", child, true, true);
    EXPECT_EQ(copy->xml(), u"<A x=\"1\"><B/></A>");
    // The original is still in its place, and the copy went below P, where this list does not
    // reach.
    EXPECT_EQ(ChildNames(document->documentElement()), "P A ");
    CXMLUtilities::InsertChildNode(document->documentElement(), child, false, true);
    // This time the node itself moves from behind P to the front, so there is no second A.
    EXPECT_EQ(ChildNames(document->documentElement()), "A P ");
    EXPECT_THROW(CXMLUtilities::InsertChildAt(document, u"/R/None", child, false, false), _com_error);
}

TEST(XMLUtilitiesTest, ReadsAndWritesValues) {
    const XMLDocumentPtr document = Load(u"<R xmlns:p='urn:p' p:tag='1'><A/></R>");
    const XMLNodePtr root = document->documentElement();
    // An empty path stands for the given node itself.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(root, {}, u"p:tag"), u"1");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(document, u"/R", u"tag"), u"1");
    // A missing attribute reads as an empty text, and becomes an error only when the last argument
    // is true. The error then names the attribute, or the path if that found no node.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(root, u"./A", u"tag"), u"");
    EXPECT_ERROR(CXMLUtilities::GetAttributeValue(root, u"./A", u"tag", true), ERROR_MISSING_ATTRIBUTE_IN_XML,
                 u"tag");
    EXPECT_ERROR(CXMLUtilities::GetAttributeValue(root, u"./B", u"tag", true), ERROR_INVALID_XPATH, u"./B");
    EXPECT_ERROR(CXMLUtilities::GetAttributeValue(nullptr, {}, u"tag"), ERROR_INVALID_FUNCTION_ARGUMENT, u"");

    CXMLUtilities::SetAttributeValue(root, u"./A", u"x", u"a");
    // Replaces the value set just before; the markup characters are escaped in the output and come
    // back unescaped when read.
    CXMLUtilities::SetAttributeValue(root, u"./A", u"x", u"<b>");
    CXMLUtilities::SetAttributeValue(root, u".", u"p:tag", u"2");
    // Writing to a path that finds nothing is silently ignored, as the unchanged rest of the tree
    // shows.
    CXMLUtilities::SetAttributeValue(root, u"./B", u"x", u"nowhere");
    CXMLUtilities::SetNodeValue(root, u"./B/@x", u"nowhere");
    EXPECT_EQ(root->xml(), u"<R xmlns:p=\"urn:p\" p:tag=\"2\"><A x=\"&lt;b&gt;\"/></R>");

    EXPECT_EQ(CXMLUtilities::GetNodeValue(root, u"./A/@x"), u"<b>");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(root, u"./A/@y"), u"");
    EXPECT_ERROR(CXMLUtilities::GetNodeValue(root, u"./A/@y", true), ERROR_INVALID_XPATH, u"./A/@y");
    // An element is refused as a source of a value even though none is demanded.
    EXPECT_ERROR(CXMLUtilities::GetNodeValue(root, u"./A"), ERROR_INVALID_XPATH, u"./A");
    EXPECT_FALSE(CXMLUtilities::HasNode(nullptr, u"/R"));
}

TEST(XMLUtilitiesTest, RemovesAndReplaces) {
    const XMLDocumentPtr document = Load(u"<R x='1'><A/><B/></R>");
    const XMLNodePtr root = document->documentElement();
    CXMLUtilities::RemoveXMLAttribute(root, u"x");
    CXMLUtilities::RemoveXMLElement(root->firstChild());
    // With A removed, the first child is now B.
    CXMLUtilities::ReplaceXMLElement(root->firstChild(), document->createElement(u"C"));
    EXPECT_EQ(root->xml(), u"<R><C/></R>");

    const auto refused = ERROR_INVALID_FUNCTION_ARGUMENT;
    EXPECT_ERROR(CXMLUtilities::RemoveXMLAttribute(nullptr, u"x"), refused, u"");
    // In turn: a document has no attributes, D has no parent to be taken from, and the root cannot
    // replace its own child. None of these attempts may alter the tree.
    EXPECT_ERROR(CXMLUtilities::RemoveXMLAttribute(document, u"x"), refused, u"");
    EXPECT_ERROR(CXMLUtilities::RemoveXMLElement(document->createElement(u"D")), refused, u"");
    EXPECT_ERROR(CXMLUtilities::ReplaceXMLElement(root->firstChild(), root), refused, u"");
    EXPECT_EQ(root->xml(), u"<R><C/></R>");
}

TEST(XMLUtilitiesTest, ClonesUnderAnotherName) {
    const XMLDocumentPtr document = Load(u"<f:A xmlns:f='urn:f' x='1' f:y='2'><f:B z='3'/></f:A>");
    // The new name reuses the prefix f, so the copy carries its declaration along with attributes
    // and children. It belongs to no parent until it is inserted.
    const XMLElementPtr copy = CXMLUtilities::CloneNode(document->documentElement(), u"f:C");
    EXPECT_EQ(copy->xml(), u"<f:C xmlns:f=\"urn:f\" x=\"1\" f:y=\"2\"><f:B z=\"3\"/></f:C>");
    EXPECT_FALSE(copy->parentNode());
    EXPECT_THROW(CXMLUtilities::CloneNode(Load(u"<A>text</A>")->documentElement(), {}), _com_error);
}

TEST(XMLUtilitiesTest, QuotesWhateverTheValueHolds) {
    // The second value holds both kinds of quotes. An XPath 1.0 literal cannot escape either, so
    // such a value has to be put together from pieces.
    const XMLDocumentPtr document = Load(u"<R><A n='x'/><A n=\"it's &quot;it&quot;\"/></R>");
    const auto find = [&](const _bstr_t& value) {
        return document->selectNodes(u"//A[@n=" + CXMLUtilities::QuoteForSelection(value) + u"]")->length();
    };
    EXPECT_EQ(find(u"x"), 1);
    EXPECT_EQ(find(u"it's \"it\""), 1);
    // Simply put between single quotes, this would close the literal and add a condition that
    // matches the first A. Taken as a value it matches nothing.
    EXPECT_EQ(find(u"' or @n='x"), 0);
}

TEST(XMLUtilitiesTest, WriterBuildsElementByElement) {
    CXMLDocumentWriter writer;
    // There is no current element yet that could take an attribute.
    EXPECT_THROW(writer.SetAttribute(u"x", u"1"), _com_error);
    writer.AddElement(u"R");
    writer.AddElementNS(u"A", u"urn:a");
    writer.SetAttribute(u"x", 5);
    EXPECT_TRUE(writer.MoveToParent());
    writer.AddElement(u"B");
    EXPECT_TRUE(writer.MoveToParent());
    // Leaves R for the document itself. From there no further step up is possible, so the next
    // call gives false.
    EXPECT_TRUE(writer.MoveToParent());
    EXPECT_FALSE(writer.MoveToParent());
    EXPECT_EQ(writer.GetDocument()->documentElement()->xml(), u"<R><A xmlns=\"urn:a\" x=\"5\"/><B/></R>");
}

TEST(XMLUtilitiesTest, IteratorWalksTheSelection) {
    CXMLNodeIterator iterator;
    iterator.Load(u"<R><A n='1'/><B/><A n='2'/></R>", u"/R/A", false, g_nullNamespaceManager);
    // The iterator starts in front of the first match, so MoveNext is needed before a node can be
    // read.
    ASSERT_TRUE(iterator.MoveNext());
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(iterator.GetCurrentNode(), {}, u"n"), u"1");
    EXPECT_TRUE(iterator.MoveNext());
    EXPECT_FALSE(iterator.MoveNext());
}

TEST(XMLComparerTest, ComparesOnlyTheAttributeData) {
    // Order of attributes and siblings, text, namespace declarations and elements without
    // attributes, such as E, make no difference. Element names, attribute names, values and the
    // number of equal elements do: a second C with x='1' is a difference.
    const struct {
        const OLECHAR* other;
        bool equal;
    } cases[] = {
        {u"<R a='1' b='2'><C x='1'/><D y='2'/></R>", true},
        {u"<R xmlns:n='urn:n' b='2' a='1'>text<D y='2'/><E/><C x='1'/></R>", true},
        {u"<R a='1' b='2'><C x='1'/><D y='3'/></R>", false},
        {u"<R a='1' b='2'><C x='1'/><D z='2'/></R>", false},
        {u"<R a='1' b='2'><D x='1'/><D y='2'/></R>", false},
        {u"<R a='1' b='2'><C x='1'/><C x='1'/><D y='2'/></R>", false},
        {u"<R a='1' b='2'><C x='1'/></R>", false},
    };
    // The first row serves as the reference and is also compared with itself.
    const XMLDocumentPtr document = Load(cases[0].other);
    for (const auto& [other, equal] : cases)
        EXPECT_EQ(CXMLComparer().Compare(document->documentElement(), Load(other)->documentElement()), equal);
    EXPECT_THROW(CXMLComparer().Compare(document, nullptr), _com_error);
}

}  // namespace
