/*
 * OutlineDocument is checked to keep element names, namespaces and the index while it drops
 * comments, turns text and byteArray values into *** and answers input that does not parse with a
 * fixed sentence.
 */
#include <gtest/gtest.h>

#include "foundation/DocumentOutline.h"

TEST(DocumentOutline, SaysWhatADocumentIsAboutWithoutItsValues) {
    const std::pair<const OLECHAR*, const OLECHAR*> cases[] = {
        {u"<f:Write xmlns:f='u' f:index = '551'><!-- 907 --><D byteArray = '393037'/></f:Write>",
         u"<f:Write xmlns:f='u' f:index='551'><D byteArray='***'/></f:Write>"},
        {u"<Code>907</Code>", u"<Code>***</Code>"},
        {u"<D byteArray='393037'", u"This is no XML document."},
        {u"", u"This is no XML document."},
    };
    for (const auto& [document, outline] : cases)
        EXPECT_EQ(OutlineDocument(document), outline);
}
