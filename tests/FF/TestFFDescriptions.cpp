// Parameters of the fieldbus as user controls and the frame see them.
#include "FF/FFExportService.h"
#include "FF/FFParameterDescriptionBuilder.h"
#include "FF/FFParameterFactory.h"
#include "tests/support/FrameFixture.h"
#include "tests/support/ParameterTest.h"
#include "tests/support/SchemaTest.h"

namespace {

class FFDescriptions : public ParameterTest, public CFFParameterDescriptionBuilder {
protected:
    _bstr_t Describe(std::uint32_t id, std::int32_t expectedType) {
        std::int32_t type = 0;
        const _bstr_t text = GetParameterDescription(memory, id, type);
        EXPECT_EQ(type, expectedType);
        return text;
    }

    CFFParameterFactory m_factory{memory, nullptr};
};

TEST_F(FFDescriptions, TellsWhatOnlyTheFieldbusTypesHave) {
    m_factory.CreateStringParameter(1, {}, TYPE_FF_VISIBLE_STRING, 32);
    m_factory.CreateTimeValueParameter(2, {});
    m_factory.CreateFmsBooleanParameter(3, {});
    EXPECT_NE(Describe(1, PARAMETER_TEXT).ToUtf8().find("stringLength=\"32\""), std::string::npos);
    EXPECT_EQ(Describe(2, PARAMETER_DATE_OR_TIME).ToUtf8().find("stringLength"), std::string::npos);
    Describe(3, PARAMETER_OTHER);
}

TEST_F(FFDescriptions, ListsTheElementsThatTheDeviceHas) {
    m_factory.CreateNumericParameter(2, {}, TYPE_UINT16);
    CFFValueArray& array = *m_factory.CreateValueArrayParameter(1, {}, 2, 2);
    array.SetRawValue(std::vector<std::uint8_t>{0, 1, 0, 2});
    memory.CreateWorkingCopy();
    EnterText(array, u"1;0:FFFF;", nullptr);

    std::int32_t type = 0;
    const XMLDocumentPtr document = GetXMLLoader().LoadFromString(GetParameterDescription(memory, 1, type),
                                                                  false, g_nullNamespaceManager);
    EXPECT_EQ(type, PARAMETER_VALUE_ARRAY);
    // A second description takes the place of the first.
    AddTypeSpecificDescription(array, document->documentElement());
    EXPECT_EQ(document->selectNodes(u"//FFValueArray")->length(), 1);
    EXPECT_EQ(document->selectSingleNode(u"//FFValueArray")->xml(),
              u"<FFValueArray elementType=\"EPrimitive\" valueType=\"EUInt16\">"
              u"<ArrayElement index=\"0\" value=\"0001\" description=\"\"/>"
              u"<ArrayElement index=\"1\" value=\"0002\" description=\"\"/></FFValueArray>");
}

class ExportingDtm : public BareDtm {
public:
    void AddChannel(const _bstr_t& id, const ComPtr<IFdtChannel>& channel) override {
        const auto configuration = channel.Query<IChannelConfiguration>();
        documents[id] = Ask(*configuration, &IChannelConfiguration::GetParameterXML).value;
    }

    std::map<_bstr_t, _bstr_t> documents;
};

class FFExport : public SchemaTest {
protected:
    FFExport() { EXPECT_TRUE(m_dtm.Initialize(nullptr, {})); }
    ~FFExport() override { m_dtm.Terminate(); }

    bool Export(const std::vector<std::uint32_t>& ids) {
        return CFFExportService(m_model.services, m_model.parameters, m_dtm, m_deviceType, ids)
            .ExportChannels();
    }

    TestDeviceModel m_model;
    ExportingDtm m_dtm;
    CDeviceType m_deviceType{
        u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        u"<fdt:VersionInformation name='Valve' vendor='Pellmark' version='1.2'/>"
        u"</fdt:DtmDeviceType>",
        nullptr};
};

TEST_F(FFExport, MakesAChannelOfEachParameterUpToTheFirstUnknownOne) {
    EXPECT_FALSE(Export({}));
    EXPECT_FALSE(Export({TORQUE, 4711, POSITION}));
    ASSERT_EQ(m_dtm.documents.size(), 1);
    m_dtm.documents.clear();

    EXPECT_TRUE(Export({TORQUE, POSITION}));
    ASSERT_EQ(m_dtm.documents.size(), 2);
    for (const auto& [id, text] : m_dtm.documents) {
        EXPECT_EQ(Check(text), "") << text;
        const XMLDocumentPtr document = GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager);
        const auto read = [&](const OLECHAR* path) { return CXMLUtilities::GetNodeValue(document, path); };
        const bool isTorque = read(u"//@number") == u"1";
        EXPECT_EQ(read(u"//@dataType"), isTorque ? u"FloatingPoint" : u"Unsigned8");
        EXPECT_EQ(read(u"//FDTChannel/@fdt:id"), id);
        EXPECT_EQ(read(u"//FDTChannel/@fdt:tag"), id);
        EXPECT_EQ(read(u"//fdt:VersionInformation/@vendor"), u"Pellmark");
        EXPECT_EQ(id, m_model.Online(isTorque ? TORQUE : POSITION).GetName() + u"_Id");
    }
}

}  // namespace
