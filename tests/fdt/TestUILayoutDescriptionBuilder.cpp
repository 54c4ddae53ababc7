/*
 * Checks the XML that the layout builder leaves in a DOM document, once for a page that already
 * has its elements and once for an empty document. Views and controls are added in call order and
 * the whole text is compared, so nesting, attribute order and escaping all count. A control goes
 * into the view added last, so a view has to come first.
 */
#include <gtest/gtest.h>

#include "fdt/UILayoutDescriptionBuilder.h"

namespace {

TEST(UILayoutDescriptionBuilder, BuildsOnWhatThePageHas) {
    const XMLDocumentPtr page = CreateDOMDocument();
    ASSERT_TRUE(page->loadXML(u"<MethodPage><UILayoutDescription/><ControlData/></MethodPage>"));
    CUILayoutDescriptionBuilder builder(page);
    builder.AddGenericView(1);
    // The largest unsigned 32-bit number has to come out unsigned, not as -1.
    builder.AddGenericView(2, LAYOUT_DUMMY, true, 4294967295);
    const XMLElementPtr control = builder.AddCaptionControl(3, u"a<b");
    CUILayoutDescriptionBuilder::AddChoiceCollection(control, u"On", u"1");
    CUILayoutDescriptionBuilder::AddChoiceCollection(control, u"Off", u"0");
    EXPECT_EQ(builder.GetXML(),
              u"<MethodPage><UILayoutDescription><ApplicationArea>"
              u"<GenericView layoutManager=\"SingleColumnLayout\" viewId=\"1\"/>"
              u"<GenericView layoutManager=\"DummyLayout\" autoSizeLables=\"1\" helpContextId=\"4294967295\" "
              u"viewId=\"2\"><FdtCaptionControl controlId=\"3\" label=\"a&lt;b\"><ChoiceCollection>"
              u"<Choice caption=\"On\" tag=\"1\"/><Choice caption=\"Off\" tag=\"0\"/></ChoiceCollection>"
              u"</FdtCaptionControl></GenericView></ApplicationArea></UILayoutDescription>"
              u"<ControlData/></MethodPage>");
}

TEST(UILayoutDescriptionBuilder, StartsAnEmptyDocument) {
    CUILayoutDescriptionBuilder builder(CreateDOMDocument());
    // Without a view there is no place for a control. The failed call must leave nothing behind,
    // as the text below shows.
    EXPECT_THROW(builder.AddCaptionControl(1, {}), _com_error);
    builder.AddGenericView(1);
    EXPECT_EQ(builder.GetXML(),
              u"<UILayoutDescription><ApplicationArea>"
              u"<GenericView layoutManager=\"SingleColumnLayout\" viewId=\"1\"/>"
              u"</ApplicationArea></UILayoutDescription>");
}

}  // namespace
