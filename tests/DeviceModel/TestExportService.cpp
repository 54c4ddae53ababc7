/*
 * Exports parameter values into an FDT document and reads such values back. Writing takes them
 * from the offline data set and needs each parameter to be added to the service first; reading
 * puts them into the online data set and finds parameters by name, with nothing added before.
 * Export and Read reduce each direction to one string that a test can compare. The writes of a
 * test share the fixture's document, and each replaces the list left by the one before.
 */
#include <gtest/gtest.h>

#include "DeviceModel/ExportServiceBase.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "tests/support/TestDeviceModel.h"

namespace {

constexpr const OLECHAR* emptyDocument =
    u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
    u"fdt:storageState='persistent' fdt:dataSetState='default'><fdt:DtmDeviceType/>"
    u"<DtmDevice fdt:tag='M1'/></FDT>";

// One variable for Read. Data and status go into the XML as they are, so they have to be complete
// elements.
struct Change {
    const char* parameter;
    const char* data;
    const char* status = "";
};

class ExportServiceTest : public testing::Test {
protected:
    // The values of all attributes of the variable; empty when it is left out.
    std::string Export(TestParameterId id) {
        // A service of its own keeps the list to one parameter, so the first variable found is the
        // requested one.
        CExportServiceBase single(model.services, model.parameters);
        single.AddExportedParameter(id);
        single.WriteExportedVariables(document);
        const XMLNodePtr variable = document->selectSingleNode(u"//fdt:DtmVariable");
        if (!variable)
            return {};
        std::string text;
        // Attributes of nested elements count too, each closed by a bar. Two bars at the end of a
        // result therefore mean that the last attribute is empty.
        for (const XMLNodePtr attribute : variable->selectNodes(u".//@*"))
            text += attribute->text().ToUtf8() + "|";
        return text;
    }

    // The message of the failure; empty when there is none.
    std::string Read(std::initializer_list<Change> changes) {
        std::string xml = "<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><ExportedVariables>";
        for (const Change& change : changes)
            xml += std::string("<fdt:DtmVariable name='") + change.parameter + "'><fdt:Value><fdt:Variant>" +
                   change.data + "</fdt:Variant></fdt:Value>" + change.status + "</fdt:DtmVariable>";
        const _bstr_t text = _bstr_t::FromUtf8(xml + "</ExportedVariables></FDT>");
        try {
            service.ReadExportedParameters(
                GetXMLLoader().LoadFromString(text, false, g_nullNamespaceManager));
            return {};
        } catch (const CBaseException& error) {
            // The prefix keeps a failure with an empty message apart from success.
            return "failed: " + error.GetMessage().ToUtf8();
        }
    }

