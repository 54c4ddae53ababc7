/*
 * Checks what CBrandingManager gives out from a branding file: the DTM information, paths and the
 * identification of devices. The fixture's tests write small files into a temporary folder and
 * load them through Load, so each shows just the elements it is about. The last test instead reads
 * the real branding file and needs it, the schemas and the files it names in their places beside
 * the module.
 */
#include <gtest/gtest.h>

#include "DeviceModel/BrandingManager.h"
#include "foundation/Paths.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/TemporaryFolder.h"

namespace {

// Has no DtmDeviceTypes on purpose: the manager is expected to add that part from the supported
// device types.
constexpr const char* information =
    "<DTMInformationXML><FDT xmlns='x-schema:DTMInformationSchema.xml' "
    "xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmInfo><fdt:VersionInformation name='D' version='1'/>"
    "</DtmInfo></FDT></DTMInformationXML>";

// The name goes in twice: on DeviceType, and in the VersionInformation that GetDeviceTypes reads
// back. Whatever is passed as rest becomes a further child of DeviceType.
std::string DeviceType(const std::string& name, const std::string& rest = {}) {
    return "<DeviceType name='" + name +
           "'><DeviceTypeInfoXML><fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
           "<fdt:VersionInformation name='" +
           name + "'/></fdt:DtmDeviceType></DeviceTypeInfoXML>" + rest + "</DeviceType>";
}

class BrandingManagerTest : public testing::Test {
protected:
    // Each call overwrites the same Info.xml and initializes the same manager again, so a test can
    // load twice in a row.
    bool Load(const std::string& content) {
        return branding.Initialize(
            folder.Write("Info.xml", "<DTMBrandingData>" + content + "</DTMBrandingData>"));
    }

    // The names of the device types in the DTM information.
    std::string GetDeviceTypes() {
        std::string names;
        const XMLNodePtr document = branding.GetDTMInformation();
        // The path starts at DtmInfo, so the node given out has to be the FDT element and not the
        // DTMInformationXML around it. Needs a successful Load with information in it.
        for (const XMLNodePtr name : document->selectNodes(
                 u"./DtmInfo/DtmDeviceTypes/fdt:DtmDeviceType/fdt:VersionInformation/@name"))
            names += name->text().ToUtf8() + " ";
        return names;
    }

