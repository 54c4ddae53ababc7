// The documents that a frame reads, checked against the schemas that it gave to the DTM.
#include "foundation/XMLLoader.h"
#include "tests/support/InstalledDtm.h"

namespace {

class DtmDocuments : public InstalledDtm {
protected:
    // What the frame makes of a document: why it refuses it, or how many nodes of the path it finds.
    std::string Read(const _bstr_t& text, const _bstr_t& path) {
        if (!m_schemas.IsValid({}, text, true))
            return m_schemas.GetLastErrorText().ToUtf8();
        const XMLDocumentPtr document = m_schemas.LoadFromString(text, true, g_nullNamespaceManager);
        return std::to_string(document->selectNodes(path)->length());
    }

    void ExpectDocuments(const _bstr_t& version, const std::string& newParts) {
        frame.UseSchemas(version);
        m_schemas.ReleaseSchemaCache();
        ASSERT_TRUE(
            m_schemas.CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\" + version, true));
        ComPtr<IDtm> dtm = CreateConfigured();
        const _bstr_t phase =
            u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml'>"
            u"<FDTOperationPhase operationPhase='runtime'/></FDT>";
        EXPECT_EQ("3", Read(Ask(*dtm, &IDtm::GetFunctions, phase).value, u"//*[@functionId]"));
        // Only the newer version knows this attribute.
        const _bstr_t newPart = u"//fdt:DtmDeviceType[@dtmDevTypeID='Torvalink.ValveActuatorFFH1']";
        EXPECT_EQ(newParts,
                  Read(Ask(*dtm.Query<IDtmInformation>(), &IDtmInformation::GetInformation).value, newPart));
        EXPECT_EQ(
            newParts,
            Read(Ask(*dtm.Query<IDtmParameter>(), &IDtmParameter::GetParameters, _bstr_t()).value, newPart));
        Release(dtm);
    }

private:
    CXMLLoaderImpl m_schemas;
};

TEST_F(DtmDocuments, AreWholeForNewFramesAndReducedForOldOnes) {
    ExpectDocuments(u"Fdt1.2.1", "1");
    ExpectDocuments(u"Fdt1.2", "0");
}

}  // namespace