    TestDeviceModel model;
    CExportServiceBase service{model.services, model.parameters};
    XMLDocumentPtr document = GetXMLLoader().LoadFromString(emptyDocument, false, g_nullNamespaceManager);
};

TEST_F(ExportServiceTest, WritesWhatTheFrameAccepts) {
    for (const std::uint32_t id : model.offline.GetParameterIds())
        EXPECT_TRUE(service.AddExportedParameter(id));
    // Adding the same parameter a second time is refused, so it cannot be listed twice.
    EXPECT_FALSE(service.AddExportedParameter(POSITION));
    service.WriteExportedVariables(document);
    EXPECT_EQ(document->selectNodes(u"//fdt:DtmVariable")->length(), 23);
    CXMLLoaderImpl loader;
    // If the schemas cannot be loaded, the test stops here, since the validation after it would
    // prove nothing about the document.
    ASSERT_TRUE(loader.CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\Fdt1.2.1", true));
    EXPECT_TRUE(loader.IsValid({}, document->xml(), true)) << loader.GetLastErrorText();

    // With no parameters added, the write removes the list already in the document and leaves no
    // empty element behind.
    CExportServiceBase(model.services, model.parameters).WriteExportedVariables(document);
    EXPECT_FALSE(document->selectSingleNode(u"//ExportedVariables"));
}

TEST_F(ExportServiceTest, WritesOfflineValues) {
    // Different values in the two data sets show which one is exported: the 40 appears, the 50
    // does not.
    model.Offline(POSITION).GetValueWrapper().SetUInt8(40);
    model.Online(POSITION).GetValueWrapper().SetUInt8(50);
    EXPECT_EQ(Export(POSITION), "POSITION|int|1|40|1|percent|0|100|1|0|0||");
    // 101 lies above the limit of 100, so the variable is marked invalid and carries 0 in place of
    // the value.
    model.Offline(POSITION).GetValueWrapper().SetUInt8(101);
    EXPECT_EQ(Export(POSITION), "POSITION|invalid|int|1|0|1|percent|0|100|1|0|0||");
    model.Offline(PASSWORD).GetValueWrapper().SetUInt16(1234);
    EXPECT_EQ(Export(PASSWORD).find("1234"), std::string::npos);
    model.Offline(OPTIONS).GetValueWrapper().SetUInt8(4);
    EXPECT_EQ(Export(OPTIONS),
              "OPTIONS|bitEnumerator|1|4|OPTIONS_4|1|OPTIONS_1|2|OPTIONS_2|4|OPTIONS_4|1|0|0||");
    EXPECT_EQ(Export(ALARMS), "");
}

TEST_F(ExportServiceTest, TakesOverValuesUntilOneIsRefused) {
    constexpr const char* forty = "<fdt:NumberData number='40'/>";
    EXPECT_EQ(Read({{"POSITION", forty},
                    {"TORQUE_UNIT",
                     "<fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index='2'/></fdt:Variable>"
                     "</fdt:EnumeratorVariable>"},
                    {"DESCRIPTION", "<fdt:StringData string='Main'/>"},
                    {"RUNNING_TIME", forty, "<fdt:StatusInformation writeAccess='0'/>"}}),
              "");
    EXPECT_EQ(model.Online(POSITION).GetEngineeringValue(), u"40");
    EXPECT_EQ(model.Online(TORQUE_UNIT).GetEngineeringValue(), u"2");
    EXPECT_EQ(model.Online(DESCRIPTION).GetEngineeringValue(), u"Main");
    // A variable with writeAccess 0 is passed over without a failure, so its 40 does not arrive.
    EXPECT_EQ(model.Online(RUNNING_TIME).GetEngineeringValue(), u"0");

    // Variables are taken over in order and nothing is rolled back: SLOPE keeps its 40, NONE ends
    // the reading and TRAVEL is not reached.
    EXPECT_NE(Read({{"SLOPE", forty}, {"NONE", forty}, {"TRAVEL", forty}}).find(" NONE"), std::string::npos);
    EXPECT_EQ(model.Online(SLOPE).GetEngineeringValue(), u"40");
    EXPECT_EQ(model.Online(TRAVEL).GetEngineeringValue(), u"0");
    EXPECT_NE(Read({{"FIRMWARE", forty}}), "");
    EXPECT_NE(Read({{"POSITION", "<fdt:NumberData number='101'/>"}}), "");
    EXPECT_NE(Read({{"POSITION", forty, "<fdt:StatusInformation writeAccess='perhaps'/>"}}), "");
    EXPECT_EQ(model.Online(POSITION).GetEngineeringValue(), u"40");
}

// What hides a password in an exported document must not become the password.
TEST_F(ExportServiceTest, KeepsAPasswordThatIsHidden) {
    CPrimitiveParameter& password = model.Online(DESCRIPTION);
    password.SetIsUserPasswordParameter(true);
    EXPECT_EQ(Read({{"DESCRIPTION", "<fdt:StringData string='907'/>"}}), "");
    EXPECT_EQ(Read({{"DESCRIPTION", "<fdt:StringData string='***'/>"}}), "");
    EXPECT_EQ(password.GetEngineeringValue(), u"907");
}

}  // namespace