    TemporaryFolder folder;
    CBrandingManager branding;
};

TEST_F(BrandingManagerTest, AnswersEmptyWithoutAFileOfItsKind) {
    EXPECT_FALSE(branding.Initialize(folder.DrivePath("None.xml")));
    EXPECT_FALSE(branding.Initialize(folder.Write("Other.xml", "<Other/>")));
    EXPECT_FALSE(branding.GetDTMInformation());
    EXPECT_EQ(branding.GetCompanyLogoPath(), u"");
    EXPECT_EQ(branding.GetLargeDevicePicturePath({}), u"");

    ASSERT_TRUE(Load("<AboutFile path='a.html'/>"));
    // The same file was refused above. Once something is loaded, a file of the wrong kind leaves
    // it in place and the answer stays true.
    EXPECT_TRUE(branding.Initialize(folder.DrivePath("Other.xml")));
    // A relative path counts from the module's directory, not from the folder of the branding
    // file.
    EXPECT_EQ(branding.GetAboutFilePath(), GetModuleDirectory() + u"a.html");
}

TEST_F(BrandingManagerTest, CompletesTheInformationWithTheDeviceTypes) {
    const std::string types = "<SupportedDeviceTypes>" + DeviceType("A") + DeviceType("B");
    ASSERT_TRUE(Load(information + types + "</SupportedDeviceTypes>"));
    EXPECT_EQ(GetDeviceTypes(), "A B ");
    // Asked twice, since completing the information again must not add the types again, which
    // would give "A B A B ".
    EXPECT_EQ(GetDeviceTypes(), "A B ");

    // Made after the first load, so that it holds only what the second one causes.
    const CapturedLog log;
    ASSERT_TRUE(
        Load(information + types + "<DeviceType name='C'/>" + DeviceType("D") + "</SupportedDeviceTypes>"));
    // C has no DeviceTypeInfoXML. The list ends there with one record in the log, and D is left
    // out although it is complete.
    EXPECT_EQ(GetDeviceTypes(), "A B ");
    EXPECT_EQ(log.Records().size(), 1u);
}

TEST_F(BrandingManagerTest, FindsWhatBelongsToADeviceType) {
    ASSERT_TRUE(Load("<SupportedDeviceTypes>" +
                     DeviceType("A",
                                "<LargeDevicePicture path='Z:\\a.png'/><DTMDeviceIdentInfoXML><FDT n='0'/>"
                                "</DTMDeviceIdentInfoXML><DTMDeviceIdentInfoXML protocolId='AB'><FDT n='1'/>"
                                "</DTMDeviceIdentInfoXML><DTMDeviceIdentInfoXML protocolId='ab'><FDT n='2'/>"
                                "</DTMDeviceIdentInfoXML>") +
                     DeviceType("B", "<LargeDevicePicture path='.\\b.png'/>") + "</SupportedDeviceTypes>"));
    // Protocol ids are compared without regard to case and the first match wins, so "ab" finds the
    // entry "AB" with n = 1. The answer is the FDT element inside, written with double quotes
    // whatever the file has.
    EXPECT_EQ(branding.GetDeviceIdentInformation(u"A", u"ab")->xml(), u"<FDT n=\"1\"/>");
    // The entry without protocolId, n = 0, does not step in for an unknown protocol.
    EXPECT_FALSE(branding.GetDeviceIdentInformation(u"A", u"none"));

    // An empty name means the type set by SetDeviceTypeName, or the first one, here A, as long as
    // none is set.
    EXPECT_EQ(branding.GetLargeDevicePicturePath({}), u"Z:\\a.png");
    branding.SetDeviceTypeName(u"B");
    // The directory is simply put in front and ".\" stays in the path; a path with a drive, as for
    // A, is left alone.
    EXPECT_EQ(branding.GetLargeDevicePicturePath({}), GetModuleDirectory() + u".\\b.png");
    EXPECT_EQ(branding.GetLargeDevicePicturePath(u"A"), u"Z:\\a.png");
    // Names come from the frame.
    EXPECT_EQ(branding.GetLargeDevicePicturePath(u"x' or '1'='1"), u"");
}

TEST(BrandingFileTest, HoldsWhatTheFrameAsksFor) {
    CBrandingManager branding;
    ASSERT_TRUE(branding.Initialize(u".\\XML\\DTMInfo.xml"));
    const XMLNodePtr info = branding.GetDTMInformation();
    CXMLLoaderImpl loader;
    ASSERT_TRUE(loader.CreateSchemaCacheFromFolder(GetModuleDirectory() + u"schemas\\Fdt1.2.1", true));
    // Validates the completed information, so the added device types have to satisfy the schemas
    // too.
    EXPECT_TRUE(loader.IsValid({}, info->xml(), true)) << loader.GetLastErrorText();

    EXPECT_TRUE(FileExists(branding.GetCompanyLogoPath()));
    EXPECT_TRUE(FileExists(branding.GetAboutFilePath()));
    const XMLNodeListPtr types = info->selectNodes(u"./DtmInfo/DtmDeviceTypes/fdt:DtmDeviceType");
    // Without this the loop would pass on an empty list without checking anything.
    EXPECT_GT(types->length(), 0);
    for (const XMLNodePtr type : types) {
        // This name from VersionInformation is used to look up the DeviceType, so both names must
        // agree in the branding file.
        const _bstr_t name = CXMLUtilities::GetAttributeValue(type, u"./fdt:VersionInformation", u"name");
        EXPECT_TRUE(FileExists(branding.GetDevicePicturePath(name))) << name;
        EXPECT_TRUE(FileExists(branding.GetLargeDevicePicturePath(name))) << name;
        EXPECT_TRUE(FileExists(branding.GetDeviceIconPath(name))) << name;
        // Asks only that a path is given, not that the file exists.
        EXPECT_NE(branding.GetCFFFilePath(name), u"") << name;
        EXPECT_TRUE(branding.GetDeviceIdentInformation(name, u"036d1691-387b-11d4-86e1-00e0987270b9"));
    }
}

}  // namespace
