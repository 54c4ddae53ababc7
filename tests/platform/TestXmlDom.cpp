/*
 * Checks an XML document model by loading text or files, changing the tree and comparing the text
 * written back. Most tests start with a helper that loads a text and reports a failure, and a
 * second helper turns a thrown error into its code. The tests cover namespaces, error positions,
 * encodings, entities, moving nodes and refused changes. Two matters run through them: a held node
 * keeps its tree alive, and nodes can move between documents. The last test does this from several
 * threads.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/XmlDom.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// A failed load is reported but does not stop the test, since the fatal assertions of GoogleTest
// cannot be used in a function that returns a value.
XMLDocumentPtr Load(const _bstr_t& text) {
    XMLDocumentPtr document = CreateDOMDocument();
    EXPECT_TRUE(document->loadXML(text)) << document->parseError().reason;
    return document;
}

// Gives the code of a thrown _com_error, or S_OK if nothing was thrown. Other exceptions pass
// through and fail the test.
template <class Action>
HRESULT ErrorOf(const Action& action) {
    try {
        action();
        return S_OK;
    } catch (const _com_error& error) {
        return error.Error();
    }
}

}  // namespace

TEST(XmlDom, WritesWhatItRead) {
    // The first text keeps the order of attributes and each kind of node, the second turns the
    // default namespace off and on again. In the third, tab and line breaks in an attribute stay
    // character references, because a parser would otherwise read them as spaces.
    for (
        const OLECHAR* text : {
            u"<?xml version=\"1.0\"?><!--c--><a x=\"1\" b=\"2\" a=\"3\"><b/>t<![CDATA[<&]]><?p q?></a>",
            u"<a xmlns=\"urn:1\" xmlns:p=\"urn:2\"><p:b p:x=\"\"/><c xmlns=\"\"><d xmlns=\"urn:1\"/></c></a>",
            u"<a x=\"&lt;&amp;&gt;&quot;'&#9;&#10;&#13;\u00E4\U0001F600\">&lt;&amp;&gt;\"\n\t&#13;\u00E4</a>",
        }) {
        EXPECT_EQ(_bstr_t(text), Load(text)->xml());
    }
    // Text that consists of white space alone is dropped on loading, so <b> </b> comes back as
    // <b/>.
    EXPECT_EQ(u"<a><b/></a>", Load(u"<a>\r\n\t<b> </b>\n</a>")->xml());
}

TEST(XmlDom, CharactersThatXmlForbidsLeaveAsQuestionMarks) {
    const XMLDocumentPtr document = Load(u"<a/>");
    // Three forbidden characters between x and y: a control character, U+FFFE and half of a
    // surrogate pair. The half is built as a string since a literal cannot name it. Each becomes
    // one question mark.
    const _bstr_t value = _bstr_t(u"x\x01\xFFFE") + _bstr_t(std::u16string(1, char16_t{0xD800})) + u"y";
    document->documentElement()->setAttribute(u"k", value);
    document->documentElement()->setText(value);
    EXPECT_EQ(u"<a k=\"x???y\">x???y</a>", document->xml());
    EXPECT_TRUE(CreateDOMDocument()->loadXML(document->xml()));
}

TEST(XmlDom, APartIsWrittenSoThatItLoadsAlone) {
    const XMLDocumentPtr document = Load(
        u"<FDT xmlns='urn:1' xmlns:fdt='urn:2' xmlns:no='urn:3'><Bus><fdt:x/><fdt:y fdt:z=''/></Bus></FDT>");
    const XMLNodePtr bus = document->selectSingleNode(u"//Bus");
    // The part carries the declarations it uses, those of fdt and the default namespace, but not
    // that of the unused prefix no.
    const _bstr_t alone = u"<Bus xmlns:fdt=\"urn:2\" xmlns=\"urn:1\"><fdt:x/><fdt:y fdt:z=\"\"/></Bus>";
    EXPECT_EQ(alone, bus->xml());
    EXPECT_EQ(alone, bus->cloneNode(true)->xml());
    EXPECT_EQ(alone, Load(alone)->xml());

    // Declarations that the surroundings make needless are left out, needed ones are added.
    const XMLDocumentPtr same = Load(u"<FDT xmlns='urn:1' xmlns:fdt='urn:2'/>");
    same->documentElement()->appendChild(Load(alone)->documentElement());
    EXPECT_EQ(u"<FDT xmlns=\"urn:1\" xmlns:fdt=\"urn:2\"><Bus><fdt:x/><fdt:y fdt:z=\"\"/></Bus></FDT>",
              same->xml());
    const XMLDocumentPtr other = Load(u"<a xmlns:fdt='urn:other'/>");
    // Here fdt already means another namespace, so the moved element must bring its own
    // declaration or it would change its meaning.
    other->documentElement()->appendChild(bus->selectSingleNode(u"fdt:x"));
    EXPECT_EQ(u"<a xmlns:fdt=\"urn:other\"><fdt:x xmlns:fdt=\"urn:2\"/></a>", other->xml());
}

TEST(XmlDom, CreatedNodesBelongToTheNamespaceThatTheirPrefixHas) {
    const XMLDocumentPtr document = Load(u"<a xmlns='urn:1' xmlns:p='urn:2'/>");
    const XMLElementPtr root = document->documentElement();
    const XMLNodePtr created = root->appendChild(document->createElement(u"p:b"));
    // The namespace is given outright. Being that of the root, it needs no declaration in the
    // written text.
    root->appendChild(document->createNode(NODE_ELEMENT, u"c", root->namespaceURI()));
    EXPECT_EQ(u"<a xmlns=\"urn:1\" xmlns:p=\"urn:2\"><p:b/><c/></a>", document->xml());
    EXPECT_EQ(u"urn:2", created->namespaceURI());
    root->removeChild(created);
    // Outside the tree the element no longer has the root's declaration and writes its own.
    EXPECT_EQ(u"<p:b xmlns:p=\"urn:2\"/>", created->xml());
    EXPECT_EQ((std::vector<_bstr_t>{u"urn:1", u"urn:2"}), document->namespaces());
}

TEST(XmlDom, TellsWhereATextIsWrong) {
    const XMLDocumentPtr document = Load(u"<old/>");
    // The error is the name c in the third line, where </b> was expected.
    EXPECT_FALSE(document->loadXML(u"<a>\r\n  <\u00FC>\n  <b></c>\n</a>"));
    const XMLParseError error = document->parseError();
    EXPECT_TRUE(FAILED(error.errorCode));
    EXPECT_FALSE(error.reason.empty());
    EXPECT_EQ(3, error.line);
    // Columns count from 1: two spaces, <b> and </ come before the c.
    EXPECT_EQ(8, error.linepos);
    EXPECT_EQ(18, error.filepos);
    EXPECT_EQ(u"  <b></c>", error.srcText);
    EXPECT_EQ(u"", error.url);
    // The failed load has also removed the earlier content.
    EXPECT_FALSE(document->documentElement());

    // Among them are empty and unclosed texts, two roots, undeclared prefixes, a name with two
    // colons, a repeated attribute, an unknown entity and forbidden characters, written directly
    // or as a reference.
    for (const OLECHAR* text :
         {u"", u" ", u"<a>", u"<a/><b/>", u"<p:a/>", u"<a p:x=''/>", u"<a:b:c xmlns:a='u'/>",
          u"<a x='1' x='2'/>", u"<a>&unknown;</a>", u"<a>\x01</a>", u"<a>&#xD800;</a>"}) {
        EXPECT_FALSE(document->loadXML(text)) << _bstr_t(text);
        EXPECT_TRUE(FAILED(document->parseError().errorCode)) << _bstr_t(text);
    }
    EXPECT_FALSE(document->loadXML(u"<a>" + _bstr_t(std::u16string(1, char16_t{0xDC00})) + u"</a>"));

    EXPECT_TRUE(document->loadXML(u"<a/>"));
    // A successful load clears the error of the one before.
    EXPECT_EQ(S_OK, document->parseError().errorCode);
}

TEST(XmlDom, TextsReachNothingOutside) {
    const TemporaryFolder folder;
    folder.Write("secret.txt", "secret");
    folder.Write("other.dtd", "<!ENTITY e 'secret'>");
    const _bstr_t file = _bstr_t::FromUtf8((folder.Path() / "secret.txt").string());
    const _bstr_t dtd = _bstr_t::FromUtf8((folder.Path() / "other.dtd").string());
    const XMLDocumentPtr document = CreateDOMDocument();
    // Even with external parts switched on, a document loaded from a string may not read files.
    // The three texts try it through an entity, an external DTD and a parameter entity.
    document->setResolveExternals(true);
    EXPECT_FALSE(document->loadXML(u"<!DOCTYPE a [<!ENTITY e SYSTEM '" + file + u"'>]><a>&e;</a>"));
    EXPECT_FALSE(document->loadXML(u"<!DOCTYPE a SYSTEM '" + dtd + u"'><a x='&e;'/>"));
    EXPECT_FALSE(document->loadXML(u"<!DOCTYPE a [<!ENTITY % d SYSTEM '" + dtd + u"'>%d;]><a x='&e;'/>"));

    // Each entity is ten times the one before.
    _bstr_t bomb = u"<!DOCTYPE a [<!ENTITY e0 'xxxxxxxxxx'>";
    // The loop variable is the digit in the entity's name, so i - 1 names the entity before. With
    // ten characters in e0, e2 has 1000 and e9 has 10^10.
    for (OLECHAR i = '1'; i <= '9'; ++i) {
        bomb += std::u16string(u"<!ENTITY e") + i + u" '";
        for (int repeat = 0; repeat < 10; ++repeat)
            bomb += std::u16string(u"&e") + static_cast<OLECHAR>(i - 1) + u';';
        bomb += u"'>";
    }
    // Moderate nesting must still work, so a ban on nested entities would fail here.
    EXPECT_TRUE(document->loadXML(bomb + u"]><a>&e2;</a>"));
    EXPECT_EQ(1000u, document->text().length());
    EXPECT_FALSE(document->loadXML(bomb + u"]><a>&e9;</a>"));
    // The limit has to hold in attribute values as well as in text.
    EXPECT_FALSE(document->loadXML(bomb + u"]><a x='&e9;'/>"));

    std::u16string deep;
    for (int i = 0; i < 100000; ++i)
        deep += u"<a>";
    // A parser that calls itself for each level could run out of stack here; the load has to
    // answer false instead.
    EXPECT_FALSE(document->loadXML(deep));
}

TEST(XmlDom, LoadsFilesInTheirEncodings) {
    const TemporaryFolder folder;
    using namespace std::string_literals;
    // Contents with zero bytes need the s suffix, or they would be cut at the first zero. A null
    // text marks contents that must fail: a byte that is not UTF-8, an unknown encoding, and
    // UTF-16 whose last character lacks its second byte.
    const struct {
        std::string content;
        const OLECHAR* text;
    } cases[] = {
        {"<a>\xC3\xA4\xE2\x82\xAC</a>", u"\u00E4\u20AC"},
        {"\xEF\xBB\xBF<?xml version='1.0' encoding='UTF-8'?><a>\xC3\xA4</a>", u"\u00E4"},
        {"\xFF\xFE<\0a\0>\0\xAC\x20<\0/\0a\0>\0"s, u"\u20AC"},
        {"\xFE\xFF\0<\0a\0>\x20\xAC\0<\0/\0a\0>"s, u"\u20AC"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE4</a>", u"\u00E4"},
        {"<?xml version=\"1.0\" encoding=\"windows-1252\"?><a>\xE4\x80</a>", u"\u00E4\u20AC"},
        {"<a>\xE4</a>", nullptr},
        {"<?xml version='1.0' encoding='unknown'?><a/>", nullptr},
        {"\xFF\xFE<\0a\0/\0>"s, nullptr},
    };
    const XMLDocumentPtr document = CreateDOMDocument();
    for (const auto& item : cases) {
        // One document and one file name serve all cases, so remains of an earlier load would show
        // up in the next.
        const bool isLoaded = document->load(folder.Write("a.xml", item.content));
        EXPECT_EQ(item.text != nullptr, isLoaded) << item.content << document->parseError().reason;
        EXPECT_EQ(_bstr_t(item.text), document->text());
        // The error names the file only if loading failed.
        EXPECT_EQ(isLoaded ? _bstr_t() : folder.DrivePath("a.xml"), document->parseError().url);
    }
    EXPECT_FALSE(document->load(folder.DrivePath("missing.xml")));
    EXPECT_TRUE(FAILED(document->parseError().errorCode));
    // An encoding that a text declares is that of the file that it once was.
    EXPECT_TRUE(document->loadXML(u"<?xml version='1.0' encoding='ISO-8859-1'?><a>\u00E4</a>"));
    // The string is already decoded, so the declared encoding is neither applied on loading nor
    // written back.
    EXPECT_EQ(u"<?xml version=\"1.0\"?><a>\u00E4</a>", document->xml());
}

TEST(XmlDom, FilesMayIncludeFilesWhenAsked) {
    const TemporaryFolder folder;
    folder.Write("part.xml", "<?xml version='1.0' encoding='ISO-8859-1'?><b>\xE4</b>");
    // The relative name is looked up beside the including file, and the part is decoded by its own
    // declaration.
    const _bstr_t path = folder.Write("a.xml", "<!DOCTYPE a [<!ENTITY e SYSTEM 'part.xml'>]><a>&e;</a>");
    const XMLDocumentPtr document = CreateDOMDocument();
    // External parts are off at first, and a reference that cannot be resolved fails the load
    // instead of vanishing.
    EXPECT_FALSE(document->load(path));
    document->setResolveExternals(true);
    EXPECT_TRUE(document->load(path)) << document->parseError().reason;
    EXPECT_EQ(u"<a><b>\u00E4</b></a>", document->xml());

    folder.Write("part.xml", "<b>\n</c>");
    EXPECT_FALSE(document->load(path));
    // The fault lies in the included file, so address and line are those of the part, not of
    // a.xml.
    EXPECT_EQ(folder.DrivePath("part.xml"), document->parseError().url);
    EXPECT_EQ(2, document->parseError().line);
    // Switching external parts on does not open the way to the network.
    EXPECT_FALSE(document->load(folder.Write("a.xml", "<!DOCTYPE a SYSTEM 'http://localhost/a.dtd'><a/>")));
}

TEST(XmlDom, MovesNodesWithinAndBetweenDocuments) {
    const XMLDocumentPtr document = Load(u"<a><b/><c/></a>");
    const XMLElementPtr root = document->documentElement();
    const XMLNodePtr b = root->firstChild();
    const XMLNodePtr c = root->lastChild();
    // Appending a node that is already a child moves it to the end and returns the same node.
    EXPECT_TRUE(root->appendChild(b) == b);
    EXPECT_EQ(u"<a><c/><b/></a>", document->xml());
    root->insertBefore(b, c);
    // Inserting a node before itself changes nothing.
    root->insertBefore(b, b);
    EXPECT_EQ(u"<a><b/><c/></a>", document->xml());
    c->appendChild(b);
    EXPECT_EQ(u"<a><c><b/></c></a>", document->xml());

    XMLNodePtr d = Load(u"<x><d k='1'/></x>")->documentElement()->firstChild();
    // The answer is the new node, not the replaced one, and d now belongs to this document.
    EXPECT_TRUE(root->replaceChild(d, c) == d);
    EXPECT_TRUE(d->ownerDocument() == document);
    EXPECT_EQ(u"<a><d k=\"1\"/></a>", document->xml());
    // c has left the document but still holds b, which moved into it before.
    EXPECT_EQ(u"<c><b/></c>", b->parentNode()->xml());
    root->replaceChild(d, d);
    // A document has one root element, yet this works because the old root leaves in the same
    // step.
    document->replaceChild(document->createElement(u"new"), root);
    EXPECT_EQ(u"<new/>", document->xml());
    EXPECT_EQ(u"<a><d k=\"1\"/></a>", d->parentNode()->xml());
}

TEST(XmlDom, RefusesWhatWouldBreakTheTree) {
    const XMLDocumentPtr document = Load(u"<a k=''><b/></a>");
    const XMLElementPtr root = document->documentElement();
    const XMLNodePtr b = root->firstChild();
    EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { document->appendChild(document->createElement(u"second")); }));
    EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { document->appendChild(document->createTextNode(u"text")); }));
    // b lies inside the root, so this would close a circle.
    EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { b->appendChild(root); }));
    // An attribute belongs to an element without being one of its children.
    EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { root->appendChild(root->getAttributeNode(u"k")); }));
    EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { b->removeChild(root); }));
    // The reference node must be a child of the node that is called, and b is not its own child.
    EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { b->insertBefore(document->createElement(u"c"), b); }));
    EXPECT_EQ(E_POINTER, ErrorOf([&] { root->appendChild(nullptr); }));
    EXPECT_EQ(E_POINTER, ErrorOf([&] { root->replaceChild(b, nullptr); }));
    // Refused are an empty name, characters that no name may have, a digit at the start, an empty
    // side of the colon and a second colon.
    for (const OLECHAR* name : {u"", u"#text", u"a b", u"1", u":a", u"a:", u"a:b:c", u"a>"})
        EXPECT_EQ(E_INVALIDARG, ErrorOf([&] { document->createElement(name); })) << _bstr_t(name);
    // None of the refused calls has left a trace in the tree.
    EXPECT_EQ(u"<a k=\"\"><b/></a>", document->xml());
}

TEST(XmlDom, ChangesAttributesInTheirOrder) {
    const XMLDocumentPtr document = Load(u"<a x='1' p:y='2' z='3' xmlns:p='urn:1'/>");
    const XMLElementPtr root = document->documentElement();
    root->setAttribute(u"x", 7);
    const XMLNodePtr y = root->getAttributeNode(u"p:y");
    EXPECT_EQ(u"y", y->baseName());
    EXPECT_EQ(u"p", y->prefix());
    EXPECT_EQ(u"urn:1", y->namespaceURI());
    // Unlike a child, an attribute has no parent node.
    EXPECT_FALSE(y->parentNode());
    const XMLNodePtr z = document->createAttribute(u"z");
    z->setNodeValue(u"8");
    // Takes the place of the attribute with the same name, so z keeps its position.
    root->setAttributeNode(z);
    root->removeAttribute(u"p:y");
    // Removing an attribute that does not exist is no error.
    root->removeAttribute(u"missing");
    EXPECT_EQ(u"<a x=\"7\" z=\"8\" xmlns:p=\"urn:1\"/>", root->xml());
    // A missing attribute gives a null variant, which tells it apart from one with empty text.
    EXPECT_EQ(VT_NULL, root->getAttribute(u"p:y").vt);
    EXPECT_EQ(VT_NULL, root->nodeValue().vt);
    // The held attribute keeps its value after its element has dropped it.
    EXPECT_EQ(u"2", y->text());
}

TEST(XmlDom, TextIsThatOfAllDescendants) {
    const XMLDocumentPtr document = Load(u"<a>1<b>2<!--3--><![CDATA[4]]></b></a>");
    const XMLNodePtr b = document->selectSingleNode(u"//b");
    // The comment's 3 does not count, the CDATA section's 4 does.
    EXPECT_EQ(u"124", document->documentElement()->text());
    // Replaces all children by one text, which is escaped on writing and not parsed as markup.
    document->documentElement()->setText(u"<5>");
    EXPECT_EQ(u"<a>&lt;5&gt;</a>", document->xml());
    EXPECT_EQ(u"24", b->text());
}

TEST(XmlDom, ANodeKeepsEverythingAroundItAlive) {
    // The pointer to the document is a temporary; from here on the attribute alone keeps the whole
    // tree.
    XMLNodePtr inner = Load(u"<a><b><c k='1'/></b></a>")->selectSingleNode(u"//c/@k");
    EXPECT_EQ(u"<a><b><c k=\"1\"/></b></a>", inner->ownerDocument()->xml());

    // The same holds for what was taken out of the document.
    XMLNodePtr c = inner->selectSingleNode(u"..");
    const XMLNodePtr root = inner->ownerDocument()->documentElement();
    // Takes out b with c inside it. No variable holds b, so it lives on only through c.
    root->removeChild(root->firstChild());
    inner.Reset();
    EXPECT_EQ(u"b", c->parentNode()->nodeName());
    EXPECT_FALSE(c->parentNode()->parentNode());
    // Takes hold of b before c is released; b must then keep its child.
    XMLNodePtr b = c->parentNode();
    c.Reset();
    EXPECT_EQ(u"<b><c k=\"1\"/></b>", b->xml());

    // A document whose last held node moves away goes, the node stays.
    const XMLNodePtr moved = Load(u"<x><y/></x>")->selectSingleNode(u"//y");
    root->appendChild(moved);
    // The owner changes with the move, so the node no longer depends on the document it came from.
    EXPECT_TRUE(moved->ownerDocument() == root->ownerDocument());
}

TEST(XmlDomThreads, ReadChangeAndMoveNodesAtOnce) {
    const XMLDocumentPtr documents[] = {Load(u"<a><n/><n/></a>"), Load(u"<b><n/><n/></b>")};
    // Two threads start from each document. Even rounds append within the same document and odd
    // ones move a node across, so moves in both directions meet; locks taken in differing order
    // would block here.
    const auto work = [&](std::size_t from) {
        for (int i = 0; i < 300; ++i) {
            const XMLElementPtr target = documents[(from + i) % 2]->documentElement();
            // Other threads may have moved all nodes away at this moment, so finding none is
            // normal.
            if (const XMLNodePtr node = documents[from]->selectSingleNode(u"//n")) {
                target->appendChild(node);
                node->asElement()->setAttribute(u"k", i);
                EXPECT_FALSE(node->xml().empty());
            }
        }
    };
    std::vector<std::thread> threads;
    for (std::size_t i = 0; i < 4; ++i)
        threads.emplace_back(work, i % 2);
    for (std::thread& thread : threads)
        thread.join();
    // Two nodes in each document at the start: four at the end means that none was lost or
    // doubled.
    EXPECT_EQ(4, documents[0]->selectNodes(u"//n")->length() + documents[1]->selectNodes(u"//n")->length());
}
