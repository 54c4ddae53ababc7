/*
 * Damages small XML documents and selection paths with a seeded generator and requires that the
 * DOM either refuses them in its regular way or handles them consistently. A text that loads is
 * written out and must load again to the same text; then its nodes are selected, some are removed,
 * and damaged paths are run from them. One Mutator supplies every random number, so an added or
 * moved draw changes all cases after it.
 */
#include <gtest/gtest.h>

#include <random>

#include "platform/XmlDom.h"

namespace {

const std::u16string documents[] = {
    u"<?xml version='1.0'?><!DOCTYPE a [<!ENTITY e 'x<b/>&#13;'><!ATTLIST a k CDATA 'd'>]><a>&e;&e;</a>",
    u"<FDT xmlns='urn:1' xmlns:p='urn:2' p:k='&lt;&#9;'><p:a n='0'/><a "
    u"xmlns=''>t<![CDATA[<]]><!--c--></a></FDT>",
};
const std::u16string paths[] = {
    u"//p:a[@n='0' and @k]/@n", u"(.//a|/FDT/*/@k|../@p:k)", u"./a[not(p:b/@c)]/b[1]", u"//*", u"//@*", u".",
};

class Mutator {
public:
    std::size_t Below(std::size_t limit) { return m_random() % limit; }

    // A few pieces of the text are copied over others.
    std::u16string Mutate(std::u16string text) {
        // Adding 1 to the size keeps the limit above zero for an empty text and allows the
        // position behind the last character: in "abc" positions run from 0 to 3, and at 3 the
        // piece is empty.
        for (std::size_t count = Below(4); count > 0; --count) {
            const std::u16string piece = text.substr(Below(text.size() + 1), Below(6));
            text.replace(Below(text.size() + 1), Below(4), piece);
        }
        return text;
    }

private:
    std::mt19937 m_random{20};  // always the same run
};

// A refused path counts as finding nothing, but only with E_INVALIDARG. The nodes are copied into
// a list of their own, so the caller may remove them from the tree while going through it.
std::vector<XMLNodePtr> Select(const XMLNodePtr& node, const _bstr_t& path) {
    std::vector<XMLNodePtr> found;
    try {
        for (const XMLNodePtr part : node->selectNodes(path))
            found.push_back(part);
    } catch (const _com_error& error) {
        EXPECT_EQ(E_INVALIDARG, error.Error());
    }
    return found;
}

}  // namespace

TEST(XmlFuzz, DamagedTextsAndPathsDoNoHarm) {
    Mutator mutator;
    int loaded = 0;
    for (int i = 0; i < 4000; ++i) {
        const XMLDocumentPtr document = CreateDOMDocument();
        if (!document->loadXML(mutator.Mutate(documents[mutator.Below(std::size(documents))])))
            continue;
        ++loaded;
        const _bstr_t written = document->xml();
        const XMLDocumentPtr again = CreateDOMDocument();
        ASSERT_TRUE(again->loadXML(written)) << written << '\n' << again->parseError().reason;
        ASSERT_EQ(written, again->xml());
        for (const XMLNodePtr& node : Select(document, u"(//*|//@*)")) {
            // A removed node stays in the list, so later paths also start from nodes outside the
            // document.
            if (node->parentNode() && mutator.Below(8) == 0)
                node->parentNode()->removeChild(node);
            for (const XMLNodePtr& found :
                 Select(node, mutator.Mutate(paths[mutator.Below(std::size(paths))])))
                EXPECT_FALSE(found->xml().empty() && found->nodeType() != NODE_DOCUMENT);
        }
    }
    // Keeps the test from passing when hardly anything loads. About a quarter of the texts stay
    // undamaged, because Below(4) then gives no rounds.
    EXPECT_GT(loaded, 500);
}
