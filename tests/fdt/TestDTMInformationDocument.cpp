/*
 * Exercises the DTM information document: loading a template, translating its placeholder, writing
 * the version, and adding schema paths and device types. The fixture loads the template before the
 * test body runs, together with a status whose FDT version can be changed. Tests then look into
 * the live XML with XPath, or check the complete text against the schema. Failures arrive as
 * exceptions, so the order matters: a failed load leaves no earlier content to fall back on.
 */
#include "fdt/DTMInformationDocumentImpl.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLUtilities.h"
#include "tests/support/ExpectError.h"
#include "tests/support/SchemaTest.h"
#include "tests/support/TestDtm.h"

namespace {

// Release 8 and build 9 differ from the numbers the tests write, so kept values can be told from
// written ones.
constexpr const OLECHAR* TEMPLATE =
    u"<FDT xmlns='x-schema:DTMInformationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<DtmInfo><fdt:VersionInformation name='{MAKER}'/><FDTVersion major='0' minor='0' release='8' "
    u"build='9'/><DtmDeviceTypes>"
    u"<fdt:DtmDeviceType dtmDevTypeID='1'><fdt:VersionInformation name='Small'/></fdt:DtmDeviceType>"
    u"<fdt:DtmDeviceType><fdt:VersionInformation name='Large'/></fdt:DtmDeviceType>"
    u"</DtmDeviceTypes></DtmInfo></FDT>";

class VersionedStatus : public TestStatus {
public:
    FdtVersion GetFdtVersion() override { return version; }
    FdtVersion version = FdtVersion::Fdt_1_2;
};

class InformationDocument : public SchemaTest {
protected:
    InformationDocument() {
        m_document.SetDTMStatus(&m_status);
        m_document.LoadTemplate(TEMPLATE);
    }
    std::string GetVersionAttributes() const {
        return m_document.GetDocument()->selectSingleNode(u"//FDTVersion")->xml().ToUtf8();
    }

    // Declared ahead of the document, which receives its address, so the status is destroyed after
    // it.
    VersionedStatus m_status;
    CDTMInformationDocumentImpl m_document;
};

TEST_F(InformationDocument, IsEmptyAfterAFailedLoad) {
    // The unclosed element cannot be parsed. The template loaded by the constructor is gone
    // afterwards too, hence ERROR_NOT_INITIALIZED.
    EXPECT_ANY_THROW(m_document.LoadTemplate(u"<FDT>"));
    EXPECT_ERROR(m_document.GetXML(), ERROR_NOT_INITIALIZED, u"");
    EXPECT_ANY_THROW(m_document.GetDeviceTypeCount());
    EXPECT_ANY_THROW(m_document.LoadTemplateFromFile(u"missing.xml"));
}

TEST_F(InformationDocument, TranslatesItsTemplate) {
    const _bstr_t name = u"//DtmInfo/fdt:VersionInformation/@name";
    // A key without a text becomes ## and its name. Translation happens while loading, so the new
    // text needs a second load to show.
    EXPECT_EQ(CXMLUtilities::GetNodeValue(m_document.GetDocument(), name), u"##MAKER");
    GetLanguageSupport().SetText(u"MAKER", u"Maker");
    m_document.LoadTemplate(TEMPLATE);
    EXPECT_EQ(CXMLUtilities::GetNodeValue(m_document.GetDocument(), name), u"Maker");
    GetLanguageSupport().Clear();
}

TEST_F(InformationDocument, WritesReleaseAndBuildForFramesThatKnowThem) {
    m_document.SetFdtVersion({1, 2, 3, 4});
    // For Fdt_1_2 just 1 and 2 are written. The 3 and 4 are dropped, the template's 8 and 9 stay
    // in the XML, and GetFdtVersion reports release 0.
    EXPECT_NE(GetVersionAttributes().find("major=\"1\" minor=\"2\" release=\"8\" build=\"9\""),
              std::string::npos);
    EXPECT_EQ(m_document.GetFdtVersion().release, 0u);

    m_status.version = FdtVersion::Fdt_1_2_1;
    m_document.SetFdtVersion({1, 2, 3, 4});
    const CDTMInformationDocumentImpl::Version version = m_document.GetFdtVersion();
    EXPECT_EQ(version.minor, 2u);
    EXPECT_EQ(version.release, 3u);
    EXPECT_EQ(version.build, 4u);
}

TEST_F(InformationDocument, KeepsTheOrderOfTheSchema) {
    m_document.SetVersionInformation(u"N", u"V", u"1", u"2024-05-31");
    m_document.AddSchemaPath(u"1", u"first");
    m_document.AddSchemaPath(u"2", u"second");
    const XMLNodePtr paths = m_document.GetDocument()->selectSingleNode(u"//DtmSchemaPaths");
    // A new path goes in front of the earlier ones.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(paths->firstChild(), {}, u"fdt:path"), u"second");
    EXPECT_EQ(Check(m_document.GetXML()), "");

    // A bare root has no place where a path could be added.
    m_document.LoadTemplate(u"<FDT/>");
    EXPECT_ERROR(m_document.AddSchemaPath(u"1", u"p"), ERROR_INVALID_XML_FORMAT, u"");
}

TEST_F(InformationDocument, LendsItsDeviceTypes) {
    CDeviceType type;
    ASSERT_TRUE(m_document.GetDeviceType(1, type));
    EXPECT_EQ(type.GetVerInfo_Name(), u"Large");
    // The filled type shares its element with the document, so the icon appears there without
    // being added back.
    type.AddDeviceIcon(GRAPHIC_STATE_NONE, u"large.ico");
    EXPECT_NE(m_document.GetXML().str().find(u"large.ico"), _bstr_t::npos);
    EXPECT_FALSE(m_document.GetDeviceType(2, type));
    EXPECT_FALSE(m_document.GetDeviceType(-1, type));
    // A refused index leaves the type as it was.
    EXPECT_EQ(type.GetVerInfo_Name(), u"Large");

    // Going through text gives this type its own element, so the new ID does not touch the
    // document's "Large" entry.
    CDeviceType added(type.WriteToXML(), nullptr);
    added.SetDtmDevTypeID(u"2");
    EXPECT_FALSE(m_document.ContainsDeviceType(added));
    m_document.AddDeviceType(added);
    EXPECT_TRUE(m_document.ContainsDeviceType(added));
    EXPECT_EQ(m_document.GetDeviceTypeCount(), 3);
    EXPECT_EQ(Check(m_document.GetXML()), "");
    m_document.LoadTemplate(u"<FDT/>");
    EXPECT_ANY_THROW(m_document.AddDeviceType(added));
}

}  // namespace
